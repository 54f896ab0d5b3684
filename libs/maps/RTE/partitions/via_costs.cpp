/*
 * Adds up costs between partitions along the stages of a shaped route, where stage 0 is the start,
 * 1 to n are the vias and n + 1 is the goal. RTE_precalc_ppd_costs_for_shaped_routing has to run
 * before rte_calc_ppd_cost is asked about an entry with a via ahead, because that reads the leg
 * and crossing costs left in `wa.shaped`. Such an entry gets the cost between its position and the
 * via, plus the stored costs beyond it. Without a via ahead, the cost to the goal is looked up
 * directly.
 */
#include "RTE/partitions/via_costs.h"

#include <algorithm>

#include "RTE/records/work_area.h"

namespace unt {
namespace {

using enum SearchDirection_t;

CacheCounts_t* CountsOf(const RTE_wa_type& wa, CacheCounts_t MDB_rte_stats_type::*cache) {
    return wa.stats != nullptr ? &(wa.stats->*cache) : nullptr;
}

std::uint32_t ZeroIfUnconnected(std::uint32_t cost) {
    return cost == gcNoConnection ? 0 : cost;
}

// The least and the largest of some costs that are connections; 0 without any.
class CostRange_t {
public:
    Status_t Add(const MDB_ppd_wa_type& ppd, std::uint32_t from, std::uint32_t to) {
        std::uint32_t cost = 0;
        UNT_TRY(MDB_ppd_get_cost(ppd, from, to, cost));
        mLeast = std::min(mLeast, cost);
        // An unconnected pair counts as 0 here, so it cannot pass for the largest: 40, no
        // connection and 55 give 55.
        mLargest = std::max(mLargest, ZeroIfUnconnected(cost));
        return Status_t::Ok;
    }

    std::uint32_t Least() const { return ZeroIfUnconnected(mLeast); }
    std::uint32_t Largest() const { return mLargest; }

private:
    // Starts as no connection, so that Least() gives 0 when no pair was added or none of them
    // connects.
    std::uint32_t mLeast = gcNoConnection;
    std::uint32_t mLargest = 0;
};

MDB_rte_shape_point_type PointAt(const RTE_wa_type& wa, std::size_t stage) {
    if (stage == 0) {
        return {wa.start_pos};
    }
    if (stage > wa.shaped->vias.size()) {
        return {wa.goal_pos};
    }
    return wa.shaped->ViaAt(stage);
}

// Without a radius that is the one partition that the point lies in.
Status_t ForEachPartitionOf(const RTE_wa_type& wa, const MDB_rte_shape_point_type& point,
                            const auto& visit) {
    return ForEachPartitionIn(wa.ppd_wa.tree,
                              MDB_calc_bbox_around_position(point.posn, point.radius), visit);
}

Status_t CostsBetween(const RTE_wa_type& wa, const MDB_rte_shape_point_type& from,
                      const MDB_rte_shape_point_type& to, CostRange_t& range) {
    // Looks up each pair in the order of travel, so `from` has to be the end that the route
    // reaches first. A failed lookup ends both loops and leaves `range` incomplete.
    return ForEachPartitionOf(wa, from, [&](std::uint32_t a) {
        return ForEachPartitionOf(wa, to,
                                  [&](std::uint32_t b) { return range.Add(wa.ppd_wa, a, b); });
    });
}

Status_t CostToVia(RTE_wa_type& wa, const scposn_type& position, std::uint8_t stage,
                   SearchDirection_t direction, std::uint32_t& cost) {
    const Via_t& via = wa.shaped->ViaAt(stage);
    if (via.IsRegion()) {
        return get_cost_between_point_and_fuzzy_region(wa, position, stage, direction, cost);
    }
    // The backward search stands behind the via on the route, so there the via comes first.
    return direction == Forward ? get_cost_between_two_points(wa, position, via.posn, cost)
                                : get_cost_between_two_points(wa, via.posn, position, cost);
}

// Each leg from that via on, with the crossing of the circle that it leads into.
std::uint64_t CostBeyondVia(const ShapedRoute_t& shaped, unsigned stage,
                            SearchDirection_t direction) {
    std::uint64_t sum = 0;
    while (shaped.IsVia(stage)) {
        // Leg i joins the stages i and i + 1, so the lower of the two is its index in both
        // directions. With two vias, forward from stage 1 gives leg_costs[1] + crossing_costs[1] +
        // leg_costs[2], and backward from stage 2 gives leg_costs[1] + crossing_costs[0] +
        // leg_costs[0].
        const unsigned next = direction == Forward ? stage + 1 : stage - 1;
        sum += shaped.leg_costs[std::min(stage, next)];
        sum += shaped.IsVia(next) ? shaped.crossing_costs[next - 1] : 0;
        stage = next;
    }
    return sum;
}

}  // namespace

Status_t RTE_precalc_ppd_costs_for_shaped_routing(RTE_wa_type& wa) {
    ShapedRoute_t& shaped = *wa.shaped;
    // One leg more than there are vias; `leg_costs` must already have room for it.
    for (std::size_t leg = 0; leg <= shaped.vias.size(); ++leg) {
        CostRange_t range;
        UNT_TRY(CostsBetween(wa, PointAt(wa, leg), PointAt(wa, leg + 1), range));
        shaped.leg_costs[leg] = range.Least();
    }
    for (std::size_t i = 0; i < shaped.vias.size(); ++i) {
        CostRange_t range;
        UNT_TRY(CostsBetween(wa, shaped.vias[i], shaped.vias[i], range));
        shaped.crossing_costs[i] = range.Largest();
    }
    return Status_t::Ok;
}

Status_t rte_calc_ppd_cost(RTE_wa_type& wa, const scposn_type& position, std::uint8_t stage,
                           SearchDirection_t direction, std::uint32_t& cost) {
    if (wa.shaped != nullptr && wa.shaped->IsVia(stage)) {
        UNT_TRY(CostToVia(wa, position, stage, direction, cost));
        // The sum is made in 64 bits, so it cannot wrap before it is limited.
        cost = LimitedCost(cost + CostBeyondVia(*wa.shaped, stage, direction));
        return Status_t::Ok;
    }
    UNT_TRY(MDB_ppd_get_cost_to_goal(wa.ppd_wa, position, direction,
                                     CountsOf(wa, &MDB_rte_stats_type::ppd_cache), cost));
    cost = ZeroIfUnconnected(cost);
    return Status_t::Ok;
}

Status_t get_cost_between_two_points(RTE_wa_type& wa, const scposn_type& from,
                                     const scposn_type& to, std::uint32_t& cost) {
    MDB_ppd_wa_type& ppd = wa.ppd_wa;
    UNT_TRY(MDB_ppd_get_cost_from_cache(ppd, MDB_ppd_find_partition(ppd, from),
                                        MDB_ppd_find_partition(ppd, to),
                                        CountsOf(wa, &MDB_rte_stats_type::ppd_cache), cost));
    cost = ZeroIfUnconnected(cost);
    return Status_t::Ok;
}

Status_t get_cost_between_point_and_fuzzy_region(RTE_wa_type& wa, const scposn_type& position,
                                                 std::uint8_t stage, SearchDirection_t direction,
                                                 std::uint32_t& cost) {
    const auto findLeast = [&](std::uint32_t& least) {
        const Via_t& via = wa.shaped->ViaAt(stage);
        CostRange_t range;
        UNT_TRY(direction == Forward ? CostsBetween(wa, {position}, via, range)
                                     : CostsBetween(wa, via, {position}, range));
        least = range.Least();
        return Status_t::Ok;
    };
    // Only the partition of the position matters to the result, so all positions in it can share
    // one cached cost for the same stage and direction.
    const RegionCostKey_t key{MDB_ppd_find_partition(wa.ppd_wa, position), stage, direction};
    return wa.shaped->region_cache.Get(
        key, cost, CountsOf(wa, &MDB_rte_stats_type::ppd_region_cache), findLeast);
}

}  // namespace unt
