/*
 * Converts places between integers, radians and unit vectors, measures how far apart they are, and
 * writes and reads them. A distance starts as the angle between two vectors, which Perturbation()
 * corrects for the flattening of the earth. The constructor from two integers checks the latitude
 * through its setter, so whoever reads a place must either check first or expect a throw.
 */
#include "GEO/position.h"

#include <cmath>

#include "DOC/input.h"
#include "DOC/output.h"
#include "GEO/impl/vector.h"
#include "THR/stack.h"

namespace geo {

namespace {

constexpr double cFlattening = 0.0033528106647474805;
// The sine of the angle up to which the flattening does not matter.
constexpr double cShortDistance = 0.00290435536;

}  // namespace

Position_t::Position_t(Semicircle_t latitude, Semicircle_t longitude) : mLongitude(longitude) {
    Lat(latitude);
}

Position_t::Position_t(const glo::Vector3_t& vector) {
    // Only the direction of the vector counts, not its length. Exactly on the axis std::atan2(0,
    // 0) gives longitude 0.
    LonRadians(std::atan2(vector.y, vector.x));
    LatRadians(std::atan2(vector.z, std::sqrt(vector.x * vector.x + vector.y * vector.y)));
}

Position_t Position_t::FromDegrees(double latitude, double longitude) {
    Position_t position;
    position.LatDegrees(latitude);
    position.LonDegrees(longitude);
    return position;
}

void Position_t::Lat(Semicircle_t latitude) {
    if (latitude < gcMinLat || latitude > gcMaxLat) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    mLatitude = latitude;
}

glo::Vector3_t Position_t::Cartesian() const {
    const double latitude = LatRadians();
    const double longitude = LonRadians();
    const double fromAxis = std::cos(latitude);
    return {fromAxis * std::cos(longitude), fromAxis * std::sin(longitude), std::sin(latitude)};
}

Position_t FloatPosition_t::RadToSemi() const {
    Position_t position;
    position.LatRadians(latitude);
    position.LonRadians(longitude);
    return position;
}

Semidiff_t::Semidiff_t(const Position_t& a, const Position_t& b)
    : mSemicircles(static_cast<std::uint32_t>(Distance(a, b) / gcMetersPerSemicircle)) {}

double impl::Meters(const Vector3_t& a, const Vector3_t& b) {
    const double angle = Angle(a, b);
    return (angle + Perturbation(a.z, b.z, angle)) * gcEarthRadius;
}

double Distance(const Position_t& a, const Position_t& b) {
    return impl::Meters(a.Cartesian(), b.Cartesian());
}

double Perturbation(double sinLatitudeA, double sinLatitudeB, double angle) {
    const double sine = std::sin(angle);
    // Besides short distances this catches nearly opposite places, whose sine is small too.
    // Without it 1 - cosine or 1 + cosine could be 0 in the divisions below.
    if (sine <= cShortDistance) {
        return 0;
    }
    const double cosine = std::cos(angle);
    const double sum = sinLatitudeA + sinLatitudeB;
    const double difference = sinLatitudeA - sinLatitudeB;
    const double x = sum * sum / (1 + cosine);
    const double y = difference * difference / (1 - cosine);
    // From the equator to a pole sine, x and y are 1 and the angle is pi / 2. That gives -pi / 4
    // times the flattening, 17 km less than on the sphere. Along the equator x and y are 0 and
    // nothing changes.
    return (3 * sine * (x - y) - angle * (x + y)) * 0.25 * cFlattening;
}

void NorthEast(const glo::Vector3_t& place, glo::Vector3_t& north, glo::Vector3_t& east) {
    // Rounding can bring place.z slightly above 1, and the square root of a negative number would
    // be NaN.
    const double fromAxis = std::sqrt(std::fmax(0, 1 - place.z * place.z));
    if (fromAxis < impl::gcDegenerate) {  // at a pole
        // A pole has no meridian of its own, so fixed axes are chosen: those of the meridian 90
        // degrees west, whatever longitude the position had.
        east = {1, 0, 0};
        north = {0, place.z, 0};
        return;
    }
    east = {-place.y / fromAxis, place.x / fromAxis, 0};
    north = {-(place.x / fromAxis) * place.z, place.z * east.x, fromAxis};
}

bin::ostream& operator<<(bin::ostream& out, const Position_t& position) {
    return out << position.Lat() << position.Lon();
}

bin::istream& operator>>(bin::istream& in, Position_t& position) {
    Semicircle_t latitude = 0;
    Semicircle_t longitude = 0;
    in >> latitude >> longitude;
    if (in.fail()) {
        return in;
    }
    // Checked before the assignment, so a bad latitude marks the stream as failed instead of
    // throwing, and position keeps its old value.
    if (latitude < gcMinLat || latitude > gcMaxLat) {
        in.setstate(bin::ios::badbit);
        return in;
    }
    position = {latitude, longitude};
    return in;
}

doc::Output_t& operator<<(doc::Output_t& out, const Position_t& position) {
    out.Stream() << position;
    return out;
}

doc::Input_t& operator>>(doc::Input_t& in, Position_t& position) {
    in.Stream() >> position;
    return in;
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const Position_t& position) {
    return stack << position.Lat() << position.Lon();
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Position_t& position) {
    Semicircle_t latitude = 0;
    Semicircle_t longitude = 0;
    // The longitude was put on the stack last and comes off first. A latitude out of range makes
    // the constructor below throw.
    stack >> longitude >> latitude;
    position = {latitude, longitude};
    return stack;
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const Semidiff_t& distance) {
    return stack << distance.Semicircles();
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Semidiff_t& distance) {
    std::uint32_t semicircles = 0;
    stack >> semicircles;
    distance = semicircles;
    return stack;
}

}  // namespace geo
