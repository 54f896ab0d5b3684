#pragma once

#include <cstdint>
#include <limits>

#include "GEO/position.h"

namespace geo {
class Box_t;
}

// The engine's positions (scposn_type) and boxes, in semicircles: 2^31 of them are 180 degrees.
namespace unt {

inline constexpr std::int32_t gcNorthPole = 1 << 30;
inline constexpr std::int32_t gcSouthPole = -gcNorthPole;
inline constexpr std::int32_t gcEastmost = std::numeric_limits<std::int32_t>::max();
inline constexpr std::int32_t gcWestmost = std::numeric_limits<std::int32_t>::min();

// Marks a position as not set.
inline constexpr std::int32_t gcUnsetLat = gcSouthPole - 1;

// Edges included. It runs eastward from `west` to `east`, so one whose `west` is the larger number
// crosses the 180° meridian.
struct MDB_bbox_type {
    std::int32_t north = 0;
    std::int32_t east = 0;
    std::int32_t south = 0;
    std::int32_t west = 0;

    static MDB_bbox_type cvt(const geo::Box_t& box);  // throws for an empty one
    operator geo::Box_t() const;                      // throws beyond the poles

    constexpr scposn_type NE() const { return {north, east}; }
    constexpr scposn_type SW() const { return {south, west}; }

    // How far `lon` lies east of the west edge, going round the earth if need be.
    constexpr std::uint32_t EastOfWestEdge(std::int32_t lon) const {
        return static_cast<std::uint32_t>(lon) - static_cast<std::uint32_t>(west);
    }
    constexpr std::uint32_t Width() const { return EastOfWestEdge(east); }
    constexpr bool SpansLon(std::int32_t lon) const { return EastOfWestEdge(lon) <= Width(); }

    // Compares the plain numbers: a box across the 180° meridian contains nothing.
    constexpr bool Contains(const scposn_type& p) const {
        return south <= p.lat && p.lat <= north && west <= p.lon && p.lon <= east;
    }

    friend bool operator==(const MDB_bbox_type&, const MDB_bbox_type&) = default;
};

// Lies beyond the south pole, so that nothing on earth overlaps it.
inline constexpr MDB_bbox_type MDB_invalid_bbox{gcUnsetLat, gcEastmost, gcUnsetLat, gcEastmost};
inline constexpr MDB_bbox_type gcWorldBox{gcNorthPole, gcEastmost, gcSouthPole, gcWestmost};

constexpr const MDB_bbox_type& MDB_get_invalid_bbox() {
    return MDB_invalid_bbox;
}

constexpr bool MDB_bbxs_are_equal(const MDB_bbox_type& a, const MDB_bbox_type& b) {
    return a == b;
}

// A shared edge is enough. Right across the 180° meridian.
constexpr bool MDB_bbxs_ovrlp(const MDB_bbox_type& a, const MDB_bbox_type& b) {
    if (a.south > b.north || a.north < b.south) {
        return false;
    }
    const bool aIsWider = a.Width() >= b.Width();
    const MDB_bbox_type& wide = aIsWider ? a : b;
    const MDB_bbox_type& narrow = aIsWider ? b : a;
    return wide.SpansLon(narrow.east) || wide.SpansLon(narrow.west);
}

// The box around both, by the plain numbers: not for boxes across the 180° meridian.
MDB_bbox_type MDB_add_bbxs(const MDB_bbox_type& a, const MDB_bbox_type& b);

// What two overlapping boxes have in common. Right across the 180° meridian.
MDB_bbox_type MDB_combine_bbxs(const MDB_bbox_type& a, const MDB_bbox_type& b);

}  // namespace unt
