#pragma once

#include <cstdint>

namespace unt {

struct CacheCounts_t {
    std::uint32_t hits = 0;
    std::uint32_t misses = 0;
};

// What a calculation counts, for a caller that wants to know.
struct MDB_rte_stats_type {
    std::uint32_t peak_open_entries = 0;  // of both directions together
    std::uint32_t closed_nodes = 0;
    std::uint32_t closed_lookups = 0;
    std::uint32_t defragmentations = 0;
    std::uint32_t map_cache_hits = 0;
    std::uint32_t map_cache_opens = 0;  // of a map that had been closed
    CacheCounts_t ppd_cache, ppd_region_cache;
};

}  // namespace unt
