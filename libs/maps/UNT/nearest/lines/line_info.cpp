/*
 * Finds where a line comes nearest to a position and describes that place: distance, point,
 * segment, side and direction of travel. Every search goes over the line's segments, passing by
 * those outside a box if there is one, and hands each approach to a visitor that keeps the best.
 * The searches differ only in that choice: the plain one takes the nearest, while those with a
 * bearing prefer a segment of a one-way line that runs roughly that way. Describe then turns the
 * chosen approach into the answer.
 */
#include "UNT/nearest/lines/line_info.h"

#include <algorithm>
#include <cstdlib>

#include "UNT/core/math/geometry.h"

namespace unt {
namespace {

constexpr std::int32_t cEighthTurn = gcQuarterTurn / 2;

struct Approach_t {
    std::uint32_t dist = gcNone;
    std::size_t segment = 0;
    scposn_type point{};
};

// Each segment's longitudes go the short way round.
bool SegmentMeets(const MDB_bbox_type& box, const scposn_type& a, const scposn_type& b) {
    // The direction decides which end is the western edge. Taking the smaller longitude instead
    // would stretch the box of a segment across the 180th meridian round the whole earth.
    const bool goesEast = b.lon - a.lon >= 0;
    return MDB_bbxs_ovrlp(box, {.north = std::max(a.lat, b.lat),
                                .east = goesEast ? b.lon : a.lon,
                                .south = std::min(a.lat, b.lat),
                                .west = goesEast ? a.lon : b.lon});
}

template <typename Visit>
void ForEachApproach(const scposn_type& position, std::int32_t cosLat, const MDB_bbox_type* box,
                     const std::vector<scposn_type>& points, Visit visit) {
    // Written as i + 1 so that an empty line gives no segment; size() - 1 would wrap.
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        if (box == nullptr || SegmentMeets(*box, points[i], points[i + 1])) {
            Approach_t next{.segment = i};
            next.dist = mdb_nearest_segpnt(points[i], points[i + 1], position, next.point, cosLat);
            visit(next);
        }
    }
}

// False for an approach that is none.
bool Describe(const MDB_uline_type& line, const Approach_t& approach, const scposn_type& position,
              MDB_nrst_linfo_type& info) {
    // Replaces all of `info`, so the line's own data is there even when the answer is false, and
    // nothing remains of an earlier line.
    info = {.feature_ref = line.shape.feature_ref,
            .net_ofs = line.net_ofs,
            .label_ref = line.shape.label_ref,
            .line_type = line.shape.type,
            .line_subtype = line.shape.subtype,
            .one_way = line.one_way ? gcOneWayUndetermined : gcTwoWay};
    if (approach.dist == gcNone) {
        return false;
    }
    info.dist = approach.dist;
    info.nrst_pnt = approach.point;
    info.seg_ndx = approach.segment;
    info.seg_start = line.shape.points[approach.segment];
    info.seg_end = line.shape.points[approach.segment + 1];
    info.side = MDB_get_side(info.seg_start, info.seg_end, position);
    // Four points make segments 0 to 2, and 2 + 2 == 4 marks the last. Only the line's two outer
    // ends are First and Last; a point where two segments meet is Between.
    const bool isLast = approach.segment + 2 == line.shape.points.size();
    info.seg_pos = approach.segment == 0 && approach.point == info.seg_start ? SegmentPlace_t::First
                   : isLast && approach.point == info.seg_end                ? SegmentPlace_t::Last
                                                              : SegmentPlace_t::Between;
    return true;
}

// The nearest of the eight points of the compass, roughly.
std::int32_t RoughHeading(const scposn_type& from, const scposn_type& to, std::int32_t cosLat) {
    // In 64 bits, so that doubling can't overflow below.
    const std::int64_t east = mdb_fxd_mul_s32(to.lon - from.lon, cosLat), north = to.lat - from.lat;
    int eighths = north > 0 ? 1 : 3;
    // Less than half as far east as north counts as north: 30 east and 100 north gives 0, but 80
    // and 100 gives 1, the north-east. A segment without length also gives 0.
    if (2 * std::abs(east) <= std::abs(north)) {
        eighths = north >= 0 ? 0 : 4;
    } else if (2 * std::abs(north) <= std::abs(east)) {
        eighths = 2;
    }
    return (east < 0 ? -eighths : eighths) * cEighthTurn;
}

bool IsWithin(std::int32_t difference, std::int32_t limit) {
    // The most negative value has no positive counterpart, so the lowest bit is set before the
    // sign is turned. That costs at most one unit: -8 counts as 7.
    return (difference < 0 ? -(difference | 1) : difference) < limit;
}

}  // namespace

bool MDB_get_nrst_linfo(const scposn_type& position, std::int32_t cosLat, const MDB_bbox_type* box,
                        const MDB_uline_type& line, MDB_nrst_linfo_type& info) {
    const std::vector<scposn_type>& points = line.shape.points;
    Approach_t nearest;
    // Callers know the direction as that of the first segment that had one and was nearest so far.
    Direction_t direction = Direction_t::None;
    ForEachApproach(position, cosLat, box, points, [&](const Approach_t& next) {
        // Of segments equally near, the first one stays.
        if (next.dist < nearest.dist) {
            nearest = next;
            if (line.one_way && direction == Direction_t::None) {
                direction = mdb_determine_1way_dir(points[next.segment], points[next.segment + 1]);
            }
        }
    });
    const bool isFound = Describe(line, nearest, position, info);
    // Must follow Describe, which sets its own value for a one-way line.
    info.one_way = line.one_way ? static_cast<std::uint8_t>(direction) : gcTwoWay;
    return isFound;
}

bool MDB_get_nrst_linfo_brg_lmt(const scposn_type& position, std::int32_t bearing,
                                std::int32_t cosLat, std::int32_t radius,
                                const MDB_uline_type& line, MDB_nrst_linfo_type& info,
                                std::int32_t limit) {
    const std::vector<scposn_type>& points = line.shape.points;
    const MDB_bbox_type box = MDB_calc_srch_bbox(position, radius, cosLat);
    Approach_t nearest, nearestAhead;
    ForEachApproach(position, cosLat, &box, points, [&](const Approach_t& next) {
        if (std::int64_t{next.dist} > radius) {
            return;
        }
        nearest = next.dist < nearest.dist ? next : nearest;
        // Kept apart from the nearest of all: where a one-way line doubles back, a segment at 15
        // metres that runs with the bearing wins over one at 10 metres against it. Lines open both
        // ways have no such choice and fall back on the nearest.
        if (line.one_way && next.dist < nearestAhead.dist &&
            IsWithin(bearing - RoughHeading(points[next.segment], points[next.segment + 1], cosLat),
                     limit)) {
            nearestAhead = next;
        }
    });
    return Describe(line, nearestAhead.dist != gcNone ? nearestAhead : nearest, position, info);
}

bool MDB_get_nrst_linfo_brg(const scposn_type& position, std::int32_t bearing, std::int32_t cosLat,
                            std::int32_t radius, const MDB_uline_type& line,
                            MDB_nrst_linfo_type& info) {
    // Three eighths of a turn is 135 degrees, so a road at a right angle to the bearing still
    // counts as going that way.
    return MDB_get_nrst_linfo_brg_lmt(position, bearing, cosLat, radius, line, info,
                                      3 * cEighthTurn);
}

}  // namespace unt
