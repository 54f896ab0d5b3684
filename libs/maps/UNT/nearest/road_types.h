#pragma once

#include <cstdint>

#include "UNT/core/filter.h"

namespace unt {

// The types of line that the searches treat apart.
namespace line_type {
inline constexpr std::uint16_t gcAlley = 7;
inline constexpr std::uint16_t gcSlowRamp = 8;
inline constexpr std::uint16_t gcFastRamp = 9;
inline constexpr std::uint16_t gcWalkway = 22;
inline constexpr std::uint16_t gcParkingEntrance = 48;
}  // namespace line_type

inline constexpr std::uint16_t _MDB_rd_line_typs[] = {
    1, 2, 3, 4, 5, 6, 8, 9, 11, 10, 12, 7, 13, 14, 15, 16, 17, 18, 19, 22, 27, 44, 45, 46, 47, 48};

// Passes the lines of those types, which are the roads.
inline mpl::Filter_t RoadFilter() {
    mpl::Filter_t filter(mpl::Filter_t::Inclusive);
    for (const std::uint16_t type : _MDB_rd_line_typs) {
        filter.insert(type);
    }
    return filter;
}

}  // namespace unt
