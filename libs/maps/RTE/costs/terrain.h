#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"

// The costs of climbing, and of the dull stretches of a route that is to be hilly or curvy.
namespace unt {

// Values of `elevation_mode`.
namespace elevation_mode {
inline constexpr std::uint8_t gcClimbingTime = 1;
inline constexpr std::uint8_t gcByGrade = 2;
inline constexpr std::uint8_t gcByClimb = 3;
inline constexpr std::uint8_t gcHilly = 4;
}  // namespace elevation_mode

// A link between two elevations, in the order in which the search meets them.
struct Slope_t {
    std::int16_t from = gcUnknownElevation, to = gcUnknownElevation;
    std::uint32_t length = 0;
    SpeedPair_t pair{};
    std::uint16_t speed = 0;  // 0 takes the pair's
    SearchDirection_t direction = SearchDirection_t::Forward;
    Rte::EntryPropagationDistance propagation{};  // at `from`
};

// What a climb takes a walker beside the way itself.
constexpr std::uint64_t SecondsToClimb(std::uint64_t metres) {
    constexpr std::uint64_t cMillisecondsPerMetre = 2700;
    return (metres * cMillisecondsPerMetre + 500) / 1000;
}

// `isHilly`, if given, is set only in elevation_mode::gcHilly, and otherwise cleared.
std::uint32_t RTE_get_elevation_cost(const RTE_wa_type& wa, const Slope_t& slope,
                                     bool* isHilly = nullptr);

// A link of the wanted kind is free. Behind it the cost of a metre rises evenly to its full price,
// which it reaches at the end of the ramp. The backward search can't know of such a link before it
// gets there, so it pays for the ramp then.
struct RampedLink_t {
    std::uint32_t length = 0;
    bool flagged = false;     // it is of the wanted kind
    bool suppressed = false;  // it is free, but begins no ramp
    SearchDirection_t direction = SearchDirection_t::Forward;
    Rte::EntryPropagationDistance propagation{};  // before the link
};

struct RampedCost_t {
    std::uint32_t cost = 0, remainder = 0;
};

// The full price of a metre is `factor` / `divisor`.
inline constexpr std::uint32_t gcRampDivisor = 32;
RampedCost_t rte_get_propagation_cost(std::uint16_t ramp, const RampedLink_t& link,
                                      std::uint8_t factor, std::uint32_t divisor = gcRampDivisor);

// In metres. Only a strictly curvy route has suppressed links.
std::uint32_t rte_get_hilly_cost(const MDB_rte_cfg_type& cfg, const RampedLink_t& link);
std::uint32_t rte_get_curvy_cost(const MDB_rte_cfg_type& cfg, RampedLink_t link);

}  // namespace unt
