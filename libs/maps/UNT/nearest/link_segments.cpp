/*
 * Breaks the lines of a link into segments and hands them to a visitor in order, with running line
 * and mark counts, until it answers false or the lines run out.
 */
#include "UNT/nearest/link_segments.h"

#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/road/links/link_lines.h"

namespace unt {

std::uint32_t LinkSegment_t::LengthTo(const scposn_type& point) const {
    return mdb_seglen(point.lon - from.lon, point.lat - from.lat, cos_lat);
}

Status_t ForEachLinkSegment(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                            std::uint16_t mode,
                            const std::function<bool(const LinkSegment_t&)>& visit) {
    LinkSegment_t segment;
    for (auto step = MDB_get_lnk_1st_line;; step = MDB_get_lnk_next_line, ++segment.line_ndx) {
        // The usual way out: after the last line the step's status is returned.
        UNT_TRY(step(wa, link, line, mode | shape_mode::gcKeepExtraBits));
        const std::vector<scposn_type>& points = line.shape.points;
        segment.one_way = line.one_way;
        if (!points.empty()) {
            // Halving before adding keeps the sum from overflowing.
            segment.cos_lat = CosOfLatitude((points.front().lat >> 1) + (points.back().lat >> 1));
        }
        for (std::size_t i = 0; i < points.size(); ++i) {
            // The first point only primes `to`; its wrapped `seg_ndx` is never visited.
            segment.from = std::exchange(segment.to, Unmarked(points[i]));
            segment.seg_ndx = i - 1;
            if (i > 0 && !visit(segment)) {
                return Status_t::Ok;
            }
            // Counted after the visit, so a segment's `marks` leaves out its own end point.
            segment.marks += IsSegmentPoint(points[i]) ? 1 : 0;
        }
    }
}

Status_t ReadLinkSegments(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                          std::uint16_t mode, std::vector<LinkSegment_t>& segments) {
    segments.clear();
    const Status_t status = ForEachLinkSegment(wa, link, line, mode, [&](const LinkSegment_t& s) {
        segments.push_back(s);
        return true;
    });
    // NotFound only means that the lines ran out.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

}  // namespace unt
