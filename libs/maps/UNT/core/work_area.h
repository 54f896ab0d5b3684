#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "UNT/core/box.h"
#include "UNT/core/filter.h"
#include "UNT/core/region_state.h"
#include "UNT/core/subfile_fields.h"
#include "UNT/core/text/srt_work_area.h"
#include "UNT/road/nod_work_area.h"
#include "UNT/side/dem_work_area.h"

namespace unt {

class HostIntf_t;
struct MDB_uline_type;
struct MDB_upnt_type;
struct MDB_work_area_type;

// Says that features of a type lie only in regions whose class mask has a certain bit.
struct MDB_rgn_fltr_type {
    std::uint16_t type = 0;
    std::uint8_t cls_bit = 0;
    std::uint32_t sub_mask = 0;

    friend bool operator==(const MDB_rgn_fltr_type&, const MDB_rgn_fltr_type&) = default;
};

// Types of one kind of feature.
struct TypeList_t {
    std::vector<std::uint16_t> types;      // ascending
    std::vector<std::uint32_t> sub_masks;  // for each type; bit n stands for subtype n
    std::vector<MDB_rgn_fltr_type> fltrs;
};

// All types that the tile has at one level.
struct MDB_flist_cache_type : TypeList_t {
    std::optional<std::uint8_t> level;  // none while nothing is cached
};

// Called now and then by a long search, which it cancels by answering false.
using SearchProgress_t = bool (*)(std::uint8_t, std::uint8_t, void* data);

// May supply the line of the road reference that was read last, in place of the tile. It clears
// `isHandled` for a link that it leaves to the tile.
using LinkGeometryHook_t = Status_t (*)(MDB_work_area_type&, MDB_uline_type&, std::uint16_t mode,
                                        bool& isHandled, void* data);

// How far the walk over the regions and the iteration over their features have come.
struct WalkState_t {
    PerLevel_t<std::uint16_t> lvl_cur_rgn{};
    std::uint32_t pnt_cursor = 0, line_cursor = 0, area_cursor = 0;  // feature references
};

// What the caller wants to see of the tile.
struct SearchFields_t : WalkState_t {
    std::uint8_t cur_lvl = 0;
    MDB_bbox_type srch_bbox = gcWorldBox;
    MDB_bbox_type skip_bbox = MDB_invalid_bbox;  // what lies wholly inside is passed over
    mpl::Filter_t pnt_fltr, line_fltr, area_fltr;
    const mpl::Filter_t* fltr_ptr = nullptr;  // one of the three filters, while an iteration steps
    std::uint32_t rgn_fltr_mask = 0;          // unless 0, the region classes that are wanted

    std::uint8_t map_func_flags = 0;  // switches on point types that are hidden otherwise
    bool bldg_hgt_fltr_on = false;    // hides buildings below `bldg_hgt_min`
    std::uint32_t bldg_hgt_min = 0;

    SearchProgress_t prg_cb = nullptr;
    void* prg_data = nullptr;
    LinkGeometryHook_t lnk_geo_cb = nullptr;
    void* lnk_geo_data = nullptr;

    // Asked first for each point of a nearest search that has an input; false skips the point.
    bool (*pnt_fltr_cb)(MDB_work_area_type& wa, const MDB_upnt_type& point, void* data) = nullptr;
    void* pnt_fltr_data = nullptr;

    bool IsCancelled() const { return prg_cb != nullptr && !prg_cb(0, 0, prg_data); }
};

// All that the engine knows of one open tile, and where its readers stand. The caller owns it and
// hands it to every call; one thread at a time may use it.
//
// A copy shares the open files and loaded tables with its original, so the two belong to one
// thread. Either may be closed first. For another thread, open the tile again.
struct MDB_work_area_type : TreFields_t,
                            RgnFields_t,
                            LblFields_t,
                            NetFields_t,
                            RegionState_t,
                            SearchFields_t {
    std::string map_name;
    std::string srt_name;  // empty: no sort file
    HostIntf_t* user_hndl = nullptr;
    std::uint32_t map_id = 0;
    MDB_bbox_type map_bbox;

    MDB_nod_wa_type nod_wa;
    MDB_srt_wa_tag_type srt_wa;
    MDB_dem_wa_type dem_wa;

    MDB_flist_cache_type area_flist, line_flist, pnt_flist;

    bool IsOpen() const { return MDB_fopen_chk(tre_file); }
    bool HasRoutingGraph() const { return MDB_fopen_chk(nod_wa.nod_file); }
};

// For callers that keep a work area in one place and use it again. Otherwise none of these
// functions is needed to make, copy or let go of one.
void MDB_init_work_area(MDB_work_area_type& wa);
void MDB_copy_work_area(MDB_work_area_type& to, const MDB_work_area_type& from);
inline void MDB_create_work_area(MDB_work_area_type& wa) {
    MDB_init_work_area(wa);
}
inline void MDB_destroy_work_area(MDB_work_area_type& wa) {
    MDB_init_work_area(wa);
}

inline void MDB_init_flist_cache(MDB_flist_cache_type& cache) {
    cache = {};
}
inline void mdb_cleanup_flist_cache(MDB_flist_cache_type& cache) {
    cache = {};
}

// The next walk or iteration starts from the beginning.
inline void mdb_reset_srch_wa(MDB_work_area_type& wa) {
    static_cast<WalkState_t&>(wa) = {};
}

}  // namespace unt
