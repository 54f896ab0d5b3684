#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "RTE/transit/moves/adjacency.h"
#include "UNT/core/math/dates.h"
#include "UNT/road/graph/adjacencies.h"

// Reads the moves that leave a place. Which place `node` names follows from the readers that the
// filter switches on: the number of an access, a stop's, or a node of the routing map.
namespace unt {

// NotFound when there is none. Full when more are different than there is room for; the best ones
// up to there may be used, as after any other answer. Without a filter all readers run.
Status_t RTE_get_multimodal_adjs(const _RTE_multi_adj_wa_type& wa, std::uint32_t node,
                                 const _RTE_multi_adj_filter* filter,
                                 const _RTE_multi_adj_cost_type* costs,
                                 std::span<_RTE_multimodal_adj_type> adjs, std::uint8_t& count);

// The stop nearest to a position, among those that the road node's accesses lead to, and how many
// metres away it is. Or NotFound.
Status_t RTE_get_nearest_stop(const _RTE_multi_adj_wa_type& wa, const scposn_type& position,
                              _RTE_multimodal_adj_type& stop, std::uint32_t& distance);

// Moves date and time on to the next departure of a stop within seven days, if there is one, and on
// success answers NotFound either way.
Status_t RTE_get_multi_adj_next_time(const _MDB_multi_nod_wa_type& tables, date_type& date,
                                     time_type& time, std::uint32_t stop,
                                     std::optional<std::uint32_t> targetStop = {},
                                     std::optional<std::uint32_t> strand = {});

// The roads from a node, for someone on foot; of more than there is room for, the first.
// `accessPos` receives the place of the node's accesses in the file. The cache may be null.
Status_t rte_get_pedestrian_adjs(const MDB_rte_nod_wa_type& map, const MDB_rte_node_info_type& node,
                                 const MDB_rte_node_block_type& block,
                                 MDB_rte_adj_link_cache_type* cache, Adjacencies_t adjs,
                                 std::uint8_t& count, FilePos_t& accessPos);

// Whether the node has accesses. Without `accessPos` their place is found.
bool rte_is_access_available(const MDB_rte_nod_wa_type& map, const MDB_rte_node_block_type& block,
                             const MDB_rte_node_info_type& node,
                             const FilePos_t* accessPos = nullptr);

}  // namespace unt
