#pragma once

#include <cstdint>

#include "GEO/position.h"

namespace geo {

class BoxWithAlt_t;
class Polyline_t;

// A rectangle of latitudes and longitudes, its edges included; or an empty one, which a new box is.
//
// It runs eastward from its west to its east edge, so a box whose east edge has the smaller number
// crosses the 180° meridian. Edges, corners and extents of an empty box do not exist: asking for
// them throws base::except::OutOfRange_t.
class Box_t {
public:
    Box_t() = default;
    Box_t(const Position_t& northEast, const Position_t& southWest)
        : mIsEmpty(false), mNorthEast(northEast), mSouthWest(southWest) {}
    // A box around a centre. The longitude extent comes first, as in InitBox().
    Box_t(const Position_t& centre, const Semidiff_t& halfWidth, const Semidiff_t& halfHeight);
    // A box around all points; from one to the next it takes the shorter way.
    explicit Box_t(const Polyline_t& polyline);
    explicit Box_t(const BoxWithAlt_t& box);

    bool empty() const { return mIsEmpty; }
    const Position_t& NE() const { return Existing().mNorthEast; }
    const Position_t& SW() const { return Existing().mSouthWest; }
    Semicircle_t North() const { return NE().Lat(); }
    Semicircle_t South() const { return SW().Lat(); }
    Semicircle_t East() const { return NE().Lon(); }
    Semicircle_t West() const { return SW().Lon(); }

    std::uint32_t Height() const;
    std::uint32_t Width() const { return EastwardDistance(West(), East()); }
    void Size(std::uint32_t& height, std::uint32_t& width) const;
    Position_t Center() const;

    // Sets both corners around a centre, at most to the poles. The longitude extent comes first,
    // unlike in Expand(). An empty box stays empty: use the constructor above to make a new one.
    void InitBox(const Position_t& centre, const Semidiff_t& halfWidth,
                 const Semidiff_t& halfHeight);
    // Moves all edges outwards, at most to the poles and once round the earth. The height comes
    // first here.
    void Expand(const Semidiff_t& byLatitude, const Semidiff_t& byLongitude);
    // Sorts corners that were given in any order, taking the shorter way round the earth. An empty
    // box stays so.
    void Minimize();

    // The smallest box around both; between two that lie apart it takes the shorter way.
    Box_t Union(const Box_t& other) const;
    // What both boxes cover. Two that meet on both sides of the earth have two places in common:
    // then it keeps this box's longitudes.
    Box_t Intersect(const Box_t& other) const;

    // An empty box contains, overlaps and equals nothing, not even another empty one.
    bool Contains(const Position_t& position) const;
    bool Contains(const Box_t& other) const;  // looks at its corners only
    bool Overlaps(const Box_t& other) const;
    bool LonOverlaps(const Box_t& other) const;
    bool Equals(const Box_t& other) const;

private:
    const Box_t& Existing() const;
    bool HasLongitude(Semicircle_t longitude) const;
    bool HasLongitudesOf(const Box_t& other) const;

    bool mIsEmpty = true;
    Position_t mNorthEast;
    Position_t mSouthWest;
};

// What a spatial index keeps of a box. Unlike those of a Box_t, its edges are not checked.
struct BoundingBox_t {
    Semicircle_t north = 0;
    Semicircle_t east = 0;
    Semicircle_t south = 0;
    Semicircle_t west = 0;

    BoundingBox_t() = default;
    BoundingBox_t(Semicircle_t north, Semicircle_t east, Semicircle_t south, Semicircle_t west)
        : north(north), east(east), south(south), west(west) {}
    explicit BoundingBox_t(const Box_t& box)  // throws for an empty one
        : BoundingBox_t(box.North(), box.East(), box.South(), box.West()) {}

    friend bool operator==(const BoundingBox_t&, const BoundingBox_t&) = default;
};

// Stored as a byte that is 1 for an empty box, and for others the north-east and the south-west
// corner after it.
bin::ostream& operator<<(bin::ostream& out, const Box_t& box);
bin::istream& operator>>(bin::istream& in, Box_t& box);
doc::Output_t& operator<<(doc::Output_t& out, const Box_t& box);
doc::Input_t& operator>>(doc::Input_t& in, Box_t& box);

thr::Stack_t& operator<<(thr::Stack_t& stack, const Box_t& box);
thr::Stack_t& operator>>(thr::Stack_t& stack, Box_t& box);

}  // namespace geo
