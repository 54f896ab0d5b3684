#pragma once

#include "GEO/datum.h"

namespace geo {

// The transverse Mercator projection, on which UTM and many national grids rest, and the letters of
// grid squares.
//
// Places are given and returned with their longitude counted from the central meridian, in radians.
// x runs east from there and y north from the equator, in metres; both are already scaled.
class UtmBase_t {
public:
    // The distance along the meridian, from the equator.
    static double MeridionalDistance(const Spheroid_t& spheroid, double latitude);

    static void TrueCoords(const Spheroid_t& spheroid, double scale, const FloatPosition_t& place,
                           double& x, double& y);
    // The coordinates in whole metres; throws base::except::OutOfRange_t when there are too many.
    static void TrueCoords(const Spheroid_t& spheroid, double scale, const FloatPosition_t& place,
                           int& x, int& y);
    static FloatPosition_t LatDeltaLon(const Spheroid_t& spheroid, double scale, double x,
                                       double y);

    // Degrees from true north to grid north.
    static double UtmConvergence(double deltaLongitude, double latitude,
                                 const Spheroid_t& spheroid);

    // The alphabet without I and O. Letters are counted from 1, and throw
    // base::except::OutOfRange_t beyond 24; indices are counted from 0, and an invalid letter
    // throws base::except::InvalidUserInput_t.
    static wchar_t GridLetter(int number);
    static int GridIndex(wchar_t letter);
};

}  // namespace geo
