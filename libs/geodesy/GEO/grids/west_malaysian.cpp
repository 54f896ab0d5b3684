/*
 * Converts places between radians on a spheroid and whole metres on a skew grid, and tells how far
 * the grid's north turns from true north. A place goes first to a sphere, then to the skew axes u
 * and v, and is last turned and shifted into easting and northing; reading takes the same steps
 * backwards. Both directions share the sphere's factors, the turn and the false easting, so they
 * must change together or a text no longer reads back to its place.
 */
#include "GEO/grids/west_malaysian.h"

#include <cmath>

#include "GEO/grids/aposphere.h"
#include "GEO/grids/fields.h"
#include "GEO/grids/isometric_latitude.h"
#include "GEO/grids/square_letters.h"
#include "GEO/radians.h"

namespace geo {

namespace {

// Radians, about 105.24° east.
constexpr double cReferenceLongitude = 1.8367224212556754;
constexpr double cFalseEasting = 804671.299784;  // metres
// Both coordinates must stay below this, so they have at most six digits.
constexpr int cEnd = 1000000;
constexpr int cSquare = 100000;
// The grid is turned by the angle whose sine and cosine these are.
constexpr double cSine = 0.6;
constexpr double cCosine = 0.8;

RSOFactors_t Factors(const Spheroid_t& spheroid) {
    return {spheroid, 4, 0.99984};
}

// On the sphere: the isometric latitude, and the longitude westwards from the reference.
struct SpherePlace_t {
    // Expects radians. Only the two results are kept, so the factors may be a temporary, as in
    // Convergence.
    SpherePlace_t(const FloatPosition_t& place, const Spheroid_t& spheroid,
                  const RSOFactors_t& sphere)
        : isometric(sphere.ToSphere(impl::IsometricLatitude(place.latitude, spheroid))),
          west(sphere.stretch * (cReferenceLongitude - place.longitude)) {}

    double isometric;
    double west;
};

int Coordinate(double metres) {
    // The limits apply after rounding: -0.4 becomes 0 and passes, while 999999.6 becomes 1000000
    // and throws.
    const int coordinate = Rounded(metres);
    if (coordinate < 0 || coordinate >= cEnd) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return coordinate;
}

}  // namespace

double WestMalaysian_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const SpherePlace_t place(InRadians(position), datum.spheroid, Factors(datum.spheroid));
    // Where west and isometric are both 0, this is atan(-0.75) = -36.87°, which asin(0.6) = 36.87°
    // cancels below.
    const double angle =
        std::atan(-cSine / cCosine / (std::cos(place.west) * std::cosh(place.isometric)) -
                  std::tan(place.west) * std::tanh(place.isometric));
    return (angle + std::asin(cSine)) * gcDegreesPerRadian;
}

std::wstring WestMalaysian_t::Write(const FloatPosition_t& position, const Datum_t& datum) const {
    const RSOFactors_t sphere = Factors(datum.spheroid);
    const SpherePlace_t place(position, datum.spheroid, sphere);
    const double sinh = std::sinh(place.isometric);
    const double sine = std::sin(place.west);
    const double u =
        sphere.radius * std::atan((cCosine * sinh + cSine * sine) / std::cos(place.west));
    const double v =
        sphere.radius * std::atanh((cSine * sinh - cCosine * sine) / std::cosh(place.isometric));
    // Turns u and v to east and north. Only the easting is shifted, so places that come out with a
    // negative northing are refused.
    const int easting = Coordinate(cCosine * v - cSine * u + cFalseEasting);
    const int northing = Coordinate(cSine * v + cCosine * u);
    // The first letter comes from squares of 500 km, the second from squares of 100 km: 500000
    // 600000 gives the indices {1, 1} and {5, 6}.
    return std::wstring{impl::SquareLetter({easting / (5 * cSquare), northing / (5 * cSquare)}),
                        impl::SquareLetter({easting / cSquare, northing / cSquare})} +
           L" " + std::to_wstring(easting) + L" " + std::to_wstring(northing);
}

FloatPosition_t WestMalaysian_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    // The letters are only counted, not compared with the numbers.
    if (fields.Word("IDS_GEO_148").size() != 2) {
        impl::Refuse("IDS_GEO_149");
    }
    const double easting = fields.First();
    if (easting >= cEnd) {
        impl::Refuse("IDS_GEO_208");
    }
    const double northing = fields.Second();
    if (northing >= cEnd) {
        impl::Refuse("IDS_GEO_209");
    }
    const RSOFactors_t sphere = Factors(datum.spheroid);
    const double east = easting - cFalseEasting;
    // Undoes the turn: as 0.6² + 0.8² = 1, the same sine and cosine give back u and v, here
    // already divided by the radius.
    const double u = (cCosine * northing - cSine * east) / sphere.radius;
    const double v = (cSine * northing + cCosine * east) / sphere.radius;
    const double sinh = std::sinh(v);
    const double sine = std::sin(u);
    const double isometric = std::atanh((cSine * sinh + cCosine * sine) / std::cosh(v));
    return {impl::LatitudeFromIsometric(sphere.FromSphere(isometric), datum.spheroid),
            cReferenceLongitude -
                std::atan((cSine * sine - cCosine * sinh) / std::cos(u)) / sphere.stretch};
}

}  // namespace geo
