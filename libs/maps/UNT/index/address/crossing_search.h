#pragma once

#include <span>
#include <vector>

#include "UNT/core/box.h"
#include "UNT/index/places/places.h"

// Finds where two streets of one tile meet.
namespace unt {

// What a crossing falls short in. The lower its key, the better it is.
namespace int_key {
inline constexpr std::uint8_t gcOtherLabel2 = 1 << 0;  // or the exact one was not asked for
inline constexpr std::uint8_t gcOtherLabel1 = 1 << 1;
inline constexpr std::uint8_t gcNoPlace = 1 << 2;  // none was asked for
inline constexpr std::uint8_t gcOtherPostalCode = 1 << 3;
inline constexpr std::uint8_t gcNoMatch = 0xFF;
}  // namespace int_key

struct MDB_dsrd_int_type {
    // A street is all links that have the body of its label.
    std::uint32_t lbl_id1 = gcNone, lbl_id2 = gcNone;
    std::vector<MDB_csc_type> csc_list = {};  // both must run through one of them
    std::uint32_t pcode_idx = gcNone;
    bool exact1 = false, exact2 = false;  // those that have the very label are better
    bool between_points = false;          // also where they cross without sharing a point
};

struct MDB_iinfo_type {
    std::uint8_t dir1 = 0xFF, dir2 = 0xFF;  // the Direction_t of a one-way street, or gcTwoWay
    std::uint8_t lbl_slot1 = 0xFF, lbl_slot2 = 0xFF;
    std::uint16_t line1 = 0xFFFF, line2 = 0xFFFF;  // among the link's lines
    std::uint32_t lbl_id1 = gcNone, lbl_id2 = gcNone;
    std::uint32_t lnk_ndx1 = gcNone, lnk_ndx2 = gcNone;

    // Of the first street.
    std::uint32_t city_idx = gcNone;
    std::uint16_t state_idx = 0xFFFF, cntry_idx = 0xFFFF;
    std::uint32_t pcode_idx = gcNone;
    bool side_b = false;  // has that city

    scposn_type posn{-1, -1};
    std::uint8_t skey = int_key::gcNoMatch;

    bool IsEmpty() const { return skey == int_key::gcNoMatch; }
};

// What a search remembers of a link of the street that has fewer, to pass it over unread.
struct CachedLink_t {
    bool filled = false;
    MDB_bbox_type box = {};  // invalid for a link that runs elsewhere
};

// Fills `results`, best first, with each position once. Links that carry both names are one road.
// NotFound when the tile has no street index.
//
// `linkCache` is room to work in, and links beyond it are read afresh each time. Without it the
// search makes room for all.
Status_t MDB_intrsctn_srch(MDB_work_area_type& wa, const MDB_dsrd_int_type& request,
                           std::span<MDB_iinfo_type> results,
                           std::span<CachedLink_t> linkCache = {});

// Turns a label into the form that it is sorted by: the code of a road shield becomes a letter at
// its end, and other control bytes become blanks.
void mdb_lbl2sortkey(std::span<char> text);

}  // namespace unt
