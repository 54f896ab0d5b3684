#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <type_traits>

#include "UNT/core/box.h"

// The maps that a search has touched. Their operations are in maps/map_cache.h.
namespace unt {

class HostIntf_t;
struct MDB_rte_nod_wa_type;

inline constexpr std::int16_t gcNoMapIndex = -1;

// Enough to open a map again. It lies in a block of the search's heap, and dies with that.
struct MDB_rte_map_nod_info_type {
    static constexpr std::uint8_t cIsCopy = 1 << 2;  // in `flags`: its work area is the cache's

    MDB_rte_map_nod_info_type* next = nullptr;  // was used before this one
    HostIntf_t* user_hndl = nullptr;
    std::uint32_t map_id = 0;
    MDB_bbox_type bounds;
    std::uint16_t family_id = 0, series_id = 0;
    std::int16_t cache_idx = gcNoMapIndex;
    std::uint8_t rsltn = 0;
    std::uint8_t flags = 0;
    std::array<char, 11> map_name{};
    std::uint8_t min_safe_truck_lvl = 0;
};
// The transit search has blocks of that size.
static_assert(sizeof(MDB_rte_map_nod_info_type) <= 56 &&
              std::is_trivially_destructible_v<MDB_rte_map_nod_info_type>);

// Whoever lays out the search's memory sets all but `mru_head` and the three counts.
struct RTE_map_cache_type {
    // By index; null to begin with, and while a map's work area serves another.
    std::span<MDB_rte_nod_wa_type*> maps;

    // The cache's own work areas are made downwards from the aligned end of the search's memory,
    // first in the space that the heap leaves there, and then in what it gives back.
    MDB_rte_nod_wa_type* copy_top = nullptr;
    std::uint32_t copy_space = 0;

    MDB_rte_map_nod_info_type* mru_head = nullptr;  // the map that was used last
    std::span<MDB_rte_nod_wa_type> map_buffer;      // for the provider's candidates

    std::int16_t copy_count = 0;
    std::int16_t map_count = 0;
    std::int16_t open_count = 0;  // of the auto-close maps, those whose files are open
    std::int16_t max_open = 0;    // limits `open_count`, and the copies
    std::uint16_t max_maps = 0;
    std::int16_t buffer_limit = 0;  // candidates that the transit search asks for
};

// Opens into `buffer` the work areas of maps that hold the position and are not `known`, and
// answers how many. `family` is that of the map that is being left.
using MapProvider_t = std::uint8_t (*)(const scposn_type& position,
                                       const MDB_rte_map_nod_info_type* known,
                                       std::span<MDB_rte_nod_wa_type> buffer, std::uint16_t family,
                                       void* user);

}  // namespace unt
