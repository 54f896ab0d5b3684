/*
 * Clamps each latitude to ±2^30, the poles; a longitude may take each 32-bit value and is stored
 * unchanged.
 */
#include "base/location.h"

#include <algorithm>

namespace base::location {

Position_t::Position_t(std::int32_t latitude, std::int32_t longitude) : mLongitude(longitude) {
    Lat(latitude);
}

std::int32_t Position_t::Lat(std::int32_t latitude) {
    return mLatitude = std::clamp(latitude, gcMinLat, gcMaxLat);
}

}  // namespace base::location
