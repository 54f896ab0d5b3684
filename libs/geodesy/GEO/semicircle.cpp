/*
 * Converts angles in degrees or radians to semicircles by taking off whole turns before scaling
 * and rounding, with one helper for both units.
 */
#include "GEO/semicircle.h"

#include <cmath>

namespace geo {

namespace {

Semicircle_t WithinOneTurn(double angle, double halfTurn, double semicirclesPerUnit) {
    const double turn = 2 * halfTurn;
    // For 350° one turn is taken off, leaving -10°. Infinity and NaN come out as NaN, which
    // Rounded() rejects.
    const double normalized = angle - std::floor((angle + halfTurn) / turn) * turn;
    const auto rounded = Rounded<std::int64_t>(normalized * semicirclesPerUnit);
    constexpr std::int64_t cHalfCircle = -std::int64_t{gcMinLon};
    if (rounded < -cHalfCircle || rounded > cHalfCircle) {  // so large that no turn is left in it
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return static_cast<Semicircle_t>(rounded);  // 180° wraps to -180°
}

}  // namespace

Semicircle_t SemicirclesFromDegrees(double degrees) {
    return WithinOneTurn(degrees, 180, gcSemicirclesPerDegree);
}

Semicircle_t SemicirclesFromRadians(double radians) {
    return WithinOneTurn(radians, gcPi, gcSemicirclesPerRadian);
}

}  // namespace geo
