#pragma once

#include <algorithm>
#include <cstdint>

#include "RTE/transit/moves/adjacency.h"

namespace unt {

// A sum that does not fit stays the greatest number, rather than becoming a small one.
constexpr std::uint32_t Limited(std::uint64_t sum) {
    return static_cast<std::uint32_t>(std::min<std::uint64_t>(sum, gcNone));
}

// A move as it is read, before anybody has worked out how long it takes.
struct TransitMove_t {
    _RTE_multimodal_adj_type adj{};  // without times and lengths
    bool is_walk = true;
    std::uint32_t metres = 0;         // of a walk
    std::uint32_t access_metres = 0;  // of these, those that are not along the road
    std::uint32_t seconds = 0;        // of a ride
    std::uint32_t schedule = gcNone;  // the offset of its timetable
};

// In seconds; without `costs` nobody knows how fast one walks, and it is the metres.
constexpr std::uint32_t WalkingTime(const TransitMove_t& move,
                                    const _RTE_multi_adj_cost_type* costs) {
    return costs != nullptr ? SpeedOf(costs->speeds, move.adj.mode).SecondsFor(move.metres)
                            : move.metres;
}

}  // namespace unt
