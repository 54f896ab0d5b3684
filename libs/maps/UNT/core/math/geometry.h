#pragma once

#include <cstdint>

#include "UNT/core/box.h"
#include "UNT/core/math/fixed_point.h"

// Geometry on an earth that is taken as flat around the places in question.
//
// Distances are in semicircles of latitude, about 107 to a metre: a difference of longitudes is
// shrunk by the cosine of the latitude (`cosLat`, in Q31), and Pythagoras does the rest.
namespace unt {

// The cosine by which differences of longitude are shrunk. It is never 0, because it is divided by.
std::int32_t CosOfLatitude(std::int32_t lat);

// As `cosLat` it leaves a difference as long as it is.
inline constexpr std::int32_t gcUnshrunk = gcQ31MinusOne;

// Distances

std::uint32_t mdb_seglen(std::int32_t dLon, std::int32_t dLat, std::int32_t cosLat);
std::uint32_t MDB_flat_dist(const scposn_type& p, const scposn_type& q);

// The third side of a right triangle; 0 when `side` is the longer.
std::uint32_t mdb_calc_alen(std::uint32_t hypotenuse, std::uint32_t side);

// The distance to the nearest edge or corner. Inside the box that is the nearer of the west and
// east edges, and so not 0.
std::uint32_t MDB_min_dst_to_bbx(const scposn_type& position, const MDB_bbox_type& box);
// The distance to the farthest corner.
std::uint32_t MDB_max_dst_to_bbx(const scposn_type& position, const MDB_bbox_type& box);

// Boxes around places. Their latitudes end at the poles.

// Near a pole, where the circle would take a quarter turn to each side or more, the box is only
// `radius` wide to each side.
MDB_bbox_type MDB_calc_srch_bbox(const scposn_type& centre, std::uint32_t radius,
                                 std::int32_t cosLat);
void MDB_expand_bbox(std::uint32_t distance, MDB_bbox_type& box);
// Cuts the box down to what lies in the box around the circle. Near a pole it stays as it is.
void MDB_tighten_bbx(MDB_bbox_type& box, const scposn_type& centre, std::int32_t cosLat,
                     std::uint32_t radius);

// The box around every way from p to q that is at most `width` long, with a margin and without
// regard to the poles. When no way is that short, the box of the two points.
MDB_bbox_type MDB_calc_rough_bbox(const scposn_type& p, const scposn_type& q, std::int32_t width);

// Segments

// The point that lies `distance` from p on the way to q, and q at the most.
scposn_type MDB_find_point_along_segment(const scposn_type& p, const scposn_type& q,
                                         std::uint32_t distance);

// Finds the point of the segment a-b that is nearest to `position`, and answers how far it is.
std::uint32_t mdb_nearest_segpnt(const scposn_type& a, const scposn_type& b,
                                 const scposn_type& position, scposn_type& nearest,
                                 std::int32_t cosLat);

enum class Rotation_t { Right = 0, Left = 1, Straight = 2 };

// How the way from p1 over p2 to p3 turns.
Rotation_t FindRotationDirection(const scposn_type& p1, const scposn_type& p2,
                                 const scposn_type& p3);

// Whether the segments a-b and c-d cross or touch. Two on one line never do.
bool mdb_line_segment_intersect(const scposn_type& a, const scposn_type& b, const scposn_type& c,
                                const scposn_type& d);

// Whether p3 lies on the line from p1 to p2 or to the right of it. By the plain numbers: not across
// the 180° meridian.
bool MDB_get_side(const scposn_type& p1, const scposn_type& p2, const scposn_type& p3);

bool MDB_is_pos_in_circle(const scposn_type& position, const scposn_type& centre,
                          std::uint32_t radius);
bool MDB_do_circle_and_line_intersect(const scposn_type& p, const scposn_type& q,
                                      const scposn_type& centre, std::uint32_t radius);

// The heading of the way from one position to another: clockwise from north, with 2^32 for a full
// turn.
std::int32_t HeadingOf(const scposn_type& from, const scposn_type& to, std::int32_t cosLat);

enum class Direction_t : std::uint8_t {
    None = 1,
    North,
    NorthEast,
    East,
    SouthEast,
    South,
    SouthWest,
    West,
    NorthWest,
};

Direction_t mdb_determine_1way_dir(const scposn_type& from, const scposn_type& to);

namespace Mdb::Segment {

// The value `part` of `whole` along the way from a to b, and b at the most.
std::int32_t InterpolateLinearly(std::int32_t a, std::int32_t b, std::uint32_t part,
                                 std::uint32_t whole);

}  // namespace Mdb::Segment

}  // namespace unt
