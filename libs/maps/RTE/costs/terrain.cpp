/*
 * Prices what a link's heights, or the wish for hills or bends, add to its cost. By
 * `elevation_mode` a climb is charged as seconds, through a factor for its grade or at a price per
 * metre; in the hilly mode the link is priced by a ramp instead. Curvy routes share that ramp,
 * which depends on the distance that comes with the link from the search before it.
 */
#include "RTE/costs/terrain.h"

#include <algorithm>
#include <limits>

#include "RTE/costs/units.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"

namespace unt {
namespace {

constexpr std::uint8_t gcMountaineer = 2;  // a subtype of walkers, whom no climb slows down

// From which grade, in percent, a slope costs the middle and the steep factor.
struct GradeLimits_t {
    static constexpr std::int64_t cNever = std::numeric_limits<std::int64_t>::max();

    std::uint8_t vehicle_type, subtype;
    std::int64_t mid, steep;
};
// At 8 percent a bicycle of subtype 1 pays the middle factor, and from 10 the steep one. A vehicle
// without a row pays the flat factor at every grade.
constexpr GradeLimits_t gcGradeLimits[] = {
    {vehicle::gcBicycle, 0, GradeLimits_t::cNever, 6},
    {vehicle::gcBicycle, 1, 6, 10},
    {vehicle::gcBicycle, 2, 16, GradeLimits_t::cNever},
    {vehicle::gcPedestrian, 0, GradeLimits_t::cNever, 3},
    {vehicle::gcPedestrian, 1, 6, GradeLimits_t::cNever},
};

std::uint8_t FactorOfGrade(const MDB_rte_cfg_type& cfg, std::int64_t grade) {
    for (const GradeLimits_t& limits : gcGradeLimits) {
        if (limits.vehicle_type == cfg.vehicle_type && limits.subtype == cfg.vehicle_subtype &&
            grade >= std::min(limits.mid, limits.steep)) {
            return grade >= limits.steep ? cfg.grade_factor_steep : cfg.grade_factor_mid;
        }
    }
    return cfg.grade_factor_flat;
}

// The metres that the vehicle goes up; 0 downhill.
std::uint64_t ClimbOf(const Slope_t& slope) {
    // The backward search meets the ends in reverse: from 100 to 130 is a climb of 30 forward, and
    // of 0 backward.
    const int rise = slope.to - slope.from;
    return std::max(slope.direction == SearchDirection_t::Forward ? rise : -rise, 0);
}

std::uint32_t ClimbingSeconds(const MDB_rte_cfg_type& cfg, const Slope_t& slope) {
    const bool counts = cfg.vehicle_type == vehicle::gcPedestrian &&
                        cfg.vehicle_subtype != gcMountaineer && cfg.cost_type == CostType_t::Time;
    return counts ? LimitedCost(SecondsToClimb(ClimbOf(slope))) : 0;
}

std::uint32_t SecondsOn(const RTE_wa_type& wa, const Slope_t& slope, std::uint32_t metres) {
    // With no speed given and none in the pair there is no time to work out, so the slope costs
    // nothing.
    if (slope.speed == 0 && !slope.pair.HasSpeed()) {
        return 0;
    }
    return SecondsFor(wa, metres, slope.speed != 0 ? slope.speed : SpeedOf(wa, slope.pair));
}

std::uint32_t CostByGrade(const RTE_wa_type& wa, const Slope_t& slope) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    if (slope.length == 0) {
        return 0;
    }
    // The grade is cut to whole percents: 59 metres up over 1000 count as 5, still below a limit
    // of 6. The check above keeps the length from being 0 here.
    const std::uint64_t factor = FactorOfGrade(cfg, ClimbOf(slope) * 100 / slope.length);
    const std::uint32_t metres = LimitedCost(factor * slope.length + ClimbingSeconds(cfg, slope));
    switch (cfg.cost_type) {
        case CostType_t::Time:
            return SecondsOn(wa, slope, metres);
        case CostType_t::Fuel:
            return RTE_spd_dist_to_fuel_cost(wa, metres, slope.pair, slope.speed);
        default:
            return metres;
    }
}

std::uint32_t CostByClimb(const RTE_wa_type& wa, const Slope_t& slope) {
    // 30 metres up at a price of 8 count as 240 metres of way, which a route by time turns into
    // seconds.
    const std::uint32_t metres = LimitedCost(ClimbOf(slope) * wa.cfg->climb_cost_per_m);
    return wa.cfg->cost_type == CostType_t::Time ? SecondsOn(wa, slope, metres) : metres;
}

// The sum of the price over `length` metres of the ramp, of which `left` are still to come.
std::uint64_t CostOnRamp(std::uint64_t ramp, std::uint64_t left, std::uint64_t length,
                         std::uint64_t factor) {
    // At x metres into the ramp a metre costs factor * x / ramp, and this sums it between the two
    // points. On a ramp of 1000 with 400 left, 200 metres cost factor * 140. `left` must not
    // exceed `ramp`, or `from` wraps; both callers keep to that.
    const std::uint64_t from = ramp - left, to = from + length;
    return ramp != 0 ? factor * (to * to - from * from) / (2 * ramp) : 0;
}

std::uint64_t RampedForward(std::uint16_t ramp, const RampedLink_t& link, std::uint64_t factor) {
    if (link.flagged || link.suppressed) {
        return 0;
    }
    const std::uint32_t left = std::min(link.propagation.dist, ramp);
    const std::uint32_t onRamp = std::min(link.length, left);
    // With a ramp of 1000, 200 left and a length of 500, the ramp's part costs factor * 180 and
    // the other 300 metres their full price.
    return CostOnRamp(ramp, left, onRamp, factor) + (link.length - onRamp) * factor;
}

// The last metres, up to a ramp's length, are owed until it is known what comes before them.
std::uint64_t RampedBackward(std::uint16_t ramp, const RampedLink_t& link, std::uint64_t factor) {
    const std::uint64_t owed = std::min(link.propagation.dist, ramp);
    if (link.suppressed) {
        // No ramp begins at such a link, so the metres owed are due in full.
        return factor * owed;
    }
    if (link.flagged) {
        return CostOnRamp(ramp, ramp, owed, factor);
    }
    // With a ramp of 1000, 800 owed and a length of 500, 300 metres are paid now and the last 1000
    // are left owing.
    return factor * (std::max<std::uint64_t>(owed + link.length, ramp) - ramp);
}

}  // namespace

std::uint32_t RTE_get_elevation_cost(const RTE_wa_type& wa, const Slope_t& slope, bool* isHilly) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const bool seeksHills = cfg.elevation_mode == elevation_mode::gcHilly;
    const bool hilly =
        seeksHills && RTE_is_seg_hilly(cfg, slope.from, slope.to,
                                       std::min<std::uint32_t>(slope.length, INT32_MAX));
    if (isHilly != nullptr) {
        *isHilly = hilly;
    }
    // Has to come before the check for unknown elevations: a link that isn't hilly is charged here
    // even if its heights are unknown.
    if (seeksHills) {
        const RampedLink_t link{slope.length, hilly, false, slope.direction, slope.propagation};
        return rte_distance_to_time_or_fuel_cost_using_heuristic(wa, rte_get_hilly_cost(cfg, link));
    }
    if (slope.from == gcUnknownElevation || slope.to == gcUnknownElevation) {
        return 0;
    }
    switch (cfg.elevation_mode) {
        case elevation_mode::gcClimbingTime:
            return ClimbingSeconds(cfg, slope);
        case elevation_mode::gcByGrade:
            return CostByGrade(wa, slope);
        case elevation_mode::gcByClimb:
            return CostByClimb(wa, slope);
        default:
            return 0;
    }
}

RampedCost_t rte_get_propagation_cost(std::uint16_t ramp, const RampedLink_t& link,
                                      std::uint8_t factor, std::uint32_t divisor) {
    if (divisor == 0) {
        MDB_utl_assert_impl(false);
        return {};
    }
    const std::uint64_t total = link.direction == SearchDirection_t::Forward
                                    ? RampedForward(ramp, link, factor)
                                    : RampedBackward(ramp, link, factor);
    return {LimitedCost(total / divisor), static_cast<std::uint32_t>(total % divisor)};
}

std::uint32_t rte_get_hilly_cost(const MDB_rte_cfg_type& cfg, const RampedLink_t& link) {
    return rte_get_propagation_cost(cfg.hilly_ramp, link, cfg.hilly_factor).cost;
}

std::uint32_t rte_get_curvy_cost(const MDB_rte_cfg_type& cfg, RampedLink_t link) {
    // Unless the route is strictly curvy the flag is dropped. `link` is a copy, so the caller's
    // keeps it.
    link.suppressed &= cfg.curvy_strict;
    return rte_get_propagation_cost(cfg.curvy_ramp, link, cfg.curvy_factor).cost;
}

}  // namespace unt
