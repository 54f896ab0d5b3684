#pragma once

#include <algorithm>
#include <cstdint>

#include "RTE/records/work_area.h"

// Between metres and what the search minimises. CostOfDelay() does the same for seconds.
namespace unt {

// Seconds, at a pace in 1/1024 seconds a metre. With `isPaced` the distance is already multiplied
// by the pace.
constexpr std::uint32_t RTE_dist_to_time_cost(std::uint32_t distance, std::uint32_t pace,
                                              bool isPaced = false) {
    return LimitedCost((std::uint64_t{distance} * (isPaced ? 1 : pace) / 512 + 1) / 2);
}

// Seconds at the heuristic's speed, or at the vehicle's highest if that is lower.
inline std::uint32_t EstimatedSeconds(const RTE_wa_type& wa, std::uint32_t metres) {
    return RTE_dist_to_time_cost(metres,
                                 std::max<std::uint32_t>(wa.heur_time_factor, wa.min_time_factor));
}

inline std::uint32_t rte_distance_to_time_or_fuel_cost_using_heuristic(const RTE_wa_type& wa,
                                                                       std::uint32_t metres) {
    switch (wa.cfg->cost_type) {
        case CostType_t::Time:
            return EstimatedSeconds(wa, metres);
        case CostType_t::Fuel:
            return LimitedCost(std::uint64_t{metres} * wa.cfg->fuel_per_distance);
        default:
            return metres;
    }
}

// The quick estimate, with the cosine of the whole search.
inline std::uint32_t MetresBetween(const RTE_wa_type& wa, const scposn_type& a,
                                   const scposn_type& b) {
    return MetresOf(MDB_estimate_distance_sc(a, b, wa.pos_factor.cos_lat));
}

}  // namespace unt
