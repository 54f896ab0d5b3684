#pragma once

#include <compare>
#include <cstdint>
#include <limits>
#include <vector>

#include "base/math.h"

// Positions as devices store them, in semicircles: 2^31 of them are 180 degrees.
namespace base::location {

inline constexpr std::int32_t gcMaxLon = std::numeric_limits<std::int32_t>::max();
inline constexpr std::int32_t gcMinLon = std::numeric_limits<std::int32_t>::min();
inline constexpr std::int32_t gcMaxLat = 1 << 30;
inline constexpr std::int32_t gcMinLat = -gcMaxLat;

inline constexpr double gcWGS84SemiMajorAxis = 6378137;  // metres
inline constexpr double gcWGS84Flatness = 1 / 298.257223563;
inline constexpr double gcWGS84Equator = 2 * math::gcPi * gcWGS84SemiMajorAxis;

inline constexpr double gcSemisRange = 4294967296;  // a full circle
inline constexpr double gcSemisPerDegree = gcSemisRange / 360;
inline constexpr double gcSemisPerRadian = gcSemisRange / (2 * math::gcPi);
inline constexpr double gcRadiansPerSemi = 2 * math::gcPi / gcSemisRange;
inline constexpr double gcMetersPerSemi = gcWGS84Equator / gcSemisRange;  // along the equator

// Closer than this is the same place.
inline constexpr double gcDistanceEpsilon = 0.001;  // metres
inline constexpr double gcAngularEpsilon = gcDistanceEpsilon / gcWGS84SemiMajorAxis;

// Latitudes beyond a pole are moved to the pole.
class Position_t {
public:
    Position_t() = default;
    Position_t(std::int32_t latitude, std::int32_t longitude);

    std::int32_t Lat() const { return mLatitude; }
    std::int32_t Lon() const { return mLongitude; }
    std::int32_t Lat(std::int32_t latitude);  // gives what was stored

    bool Equals(const Position_t& other) const { return *this == other; }
    bool LessThan(const Position_t& other) const { return *this < other; }
    auto operator<=>(const Position_t&) const = default;  // by latitude, then longitude

private:
    std::int32_t mLatitude = 0;
    std::int32_t mLongitude = 0;
};

using Polyline_t = std::vector<Position_t>;

}  // namespace base::location
