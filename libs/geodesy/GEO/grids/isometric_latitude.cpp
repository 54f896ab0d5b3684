/*
 * Converts latitudes to isometric ones by a closed formula, and back by iteration, as the
 * ellipsoid allows no closed inverse.
 */
#include "GEO/grids/isometric_latitude.h"

#include <cmath>

namespace geo::impl {

double IsometricLatitude(double latitude, const Spheroid_t& spheroid) {
    const double eccentricity = std::sqrt(spheroid.EccentricitySquared());
    const double sine = std::sin(latitude);
    return std::atanh(sine) - eccentricity * std::atanh(eccentricity * sine);
}

double LatitudeFromIsometric(double isometric, const Spheroid_t& spheroid) {
    const double eccentricity = std::sqrt(spheroid.EccentricitySquared());
    // The answer for a sphere is the first guess; each round then corrects it with the
    // eccentricity term of the previous sine.
    double sine = std::tanh(isometric);
    for (int i = 0; i < 10; ++i) {  // each step adds two digits or more
        sine = std::tanh(isometric + eccentricity * std::atanh(eccentricity * sine));
    }
    return std::asin(sine);
}

}  // namespace geo::impl
