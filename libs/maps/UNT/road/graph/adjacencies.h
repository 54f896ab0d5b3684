#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "UNT/road/graph/adjacency.h"
#include "UNT/road/graph/records.h"
#include "UNT/road/rte_work_area.h"

// Who is next to a node, in both formats of the graph.
//
// A node lists, for each link and direction, its next neighbour, and behind that perhaps farther
// nodes of the same link: continuations, which the higher routing levels take.
namespace unt {

struct mdb_lnk_draw_wa_type;
struct MDB_rte_cfg_type;

// What a list is to keep. What is not set does not matter.
struct MDB_rte_adj_filter_type {
    std::uint8_t min_level = 0;
    bool all_segments = false;  // continuations too, and every level
    std::optional<std::uint32_t> node{}, link_id{};
    std::optional<bool> direction{};
    std::optional<bool> access_bit{};  // adj_access::gcControlledAccess
    std::optional<bool> ramp{};        // format 2 only
};

using Adjacencies_t = std::span<MDB_adj_node_info_type>;

// Lists the adjacencies of a node that has been read. Full when more pass the filter than there is
// room for; `count` tells how many were stored, also after a failure. `end` receives the place
// behind the list, where the node's references to restrictions lie. All pointers may be null; the
// configuration chooses rush-hour speeds and the vehicle's modifier.
Status_t MDB_rte_get_node_adj_list(const MDB_rte_nod_wa_type& map,
                                   MDB_rte_adj_link_cache_type* cache, const MDB_rte_cfg_type* cfg,
                                   const MDB_rte_node_info_type& node,
                                   const MDB_rte_node_block_type& block, Adjacencies_t adjs,
                                   std::uint8_t& count, FilePos_t* end,
                                   const MDB_rte_adj_filter_type& filter = {});

inline Status_t RTE_get_node_adj_list(const MDB_rte_nod_wa_type& map,
                                      const MDB_rte_node_info_type& node,
                                      const MDB_rte_node_block_type& block, Adjacencies_t adjs,
                                      std::uint8_t& count, FilePos_t* end,
                                      const MDB_rte_adj_filter_type& filter = {}) {
    return MDB_rte_get_node_adj_list(map, nullptr, nullptr, node, block, adjs, count, end, filter);
}

// Reads a node, and lists its adjacencies.
Status_t MDB_get_node_adj_list(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                               Adjacencies_t adjs, std::uint8_t& count, FilePos_t* end = nullptr,
                               std::optional<std::uint32_t> link = {}, bool allSegments = false);

// The first of a node's adjacencies that passes the filter; NotFound when none does. It reads the
// node first.
Status_t FirstAdjacency(const MDB_rte_nod_wa_type& map, MDB_rte_adj_link_cache_type* cache,
                        const MDB_rte_cfg_type* cfg, std::uint32_t node,
                        const MDB_rte_adj_filter_type& filter, MDB_adj_node_info_type& adj);

// The adjacency from one node to another over a link, on any level; NotFound when there is none.
// With `byIndex` the link is named by its index in the node's block.
Status_t RTE_get_node_adjacency(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                std::uint32_t target, std::uint32_t link, bool byIndex,
                                MDB_adj_node_info_type& adj,
                                MDB_rte_adj_link_cache_type* cache = nullptr,
                                const MDB_rte_cfg_type* cfg = nullptr);

// The adjacency to the next node of a link, with its direction or against it; or NotFound.
Status_t RTE_get_node_adjacency_along_link(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                           std::uint32_t link, bool direction,
                                           MDB_adj_node_info_type& adj,
                                           MDB_rte_adj_link_cache_type* cache = nullptr,
                                           const MDB_rte_cfg_type* cfg = nullptr);

// The id of a link of the node's block, or gcNone. A caller that has the node's `frmt1_n1` says so,
// which spares reading the node.
std::uint32_t RTE_get_link_id_from_node(MDB_rte_adj_link_cache_type* cache,
                                        const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                        std::uint8_t linkIndex, std::uint8_t firstByte = 0,
                                        bool hasFirstByte = false);

// Format 2, for drawing: finds the step along the walk's link from the node that it stands on, in a
// list of the relative encoding; mdb_rte_get_abs_draw_adj() does so in a compact one.
Status_t mdb_rte_get_rel_draw_adj(mdb_lnk_draw_wa_type& walk);
Status_t mdb_rte_get_abs_draw_adj(mdb_lnk_draw_wa_type& walk);

// Whether a link is closed to a kind of vehicle. `accessBits` has a set bit for each class that is
// shut out, and `statedClasses` tells of which classes the map knows; the others are guessed.
bool mdb_is_access_flag_set_with_weight(std::uint8_t vehicleType, std::uint16_t weight,
                                        std::uint16_t accessBits, std::uint16_t statedClasses);

}  // namespace unt
