#pragma once

#include <cmath>

#include "GEO/position.h"

// Angles in radians, as datums and grids compute with them.
namespace geo {

inline constexpr double gcDegreesPerRadian = 57.29577951308238;

constexpr double Radians(double degrees) {
    return degrees / gcDegreesPerRadian;
}

inline FloatPosition_t InRadians(const Position_t& position) {
    return {position.LatRadians(), position.LonRadians()};
}

// Brings a longitude, or a difference of two, to where -180° <= longitude < 180°.
inline double WrapLongitude(double longitude) {
    constexpr double cTurn = 2 * gcPi;
    return longitude - cTurn * std::floor((longitude + gcPi) / cTurn);
}

}  // namespace geo
