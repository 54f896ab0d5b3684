#pragma once

#include <cstdint>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

namespace unt {

// A line at a crossing.
struct MDB_nrst_xline_type {
    std::uint32_t feature_ref = gcNone;
    std::uint32_t net_ofs = gcNone;
    std::uint32_t label_ref = gcNone;
    scposn_type prev_pnt{gcUnsetLat, 0}, next_pnt{gcUnsetLat, 0};  // unset where the line ends
    std::uint16_t pnt_ndx = 0;
    std::uint16_t line_type = 0;
    std::uint8_t side = 0, one_way = 0;  // as in MDB_nrst_linfo_type
};

struct MDB_nrst_xinfo_type {
    scposn_type xpnt{};
    std::uint32_t dist = gcNone;
    std::vector<MDB_nrst_xline_type> lines;  // by type, then by reference
};

enum class CrossingMode_t : std::uint8_t {
    SharedPoints = 0,
    SecondPass = 1,      // and then the same roads at the most detailed level
    GivenBaseLine = 2,   // the caller's line in place of the nearest
    SharedPointsB = 3,   // the same as 0
    InsideSegments = 4,  // lines may also cross between their points
};

// On the nearest line, the crossing that is nearest to the position, with at most `most` of the
// lines that meet there. NotFound when there is none, or a road meets only itself.
Status_t MDB_get_nrst_xlines(MDB_work_area_type& wa, const scposn_type& position,
                             MDB_uline_type& baseLine, MDB_uline_type& otherLine,
                             std::uint16_t mode, MDB_nrst_xinfo_type& crossing, std::uint16_t most,
                             CrossingMode_t how);

}  // namespace unt
