/*
 * Turns a finished route's nodes into figures for a guide: metres, seconds, fuel and delays per
 * link, and their sums on the route. SumUpRoute starts from the base values of the route and walks
 * the nodes in order, asking Delays_t for each link's delay, LinkSeconds for its driving time, and
 * AddToTotals to add it up. A link's data lie with the node where it starts, so the last node has
 * none to work out and is only added. The nodes are changed in place, so a route must pass through
 * here only once: a second pass would convert its distances again.
 */
#include "RTE/guide/totals.h"

#include <algorithm>
#include <span>

#include "RTE/costs/places.h"
#include "RTE/costs/units.h"
#include "RTE/graph/access.h"
#include "RTE/guide/maneuver.h"
#include "RTE/maps/transitions.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

namespace unt {
namespace {

using Node_t = MDB_rte_node_id_type;

SpeedPair_t PairOf(const Node_t& node) {
    return {node.speed_category, node.speed_limit_step, node.speed_in_mph != 0};
}

bool IsFerry(const Node_t& node) {
    return (node.flags & route_node_flag::gcFerry) != 0;
}

// gcNone means unknown and sticks: once a total has it, later values no longer change it. The sum
// is formed in 64 bits, so it cannot wrap round before LimitedCost sees it.
void AddTo(std::uint32_t& total, std::uint32_t value) {
    total = total == gcNone ? gcNone : LimitedCost(std::uint64_t{total} + value);
}

// Asks the caller's hook how much longer the stretches take than the map says.
class Delays_t {
public:
    explicit Delays_t(RTE_wa_type& wa) : mWa(wa) {}

    // The node's distance is in metres. An unknown delay is gcNone.
    Status_t Get(const Node_t& node, const Node_t& next, std::uint32_t& delay) {
        // Zero is also the answer when nobody is to be asked: without a hook, with the option off,
        // or for a node without a link or a speed.
        delay = 0;
        if (!mWa.cost_hooks.dynamic_cost || !mWa.cfg->dyn_cost_on || node.link_id == gcNoId24 ||
            !PairOf(node).HasSpeed()) {
            return Status_t::Ok;
        }
        const MDB_rte_nod_wa_type* const map =
            rte_get_map_by_id(mWa.map_cache, guide::MapOfLink(node, next), true, mWa.stats);
        if (map == nullptr) {
            return Status_t::Failure;
        }
        // The same work area serves one link after another, so whatever the hook reads through
        // `map_wa` belongs to the map of the link in question.
        UNT_TRY(RTE_open_series_map(*map, mTile));
        const std::uint16_t speed = SpeedOf(mWa, PairOf(node));
        MDB_dyn_cost_data_type data{.context = mWa.cost_hooks.context,
                                    .map = map,
                                    .speed_class = node.speed_category,
                                    .forward = true,
                                    .pedestrian = !mWa.cfg->dyn_cost_ped,
                                    .link_id = node.link_id,
                                    .seconds = SecondsFor(mWa, node.distance, speed),
                                    .from_node = node.node_id,
                                    .to_node = next.node_id,
                                    .from_posn = node.position,
                                    .to_posn = next.position,
                                    .line = &mLine,
                                    .map_wa = &mTile,
                                    .length_m = node.distance,
                                    .speed = speed};
        // Completes the data, so it has to come before the hook is called.
        rte_set_dyn_cost_data_adjacency_distance_eta(mWa, data);
        const std::int32_t answer = mWa.cost_hooks.dynamic_cost(data);
        // A negative answer means that the delay is unknown, which AddToTotals carries over to the
        // time of the whole route.
        delay = answer < 0 ? gcNone : answer;
        return Status_t::Ok;
    }

private:
    RTE_wa_type& mWa;
    MDB_work_area_type mTile;
    MDB_uline_type mLine;
};

// The node's distance is in metres.
std::uint32_t LinkSeconds(const RTE_wa_type& wa, const Node_t& node, bool isDelayed) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const SpeedPair_t pair = PairOf(node);
    // Also guards the lookups by speed class below.
    if (!pair.HasSpeed()) {
        return 0;
    }
    const auto at = [&](std::uint16_t speed) { return SecondsFor(wa, node.distance, speed); };
    const std::uint32_t byClass = at(wa.class_speeds.dmps[pair.speed_class]);
    // A truck is no faster than the limit, nor than the road's class.
    const std::uint32_t least = cfg.has_dimensions ? std::max(byClass, at(SpeedOf(wa, pair))) : 0;
    // The node's own speed counts only without a delay. A delay is time on top of what the map
    // says, so it needs the map's speed as its base; an unknown delay counts as one here too. For
    // a truck, with 100 s by class, 120 s by SpeedOf and 90 s by the node's speed, the result is
    // 120 s.
    if (!isDelayed && node.speed != 0) {
        return std::max(least, at(node.speed));
    }
    // A ferry is as fast for those on foot as for anyone.
    const bool isUnpowered =
        cfg.vehicle_type == vehicle::gcPedestrian || cfg.vehicle_type == vehicle::gcBicycle;
    // Uses the default speed of the class rather than the one in `wa.class_speeds`, which would
    // make the crossing depend on the traveller's own speeds.
    if (isUnpowered && IsFerry(node)) {
        constexpr std::uint32_t cPaceTimesSpeed = 10240;
        return RTE_dist_to_time_cost(node.distance,
                                     cPaceTimesSpeed / gcDefaultClassSpeeds[pair.speed_class]);
    }
    return std::max(least, byClass);
}

void CountMetres(RTE_wa_type& wa, SpeedPair_t pair, std::uint32_t metres) {
    if (wa.stats != nullptr && pair.HasSpeed()) {
        wa.stats->class_metres[pair.speed_class] += metres;
    }
}

// Needs the node's distance, cost and travel time to be final. Setting the delay gives up the
// node's speed, so LinkSeconds must have run before.
void AddToTotals(RTE_wa_type& wa, MDB_rte_type& route, Node_t& node, std::uint32_t delay) {
    CountMetres(wa, PairOf(node), node.distance);
    node.set_dynamic_delay(delay);
    AddTo(route.total_distance, node.distance);
    AddTo(route.total_cost, node.cost);
    AddTo(route.total_time, node.travel_time);
    AddTo(route.total_time, delay);
    // AddTo keeps a total that is unknown already but does not make one so; an unknown delay has
    // to be set here.
    if (delay == gcNone) {
        route.total_time = gcNone;
    }
}

}  // namespace

// A failure stops in the middle: the nodes before it are converted and added up, the others are
// not, and the totals are of no use.
Status_t SumUpRoute(RTE_wa_type& wa, MDB_rte_type& route, const MDB_rte_goal_type& start) {
    const std::span nodes(route.nodes, route.node_count);
    route.total_distance = route.base_distance;
    route.total_time = route.base_time;
    route.total_cost = LimitedCost(std::uint64_t{route.turn_cost_total} + route.base_cost);
    if (wa.stats != nullptr) {
        wa.stats->class_metres = {};
    }
    // The base distance lies on the start's link, before the first node. Which end that node is
    // tells the direction of travel, and with it which of the link's two speeds applies.
    const bool leavesByA = !nodes.empty() && nodes.front().node_id == start.node_a;
    CountMetres(wa, leavesByA ? start.SpeedTowardsA() : start.SpeedTowardsB(), route.base_distance);

    Delays_t delays(wa);
    // Written as `i + 1 < size` because `size - 1` would wrap round for a route without nodes.
    for (std::size_t i = 0; i + 1 < nodes.size(); ++i) {
        Node_t& node = nodes[i];
        // Comes first, since the hook, the time and the fuel all take the distance in metres.
        node.distance = MetresOf(node.distance);
        std::uint32_t delay = 0;
        UNT_TRY(delays.Get(node, nodes[i + 1], delay));
        // Added to what the node holds already, not put in its place.
        AddTo(node.travel_time, LinkSeconds(wa, node, delay != 0));
        node.cost = IsFerry(node) ? 0 : RTE_spd_dist_to_fuel_cost(wa, node.distance, PairOf(node));
        AddToTotals(wa, route, node, delay);
    }
    if (!nodes.empty()) {
        AddToTotals(wa, route, nodes.back(), 0);
    }
    return Status_t::Ok;
}

}  // namespace unt
