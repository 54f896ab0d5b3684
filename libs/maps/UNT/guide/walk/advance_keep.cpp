/*
 * Gives the keep of a route node also to an earlier fork on the same road, if one lies within the
 * limit. FindFork() goes back junction by junction, and each Survey() yields the branch for the
 * next step. A fork at a route node takes the code there, while one between two nodes becomes a
 * node of its own and splits the stretch. InsertFork() relies on the work area still standing
 * where the last Survey() left it.
 */
#include "UNT/guide/walk/advance_keep.h"

#include <algorithm>

#include "UNT/route/assembly/compaction.h"
#include "UNT/route/search/first_entries.h"

namespace unt::guide {

namespace {

constexpr std::uint32_t gcFarthest = 428000;  // semicircles: about 4 km

// A junction on the way back.
struct Fork_t {
    std::size_t stretch;  // the node of the route at or before it
    std::uint32_t to_stretch_end;
    rte_topology_type topology{};
};

// Between a fast road and ramps on one side only, the keep is away from those.
Code_t KeepAt(const rte_topology_type& t, Code_t keep) {
    // With no ramps on the left and one on the right, the answer is KeepLeft. Ramps on both sides
    // or on neither leave the keep as it was.
    const bool onlyRamps =
        t.left.all == t.left.ramps && t.right.all == t.right.ramps && t.same_bearing.ramps == 0;
    if (!onlyRamps || t.max_speed_category < 3 || t.max_road_class < 3 ||
        (t.left.ramps == 0) == (t.right.ramps == 0)) {
        return keep;
    }
    return t.left.ramps == 0 ? KeepLeft : KeepRight;
}

Status_t Survey(Pass_t& pass, std::uint32_t junction, Fork_t& fork) {
    const Node_t& from = pass.nodes[fork.stretch];
    Passage_t passage{.node = junction};
    UNT_TRY(DescribeLink(pass.mwa, from.link_id, DirectionOf(from), passage.leaving));
    // A junction between two route nodes lies on a single link, so the road arrives by the link it
    // leaves on. At a route node the arriving link is that of the stretch before, or of the start
    // for node 0.
    if (junction != from.node_id) {
        passage.arriving = passage.leaving;
    } else if (fork.stretch == 0) {
        UNT_TRY(DescribeLink(pass.mwa, pass.start.net_ofs, !IsEndA(pass.start, junction),
                             passage.arriving));
    } else if (pass.ArrivesByLink(fork.stretch)) {
        const Node_t& before = pass.nodes[fork.stretch - 1];
        UNT_TRY(DescribeLink(pass.mwa, before.link_id, DirectionOf(before), passage.arriving));
    } else {
        passage.turn = TurnIn(from.flags);
    }
    Annotations_t unused;
    return get_maneuver_topology(pass.mwa, passage, fork.topology, unused);
}

// NotFound when a maneuver, a border, the start or the limit comes first.
Status_t FindFork(Pass_t& pass, const Adj_t& firstStep, Fork_t& fork) {
    LoopGuard_t guard;
    std::uint64_t length = 0;
    // The step's length is added before the test. Steps of 200000, 200000 and 100000 end the walk
    // at the third, whose junction isn't surveyed.
    for (Adj_t back = firstStep; (length += back.length_units) < gcFarthest;
         back = fork.topology.arriving_branch) {
        const Node_t& from = pass.nodes[fork.stretch];
        const bool isRouteNode = back.node == from.node_id;
        if (IsJump(from) || (isRouteNode && (CodeOf(from) != NoManeuver || IsInSpan(from)))) {
            return Status_t::NotFound;
        }
        fork.to_stretch_end += back.length_units;
        // A node met twice within one stretch is a Failure, not NotFound, and keeps the walk from
        // circling.
        UNT_TRY(guard.HasLooped(back.node) ? Status_t::Failure : Survey(pass, back.node, fork));
        if (!fork.topology.no_other_entry && fork.topology.ahead_count >= 2) {
            return Status_t::Ok;
        }
        // Node 0 may itself be the fork, but the walk can't pass it, as `stretch` is unsigned and
        // would wrap.
        if (!fork.topology.arriving_found || (isRouteNode && fork.stretch == 0)) {
            return Status_t::NotFound;
        }
        if (isRouteNode) {
            --fork.stretch;
            // The distance counts from the end of the stretch that holds the fork, so it starts
            // again with each stretch.
            fork.to_stretch_end = 0;
            guard = {};
        }
    }

    return Status_t::NotFound;
}

// The fork is the current node of the work area.
Status_t InsertFork(Pass_t& pass, const Fork_t& fork, Code_t keep) {
    using namespace route_node_flag;
    const Adj_t& ahead = fork.topology.straightest_branch;
    Node_t node = pass.nodes[fork.stretch];
    node.node_id = fork.topology.node_id;
    node.maneuver = keep;
    // The two parts add up to the old distance: 1000 with the fork 300 before the end gives 700
    // and 300. The minimum keeps the first part from falling below 0.
    node.distance = std::min(node.distance, fork.to_stretch_end);
    // The first part keeps the time and cost of the whole stretch, so the copy must not count them
    // again.
    node.travel_time = node.cost = node.split_value = 0;
    node.junction_feature = 0;
    node.speed_category = ahead.SpeedPair().speed_class;
    node.speed_limit_step = ahead.SpeedPair().step;
    node.speed_in_mph = ahead.SpeedPair().mph;
    node.flags = StretchFlags(pass.mwa.cfg, pass.mwa.map, ahead, DirectionOf(node)) &
                 (gcAlongLink | gcControlledAccess | gcLaneGuidance);
    // The arriving branch points back along the road, so it is reversed first. In degrees, 180
    // back and 10 ahead make a turn of 10.
    SetTurn(node, ahead.heading - Reversed(fork.topology.arriving_branch.heading));
    node.position = pass.mwa.site.node.posn;
    UNT_TRY(ReadElevation(pass.mwa, node));
    UNT_TRY(pass.nodes.Insert(fork.stretch + 1, node));
    // Shortened only once the insertion has succeeded, so a failure there leaves the distance as
    // it was.
    pass.nodes[fork.stretch].distance -= node.distance;
    SetFlag(pass.nodes[fork.stretch], gcWholeLink, false);
    return Status_t::Ok;
}

}  // namespace

Status_t AnnounceKeepEarly(Pass_t& pass, const Step_t& step, std::size_t& index) {
    const Link_t& arriving = step.passage.arriving;
    if (index == 0 || !step.topology.arriving_found || arriving.speed_class < 3 ||
        arriving.IsRoundabout() || arriving.kind >= link_kind::gcFerry) {
        return Status_t::Ok;
    }
    // The search begins in the stretch that ends at the maneuver. Index 0 has none and was turned
    // away above.
    Fork_t fork{index - 1, 0};
    if (const Status_t status = FindFork(pass, step.topology.arriving_branch, fork);
        status != Status_t::Ok) {
        return OkIfNotFound(status);
    }
    const Code_t keep = KeepAt(fork.topology, CodeOf(pass.nodes[index]));
    if (Node_t& from = pass.nodes[fork.stretch]; from.node_id == fork.topology.node_id) {
        SetCode(from, keep);
        return Status_t::Ok;
    }
    // The new node goes in at `index` or before it, so the caller's maneuver moves up by one. The
    // keep had to be read before this.
    ++index;
    return InsertFork(pass, fork, keep);
}

}  // namespace unt::guide
