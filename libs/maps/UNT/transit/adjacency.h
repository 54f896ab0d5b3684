#pragma once

#include <cstdint>
#include <optional>

#include "GEO/position.h"
#include "UNT/core/file.h"

// The moves between roads, the entrances of stations, and stops.
namespace unt {

struct _MDB_multi_nod_wa_type;
struct _RTE_multi_adj_cost_type;
struct MDB_rte_nod_wa_type;
struct MDB_rte_node_block_type;
struct MDB_rte_node_info_type;
struct RTE_position_factor_type;

inline constexpr std::size_t gcMaxTransitAdjacencies = 128;

// Where the moves are read from. Only the map is always there.
struct _RTE_multi_adj_wa_type {
    _MDB_multi_nod_wa_type* multi_wa = nullptr;
    const MDB_rte_nod_wa_type* map = nullptr;
    const MDB_rte_node_block_type* block = nullptr;  // of a road node
    const MDB_rte_node_info_type* node = nullptr;
    const RTE_position_factor_type* pos_factor = nullptr;
    const FilePos_t* access_pos = nullptr;  // of the node's extended information
};

struct _RTE_multi_adj_filter {
    std::uint16_t mode_mask = 0;
    std::uint16_t time_of_day = 0;  // in minutes
    std::uint8_t day_of_week = 0;
    bool read_node_accesses = false, read_entrances = false;
    bool read_segments = false, read_access_stop = false;
    bool use_schedules = false, arrive_by = false;
    std::optional<std::uint32_t> target_filter{}, strand_filter{};
};

struct _RTE_multimodal_adj_type {
    std::uint32_t target = gcNone;  // a road node, an entrance or a stop
    std::uint32_t link = gcNone;    // of a ride: its strand
    std::uint32_t map_id = 0;
    std::uint32_t time = 0, departure = 0, next_departure = gcNone, wait = 0;  // seconds
    std::uint32_t walk_link = 0, walk_access = 0;  // metres along the road, and from there
    scposn_type position{};
    std::uint8_t mode = 0, day = 0, kind = 0;
    std::uint16_t adj_flags = 0;

    // Of the road, on which the entrance lies: 0 or 1, and 2 for neither.
    std::uint8_t AccessSide() const { return Bits(adj_flags, 8, 2); }
};

}  // namespace unt
