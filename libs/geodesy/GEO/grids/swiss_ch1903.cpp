/*
 * Projects places in two steps, from the spheroid to a sphere and from the turned sphere to a
 * Mercator map, and goes the same way back. The factors of the sphere are computed anew in each
 * call from the given spheroid, with a fixed latitude of origin. Longitudes are counted from the
 * origin and stretched before the turn, and this is undone last on the way back. Numbers that look
 * like today's grid are refused before they are converted.
 */
#include "GEO/grids/swiss_ch1903.h"

#include <cmath>

#include "GEO/grids/aposphere.h"
#include "GEO/grids/fields.h"
#include "GEO/grids/isometric_latitude.h"
#include "GEO/radians.h"

namespace geo {

namespace {

// In radians, about 7.44° east.
constexpr double cOriginLongitude = 0.1298452240849837;  // of the old observatory in Berne
constexpr double cFalseEasting = 600000;                 // metres
constexpr double cFalseNorthing = 200000;

// Maps of today's grid have a 2 before the easting and a 1 before the northing. In this grid, the
// same numbers name places in Russia.
bool IsOfTodaysGrid(double easting, double northing) {
    return easting >= 2480000 && easting <= 2840000 && northing >= 1070000 && northing <= 1300000;
}

RSOFactors_t Factors(const Spheroid_t& spheroid) {
    return {spheroid, 46.95240556, 1};
}

}  // namespace

double SwissCH1903_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const RSOFactors_t sphere = Factors(datum.spheroid);
    const auto [latitude, longitude] = InRadians(position);
    const double east = sphere.stretch * (longitude - cOriginLongitude);
    return gcDegreesPerRadian *
           std::atan(std::sin(east) / (std::sin(latitude) * std::cos(east) +
                                       std::cos(latitude) / std::tan(sphere.originLatitude)));
}

// On the sphere the place is turned until Berne lies on the equator, and put on a Mercator map.
Zoneless_t::Coords_t SwissCH1903_t::FromLatLon(const FloatPosition_t& place,
                                               const Spheroid_t& spheroid) const {
    const RSOFactors_t sphere = Factors(spheroid);
    // The hyperbolic tangent of an isometric latitude is the sine of the latitude on a sphere, so
    // asin(tanh()) leads from the one to the other, and atanh() of a sine leads back.
    const double latitude =
        std::asin(std::tanh(sphere.ToSphere(impl::IsometricLatitude(place.latitude, spheroid))));
    const double east = sphere.stretch * (place.longitude - cOriginLongitude);
    const double sinOrigin = std::sin(sphere.originLatitude);
    const double cosOrigin = std::cos(sphere.originLatitude);
    // The place as a point on a sphere of radius 1, with x towards the origin, y east and z north
    // after the turn. The origin itself gives x = 1, y = 0 and z = 0, and so "600000 200000".
    const double x =
        cosOrigin * std::cos(latitude) * std::cos(east) + sinOrigin * std::sin(latitude);
    const double y = std::cos(latitude) * std::sin(east);
    const double z =
        std::sin(latitude) * cosOrigin - std::cos(latitude) * sinOrigin * std::cos(east);
    const Coords_t coords{Rounded(sphere.radius * std::atan(y / x) + cFalseEasting),
                          Rounded(sphere.radius * std::atanh(z) + cFalseNorthing)};
    impl::RequireNotNegative(coords);
    return coords;
}

FloatPosition_t SwissCH1903_t::ToLatLon(const Spheroid_t& spheroid, double easting,
                                        double northing) const {
    if (IsOfTodaysGrid(easting, northing)) {
        impl::Refuse("IDS_GEO_283");
    }
    const RSOFactors_t sphere = Factors(spheroid);
    const double latitude = std::asin(std::tanh((northing - cFalseNorthing) / sphere.radius));
    const double east = (easting - cFalseEasting) / sphere.radius;
    const double sinOrigin = std::sin(sphere.originLatitude);
    const double cosOrigin = std::cos(sphere.originLatitude);
    // The same turn in the other direction, so the terms with sinOrigin change their signs. For
    // "600000 200000", z becomes sinOrigin, which is the latitude of the origin again.
    const double x =
        std::cos(latitude) * cosOrigin * std::cos(east) - std::sin(latitude) * sinOrigin;
    const double y = std::cos(latitude) * std::sin(east);
    const double z =
        std::cos(latitude) * sinOrigin * std::cos(east) + std::sin(latitude) * cosOrigin;
    return {impl::LatitudeFromIsometric(sphere.FromSphere(std::atanh(z)), spheroid),
            std::atan(y / x) / sphere.stretch + cOriginLongitude};
}

}  // namespace geo
