#pragma once

#include <span>

#include "UNT/core/box.h"

namespace unt {

using SegmentEnds_t = std::span<const scposn_type, 2>;

// Where two segments cross, or one ends on the other. Two that share an end or lie on one line
// don't cross, and leave the latitude gcUnsetLat. The lowest bit of a latitude is disregarded.
bool mdb_segx_chk_unrounded(SegmentEnds_t a, SegmentEnds_t b, scposn_type& crossing);

// Works like mdb_segx_chk_unrounded(), and rounds the crossing to the 24 bits that maps have.
bool mdb_segx_chk(SegmentEnds_t a, SegmentEnds_t b, scposn_type& crossing);

}  // namespace unt
