#pragma once

#include <cstdint>

#include "UNT/core/filter.h"
#include "UNT/tile/opening/open.h"

namespace unt {

// The types of line that the searches treat apart.
namespace line_type {
inline constexpr std::uint16_t gcAlley = 7;
inline constexpr std::uint16_t gcSlowRamp = 8;
inline constexpr std::uint16_t gcFastRamp = 9;
inline constexpr std::uint16_t gcRoundabout = 12;
inline constexpr std::uint16_t gcWalkway = 22;
inline constexpr std::uint16_t gcFerry = 27;
inline constexpr std::uint16_t gcParkingEntrance = 48;

constexpr bool IsRamp(std::uint32_t type) {
    return type == gcSlowRamp || type == gcFastRamp;
}
}  // namespace line_type

// Passes the lines of the types that are roads.
inline mpl::Filter_t RoadFilter() {
    mpl::Filter_t filter(mpl::Filter_t::Inclusive);
    for (const std::uint16_t type : MDB_get_rd_line_typs()) {
        if (type != 0) {
            filter.insert(type);
        }
    }
    return filter;
}

}  // namespace unt
