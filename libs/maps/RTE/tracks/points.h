#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "GEO/position.h"

// The points of a recorded track. Headings are in 1/256 of a turn, clockwise from north.
namespace unt::trk {

using Points_t = std::span<const scposn_type>;
using Index_t = std::ptrdiff_t;  // of a point; -1 lies before the first

// The low bits of a point's latitude tell what it is.
enum class PointKind_t : std::int32_t { Plain = 0, SegmentEnd = 4, SegmentStart = 8, Via = 12 };
inline constexpr std::int32_t gcKindBits = 12;
inline constexpr std::int32_t gcEndsScan = 16;  // the points behind a segment's end count again

constexpr PointKind_t KindOf(const scposn_type& point) {
    return static_cast<PointKind_t>(point.lat & gcKindBits);
}

// Clears the low six bits of both coordinates, which moves the position by 0.6 m at most.
constexpr scposn_type PointAt(const scposn_type& position, PointKind_t kind = PointKind_t::Plain) {
    constexpr std::int32_t cKept = ~63;
    return {(position.lat & cKept) | static_cast<std::int32_t>(kind), position.lon & cKept};
}

// Keeps so many of the top bits of each coordinate.
scposn_type Masked(const scposn_type& point, std::uint8_t bits);

// Of the two masked points, by the shorter way round the earth.
scposn_type Midpoint(const scposn_type& p, const scposn_type& q, std::uint8_t bits);

std::uint8_t mdb_cmpt_angle(std::int32_t dLon, std::int32_t dLat, std::int32_t cosLat);
std::uint8_t HeadingOf(const scposn_type& from, const scposn_type& to);

// From point `at` back to the last one up to `from` that lies elsewhere. Where the track has none,
// it is against the way on.
std::uint8_t calc_back_angle(Points_t points, Index_t at, Index_t from);

}  // namespace unt::trk
