/*
 * Prices the passage through each node of a route: its turning angle, its elevation and the
 * seconds that lights, turning and climbing add, while fuel goes into one sum for the route. Visit
 * looks up the links on both sides among the work area's adjacencies, and takes an angle from a
 * goal or from another map where they are lacking. The elevation of the latest node is remembered
 * for a pedestrian's climb, so the nodes must be visited one after the other from the start.
 */
#include "RTE/guide/walk/junction_costs.h"

#include <utility>

#include "RTE/costs/junctions.h"
#include "RTE/costs/terrain.h"
#include "RTE/guide/walk/stretches.h"
#include "RTE/search/first_entries.h"
#include "UNT/road/graph/node_extras.h"

namespace unt::guide {

namespace {

// None where the node has no such mark.
TrafficControl_t ControlOf(const MDB_rte_node_ext_info_type& info) {
    return static_cast<TrafficControl_t>(
        Bit(info.ext_flags, 7) && Bit(info.ext_byte_x, 7) ? Bits(info.ext_byte_y, 1, 3) : 0);
}

std::uint32_t FuelAt(const RTE_wa_type& wa, const Junction_t& junction) {
    // The two fuel costs are alternatives, unlike the times below: traversal counts only where
    // turning costs nothing.
    const std::uint32_t forTurning = RTE_get_turn_cost(wa, junction, CostType_t::Fuel);
    return forTurning != 0 ? forTurning
                           : rte_get_node_traversal_cost(wa, junction, CostType_t::Fuel);
}

std::uint64_t SecondsAt(const RTE_wa_type& wa, const Junction_t& junction,
                        TrafficControl_t control) {
    // The light is paid for even where both links lead to the same neighbour; turning and
    // traversal are not.
    std::uint64_t seconds = rte_get_traffic_light_cost(wa, junction, control);
    if (junction.back.node != junction.onward.node) {
        seconds += wa.cfg->turn_factor != 0 ? RTE_get_turn_cost(wa, junction, CostType_t::Time) : 0;
        seconds += rte_get_node_traversal_cost(wa, junction, CostType_t::Time);
    }

    return seconds;
}

}  // namespace

Status_t JunctionCosts_t::Visit(std::size_t index, const Link_t& arriving) {
    const rte_maneuver_wa_type& mwa = mPass.mwa;
    const RTE_wa_type& wa = mwa.search;
    Node_t& node = mPass.nodes[index];
    // Adjacencies lead away from the node, so the link of arrival is looked up against its
    // direction.
    const Adj_t* const back = FindAdjacency(mwa.Adjs(), arriving.link_id, !arriving.direction);
    const Adj_t* const onward = FindAdjacency(mwa.Adjs(), node.link_id, DirectionOf(node));
    UNT_TRY(IsJump(node) ? Status_t::Ok : SetAngle(index, back, onward));
    if (mPass.nodes.IsLast(index)) {
        return Status_t::Ok;
    }

    MDB_rte_node_ext_info_type info{.want_elev = wa.elev_on || mwa.IsPedestrian(),
                                    .elev_kind = mwa.cfg.elevation_source};
    const bool wantsFeature = wa.ext_info_on || mwa.cfg.natural_guidance;
    if (info.want_elev || wantsFeature) {
        // A node without such information is no failure and goes on with the initial values.
        UNT_TRY(OkIfNotFound(MDB_rte_get_node_ext_info_frmt2(mwa.map, node.node_id, &mwa.site.block,
                                                             &mwa.site.node, info, nullptr)));
    }
    node.elevation = wa.elev_on ? info.elev : node.elevation;
    node.junction_feature = wantsFeature && ControlOf(info) != TrafficControl_t::None;

    // This runs at a goal too, where turns are not priced, because it also stores the elevation
    // for the next node.
    std::uint64_t seconds = mwa.IsPedestrian() ? ClimbingSeconds(index, info.elev) : 0;
    if (back != nullptr && onward != nullptr && !mPass.LiesOnGoal(index)) {
        const Junction_t junction{mwa.map, mwa.Adjs(), *back, *onward};
        mPass.route.turn_cost_total =
            LimitedCost(std::uint64_t{mPass.route.turn_cost_total} + FuelAt(wa, junction));
        seconds += SecondsAt(wa, junction, ControlOf(info));
    }

    node.travel_time = LimitedCost(node.travel_time + seconds);
    return Status_t::Ok;
}

Status_t JunctionCosts_t::SetAngle(std::size_t index, const Adj_t* back, const Adj_t* onward) {
    // This heading points back along the route, so its reverse is the direction of travel.
    std::uint8_t in = back != nullptr ? Reversed(back->heading) : 0;
    std::uint8_t out = onward != nullptr ? onward->heading : 0;
    UNT_TRY(back == nullptr || index == 0 ? get_outgoing_bearing(mPass, index, false, in)
                                          : Status_t::Ok);
    UNT_TRY(onward == nullptr || mPass.nodes.IsLast(index)
                ? get_outgoing_bearing(mPass, index, true, out)
                : Status_t::Ok);
    SetTurn(mPass.nodes[index], mPass.LiesOnGoal(index) ? 0 : out - in);
    return Status_t::Ok;
}

// Of the climb along the start's stretch, only the share that is walked counts.
std::uint32_t JunctionCosts_t::ClimbingSeconds(std::size_t index, std::int16_t elevation) {
    const rte_maneuver_wa_type& mwa = mPass.mwa;
    std::int16_t from = std::exchange(mElevation, elevation);
    std::uint64_t walked = 1, length = 1;
    if (index == 0) {
        const MDB_rte_goal_type& start = mPass.start;
        const bool toA = IsEndA(start, mPass.nodes[index].node_id);
        // With 30 units to this end and 70 to the other, a climb of 50 seconds adds 15.
        walked = start.DistanceTo(toA);
        length = walked + start.DistanceTo(!toA);
        // The length is a divisor below, and without the elevation of the far end there is no
        // climb to measure.
        if (length == 0 || start.NodeAt(!toA) == gcNone ||
            MDB_get_node_elev(mwa.map, start.NodeAt(!toA), mwa.cfg.elevation_source, from) !=
                Status_t::Ok) {
            return 0;
        }
    }

    return from == gcUnknownElevation || elevation <= from
               ? 0
               : SecondsToClimb(elevation - from) * walked / length;
}

}  // namespace unt::guide
