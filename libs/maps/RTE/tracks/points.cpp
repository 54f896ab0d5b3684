/*
 * Compares and measures track points by masking their coordinates and by turning differences of
 * position into one-byte headings, which wrap around like the circle itself.
 */
#include "RTE/tracks/points.h"

#include <algorithm>

#include "UNT/core/math/geometry.h"
#include "UNT/core/math/headings.h"
#include "UNT/tile/regions/walk.h"

namespace unt::trk {

scposn_type Masked(const scposn_type& point, std::uint8_t bits) {
    // The clamp keeps the shift between 0 and 31; 26 bits, for example, clear the low six.
    const auto mask = static_cast<std::int32_t>(~0U << (32 - std::clamp<int>(bits, 1, 32)));
    return {point.lat & mask, point.lon & mask};
}

scposn_type Midpoint(const scposn_type& p, const scposn_type& q, std::uint8_t bits) {
    const scposn_type a = Masked(p, bits), b = Masked(q, bits);
    return {static_cast<std::int32_t>((std::int64_t{a.lat} + b.lat) / 2),
            a.lon + (b.lon - a.lon) / 2};
}

std::uint8_t mdb_cmpt_angle(std::int32_t dLon, std::int32_t dLat, std::int32_t cosLat) {
    constexpr int cEast = 64;
    // Longitude is scaled by the cosine because degrees of it shrink towards the poles. The angle
    // runs counterclockwise from east; due north is a quarter turn, which rounds to 64 and gives
    // 64 - 64 = 0.
    const std::int32_t fromEast = mdb_fxd_atan2_s32(mdb_fxd_mul_s32(cosLat, dLon), dLat);
    return static_cast<std::uint8_t>(cEast - (((fromEast >> 23) + 1) >> 1));
}

std::uint8_t HeadingOf(const scposn_type& from, const scposn_type& to) {
    return mdb_cmpt_angle(to.lon - from.lon, to.lat - from.lat, CosOfLatitude(from.lat));
}

std::uint8_t calc_back_angle(Points_t points, Index_t at, Index_t from) {
    const scposn_type& point = points[at];
    while (from >= 0 && Masked(points[from], gcFullResolution) == Masked(point, gcFullResolution)) {
        --from;
    }
    if (from >= 0) {
        return HeadingOf(point, points[from]);
    }
    // The sum wraps in the one-byte result: 200 ahead gives 72 back.
    return HeadingOf(point, points[std::min(at + 1, std::ssize(points) - 1)]) + gcHalfTurn;
}

}  // namespace unt::trk
