#pragma once

#include <array>
#include <cstdint>

#include "RTE/records/work_area.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/nodes.h"

// The routing graph as a search reads it: through its caches and with its configuration. Where
// `search` is a pointer it may be null. Nodes are named by their ids in their own map.
namespace unt {

// False for the index that stands for no node, whatever the map.
bool RTE_is_node_valid(const RTE_wa_type& search, std::uint32_t nodeId);

Status_t rte_get_node_info_ex(const MDB_rte_nod_wa_type& map, MDB_rte_node_block_type& block,
                              MDB_rte_node_info_type& node, RTE_wa_type* search);

// Reads the entry's node, and the lowest level on which the search goes on from there.
Status_t rte_fetch_node_info_and_route_level(RTE_wa_type& search, RTE_srch_wa_type& direction,
                                             const MDB_rte_nod_wa_type& map,
                                             MDB_rte_node_info_type& node,
                                             MDB_rte_node_block_type& block, std::uint8_t& level,
                                             RTE_olist_entry_type& entry, bool levelsAllowed);

// The highest routing level that the node has an adjacency on.
Status_t RTE_get_node_max_rte_lvl(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                  const MDB_rte_node_block_type& block,
                                  const MDB_rte_node_info_type& node, std::uint8_t& level);

Status_t rte_get_node_adj_list_ex(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                  const MDB_rte_node_info_type& node,
                                  const MDB_rte_node_block_type& block, Adjacencies_t adjs,
                                  std::uint8_t& count, FilePos_t* end,
                                  const MDB_rte_adj_filter_type& filter = {});

// RTE_get_node_adjacency() and RTE_get_node_adjacency_along_link(), through the search's caches and
// with its configuration.
Status_t rte_get_node_adjacency_ex(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                   std::uint32_t node, std::uint32_t target, std::uint32_t link,
                                   bool byIndex, MDB_adj_node_info_type& adj);
Status_t rte_get_node_adjacency_along_link_ex(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                              std::uint32_t node, std::uint32_t link,
                                              bool direction, MDB_adj_node_info_type& adj);

// The first step from `node` back along the link on which one came from `from`; or NotFound.
// `direction` is that of the way back.
Status_t TurnBack(RTE_wa_type& search, const MDB_rte_nod_wa_type& map, std::uint32_t from,
                  std::uint32_t node, std::uint32_t link, bool direction,
                  MDB_adj_node_info_type& back);

// The steps from node to node that an adjacency is made of.
struct MDB_adjacency_segs_type {
    struct Segment_t {
        std::uint32_t from = gcNone, to = gcNone;
        std::uint32_t percent = 0;  // of the adjacency's length
    };

    std::uint32_t map_id = 0, link_id = gcNone;
    std::uint8_t count = 0;
    std::array<Segment_t, 50> segs;  // of more, the first are kept
};

Status_t rte_get_segs_for_adjacency(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                    const MDB_rte_node_info_type& node,
                                    const MDB_adj_node_info_type& adj,
                                    MDB_adjacency_segs_type& segs);

// The stable ids of the adjacency's segments, in the wanted direction of its link. NotFound, and an
// empty list, when the search's files have none.
Status_t rte_get_ssids_for_adjacency(RTE_wa_type& search, const MDB_rte_nod_wa_type& map,
                                     const MDB_rte_node_info_type& node,
                                     const MDB_adj_node_info_type& adj, bool wantedDirection,
                                     MDB_adjacency_ssids_type& ssids);

// Takes out the trails that are closed to cars and trucks, unless one walks or cycles.
void rte_remove_inaccessible_trails(std::uint8_t vehicleType, Adjacencies_t adjs,
                                    std::uint8_t& count);

}  // namespace unt
