#pragma once

#include <cstdint>
#include <string>

#include "UNT/core/box.h"
#include "UNT/road/nod_work_area.h"

namespace unt {

struct MDB_work_area_type;

// In the `flags` of a routing work area.
namespace rte_map_flag {
inline constexpr std::uint8_t gcAutoClose = 1 << 0;  // was asked for
inline constexpr std::uint8_t gcOwnFiles = 1 << 1;   // it does not share those of an open tile
}  // namespace rte_map_flag

// What routing needs of a tile: its graph, and enough to open that again.
struct MDB_rte_nod_wa_type {
    std::string map_name;
    HostIntf_t* user_hndl = nullptr;
    MDB_nod_wa_type nod_wa;
    std::uint32_t map_id = 0;  // unique among the maps of a search
    MDB_bbox_type bounds;
    std::uint16_t family_id = 0, series_id = 0;
    std::uint8_t rsltn = 0;  // bits of a coordinate, to which nodes are rounded; 0: not at all
    std::uint8_t flags = 0;
    std::uint8_t min_safe_truck_lvl = 0;

    // The map cache may close its files, and open them again when they are needed.
    bool IsAutoClose() const {
        return (flags & rte_map_flag::gcAutoClose) != 0 && (flags & rte_map_flag::gcOwnFiles) != 0;
    }
};

// Makes `map` a copy of the work area with that id, whose files are open and shared.
using MapLookup_t = Status_t (*)(std::uint32_t mapId, MDB_rte_nod_wa_type& map, void* user);

inline void MDB_create_rte_nod_wa(MDB_rte_nod_wa_type& map) {
    map = {};
}
inline void MDB_destroy_rte_nod_wa(MDB_rte_nod_wa_type& map) {
    map = {};
}

// Makes `map` that of the open tile. Unless it has its own files it belongs to the tile's thread.
// A failure leaves it as it was.
Status_t MDB_open_rte_nod_work_area(const MDB_work_area_type& wa, MDB_rte_nod_wa_type& map,
                                    bool ownFiles = false, bool autoClose = false);

// Closes the files that are its own, and clears `flags`. It still tells which map it was.
Status_t MDB_close_rte_nod_work_area(MDB_rte_nod_wa_type& map);

// The lowest routing level whose roads are all fit for trucks.
std::uint8_t rte_get_min_safe_truck_route_lvl(const MDB_rte_nod_wa_type& map);

}  // namespace unt
