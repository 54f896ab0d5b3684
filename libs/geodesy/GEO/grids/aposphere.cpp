/*
 * Works out the sphere that fits the spheroid best at the given latitude, with the geometric mean
 * of the two radii of curvature there as its size before scaling.
 */
#include "GEO/grids/aposphere.h"

#include <cmath>

#include "GEO/grids/isometric_latitude.h"
#include "GEO/radians.h"

namespace geo {

RSOFactors_t::RSOFactors_t(const Spheroid_t& spheroid, double originDegrees, double scale) {
    const double origin = Radians(originDegrees);
    const double sine = std::sin(origin);
    const double cosine = std::cos(origin);
    const double eccentricitySquared = spheroid.EccentricitySquared();
    double meridian = 0;
    double primeVertical = 0;
    Datum_t::Radii(sine * sine, spheroid, meridian, primeVertical);
    const double mean = std::sqrt(meridian * primeVertical);

    stretch = std::sqrt(1 + eccentricitySquared / (1 - eccentricitySquared) * std::pow(cosine, 4));
    // Chosen so that the origin lands on its latitude on the sphere. The acosh is never negative,
    // which suits an origin north of the equator.
    shift = std::acosh(stretch * mean / (primeVertical * cosine)) -
            stretch * impl::IsometricLatitude(origin, spheroid);
    originLatitude = std::asin(sine / stretch);
    radius = scale * mean;
}

}  // namespace geo
