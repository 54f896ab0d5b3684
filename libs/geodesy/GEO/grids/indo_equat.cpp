/*
 * Maps longitude and isometric latitude straight to easting and northing, scaled by the semi-major
 * axis and shifted by the false origin; ToLatLon undoes these steps in reverse.
 */
#include "GEO/grids/indo_equat.h"

#include "GEO/grids/isometric_latitude.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr double cCentralMeridian = Radians(110);
constexpr double cScale = 0.997;
constexpr double cFalseEasting = 3900000;  // metres
constexpr double cFalseNorthing = 900000;

}  // namespace

Zoneless_t::Coords_t IndoEquat_t::FromLatLon(const FloatPosition_t& place,
                                             const Spheroid_t& spheroid) const {
    const double radius = spheroid.semiMajorAxis * cScale;
    // On the equator at 110° both products are 0, which leaves 3900000 900000.
    const Coords_t coords{
        Rounded((place.longitude - cCentralMeridian) * radius + cFalseEasting),
        Rounded(impl::IsometricLatitude(place.latitude, spheroid) * radius + cFalseNorthing)};
    // The easting reaches 0 about 35° west of the central meridian, near 75° east, and places
    // beyond that have no coordinates here.
    impl::RequireNotNegative(coords);
    return coords;
}

FloatPosition_t IndoEquat_t::ToLatLon(const Spheroid_t& spheroid, double easting,
                                      double northing) const {
    const double radius = spheroid.semiMajorAxis * cScale;
    return {impl::LatitudeFromIsometric((northing - cFalseNorthing) / radius, spheroid),
            (easting - cFalseEasting) / radius + cCentralMeridian};
}

}  // namespace geo
