#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

#include "base/except.h"
#include "base/location.h"

// Angles as positions hold them, and the numbers that turn them into others.
//
// 2^31 semicircles are 180 degrees, so a full circle is exactly what 32 bits hold: sums of
// longitudes wrap as the earth does, and 180° east is the same value as 180° west.
namespace geo {

using Semicircle_t = std::int32_t;

using base::location::gcMaxLat;  // 2^30: the north pole
using base::location::gcMaxLon;
using base::location::gcMinLat;
using base::location::gcMinLon;

// π to the 15 digits that every stored position was computed with; not the nearest double.
inline constexpr double gcPi = 3.14159265358979;
inline constexpr double gcSemicirclesPerRadian = 683565275.5764323;
inline constexpr double gcSemicirclesPerDegree = 11930464.711111112;

inline constexpr double gcEarthRadius = 6378137;  // metres
inline constexpr double gcMetersPerSemicircle = 0.009330691929342794;

// The nearest whole number; halves go away from zero. Throws base::except::OutOfRange_t when the
// type cannot hold it, or when the value is no number at all.
template <std::signed_integral Integer = std::int32_t>
Integer Rounded(double value) {
    constexpr double cLimit = -static_cast<double>(std::numeric_limits<Integer>::min());
    const double shifted = value < 0 ? value - 0.5 : value + 0.5;
    if (!(std::trunc(shifted) >= -cLimit && shifted < cLimit)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return static_cast<Integer>(shifted);
}

// Any angle, brought into one turn: 350° becomes -10°, and 180° the same as -180°. Throws
// base::except::OutOfRange_t when it is not finite.
Semicircle_t SemicirclesFromDegrees(double degrees);
Semicircle_t SemicirclesFromRadians(double radians);

constexpr double DegreesFromSemicircles(Semicircle_t angle) {
    return angle / gcSemicirclesPerDegree;
}
constexpr double RadiansFromSemicircles(Semicircle_t angle) {
    return angle / gcSemicirclesPerRadian;
}

// How far east of `from` a longitude lies, all the way round if need be.
constexpr std::uint32_t EastwardDistance(Semicircle_t from, Semicircle_t to) {
    return static_cast<std::uint32_t>(to) - static_cast<std::uint32_t>(from);
}

// The longitude that lies so far east or west, across the 180° meridian if need be.
constexpr Semicircle_t East(Semicircle_t longitude, std::uint32_t distance) {
    return static_cast<Semicircle_t>(static_cast<std::uint32_t>(longitude) + distance);
}
constexpr Semicircle_t West(Semicircle_t longitude, std::uint32_t distance) {
    return static_cast<Semicircle_t>(static_cast<std::uint32_t>(longitude) - distance);
}

}  // namespace geo
