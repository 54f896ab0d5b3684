#pragma once

#include <compare>
#include <cstdint>

#include "GEO/semicircle.h"
#include "GLO/solid.h"

namespace bin {
class istream;
class ostream;
}  // namespace bin

namespace doc {
class Input_t;
class Output_t;
}  // namespace doc

namespace thr {
class Stack_t;
}  // namespace thr

namespace geo {

class Grid_t;
class PositionWithAlt_t;
struct Datum_t;
struct PosDescriptor_t;

// A place on the earth: WGS 84 latitude and longitude, in semicircles.
//
// The latitude is always between the poles. Whatever would move it beyond throws
// base::except::OutOfRange_t and changes nothing. Every longitude is valid.
class Position_t {
public:
    Position_t() = default;
    Position_t(Semicircle_t latitude, Semicircle_t longitude);
    explicit Position_t(const glo::Vector3_t& vector);  // from the earth's centre, of any length
    explicit Position_t(const PositionWithAlt_t& position);
    // Reads a text as a grid writes it, and throws what the grid does.
    Position_t(const PosDescriptor_t& descriptor, const Datum_t& datum, const Grid_t& grid);
    PosDescriptor_t Descriptor(const Datum_t& datum, const Grid_t& grid) const;
    static Position_t FromDegrees(double latitude, double longitude);

    Semicircle_t Lat() const { return mLatitude; }
    Semicircle_t Lon() const { return mLongitude; }
    double LatDegrees() const { return DegreesFromSemicircles(mLatitude); }
    double LonDegrees() const { return DegreesFromSemicircles(mLongitude); }
    double LatRadians() const { return RadiansFromSemicircles(mLatitude); }
    double LonRadians() const { return RadiansFromSemicircles(mLongitude); }

    void Lat(Semicircle_t latitude);
    void Lon(Semicircle_t longitude) { mLongitude = longitude; }
    // Brings the angle into one turn first: a latitude of 350° is -10°, one of 100° throws.
    void LatDegrees(double latitude) { Lat(SemicirclesFromDegrees(latitude)); }
    void LonDegrees(double longitude) { mLongitude = SemicirclesFromDegrees(longitude); }
    void LatRadians(double latitude) { Lat(SemicirclesFromRadians(latitude)); }
    void LonRadians(double longitude) { mLongitude = SemicirclesFromRadians(longitude); }

    // The vector from the earth's centre, of length 1: x points to 0° 0°, z to the north pole.
    glo::Vector3_t Cartesian() const;

    friend bool operator==(const Position_t&, const Position_t&) = default;

private:
    Semicircle_t mLatitude = 0;
    Semicircle_t mLongitude = 0;
};

// Latitude and longitude in radians, as datums and grids compute with them.
struct FloatPosition_t {
    double latitude = 0;
    double longitude = 0;

    Position_t RadToSemi() const;
};

// A distance along the ground in semicircles of a great circle: about a centimetre each.
class Semidiff_t {
public:
    constexpr Semidiff_t(std::uint32_t semicircles = 0) : mSemicircles(semicircles) {}
    Semidiff_t(const Position_t& a, const Position_t& b);

    constexpr std::uint32_t Semicircles() const { return mSemicircles; }
    constexpr double Meters() const { return mSemicircles * gcMetersPerSemicircle; }

    friend auto operator<=>(const Semidiff_t&, const Semidiff_t&) = default;

private:
    std::uint32_t mSemicircles;
};

// Metres along the great circle. Beyond 18.5 km the earth's flattening is allowed for.
double Distance(const Position_t& a, const Position_t& b);

// What the flattening adds to the angle between two places, in radians. Takes the sines of their
// latitudes and the angle.
double Perturbation(double sinLatitudeA, double sinLatitudeB, double angle);

// The directions north and east, of length 1, at the place that a vector of length 1 points to.
void NorthEast(const glo::Vector3_t& place, glo::Vector3_t& north, glo::Vector3_t& east);

// Stored as latitude and longitude, 32 bits each. A latitude beyond a pole sets badbit, and
// whatever cannot be read leaves the position as it was.
bin::ostream& operator<<(bin::ostream& out, const Position_t& position);
bin::istream& operator>>(bin::istream& in, Position_t& position);
doc::Output_t& operator<<(doc::Output_t& out, const Position_t& position);
doc::Input_t& operator>>(doc::Input_t& in, Position_t& position);

thr::Stack_t& operator<<(thr::Stack_t& stack, const Position_t& position);
thr::Stack_t& operator>>(thr::Stack_t& stack, Position_t& position);
thr::Stack_t& operator<<(thr::Stack_t& stack, const Semidiff_t& distance);
thr::Stack_t& operator>>(thr::Stack_t& stack, Semidiff_t& distance);

}  // namespace geo

// A position as the map engine holds it. Its latitude may be anything.
struct scposn_type {
    geo::Semicircle_t lat;
    geo::Semicircle_t lon;

    static scposn_type cvt(const geo::Position_t& position) {
        return {position.Lat(), position.Lon()};
    }
    operator geo::Position_t() const { return {lat, lon}; }  // throws beyond the poles

    friend bool operator==(const scposn_type&, const scposn_type&) = default;
};
