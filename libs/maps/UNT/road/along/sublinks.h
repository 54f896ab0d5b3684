#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

// A sublink is a part of a link, in either direction, at the most detailed level. `line` is only
// room to work in, and `mode` a shape_mode that asks for all points.
namespace unt {

struct MDB_sublink_type {
    static constexpr std::uint16_t cOneSegment = 0xFFFF;  // as `start_line`: both ends lie on one

    // The first and the last point of the link's lines that the sublink passes.
    std::uint16_t start_line = 0, end_line = 0;
    std::uint16_t start_pnt = 0, end_pnt = 0;
    std::uint32_t len_lvl = 0;  // its length, above four bits for the level
    MDB_bbox_type bbox;
    // Where the sublink meets the link, for an end that lies off it.
    scposn_type start_posn{gcUnsetLat, 0}, end_posn{gcUnsetLat, 0};

    std::uint32_t Length() const { return len_lvl >> 4; }
};

using SublinkEnds_t = std::array<scposn_type, 2>;

namespace sublink_flag {
inline constexpr std::uint32_t gcForwards = 1u << 6;  // of the whole link
inline constexpr std::uint32_t gcWholeLink = 1u << 7;
}  // namespace sublink_flag

// The sublink between the points that are nearest to two positions.
Status_t MDB_get_sublink(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                         std::uint32_t linkId, const SublinkEnds_t& ends, std::uint32_t flags,
                         MDB_sublink_type& sublink);

// The sublink between two segment points, whose positions `ends` gets. Failure when the link lacks
// one.
Status_t MDB_get_sublink_aseg_idxs(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                                   std::uint32_t linkId,
                                   const std::array<std::uint16_t, 2>& segmentPoints,
                                   SublinkEnds_t& ends, MDB_sublink_type& sublink);

// The sublink between two routing nodes at `ends`. For a node that is gcNone the position counts. A
// node that is not on the link gives a sublink of zeros.
Status_t MDB_get_sublink_nodes(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                               std::uint32_t linkId, const SublinkEnds_t& ends,
                               const std::array<std::uint32_t, 2>& nodes,
                               MDB_sublink_type& sublink);

// The points from the lower segment point to the higher one. Failure when the two are the same,
// when the link lacks one, or when `points` is not empty.
Status_t MDB_get_link_aseg_line(MDB_work_area_type& wa, std::uint32_t linkId, std::uint16_t from,
                                std::uint16_t to, bool keepMarks, std::vector<scposn_type>& points);

}  // namespace unt
