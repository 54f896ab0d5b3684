#pragma once

#include <vector>

#include "GEO/box.h"
#include "GEO/polyline.h"
#include "GLO/optional.h"

// The shapes of user data: each place may have an altitude, in metres.
namespace geo {

class PositionWithAlt_t {
public:
    PositionWithAlt_t() = default;
    explicit PositionWithAlt_t(const Position_t& position,
                               const glo::Optional_t<double>& altitude = {})
        : mPosition(position), mAltitude(altitude) {}
    PositionWithAlt_t(Semicircle_t latitude, Semicircle_t longitude,
                      const glo::Optional_t<double>& altitude = {})
        : mPosition(latitude, longitude), mAltitude(altitude) {}

    const Position_t& Position() const { return mPosition; }
    Semicircle_t Lat() const { return mPosition.Lat(); }
    Semicircle_t Lon() const { return mPosition.Lon(); }
    const glo::Optional_t<double>& Altitude() const { return mAltitude; }

    friend bool operator==(const PositionWithAlt_t&, const PositionWithAlt_t&) = default;

private:
    Position_t mPosition;
    glo::Optional_t<double> mAltitude;
};

// Corners with altitudes; geo::Box_t knows what can be done with boxes.
class BoxWithAlt_t {
public:
    BoxWithAlt_t() = default;  // an empty one
    BoxWithAlt_t(const PositionWithAlt_t& northEast, const PositionWithAlt_t& southWest)
        : mIsEmpty(false), mNorthEast(northEast), mSouthWest(southWest) {}
    explicit BoxWithAlt_t(const Box_t& box);

    bool empty() const { return mIsEmpty; }
    // Throws base::except::OutOfRange_t for an empty box.
    const PositionWithAlt_t& NE() const { return Existing().mNorthEast; }
    const PositionWithAlt_t& SW() const { return Existing().mSouthWest; }

private:
    const BoxWithAlt_t& Existing() const;

    bool mIsEmpty = true;
    PositionWithAlt_t mNorthEast;
    PositionWithAlt_t mSouthWest;
};

class PolylineWithAlt_t {
public:
    using const_iterator = std::vector<PositionWithAlt_t>::const_iterator;

    PolylineWithAlt_t() = default;
    explicit PolylineWithAlt_t(const Polyline_t& polyline);

    void push_back(const PositionWithAlt_t& point) { mPoints.push_back(point); }
    const_iterator begin() const { return mPoints.begin(); }
    const_iterator end() const { return mPoints.end(); }
    std::size_t size() const { return mPoints.size(); }
    bool empty() const { return mPoints.empty(); }
    const PositionWithAlt_t& operator[](std::size_t index) const { return mPoints[index]; }

private:
    std::vector<PositionWithAlt_t> mPoints;
};

// Stored as the position, a byte that tells whether there is an altitude, and then that. What
// cannot be read leaves its target as it was.
bin::ostream& operator<<(bin::ostream& out, const PositionWithAlt_t& position);
bin::istream& operator>>(bin::istream& in, PositionWithAlt_t& position);

// In documents with an old header, zeros fill the place of an altitude that is not known.
doc::Output_t& operator<<(doc::Output_t& out, const PositionWithAlt_t& position);
doc::Input_t& operator>>(doc::Input_t& in, PositionWithAlt_t& position);

// Stored as a geo::Box_t and a geo::Polyline_t are.
bin::ostream& operator<<(bin::ostream& out, const BoxWithAlt_t& box);
bin::istream& operator>>(bin::istream& in, BoxWithAlt_t& box);
doc::Output_t& operator<<(doc::Output_t& out, const BoxWithAlt_t& box);
doc::Input_t& operator>>(doc::Input_t& in, BoxWithAlt_t& box);
doc::Output_t& operator<<(doc::Output_t& out, const PolylineWithAlt_t& polyline);
doc::Input_t& operator>>(doc::Input_t& in, PolylineWithAlt_t& polyline);

}  // namespace geo
