/*
 * Makes a routing work area from an open tile and closes it again. Its files are either shared
 * with the tile or opened anew, and gcOwnFiles records which, so that closing knows what it may
 * let go. The level that is fit for trucks is worked out once, on opening, from the flags of the
 * NOD file.
 */
#include "UNT/road/rte_work_area.h"

#include <utility>

#include "UNT/core/work_area.h"
#include "UNT/tile/opening/map_info.h"

namespace unt {

Status_t MDB_open_rte_nod_work_area(const MDB_work_area_type& wa, MDB_rte_nod_wa_type& map,
                                    bool ownFiles, bool autoClose) {
    MDB_map_info_tag_type info;
    UNT_TRY(MDB_get_map_fam_ser_rsltn(wa, info));
    if (!ownFiles) {
        MDB_copy_node_work_area(map.nod_wa, wa.nod_wa);
    } else if (wa.user_hndl == nullptr) {
        return Status_t::Failure;
    } else {
        // Opened aside and moved in only on success, so that a failure does not touch the caller's
        // map.
        MDB_nod_wa_type own;
        UNT_TRY(MDB_open_nod_file(own, wa.map_name, *wa.user_hndl));
        map.nod_wa = std::move(own);
    }
    map.map_name = wa.map_name;
    map.user_hndl = wa.user_hndl;
    map.map_id = wa.map_id;
    map.bounds = wa.map_bbox;
    map.family_id = info.map_family;
    map.series_id = info.map_kind;
    map.rsltn = info.rsltn.front();
    map.flags =
        (autoClose ? rte_map_flag::gcAutoClose : 0) | (ownFiles ? rte_map_flag::gcOwnFiles : 0);
    // Reads the flags in `nod_wa`, which must therefore be filled by now.
    map.min_safe_truck_lvl = rte_get_min_safe_truck_route_lvl(map);
    return Status_t::Ok;
}

Status_t MDB_close_rte_nod_work_area(MDB_rte_nod_wa_type& map) {
    // The flags are cleared as they are read, so a second call finds no files to close.
    if ((std::exchange(map.flags, 0) & rte_map_flag::gcOwnFiles) != 0) {
        map.nod_wa.nod_file = {};
        map.nod_wa.nod_file2 = {};
    }
    return Status_t::Ok;
}

std::uint8_t rte_get_min_safe_truck_route_lvl(const MDB_rte_nod_wa_type& map) {
    // Level 1 has a bit of its own; in the field it means 0.
    constexpr std::uint32_t cSafeFromLevel1 = 1 << 23;
    constexpr unsigned cSafeLevelAt = 20, cSafeLevelBits = 2;

    if (map.nod_wa.HasFlag(cSafeFromLevel1)) {
        return 1;
    }
    const std::uint8_t level = Bits(map.nod_wa.nod_flags, cSafeLevelAt, cSafeLevelBits);
    // A field of 2 or 3 is the level itself; 0 and 1 both give 0.
    return level > 1 ? level : 0;
}

}  // namespace unt
