/*
 * Does the arithmetic of rectangles on the globe in whole semicircles, where longitudes wrap round
 * and latitudes stop at the poles. Whether a longitude lies in a box is told by its eastward
 * distance from the west edge, not by its size, so boxes across the 180° meridian work too. The
 * edge getters go through Existing(), which throws for an empty box, so methods that accept empty
 * ones test for that first. Union() and Intersect() build on the overlap tests.
 */
#include "GEO/box.h"

#include <algorithm>
#include <limits>

#include "DOC/input.h"
#include "DOC/output.h"
#include "GEO/impl/box_stream.h"
#include "GEO/polyline.h"
#include "THR/stack.h"

namespace geo {

namespace {

// Adds in 64 bits, because a large distance could overflow 32 bits before the cap applies.
Semicircle_t TowardsNorthPole(Semicircle_t latitude, const Semidiff_t& distance) {
    const std::int64_t moved = std::int64_t{latitude} + distance.Semicircles();
    return static_cast<Semicircle_t>(std::min<std::int64_t>(gcMaxLat, moved));
}

Semicircle_t TowardsSouthPole(Semicircle_t latitude, const Semidiff_t& distance) {
    return -TowardsNorthPole(-latitude, distance);
}

}  // namespace

Box_t::Box_t(const Position_t& centre, const Semidiff_t& halfWidth, const Semidiff_t& halfHeight)
    : mIsEmpty(false) {
    InitBox(centre, halfWidth, halfHeight);
}

Box_t::Box_t(const Polyline_t& polyline) {
    for (auto point = polyline.begin(); point != polyline.end(); ++point) {
        // The first point is paired with itself, which gives a box without extent and covers a
        // line of one point. No points leave the box empty.
        Box_t segment(point == polyline.begin() ? *point : point[-1], *point);
        segment.Minimize();
        *this = Union(segment);
    }
}

const Box_t& Box_t::Existing() const {
    if (mIsEmpty) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return *this;
}

std::uint32_t Box_t::Height() const {
    // Unsigned, since from pole to pole is half a turn, which a signed difference cannot hold.
    return static_cast<std::uint32_t>(North()) - static_cast<std::uint32_t>(South());
}

void Box_t::Size(std::uint32_t& height, std::uint32_t& width) const {
    height = Height();
    width = Width();
}

Position_t Box_t::Center() const {
    // Half the extent is added to an edge, as the mean of 170° and -170° would be 0° and not 180°.
    return {geo::East(South(), Height() / 2), geo::East(West(), Width() / 2)};
}

void Box_t::InitBox(const Position_t& centre, const Semidiff_t& halfWidth,
                    const Semidiff_t& halfHeight) {
    mNorthEast = {TowardsNorthPole(centre.Lat(), halfHeight),
                  geo::East(centre.Lon(), halfWidth.Semicircles())};
    mSouthWest = {TowardsSouthPole(centre.Lat(), halfHeight),
                  geo::West(centre.Lon(), halfWidth.Semicircles())};
}

void Box_t::Expand(const Semidiff_t& byLatitude, const Semidiff_t& byLongitude) {
    // In 64 bits, so that a full turn shows: 20° grown by 350° to both sides makes 720°. Width()
    // also throws for an empty box before an edge has moved.
    const std::uint64_t width = Width() + 2 * std::uint64_t{byLongitude.Semicircles()};
    mNorthEast.Lat(TowardsNorthPole(North(), byLatitude));
    mSouthWest.Lat(TowardsSouthPole(South(), byLatitude));
    if (width <= std::numeric_limits<std::uint32_t>::max()) {
        mNorthEast.Lon(geo::East(East(), byLongitude.Semicircles()));
        mSouthWest.Lon(geo::West(West(), byLongitude.Semicircles()));
        return;
    }
    // All the way round: the edges meet opposite the mean of the two longitudes.
    const Semicircle_t middle = geo::East(West(), static_cast<std::uint32_t>(East())) / 2;
    mSouthWest.Lon(geo::East(middle, 1u << 31));
    // One semicircle short of the west edge, which must be set by now. Equal edges would be a
    // single meridian, not a full turn.
    mNorthEast.Lon(geo::West(West(), 1));
}

void Box_t::Minimize() {
    if (mIsEmpty) {
        return;
    }
    if (North() < South()) {
        const Semicircle_t north = South();
        mSouthWest.Lat(North());
        mNorthEast.Lat(north);
    }
    // With west -170° and east 170° the width is 340° and the other way 20°, so they trade places.
    // At exactly 180° they stay.
    if (EastwardDistance(East(), West()) < Width()) {
        const Semicircle_t east = West();
        mSouthWest.Lon(East());
        mNorthEast.Lon(east);
    }
}

Box_t Box_t::Union(const Box_t& other) const {
    if (mIsEmpty || other.mIsEmpty) {
        return mIsEmpty ? other : *this;
    }
    const Semicircle_t north = std::max(North(), other.North());
    const Semicircle_t south = std::min(South(), other.South());
    const auto box = [&](Semicircle_t west, Semicircle_t east) {
        return Box_t({north, east}, {south, west});
    };
    if (HasLongitudesOf(other) && other.HasLongitudesOf(*this)) {
        const bool isSame = West() == other.West() && East() == other.East();
        return isSame ? box(West(), East()) : box(gcMinLon, gcMaxLon);
    }
    if (LonOverlaps(other)) {
        // For 0° to 20° and 10° to 30°, this box holds 10°, so its own west edge 0° is the outer
        // one; it does not hold 30°, so that becomes the east edge.
        return box(HasLongitude(other.West()) ? West() : other.West(),
                   HasLongitude(other.East()) ? East() : other.East());
    }
    // Compares the two gaps. On a tie the result starts at the other's west edge, so swapping the
    // boxes can change it.
    const bool isShorterEastward =
        EastwardDistance(East(), other.West()) < EastwardDistance(other.East(), West());
    return isShorterEastward ? box(West(), other.East()) : box(other.West(), East());
}

Box_t Box_t::Intersect(const Box_t& other) const {
    if (!Overlaps(other)) {
        return {};
    }
    const Semicircle_t north = std::min(North(), other.North());
    const Semicircle_t south = std::max(South(), other.South());
    if (HasLongitudesOf(other) && other.HasLongitudesOf(*this)) {
        return {{north, East()}, {south, West()}};
    }
    return {{north, HasLongitude(other.East()) ? other.East() : East()},
            {south, HasLongitude(other.West()) ? other.West() : West()}};
}

bool Box_t::HasLongitude(Semicircle_t longitude) const {
    // In a box from 170° to -170°, 175° is 5° from the west edge, within the width of 20°, while
    // 0° is 190° from it.
    return EastwardDistance(West(), longitude) <= Width();
}

// Does not mean that the other arc lies inside: -100° to 100° holds 90° and -90°, but not 180°
// between them.
bool Box_t::HasLongitudesOf(const Box_t& other) const {
    return HasLongitude(other.West()) && HasLongitude(other.East());
}

bool Box_t::Contains(const Position_t& position) const {
    return !mIsEmpty && South() <= position.Lat() && position.Lat() <= North() &&
           HasLongitude(position.Lon());
}

bool Box_t::Contains(const Box_t& other) const {
    return !other.mIsEmpty && Contains(other.mNorthEast) && Contains(other.mSouthWest);
}

bool Box_t::Overlaps(const Box_t& other) const {
    // LonOverlaps() comes first: it is false for an empty box, so no edge is asked for that would
    // throw.
    return LonOverlaps(other) && South() <= other.North() && other.South() <= North();
}

bool Box_t::LonOverlaps(const Box_t& other) const {
    // Of two arcs that meet, one begins within the other.
    return !mIsEmpty && !other.mIsEmpty &&
           (HasLongitude(other.West()) || other.HasLongitude(West()));
}

bool Box_t::Equals(const Box_t& other) const {
    return !mIsEmpty && !other.mIsEmpty && mNorthEast == other.mNorthEast &&
           mSouthWest == other.mSouthWest;
}

bin::ostream& operator<<(bin::ostream& out, const Box_t& box) {
    return impl::WriteBox(out, box);
}

bin::istream& operator>>(bin::istream& in, Box_t& box) {
    return impl::ReadBox<Position_t>(in, box, [&] { return in.fail(); });
}

doc::Output_t& operator<<(doc::Output_t& out, const Box_t& box) {
    out.Stream() << box;
    return out;
}

doc::Input_t& operator>>(doc::Input_t& in, Box_t& box) {
    in.Stream() >> box;
    return in;
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const Box_t& box) {
    if (!box.empty()) {
        stack << box.SW() << box.NE();
    }
    // The flag goes on last to come off first, and tells the reader whether corners lie beneath
    // it.
    return stack << box.empty();
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Box_t& box) {
    bool isEmpty = true;
    stack >> isEmpty;
    if (isEmpty) {
        box = Box_t();
        return stack;
    }
    Position_t northEast;
    Position_t southWest;
    stack >> northEast >> southWest;
    box = {northEast, southWest};
    return stack;
}

}  // namespace geo
