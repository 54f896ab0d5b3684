/*
 * Works out what a link costs on top of its own cost because the route is to keep away from it.
 * The cost of the place is asked for first, as it can forbid the link outright; otherwise it is
 * summed with independent terms for road, surface, toll, hooks and the like, each of them 0 when
 * it does not apply. The terms are added in 64 bits and limited once at the end. The search runs
 * from both ends, so terms that compare two successive links swap their roles when the step is not
 * forward. Access by kind of vehicle is priced by a function of its own, outside this sum.
 */
#include "RTE/costs/avoidance.h"

#include <algorithm>
#include <utility>

#include "RTE/costs/units.h"
#include "RTE/restrictions/costs.h"

namespace unt {
namespace {

// What a cost that is to be `times` as much grows by.
std::uint64_t Multiplied(std::uint32_t cost, std::uint32_t times) {
    // Returns only the increase: 3 times a cost of 100 adds 200. For 0 and 1 there is none, and
    // the test also keeps times - 1 from wrapping at 0.
    return times > 1 ? LimitedCost(std::uint64_t{cost} * (times - 1)) : 0;
}

// `scale` at the place to keep off, and falling with the square of the hook's distance from it.
std::uint32_t Faded(std::uint32_t scale, std::uint16_t distance, std::uint16_t weight) {
    // In fixed point, where cOne stands for 1: at distance 65535 and weight 1 the divisor is 2, so
    // a scale of 800 fades to 200. It is divided by twice in turn because its square can reach
    // 2^64, which would wrap to 0.
    constexpr std::uint64_t cOne = 1 << 16;
    const std::uint64_t divisor = cOne + cOne * distance * weight / 0xFFFF;
    return static_cast<std::uint32_t>(cOne * cOne * scale / divisor / divisor);
}

// Each of the members is a term of the sum.
struct Avoidance_t {
    // The order matters: cfg and adj are initialized from wa and step, which therefore have to be
    // declared before them.
    const RTE_wa_type& wa;
    const LinkStep_t& step;
    const PricedLink_t& link;
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const MDB_adj_node_info_type& adj = step.adj;

    // A place that has a cost of its own is at least as unwelcome as the average road.
    std::uint64_t Category(bool hasPlaceCost) const {
        const std::uint8_t least = hasPlaceCost ? wa.mean_class_level : 0;
        return CostOfLevel(std::max(cfg.road_class_levels[link.category], least), link.cost);
    }

    // So that a route does not dodge an avoided category for a block at a time.
    std::uint64_t ChangeOfCategory() const {
        constexpr unsigned cPer256Levels = 120;
        // Charged only on passing to a less avoided category, and regardless of the link's length.
        // From level 64 to 32 it is 33 * 120 / 256 = 15; a difference of 1 still rounds down to 0.
        unsigned left = cfg.road_class_levels[link.previous_category];
        unsigned entered = cfg.road_class_levels[link.category];
        if (!step.IsForward()) {
            std::swap(left, entered);
        }
        return entered < left ? (left - entered + 1) * cPer256Levels / 256 : 0;
    }

    std::uint64_t Toll() const {
        const bool isPaid = link.has_vignette && cfg.toll_paid;
        return adj.IsToll() && !isPaid ? Multiplied(link.cost, cfg.toll_level) : 0;
    }

    // The last surface level is that of tunnels, so the last class has none.
    bool HasSurfaceLevel() const { return adj.SurfaceClass() + 1U < cfg.surface_levels.size(); }

    std::uint64_t Unpaved() const {
        // Surface class 0 counts as paved, and the class without a level is left out. A link can
        // be charged here and again in Surface().
        const bool isUnpaved = adj.LinkType() == link_type::gcUnpaved ||
                               (adj.SurfaceClass() != 0 && HasSurfaceLevel());
        return isUnpaved ? Multiplied(link.cost, cfg.unpaved_level) : 0;
    }

    std::uint64_t Attributes() const {
        return adj.Has(adj_access::gcClosedToActivity) ? Multiplied(link.cost, cfg.attr_link_level)
                                                       : 0;
    }

    std::uint64_t Narrow() const {
        return adj.is_narrow ? CostOfLevel(cfg.narrow_level, link.cost) : 0;
    }

    std::uint64_t Surface() const {
        return HasSurfaceLevel() ? CostOfLevel(cfg.surface_levels[adj.SurfaceClass()], link.cost)
                                 : 0;
    }

    std::uint64_t LinkType() const {
        return adj.LinkType() < cfg.link_type_levels.size()
                   ? CostOfLevel(cfg.link_type_levels[adj.LinkType()], link.cost)
                   : 0;
    }

    std::uint64_t HookByLink() const {
        const auto& hook = wa.cost_hooks.link_cost;
        return hook ? CostOfDelay(wa, Faded(LimitedCost(cfg.ext_cost_scale), hook(step.far_end),
                                            cfg.ext_cost_weight))
                    : 0;
    }

    std::uint64_t HookByLength() const {
        const auto& hook = wa.cost_hooks.distance_cost;
        if (!hook) {
            return 0;
        }
        // In eighths of the link's own cost, so a scale of 8 adds that cost once at distance 0,
        // and long links add more than short ones.
        const std::uint32_t scale = LimitedCost(std::uint64_t{link.cost} * cfg.dyn_dist_scale / 8);
        return CostOfDelay(wa, Faded(scale, hook(step.far_end), cfg.dyn_dist_weight));
    }

    std::uint64_t Flagged() const {
        return adj.is_flagged && cfg.flagged_link_on
                   ? std::uint64_t{link.cost} * cfg.flagged_link_factor
                   : 0;
    }

    std::uint64_t TooStraight() const {
        if (!adj.is_flagged || !cfg.curvy_roads || !cfg.curvy_strict ||
            adj.curve_value >= cfg.curve_threshold) {
            return 0;
        }
        // Grows as the curve value falls: with threshold 10 and weight 1, a value of 5 adds twice
        // the link's cost. A value of 0 counts as 1, which avoids a division by zero.
        return std::uint64_t{link.cost} * cfg.curve_threshold * cfg.curve_weight /
               std::max<std::uint8_t>(adj.curve_value, 1);
    }

    // For leaving a motorway just before the destination.
    std::uint64_t ExitNearGoal() const {
        const bool isControlled = adj.Has(adj_access::gcControlledAccess);
        // Both branches find the same pair of links, a controlled one followed by a ramp that is
        // not. Backward, the ramp has been searched before the controlled link, so the exit is
        // noticed one link later.
        const bool isExit = step.IsForward()
                                ? link.after_controlled_access && !isControlled &&
                                      adj.LinkType() == link_type::gcRamp
                                : isControlled && !link.after_controlled_access && link.after_ramp;
        return isExit && MetresBetween(wa, step.node.posn, wa.goal_pos) <= cfg.goal_area_radius
                   ? CostOfDelay(wa, cfg.goal_area_cost)
                   : 0;
    }
};

}  // namespace

std::uint8_t RoadCategoryOf(const MDB_rte_nod_wa_type& map, std::uint8_t level,
                            bool controlledAccess) {
    using namespace road_category;
    // Where the map cannot tell controlled access, level 4 stands in for it; where it can, level 4
    // without it is a major highway.
    if (controlledAccess ||
        (level == 4 && !map.nod_wa.HasFlag(graph_flag::gcKnowsControlledAccess))) {
        return gcInterstate;
    }
    return level == 0 ? gcResidential : level <= 2 ? gcStateHighway : gcMajorHighway;
}

std::uint32_t CostOfLevel(std::uint8_t level, std::uint32_t cost) {
    const std::uint64_t wide = cost;
    // Two slopes: up to gcTriple each level adds 1/64 of the cost, above it 1/16. The product is
    // unsigned, so the upper branch needs a gcMild that does not exceed the level.
    return LimitedCost(level <= avoidance::gcTriple
                           ? level * wide / 64
                           : wide + (level - avoidance::gcMild) * wide / 16);
}

std::uint32_t rte_get_avoidance_cost(RTE_wa_type& wa, const MDB_rte_nod_wa_type* map,
                                     const LinkStep_t& step, const PricedLink_t& link) {
    const std::uint32_t forPlace =
        map != nullptr ? rte_get_avoid_list_and_dynamic_cost(wa, *map, step) : 0;
    // Returned as it is, since adding the other terms would lose the mark.
    if (forPlace == gcForbidden) {
        return gcForbidden;
    }
    const Avoidance_t of{wa, step, link};
    return LimitedCost(forPlace + of.Category(forPlace != 0) + of.ChangeOfCategory() + of.Toll() +
                       of.Unpaved() + of.Attributes() + of.Narrow() + of.Surface() + of.LinkType() +
                       of.HookByLink() + of.HookByLength() + of.Flagged() + of.TooStraight() +
                       of.ExitNearGoal());
}

std::uint32_t rte_get_vehicle_access_avoidance_cost(const MDB_rte_cfg_type& cfg,
                                                    const MDB_rte_nod_wa_type& map,
                                                    const MDB_adj_node_info_type& adj,
                                                    std::uint32_t baseCost) {
    if (cfg.access_avoid_mask == 0 || baseCost == gcForbidden) {
        return 0;
    }
    // Capped before it is narrowed, or 70000 would wrap to 4464 and pass for a light vehicle.
    const std::uint16_t weight = std::min<std::uint32_t>(WeightInTenths(cfg), 0xFFFF);
    for (std::uint8_t kind = 0; kind <= vehicle::gcMotorHome; ++kind) {
        if (Bit(cfg.access_avoid_mask, kind) &&
            !mdb_is_access_flag_set_with_weight(kind, weight, adj.AccessClasses(),
                                                map.nod_wa.access_mask)) {
            // The first kind that is refused settles it, so several refused kinds cost no more
            // than one. A factor of 128 adds the whole base cost, 64 half of it.
            return LimitedCost(std::uint64_t{baseCost} * cfg.access_avoid_factor / 128);
        }
    }
    return 0;
}

}  // namespace unt
