/*
 * Decides where a run along the track probes for roads, and which points it may pass over.
 * PlanStep() turns one point into a probe with a heading and, behind a segment's end, counts the
 * points dealt with along with it. LookAhead() then uses the link that was found to skip points
 * while the track stays beside it. Both only read the points and compare positions after masking
 * them to the map's resolution.
 */
#include "RTE/tracks/steps.h"

#include <algorithm>
#include <vector>

#include "UNT/core/math/geometry.h"
#include "UNT/core/math/headings.h"
#include "UNT/nearest/lines/line_info.h"
#include "UNT/road/links/link_lines.h"

namespace unt::trk {
namespace {

using enum PointKind_t;

// Indices off the track coincide with nothing, so callers need not check them.
bool Coincide(const trk_wa_t& wa, Index_t a, Index_t b, std::uint8_t resolution) {
    return std::min(a, b) >= 0 && std::max(a, b) < wa.Count() &&
           Masked(wa.points[a], resolution) == Masked(wa.points[b], resolution);
}

// A segment's end is followed by a point off the road and the start of the next segment. That may
// go back the way the track came. Otherwise its first points are passed over, up to a mark.
Status_t CountPointsBehindEnd(const trk_wa_t& wa, Index_t end, std::uint8_t resolution,
                              Index_t& count) {
    const Index_t start = end + 2;
    const Index_t repeated = Coincide(wa, start, start + 1, resolution) ? 1 : 0;
    // With the end at 10 and the start at 12, point 13 is compared with 9, or 14 with 8 if the
    // start is there twice. On a match the count is 2, for points 11 and 12.
    if (Coincide(wa, start + 1 + repeated, end - 1 - repeated, resolution)) {
        count = start - end;
        return Status_t::Ok;
    }
    // A mark at 15 behind an end at 10 gives a count of 5, so the mark itself is included.
    for (Index_t mark = start + 1; mark < wa.Count(); ++mark) {
        if ((wa.points[mark].lat & gcEndsScan) != 0 || wa.Is(mark, SegmentEnd)) {
            count = mark - end;
            return Status_t::Ok;
        }
    }
    return Status_t::Failure;
}

Status_t ReadLinesOf(trk_wa_t& wa, const MDB_rte_goal_type& goal,
                     std::vector<MDB_uline_type>& lines) {
    MDB_work_area_type* tile = nullptr;
    MDB_ulnk_hdr_type link;
    MDB_uline_type line;
    UNT_TRY(wa.roads.OpenTile(goal.map_id, tile));
    UNT_TRY(ReadLink(*tile, goal.net_ofs, link));
    return ForEachLinkLine(*tile, link, line, shape_mode::gcAllPoints, [&](auto) {
        lines.push_back(line);
        return Status_t::Ok;
    });
}

// Beyond the ends of a line one is not beside it.
bool LiesBeside(const scposn_type& point, std::span<const MDB_uline_type> lines,
                std::uint32_t radius) {
    const std::int32_t cosLat = CosOfLatitude(point.lat);
    const MDB_bbox_type box = MDB_calc_srch_bbox(point, radius, cosLat);
    return std::ranges::any_of(lines, [&](const MDB_uline_type& line) {
        MDB_nrst_linfo_type nearest;
        return MDB_get_nrst_linfo(point, cosLat, &box, line, nearest) && nearest.dist <= radius &&
               nearest.seg_pos == SegmentPlace_t::Between;
    });
}

}  // namespace

Status_t PlanStep(const trk_wa_t& wa, Index_t at, std::uint8_t resolution, Step_t& step) {
    const scposn_type& point = wa.points[at];
    const Index_t behind = wa.Count() - 1 - at;
    // Two points must follow: the one off the road and the start of the next segment.
    const bool endsSegment = wa.Is(at, SegmentEnd) && behind >= 2;
    if (behind > 0 && !endsSegment && !wa.Is(at, Via)) {
        const scposn_type& next = wa.points[at + 1];
        step = {{Midpoint(point, next, resolution), HeadingOf(point, next)},
                MDB_flat_dist(point, next)};
        return Status_t::Ok;
    }
    const std::uint8_t heading = calc_back_angle(wa.points, at, at - 1) + gcHalfTurn;
    // Assigning the whole step also resets what an earlier call left in it.
    step = {{Masked(point, resolution), heading}};
    if (wa.Is(at, Via)) {
        step.via = at;
    }
    // With just two points behind the end no segment goes on, so it is probed like the last point,
    // without a via.
    if (!endsSegment || behind == 2) {
        return Status_t::Ok;
    }
    step.via = at + 1;
    step.is_at_segment_end = true;
    step.allows_lookahead = wa.Is(at + 2, SegmentStart);
    return step.allows_lookahead ? CountPointsBehindEnd(wa, at, resolution, step.passed_over)
                                 : Status_t::Ok;
}

Index_t LookAhead(trk_wa_t& wa, Index_t from, const MDB_rte_goal_type& goal,
                  std::uint8_t resolution) {
    constexpr int cLeastBend = 16;

    std::vector<MDB_uline_type> lines;
    // A link that cannot be read only means that no point is skipped.
    if (ReadLinesOf(wa, goal, lines) != Status_t::Ok) {
        return from;
    }
    std::optional<std::uint8_t> course;
    Index_t at = from;
    for (; at + 2 < wa.Count(); ++at) {
        if (at > from && (wa.Is(at, SegmentEnd) || wa.Is(at, Via))) {
            break;
        }
        // Two equal points have no heading between them, so the course stays as it was.
        if (Coincide(wa, at, at + 1, resolution)) {
            continue;
        }
        const std::uint8_t heading = HeadingOf(wa.points[at], wa.points[at + 1]);
        // Each bend is measured against the stretch before it, not the first one: headings 0, 10,
        // 20 and 30 all pass.
        if (course && (AngleBetween(heading, *course) >= cLeastBend ||
                       !LiesBeside(wa.points[at], lines, SnapRadiusOf(wa.req)))) {
            break;
        }
        course = heading;
    }
    // Stopping at 9 yields 8. Stopping at `from` itself must not yield a point before it.
    return std::max(from, at - 1);
}

}  // namespace unt::trk
