#pragma once

#include <array>
#include <cstdint>

#include "GEO/position.h"
#include "UNT/core/recent_records.h"
#include "UNT/road/config/speed_classes.h"

namespace unt {

// Counted over all attempts of a calculation.
struct CalculationStats_t {
    std::uint32_t closed_nodes = 0;
    CacheCounts_t block_cache, link_cache, node_cache;
    std::uint32_t map_cache_hits = 0;
    std::uint32_t map_cache_opens = 0;  // of a map that had been closed
    CacheCounts_t ppd_cache, ppd_region_cache, rlr_cache;
};

// Of the last attempt.
struct AttemptStats_t {
    std::uint32_t peak_open_entries = 0;  // of both directions together
    std::uint32_t closed_lookups = 0;
    std::uint32_t defragmentations = 0;
    std::uint32_t detour_tests = 0;
    bool pruned_anchors = false;  // memory was so short that the last kind of pruning was needed
    std::uint32_t gap_searches = 0;

    // Bytes: of the open entries at their peak, of `closed_nodes` entries, and of all the rest.
    std::uint32_t open_bytes = 0, closed_bytes = 0, carved_bytes = 0;
    std::uint32_t map_count = 0, map_copy_count = 0;

    std::uint16_t solution_count = 0;
    std::uint32_t solution_cost = 0;
    std::uint8_t highest_level = 0;                 // on which a node was expanded
    scposn_type straight_end{};                     // of going straight on at the start
    PerSpeedClass_t<std::uint32_t> class_metres{};  // of the route
    bool env_zone_entered = false;                  // by the route
};

// What a calculation counts, for a caller that wants to know.
struct MDB_rte_stats_type : CalculationStats_t, AttemptStats_t {};

inline void mdb_reset_route_stats_for_new_calculation_attempt(MDB_rte_stats_type* stats) {
    if (stats != nullptr) {
        static_cast<AttemptStats_t&>(*stats) = {};
    }
}

}  // namespace unt
