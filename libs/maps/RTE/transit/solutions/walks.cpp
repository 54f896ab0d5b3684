/*
 * Finds the maneuvers for the parts of a solution that run over roads. GuideAll cuts the solution
 * into unbroken runs of road nodes, and Guide copies each into the shared room as a route, sets
 * its turns, runs the maneuver pass over it and takes the results back. The next run overwrites
 * the room, so they must be taken back before it. Where a run touches a station, create_goal makes
 * an end for it out of the access next to it.
 */
#include "RTE/transit/solutions/walks.h"

#include <algorithm>

#include "RTE/guide/route_maneuvers.h"
#include "RTE/guide/walk/stretches.h"
#include "RTE/maps/map_cache.h"
#include "RTE/transit/moves/street_accesses.h"
#include "UNT/core/math/headings.h"
#include "UNT/nearest/goals.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

using Goal_t = MDB_rte_goal_type;
using Node_t = _MDB_rte_multi_sol_node_type;
using RouteNode_t = MDB_rte_node_id_type;

// Flags are copied whole, so the direction along the link comes with them. The route counts
// distances in semicircles, and the solution's metres are scaled to that.
RouteNode_t create_rte_node(const Node_t& node) {
    constexpr std::uint8_t cNoSpeedLimit = 7;
    return {.map_id = node.leg_map,
            .link_id = node.leg_link & gcNoId24,
            .node_id = node.road_node & gcNoId24,
            .spare_byte = node.leg_mode,
            .flags = node.node_flags,
            .distance = node.leg_walk * gcSemicirclesPerMetre,
            .travel_time = node.leg_time,
            .speed_category = node.leg_speed_class,
            .speed_limit_step = cNoSpeedLimit,
            .elevation = gcUnknownElevation};
}

// In which one leaves a road node for an access on that link. Where the link has no other node on
// that side, it is the bearing of the straight line.
Status_t get_access_bearing(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId,
                            std::uint32_t link, bool direction, std::uint32_t access,
                            std::uint8_t& bearing) {
    MDB_adj_node_info_type road;
    const Status_t status = RTE_get_node_adjacency_along_link(map, nodeId, link, direction, road);
    bearing = road.heading;
    // Only NotFound leads on to the straight line. Other results, good or bad, are final.
    if (status != Status_t::NotFound) {
        return status;
    }
    _rte_entrance_record_type entrance;
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node{.node_id = nodeId};
    UNT_TRY(MDB_get_node_info(map, block, node));
    // Accesses are numbered from 1 and their records from 0, so access 1 is read from record 0.
    UNT_TRY(read_nod_access_record(map.nod_wa, access - 1, entrance));
    bearing = mdb_rte_calc_seg_angle(node.posn, entrance.position);
    return Status_t::Ok;
}

// The pass leaves out nodes, and puts in others.
void TakeManeuvers(std::span<const RouteNode_t> route, std::span<Node_t> walk) {
    // Both lists run in the same order, so each search starts behind the last match, and a node
    // passed twice gets the maneuver of its own passage. With route A, C, D and walk A, B, D, B
    // finds nothing and gets 0, the start stays behind A, and D is still found beyond C.
    auto rest = route.begin();
    for (Node_t& node : walk) {
        const auto found = std::find_if(rest, route.end(), [&](const RouteNode_t& each) {
            return each.node_id == node.road_node && each.map_id == node.leg_map;
        });
        node.maneuver = 0;
        if (found != route.end()) {
            constexpr std::uint32_t cTurn = transit_node_flag::gcTurnAngle;
            node.maneuver = guide::CodeOf(*found);
            // Only the angle is replaced: flags 0x47 with a found angle of 0x10 become 0x50, and
            // the direction bit stays.
            node.node_flags = (node.node_flags & ~cTurn) | (found->flags & cTurn);
            rest = found + 1;
        }
    }
}

}  // namespace

// With road, road, access, stop, access, road it guides the nodes from 0 to before 2, and from 5
// to before 6. After a solution that ends at a station both iterators stand at the end, and the
// empty run is left out.
Status_t WalkGuide_t::GuideAll() {
    const auto isRoad = [](const Node_t& node) { return node.IsRoad(); };
    const auto begin = mNodes.begin();
    for (auto first = begin; first != mNodes.end();) {
        first = std::find_if(first, mNodes.end(), isRoad);
        const auto end = std::find_if_not(first, mNodes.end(), isRoad);
        UNT_TRY(first != end ? Guide(first - begin, end - begin) : Status_t::Ok);
        first = end;
    }
    return Status_t::Ok;
}

Status_t WalkGuide_t::Guide(std::size_t first, std::size_t end) {
    const std::span walk = mNodes.subspan(first, end - first);
    // Copies, as a station may replace either end, while the trip's own ends are needed for other
    // runs.
    Goal_t start = mOrigin, destination = mDestination;
    // A run reaches as far as it can, so the node before it is not a road node. The same holds for
    // the node behind it.
    if (first > 0) {
        UNT_TRY(create_goal(mNodes[first - 1], mNodes[first], start));
    }
    if (end < mNodes.size()) {
        UNT_TRY(create_goal(mNodes[end - 1], mNodes[end], destination));
    }

    // The route lies at the start of the room, which must be aligned for route nodes. What is left
    // up to RoomEnd is for nodes that the pass puts in.
    MDB_rte_type route{.node_count = static_cast<std::uint32_t>(walk.size()),
                       .nodes = reinterpret_cast<RouteNode_t*>(mRoom.data())};
    std::ranges::transform(walk, route.nodes, create_rte_node);
    // Must come before the maneuvers: the branch for a single node reads the turn from the flags
    // that this sets.
    UNT_TRY(SetTurns(route, start, destination));
    if (walk.size() > 1) {
        UNT_TRY(
            RTE_get_route_maneuvers(mWa, route, start, destination, gcNone, RoomEnd(), nullptr));
    } else {
        // A single node has no leg to another road node, so its maneuver follows from its turn
        // alone.
        route.nodes->maneuver = guide::rte_get_turn_maneuver(guide::TurnIn(route.nodes->flags));
    }
    // The count is read from the route again, as the pass may have changed it.
    TakeManeuvers({route.nodes, route.node_count}, walk);
    return Status_t::Ok;
}

// For the leg between a road node and an access. The goal has only that node.
Status_t WalkGuide_t::create_goal(const Node_t& from, const Node_t& to, Goal_t& goal) {
    // Either end may be the road node, but link, direction and length are always those of the leg
    // that leaves `from`.
    const Node_t &road = from.IsRoad() ? from : to, &access = from.IsRoad() ? to : from;
    const MDB_rte_nod_wa_type* const map =
        rte_get_map_by_id(mWa.map_cache, road.leg_map, true, nullptr);
    const bool isAlongLink = from.Has(transit_node_flag::gcDirection);
    // True where the access lies further along the link than the road node: when one walks from
    // the road along the link, or from the access against it. The road node is then the goal's
    // node_a, otherwise its node_b.
    const bool liesBehindNode = isAlongLink == from.IsRoad();
    std::uint8_t bearing = 0;
    // Must stand before the map is used below. A road node right next to a stop, with no access
    // between, is a Failure.
    UNT_TRY(map != nullptr && access.IsAccess() ? Status_t::Ok : Status_t::Failure);
    UNT_TRY(get_access_bearing(*map, road.road_node, from.leg_link, liesBehindNode,
                               access.transit_place, bearing));
    mdb_initialize_goal_type(goal, road.leg_map);
    // Only one side of the link is filled in. The bearing leads from the node to the access, so
    // the goal gets it reversed.
    goal.net_ofs = from.leg_link;
    (liesBehindNode ? goal.node_a : goal.node_b) = road.road_node;
    (liesBehindNode ? goal.dist_a : goal.dist_b) = from.leg_walk * gcSemicirclesPerMetre;
    (liesBehindNode ? goal.angle_a : goal.angle_b) = guide::Reversed(bearing);
    return Status_t::Ok;
}

Status_t WalkGuide_t::SetTurns(MDB_rte_type& route, const Goal_t& start,
                               const Goal_t& destination) {
    guide::Pass_t pass{guide::rte_maneuver_wa_type(mWa),
                       route,
                       {route, RoomEnd()},
                       start,
                       destination,
                       gcNone,
                       nullptr};
    for (std::size_t i = 0; i < pass.nodes.size(); ++i) {
        RouteNode_t& node = pass.nodes[i];
        // Without a link on both sides there is no angle to measure. Both bearings then stay 0,
        // and so does the turn.
        const bool isBorder =
            !pass.ArrivesByLink(i) || (!pass.nodes.IsLast(i) && !guide::HasLink(node));
        std::uint8_t arriving = 0, leaving = 0;
        if (!isBorder) {
            UNT_TRY(get_outgoing_bearing(pass, i, false, arriving));
            UNT_TRY(get_outgoing_bearing(pass, i, true, leaving));
        }
        // Wraps round at 256, so from 250 to 10 the turn is 16.
        const std::uint8_t turn = leaving - arriving;
        // Someone on foot need not be told to turn round where they set out.
        const bool isEnd = i == 0 || pass.nodes.IsLast(i);
        // A half turn in the middle of the walk is kept, and so is one at an end when the
        // traveller is not on foot.
        guide::SetTurn(node, turn == gcHalfTurn && isEnd && pass.mwa.IsPedestrian() ? 0 : turn);
    }
    return Status_t::Ok;
}

}  // namespace unt
