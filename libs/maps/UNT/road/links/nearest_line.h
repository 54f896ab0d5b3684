#pragma once

#include <cstdint>

#include "UNT/core/box.h"
#include "UNT/core/bytes.h"

namespace unt {

// Values of `one_way`. Those between gcOneWayUndetermined and gcTwoWay are the codes of
// mdb_determine_1way_dir().
inline constexpr std::uint8_t gcOneWayUndetermined = 1;
inline constexpr std::uint8_t gcTwoWay = 10;

// Where on a line, or on a segment, the nearest point lies.
enum class SegmentPlace_t : std::uint8_t { First = 0, Between = 1, Last = 2 };

// A line, and its segment and point that are nearest to a position.
struct MDB_nrst_linfo_type {
    std::uint32_t feature_ref = gcNone;
    std::uint32_t net_ofs = gcNone;
    std::uint32_t label_ref = gcNone;  // gcNone when its link has the labels
    scposn_type seg_start{}, seg_end{};
    std::uint16_t seg_ndx = 0;
    std::uint16_t line_type = 0;
    std::uint8_t line_subtype = 0;
    std::uint8_t side = 0;  // of the segment, on which the position lies
    std::uint8_t one_way = 0;
    SegmentPlace_t seg_pos = SegmentPlace_t::First;
    std::uint32_t dist = gcNone;
    scposn_type nrst_pnt{};
    std::uint8_t access_match = 0;  // 0: open to the vehicle; 1: to others; 2: to none, or unknown
    bool name_mismatch = false;
    bool avoided = false;
};

using MDB_nrst_line_type = MDB_nrst_linfo_type;

}  // namespace unt
