#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/work_area.h"
#include "UNT/road/graph/adjacency.h"

// Going straight on at a junction. Headings are in 1/256 of a turn. `link` is room to work in.
namespace unt {

struct MDB_rte_start_info_type;
struct MDB_uline_type;
struct MDB_ulnk_hdr_type;

inline constexpr std::uint8_t gcStraightTolerance = 32;

// Finds the adjacency that goes on from the one over which the node was reached, which leads back.
// False when none does, or when a rival turns by no more than `tolerance` beyond it. A ramp does
// not continue an ordinary road. With `reverse` one-way streets count as for the backward search.
bool MDB_find_straight_adj_bidirectional(MDB_work_area_type& wa,
                                         std::span<const MDB_adj_node_info_type> adjs,
                                         MDB_ulnk_hdr_type& link, std::uint8_t incoming,
                                         std::uint8_t& straight, bool allowNoNode,
                                         std::uint8_t tolerance, bool reverse);

inline bool MDB_find_straight_adj(MDB_work_area_type& wa,
                                  std::span<const MDB_adj_node_info_type> adjs,
                                  MDB_ulnk_hdr_type& link, std::uint8_t incoming,
                                  std::uint8_t& straight, bool allowNoNode = false) {
    return MDB_find_straight_adj_bidirectional(wa, adjs, link, incoming, straight, allowNoNode,
                                               gcStraightTolerance, false);
}

// Finds the adjacency that continues a road which arrives from another map with that heading, level
// and link_kind.
bool MDB_map_transition_best_match_adj_ex(MDB_work_area_type& wa,
                                          std::span<const MDB_adj_node_info_type> adjs,
                                          MDB_ulnk_hdr_type& link, std::uint8_t level,
                                          std::uint8_t heading, std::uint8_t kind, bool reverse,
                                          std::uint8_t& match);

// A stretch of road between two nodes, in the direction of travel.
struct RoadAhead_t {
    std::uint32_t link_id = gcNone;
    std::uint32_t prev_node = gcNone, node = gcNone;
};

// Snaps the start, and goes straight on for so many metres or as long as there is a way. `ahead`
// stays empty unless the start may be left in exactly one direction. `line` and `mode` are those of
// MDB_get_nrst_nodes().
Status_t MDB_project_dist_along_road(MDB_work_area_type& wa, std::uint32_t metres,
                                     const MDB_rte_start_info_type& start, MDB_uline_type& line,
                                     std::uint16_t mode, RoadAhead_t& ahead);

// Goes straight on from the end of `ahead`, for so many metres or as long as there is a way.
Status_t FollowRoad(MDB_work_area_type& wa, std::uint32_t metres, RoadAhead_t& ahead);

}  // namespace unt
