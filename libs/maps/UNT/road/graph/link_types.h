/*
 * Translates the type of a road's lines into the search's own link type, where several line types
 * can share one, as 8 and 9 do for ramps.
 */
#pragma once

#include <cstdint>

#include "UNT/road/config/config.h"

namespace unt {

namespace link_type {
inline constexpr std::uint8_t gcAccessPath = 15;
}

// What the search calls a road whose lines have that type: its index into `link_type_levels`.
constexpr std::uint8_t LinkTypeOf(std::uint16_t lineType) {
    switch (lineType) {
        case 11:
            return link_type::gcInterstate;
        case 8:
        case 9:
            return link_type::gcRamp;
        case 10:
            return link_type::gcUnpaved;
        case 12:
            return link_type::gcRoundabout;
        case 22:
            return link_type::gcTrail;
        case 26:
        case 27:
            return link_type::gcFerry;
        case 45:
        case 46:
            return link_type::gcClimbingPath;
        case 47:
            return link_type::gcCableCar;
        case 48:
            return link_type::gcAccessPath;
        default:
            // Low types without a case keep their number, and the rest become 0. The bound fits
            // the return type, so the cast drops no bits.
            return lineType < link_type::gcRamp ? static_cast<std::uint8_t>(lineType) : 0;
    }
}

}  // namespace unt
