/*
 * Measures distances, builds boxes and relates points to segments, all on offsets whose east part
 * is shrunk by a cosine of latitude. Most functions first turn two positions into such an offset,
 * work in the plane, and divide by the same cosine to get back to a longitude. That cosine must
 * not be 0, which is why it is mostly taken from CosOfLatitude. Products are formed in 64 bits,
 * and boxes give way to simpler answers where the division would reach a quarter turn.
 */
#include "UNT/core/math/geometry.h"

#include <algorithm>
#include <cstdlib>

namespace unt {

namespace {

// A step east and north, both in the unit of distances.
struct Offset_t {
    std::int32_t x;
    std::int32_t y;

    // gcUnshrunk is -1 in Q31, which only flips the sign of x before it is squared. gcQ31One would
    // lose a unit: 5 × gcQ31One >> 31 is 4.
    std::uint32_t Length() const { return mdb_seglen(x, y, gcUnshrunk); }
};

Offset_t OffsetBetween(const scposn_type& from, const scposn_type& to, std::int32_t cosLat) {
    return {mdb_fxd_mul_s32(to.lon - from.lon, cosLat), to.lat - from.lat};
}

std::int32_t Middle(std::int32_t a, std::int32_t b) {
    // Halving first keeps the sum within 32 bits. Two odd numbers of the same sign lose a unit:
    // the middle of 3 and 5 comes out as 3.
    return a / 2 + b / 2;
}

// The shorter way round.
std::uint32_t Apart(std::int32_t a, std::int32_t b) {
    // The absolute value is taken in 64 bits because half a turn, 2^31, has no positive form in
    // 32.
    return static_cast<std::uint32_t>(std::abs(std::int64_t{a - b}));
}

// On a tie `a` wins here, and `b` in Farther.
std::int32_t Nearer(std::int32_t to, std::int32_t a, std::int32_t b) {
    return Apart(to, a) <= Apart(to, b) ? a : b;
}

std::int32_t Farther(std::int32_t to, std::int32_t a, std::int32_t b) {
    return Apart(to, a) > Apart(to, b) ? a : b;
}

// Cuts towards 0. `whole` must not be 0, and a `part` within `whole` keeps the result within
// `value`; both callers check this first.
std::int32_t Share(std::int64_t value, std::int64_t part, std::int64_t whole) {
    return static_cast<std::int32_t>(value * part / whole);
}

// Asks whether radius / cosLat would reach a quarter turn, without dividing. With the least
// cosine, 1, the product is 0 and the answer is yes for every radius.
bool TakesQuarterTurn(std::uint32_t radius, std::int32_t cosLat) {
    return std::int64_t{radius} >= mdb_fxd_mul_s32(gcQuarterTurn - 1, cosLat);
}

// Half the width and half the height of the ellipse whose foci lie `foci` apart, and whose points
// are `width` away from both together.
Offset_t EllipseExtent(const Offset_t& foci, std::int32_t width) {
    constexpr std::int32_t cLeastDistanceWithDirection = 256;
    const auto distance = static_cast<std::int32_t>(foci.Length());
    const std::int32_t major = width / 2;
    // Foci this close give no usable direction. The circle over the long axis contains the
    // ellipse, so nothing is cut off.
    if (distance < cLeastDistanceWithDirection) {
        return {major, major};
    }
    const auto minor = static_cast<std::int32_t>(mdb_calc_alen(width, distance) / 2);
    const std::int32_t cosine = mdb_fxd_div_s32(foci.x, distance);
    const std::int32_t sine = mdb_fxd_div_s32(foci.y, distance);
    // The half width of a turned ellipse is the root of (major × cosine)² + (minor × sine)²; for
    // the half height the two change places. With foci (3000, 4000) apart and a width of 13000,
    // major is 6500 and minor 6000, which gives about 6185 by 6325.
    const auto extent = [=](std::int32_t ofMajor, std::int32_t ofMinor) {
        return static_cast<std::int32_t>(
            Offset_t{mdb_fxd_mul_s32(major, ofMajor), mdb_fxd_mul_s32(minor, ofMinor)}.Length());
    };
    return {extent(cosine, sine), extent(sine, cosine)};
}

}  // namespace

std::int32_t CosOfLatitude(std::int32_t lat) {
    const std::int32_t cosine = mdb_fxd_cos_s32(lat);
    // With 0, mdb_fxd_div_s32 would answer 0 / 0 with gcQ31One, almost half a turn. With 1, an
    // offset of 0 stays 0.
    return cosine != 0 ? cosine : 1;
}

std::uint32_t mdb_seglen(std::int32_t dLon, std::int32_t dLat, std::int32_t cosLat) {
    // The sign goes before the shift, which rounds down: at a cosine of 1/2, 3 gives 1 but -3
    // would give -2, and the length would depend on the direction.
    const std::int64_t x = std::int64_t{dLon < 0 ? -dLon : dLon} * cosLat >> 31;
    const std::int64_t y = dLat;
    // Each square can reach 2^62, and their sum 2^63 fits only the unsigned type.
    return mdb_fxd_sqrt_u64(static_cast<std::uint64_t>(x * x) + static_cast<std::uint64_t>(y * y));
}

std::uint32_t MDB_flat_dist(const scposn_type& p, const scposn_type& q) {
    // The cosine halfway between the latitudes makes the distance the same from either end.
    return mdb_seglen(q.lon - p.lon, q.lat - p.lat, CosOfLatitude((p.lat + q.lat) >> 1));
}

std::uint32_t mdb_calc_alen(std::uint32_t hypotenuse, std::uint32_t side) {
    // The unsigned difference below would wrap around.
    if (side > hypotenuse) {
        return 0;
    }
    return mdb_fxd_sqrt_u64(std::uint64_t{hypotenuse} * hypotenuse - std::uint64_t{side} * side);
}

std::uint32_t MDB_min_dst_to_bbx(const scposn_type& position, const MDB_bbox_type& box) {
    const scposn_type corner{Nearer(position.lat, box.north, box.south),
                             Nearer(position.lon, box.east, box.west)};
    // Tested first, so a position inside the box is measured to its west or east edge, even when
    // the north or south edge is closer.
    if (box.south <= position.lat && position.lat <= box.north) {
        const std::int64_t dLon = Apart(position.lon, corner.lon);
        return static_cast<std::uint32_t>(dLon * CosOfLatitude(position.lat) >> 31);
    }
    if (box.SpansLon(position.lon)) {
        return Apart(position.lat, corner.lat);
    }
    return MDB_flat_dist(position, corner);
}

std::uint32_t MDB_max_dst_to_bbx(const scposn_type& position, const MDB_bbox_type& box) {
    return MDB_flat_dist(position, {Farther(position.lat, box.north, box.south),
                                    Farther(position.lon, box.east, box.west)});
}

MDB_bbox_type MDB_calc_srch_bbox(const scposn_type& centre, std::uint32_t radius,
                                 std::int32_t cosLat) {
    const std::int64_t north = std::int64_t{centre.lat} + radius;
    const std::int64_t south = std::int64_t{centre.lat} - radius;
    // The cap keeps a radius of 2^31 or more from turning negative in the cast.
    auto halfWidth = static_cast<std::int32_t>(std::min<std::uint32_t>(radius, gcEastmost));
    // Below a quarter turn the quotient cannot saturate, so the widened half stays a true width.
    if (!TakesQuarterTurn(radius, cosLat)) {
        halfWidth = mdb_fxd_div_s32(halfWidth, cosLat);
    }
    return {.north = static_cast<std::int32_t>(std::min<std::int64_t>(north, gcNorthPole)),
            .east = centre.lon + halfWidth,
            .south = static_cast<std::int32_t>(std::max<std::int64_t>(south, gcSouthPole)),
            .west = centre.lon - halfWidth};
}

void MDB_expand_bbox(std::uint32_t distance, MDB_bbox_type& box) {
    const std::int32_t cosLat = CosOfLatitude(Middle(box.south, box.north));
    const MDB_bbox_type upper = MDB_calc_srch_bbox(box.NE(), distance, cosLat);
    const MDB_bbox_type lower = MDB_calc_srch_bbox(box.SW(), distance, cosLat);
    // Each corner's box gives only its two outer edges. Both use the cosine of the middle
    // latitude, so the box grows equally to the west and east.
    box = {upper.north, upper.east, lower.south, lower.west};
}

void MDB_tighten_bbx(MDB_bbox_type& box, const scposn_type& centre, std::int32_t cosLat,
                     std::uint32_t radius) {
    // There the search box is only `radius` wide to each side, and cutting down to it would lose
    // places that lie within the circle.
    if (!TakesQuarterTurn(radius, cosLat)) {
        box = MDB_combine_bbxs(box, MDB_calc_srch_bbox(centre, radius, cosLat));
    }
}

MDB_bbox_type MDB_calc_rough_bbox(const scposn_type& p, const scposn_type& q, std::int32_t width) {
    constexpr std::int32_t cMargin = 512;
    const MDB_bbox_type ends =
        MDB_add_bbxs({p.lat, p.lon, p.lat, p.lon}, {q.lat, q.lon, q.lat, q.lon});
    // Counted from the west edge of the common box, the middle does not depend on which of the two
    // points is the eastern one.
    const scposn_type centre{Middle(p.lat, q.lat), ends.west + (ends.east - ends.west) / 2};
    const std::int32_t cosLat = CosOfLatitude(centre.lat);
    const Offset_t foci = OffsetBetween(p, q, cosLat);
    // Past this check the ways are longer than the gap between the foci, as EllipseExtent needs
    // for its short axis.
    if (std::int64_t{foci.Length()} >= width) {
        return ends;
    }
    const Offset_t extent = EllipseExtent(foci, width);
    const std::int32_t halfHeight = extent.y + cMargin;
    // The margin is added after the widening, so it is 512 units of longitude at every latitude.
    const std::int32_t halfWidth = mdb_fxd_div_s32(extent.x, cosLat) + cMargin;
    return {centre.lat + halfHeight, centre.lon + halfWidth, centre.lat - halfHeight,
            centre.lon - halfWidth};
}

scposn_type MDB_find_point_along_segment(const scposn_type& p, const scposn_type& q,
                                         std::uint32_t distance) {
    const std::uint32_t length = MDB_flat_dist(p, q);
    return {Mdb::Segment::InterpolateLinearly(p.lat, q.lat, distance, length),
            Mdb::Segment::InterpolateLinearly(p.lon, q.lon, distance, length)};
}

std::uint32_t mdb_nearest_segpnt(const scposn_type& a, const scposn_type& b,
                                 const scposn_type& position, scposn_type& nearest,
                                 std::int32_t cosLat) {
    const Offset_t segment = OffsetBetween(a, b, cosLat);
    const Offset_t toPosition = OffsetBetween(a, position, cosLat);
    const std::int64_t length = segment.Length();
    const std::int64_t product =
        std::int64_t{segment.x} * toPosition.x + std::int64_t{segment.y} * toPosition.y;
    // The distance from a to the foot of the perpendicular. A segment without length gets 0 and so
    // ends up at a.
    const std::int64_t along = length != 0 ? product / length : 0;

    scposn_type found = along <= 0 ? a : b;
    if (0 < along && along < length) {
        // With a cosine of 1/2, a at (0, 0), b at (400, 600) and the position at (230, 220), the
        // segment is 300 east and 400 north, 500 long. The product 125000 gives 250 along, half
        // the way, so the point is (200, 300) and the distance 50.
        found = {a.lat + Share(segment.y, along, length),
                 a.lon + mdb_fxd_div_s32(Share(segment.x, along, length), cosLat)};
    }
    const std::uint32_t distance =
        mdb_seglen(found.lon - position.lon, found.lat - position.lat, cosLat);
    // Written last, so `nearest` may be the same object as one of the inputs.
    nearest = found;
    return distance;
}

Rotation_t FindRotationDirection(const scposn_type& p1, const scposn_type& p2,
                                 const scposn_type& p3) {
    // The two halves of a cross product with longitude as x. No cosine is needed, since shrinking
    // all longitudes alike does not change which side is greater.
    const std::int64_t left = std::int64_t{p2.lon - p1.lon} * (p3.lat - p2.lat);
    const std::int64_t right = std::int64_t{p2.lat - p1.lat} * (p3.lon - p2.lon);
    return left == right  ? Rotation_t::Straight
           : left > right ? Rotation_t::Left
                          : Rotation_t::Right;
}

bool mdb_line_segment_intersect(const scposn_type& a, const scposn_type& b, const scposn_type& c,
                                const scposn_type& d) {
    // An end that lies on the other line is Straight and differs from Left and Right, so a touch
    // counts. On one common line all four are Straight, and the answer is no.
    return FindRotationDirection(a, b, c) != FindRotationDirection(a, b, d) &&
           FindRotationDirection(c, d, a) != FindRotationDirection(c, d, b);
}

bool MDB_get_side(const scposn_type& p1, const scposn_type& p2, const scposn_type& p3) {
    const std::int64_t lat = p1.lat;
    const std::int64_t lon = p1.lon;
    return (p3.lon - lon) * (p2.lat - lat) >= (p3.lat - lat) * (p2.lon - lon);
}

bool MDB_is_pos_in_circle(const scposn_type& position, const scposn_type& centre,
                          std::uint32_t radius) {
    return MDB_flat_dist(centre, position) <= radius;
}

bool MDB_do_circle_and_line_intersect(const scposn_type& p, const scposn_type& q,
                                      const scposn_type& centre, std::uint32_t radius) {
    scposn_type nearest;
    // The ends are measured as in MDB_is_pos_in_circle, with a cosine of their own. Only the inner
    // part relies on the one at the centre.
    return MDB_is_pos_in_circle(p, centre, radius) || MDB_is_pos_in_circle(q, centre, radius) ||
           mdb_nearest_segpnt(p, q, centre, nearest, CosOfLatitude(centre.lat)) <= radius;
}

std::int32_t HeadingOf(const scposn_type& from, const scposn_type& to, std::int32_t cosLat) {
    const std::int32_t east = mdb_fxd_mul_s32(cosLat, to.lon - from.lon);
    // With west as the x axis, atan2 counts clockwise from west; a quarter turn less makes it from
    // north. Due north gives 0, due west minus a quarter turn, and two equal positions give 0 as
    // well.
    return mdb_fxd_atan2_s32(-east, to.lat - from.lat) - gcQuarterTurn;
}

Direction_t mdb_determine_1way_dir(const scposn_type& from, const scposn_type& to) {
    using enum Direction_t;
    constexpr Direction_t directions[] = {West, NorthWest, North, NorthEast,
                                          East, SouthEast, South, SouthWest};
    constexpr std::uint32_t cOctant = gcQuarterTurn / 2;

    const Offset_t move = OffsetBetween(from, to, CosOfLatitude(Middle(from.lat, to.lat)));
    if (move.x == 0 && move.y == 0) {
        return None;
    }
    const auto clockwiseFromWest = static_cast<std::uint32_t>(mdb_fxd_atan2_s32(-move.x, move.y));
    // Half an octant is added so that each direction sits in the middle of its sector: north is
    // (2^30 + 2^28) / 2^29 = 2. Slightly south of west the unsigned sum wraps to a small number
    // and gives West again.
    return directions[(clockwiseFromWest + cOctant / 2) / cOctant];
}

std::int32_t Mdb::Segment::InterpolateLinearly(std::int32_t a, std::int32_t b, std::uint32_t part,
                                               std::uint32_t whole) {
    // A `whole` of 0 always ends up at `b`, so it is never divided by.
    return part < whole ? a + Share(b - a, part, whole) : b;
}

}  // namespace unt
