#pragma once

#include <array>
#include <cstdint>

#include "UNT/road/config/config.h"

namespace unt {

inline constexpr std::size_t gcTransitModeCount = 11;
inline constexpr std::size_t gcWalkingMode = 1;

template <typename Value>
using PerTransitMode_t = std::array<Value, gcTransitModeCount>;

// What a trip on foot and by public transport is wanted for. Speeds are mph, times seconds.
// It is to arrive by a time when the departure lies before the arrival, else to depart at one.
struct _MDB_rte_multi_config_type {
    std::uint8_t walk_heuristic_speed = 10;
    std::uint8_t transit_heuristic_speed = 17;
    std::uint8_t min_walk_heuristic_speed = 3;  // the first is lowered when memory runs out
    std::uint8_t attempts = 4;

    time_type depart_time;
    date_type depart_date;

    const MDB_rte_avoid_seg_type* avoid_segments = nullptr;
    std::uint16_t avoid_segment_count = 0;

    std::uint8_t node_shift = 30;  // the bits of a node's key above these hold its map
    std::uint8_t list_mode = 0;    // with 1, the keys of the lists leave out the parent's node
    bool prefer_transit = false;   // getting into stations costs half, and walking more

    // What a mode costs more, in 1/128 of its time; 255 excludes it.
    PerTransitMode_t<std::uint8_t> mode_weight = {128, 128, 128, 128, 128, 128,
                                                  128, 128, 128, 128, 128};
    // Another mode stands in for one that is not allowed.
    PerTransitMode_t<bool> mode_allowed = {true, true, true,  true,  true, true,
                                           true, true, false, false, false};
    PerTransitMode_t<std::uint8_t> mode_speed = {50, 3, 40, 45, 80, 80, 25, 35, 45, 35, 35};

    // How long the search goes on after its two sides have met.
    std::uint16_t extra_walk_expansions = 100;
    std::uint16_t extra_transit_expansions = 100;
    std::uint8_t max_meetings = 12;

    // For the features of a station's access; each may be gcForbidden.
    std::uint32_t feature_penalty_1a = 20;
    std::uint32_t feature_penalty_1b = 15;
    std::uint32_t feature_penalty_3 = 15;
    std::uint32_t feature_penalty_2 = 20;

    std::uint32_t access_in_time = 240;
    std::uint32_t access_out_time = 120;
    std::uint32_t transfer_time_same_system = 120;  // to a line of another company
    std::uint32_t transfer_time_other_system = 120;
    std::uint32_t min_leg_time = 5;  // of a move that reaches a stop
    std::uint32_t ped_turn_parameter = 3;
    std::uint32_t start_alight_cost = 180;  // for leaving a station in the first move
    std::uint32_t stay_time = 0;            // for staying on a line that has no schedule
    std::uint8_t flagged_walk_factor = 2;

    std::uint32_t max_walk_distance = 13000;  // metres, in all
    std::uint8_t max_transfers = 12;
    // Entries that are more than so many times the first estimate away are dropped.
    std::uint8_t heuristic_bound_factor = 2;

    date_type arrive_date;
    time_type arrive_time;

    std::uint8_t link_cache_blocks = 5;
    std::uint8_t link_cache_links = 7;
    std::uint8_t max_maps = 8;
    std::uint8_t map_work_areas = 4;  // maps open at once
};

// Schedules count in minutes, so the departure is rounded up to a whole one.
inline void MDB_rte_multi_init_config(_MDB_rte_multi_config_type& cfg, date_type date,
                                      time_type time) {
    if (time.seconds != 0) {
        time.seconds = 0;
        mdb_offset_date_time(date, time, 1);
    }
    cfg = {};
    cfg.depart_date = date;
    cfg.depart_time = time;
}

}  // namespace unt
