#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

// The segment of a road that is nearest to a position. `mode` is a shape_mode that asks for all
// points.
namespace unt {

// Finds the nearest segment among the lines of the link `result.net_ofs`, at resolution 24.
// `feature_ref` gets the line's index in the link. Of equally near segments it takes the earlier.
Status_t MDB_get_lnk_xref(MDB_work_area_type& wa, const scposn_type& position, MDB_uline_type& line,
                          std::uint16_t mode, MDB_nrst_linfo_type& result);

struct MDB_nrst_aseg_type {
    std::uint16_t seg_pnt_cnt = 0;  // the number of the last segment point before
    SegmentPlace_t aseg_pos = SegmentPlace_t::Between;  // at that one, at the next, or between them
};

// Works like MDB_get_lnk_xref(), but of equally near segments it takes the later, and `seg_pos` is
// never First. `segmentPoint` may be null.
Status_t MDB_get_lnk_xref_aseg(MDB_work_area_type& wa, const scposn_type& position,
                               MDB_uline_type& line, std::uint16_t mode,
                               MDB_nrst_linfo_type& result, MDB_nrst_aseg_type* segmentPoint);

// Finds the nearest segment on the line `featureRef`, or if that is of another level on the lines
// that its link has at the current one; NotFound when there are none. `line` ends up as the line
// found. Format 1 only.
Status_t MDB_xref_line(MDB_work_area_type& wa, std::uint32_t featureRef,
                       const scposn_type& position, MDB_uline_type& line, std::uint16_t mode,
                       MDB_nrst_linfo_type& result);

}  // namespace unt
