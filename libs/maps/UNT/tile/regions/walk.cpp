/*
 * Picks the level and box of a search, then steps through the regions of that level that meet the
 * box. The walk keeps its place as one region number per level in `lvl_cur_rgn`. A level takes
 * siblings up to the last child, then has the level above advance to its next parent, so a parent
 * outside the box drops its children unread.
 */
#include "UNT/tile/regions/walk.h"

#include "UNT/core/math/geometry.h"
#include "UNT/tile/regions/region.h"

namespace unt {
namespace {

// With 24, 20 and 16 bits below a highest level of 14, asking for 19 gives 16. So does asking for
// 1, because the loop ends before `max_lvl`.
int LevelFor(const TreFields_t& tre, std::uint8_t bits) {
    int chosen = tre.min_lvl;
    for (int level = tre.min_lvl; level < tre.max_lvl; ++level) {
        if (tre.HasOwnFeatures(level)) {
            chosen = level;
            if (tre.lvl_rsltn[level] <= bits) {
                break;
            }
        }
    }
    return chosen;
}

// Levels without features use up no step. When the levels run out first, the last one found stays.
int Stepped(const TreFields_t& tre, int chosen, int step) {
    const int direction = step > 0 ? 1 : -1;
    for (int level = chosen + direction; step != 0 && level >= 0 && level <= gcHighestLevel;
         level += direction) {
        if (tre.HasOwnFeatures(level)) {
            chosen = level;
            step -= direction;
        }
    }
    return chosen;
}

// Childless parents are passed over. NotFound from the level above is handed on and ends this
// level too.
Status_t FirstChildOfNextParent(MDB_work_area_type& wa, std::size_t level, std::uint16_t& child) {
    do {
        UNT_TRY(mdb_get_nxt_rgn(wa, level + 1));
    } while (wa.cur_rgn_child == 0);
    child = wa.cur_rgn_child;
    return Status_t::Ok;
}

Status_t NextNumber(MDB_work_area_type& wa, std::size_t level, std::uint16_t& next) {
    const std::uint16_t last = wa.lvl_cur_rgn[level];
    if (last != 0) {
        // Looking for parents, or a caller's own reads, can leave another region current, and
        // `cur_rgn_last` must be that of `last`.
        UNT_TRY(LoadRegion(wa, last, false));
    }
    const bool goesOnWithSibling = last != 0 ? !wa.cur_rgn_last : level == wa.max_lvl;
    if (goesOnWithSibling) {
        // After 65535 this wraps to 0, which the check at the end turns into Failure.
        next = last + 1;
    } else {
        UNT_TRY(FirstChildOfNextParent(wa, level, next));
    }
    // Parents that shared their children could make the walk run nearly for ever.
    return next > last ? Status_t::Ok : Status_t::Failure;
}

}  // namespace

std::uint8_t MDB_set_rsltn(MDB_work_area_type& wa, std::uint8_t bits, int step) {
    wa.cur_lvl = Stepped(wa, LevelFor(wa, bits), step);
    return wa.lvl_rsltn[wa.cur_lvl];
}

void MDB_set_srch_bbox(MDB_work_area_type& wa, const scposn_type& centre, std::uint32_t outer,
                       std::uint32_t inner) {
    const std::int32_t cosLat = CosOfLatitude(centre.lat);
    wa.srch_bbox = MDB_calc_srch_bbox(centre, outer, cosLat);
    wa.skip_bbox = inner > 0 ? MDB_calc_srch_bbox(centre, inner, cosLat) : MDB_invalid_bbox;
}

Status_t MDB_get_1st_rgn(MDB_work_area_type& wa, std::uint16_t& region) {
    wa.rgn_fltr_mask = 0;
    mdb_reset_srch_wa(wa);
    return MDB_get_nxt_rgn(wa, region);
}

Status_t MDB_get_nxt_rgn(MDB_work_area_type& wa, std::uint16_t& region) {
    UNT_TRY(mdb_get_nxt_rgn(wa, wa.cur_lvl));
    region = wa.cur_rgn;
    return Status_t::Ok;
}

// Each level asks the one above for its next parent, so the walk descends only where it must.
Status_t mdb_get_nxt_rgn(MDB_work_area_type& wa, std::size_t level) {
    while (level <= wa.max_lvl && wa.lvl_1st_subdiv[level] == 0) {
        ++level;
    }
    if (level > wa.max_lvl) {
        return Status_t::NotFound;
    }
    while (true) {
        std::uint16_t region = 0;
        UNT_TRY(NextNumber(wa, level, region));
        // Noted before the tests, so that a rejected region is not tried again.
        wa.lvl_cur_rgn[level] = region;
        UNT_TRY(LoadRegion(wa, region, false));
        if (!mdb_bbox_in_search_bbox(wa.cur_rgn_bbox, wa)) {
            continue;
        }
        // The table of classes may leave out the first regions, whose children can have any.
        if (wa.rgn_fltr_mask == 0 || region < wa.ext_ofs_1st_subdiv) {
            return Status_t::Ok;
        }
        UNT_TRY(LoadRegion(wa, region, true));
        if ((wa.cur_rgn_pieces.rgn_class_mask & wa.rgn_fltr_mask) != 0) {
            return Status_t::Ok;
        }
    }
}

}  // namespace unt
