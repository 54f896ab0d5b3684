/*
 * Walks back along the route from a keep to the nearest earlier junction that leaves a choice, and
 * puts a keep there as well. AnnounceKeepEarly decides whether the road qualifies, and FindFork
 * steps from junction to junction, with Survey working out the topology at each and PassSeam
 * carrying the walk over borders within a series. The fork found is either a node of the route,
 * which then gets the code, or lies inside a stretch, which InsertFork splits in two. Survey moves
 * the shared work area, and InsertFork relies on it still standing at the fork.
 */
#include "RTE/guide/walk/advance_keep.h"

#include <algorithm>
#include <optional>

#include "RTE/assembly/compaction.h"
#include "RTE/guide/walk/stretches.h"
#include "RTE/search/first_entries.h"

namespace unt::guide {

namespace {

constexpr std::uint32_t gcFarthest = 428000;  // semicircles: about 4 km

// A junction on the way back.
struct Fork_t {
    std::size_t stretch;  // the node of the route at or before it
    // Grows with each step back inside the stretch and starts again at 0 in the stretch before.
    std::uint32_t to_stretch_end;
    rte_topology_type topology{};
};

Status_t Survey(Pass_t& pass, std::uint32_t junction, Fork_t& fork) {
    const Node_t& from = pass.nodes[fork.stretch];
    Passage_t passage{.node = junction};
    UNT_TRY(get_maneuver_adj(pass.mwa, junction));
    UNT_TRY(DescribeLink(pass.mwa, from.link_id, DirectionOf(from), passage.leaving));
    // Between two nodes of the route the road runs on along one link, so the same description
    // serves for both sides.
    if (junction != from.node_id) {
        passage.arriving = passage.leaving;
    } else if (fork.stretch == 0) {
        UNT_TRY(DescribeLink(pass.mwa, pass.start.net_ofs, !IsEndA(pass.start, junction),
                             passage.arriving));
    } else if (pass.ArrivesByLink(fork.stretch)) {
        const Node_t& before = pass.nodes[fork.stretch - 1];
        UNT_TRY(DescribeLink(pass.mwa, before.link_id, DirectionOf(before), passage.arriving));
    } else if (const RoadBeyond_t* const road = RoadOverBorder(pass, fork.stretch)) {
        passage.arriving = road->link;
        // The adjacency is seen from this junction outwards, while the route comes in along it,
        // hence the reversal.
        passage.arriving.direction = !road->adj.Direction();
    } else {
        // No link leads here, so the topology gets just the turn that the node's flags hold.
        passage.turn = TurnIn(from.flags);
    }
    Annotations_t unused;
    return get_maneuver_topology(pass.mwa, passage, fork.topology, unused);
}

// If the stretch is a border between two maps of a series: back to the road before it, and along
// that.
Status_t PassSeam(Pass_t& pass, Fork_t& fork, Adj_t& back) {
    while (IsSeam(pass.nodes[fork.stretch])) {
        if (fork.stretch == 0) {
            return Status_t::NotFound;
        }
        // The adjacencies searched below are those of the seam's node, so this must come before
        // the index steps back. The road is looked up from its far end, hence the negated
        // direction.
        UNT_TRY(GoTo(pass.mwa, pass.nodes[fork.stretch]));
        const Node_t& before = pass.nodes[--fork.stretch];
        const Adj_t* const road =
            FindAdjacency(pass.mwa.Adjs(), before.link_id, !DirectionOf(before));
        if (road == nullptr) {
            return Status_t::NotFound;
        }
        back = *road;
    }
    return Status_t::Ok;
}

// NotFound when a maneuver, the start or the limit comes first, or a border to other maps.
Status_t FindFork(Pass_t& pass, Adj_t back, Fork_t& fork) {
    LoopGuard_t guard;
    UNT_TRY(PassSeam(pass, fork, back));
    // `length` already includes the step about to be taken, so a junction beyond the limit is not
    // surveyed. After steps of 200000 and 150000, a third of 100000 makes 450000 and ends the
    // search.
    for (std::uint64_t length = back.length_units; length < gcFarthest;
         length += back.length_units) {
        const Node_t& from = pass.nodes[fork.stretch];
        const bool isRouteNode = back.node == from.node_id;
        if (IsJump(from) || (isRouteNode && (CodeOf(from) != NoManeuver || IsInSpan(from) ||
                                             pass.LiesOnGoal(fork.stretch)))) {
            return Status_t::NotFound;
        }
        fork.to_stretch_end += back.length_units;
        // Coming to the same node twice within a stretch is a Failure, which the caller passes on,
        // unlike NotFound.
        UNT_TRY(guard.HasLooped(back.node) ? Status_t::Failure : Survey(pass, back.node, fork));
        if (!fork.topology.no_other_entry && fork.topology.ahead_count >= 2) {
            return Status_t::Ok;
        }
        // Without an arriving branch there is no way further back. The test for stretch 0 also
        // keeps the decrement below from wrapping.
        if (!fork.topology.arriving_found || (isRouteNode && fork.stretch == 0)) {
            return Status_t::NotFound;
        }
        back = fork.topology.arriving_branch;
        if (isRouteNode) {
            --fork.stretch;
            fork.to_stretch_end = 0;
            guard = {};
            UNT_TRY(PassSeam(pass, fork, back));
        }
    }

    return Status_t::NotFound;
}

// The fork is the current node of the work area.
Status_t InsertFork(Pass_t& pass, const Fork_t& fork, Code_t keep) {
    using namespace route_node_flag;
    const Adj_t& ahead = fork.topology.straightest_branch;
    // The copy takes over the link and the map of the stretch. What differs at the fork is
    // replaced below.
    Node_t node = pass.nodes[fork.stretch];
    node.node_id = fork.topology.node_id;
    node.maneuver = keep;
    // The stretch is shared out so that the total stays the same: 5000 with 1800 left to its end
    // becomes 3200 and 1800. The minimum keeps the subtraction below from wrapping.
    node.distance = std::min(node.distance, fork.to_stretch_end);
    // Time and cost stay with the first part, so the sums over the route don't change.
    node.travel_time = node.cost = node.split_value = 0;
    node.junction_feature = 0;
    node.speed_category = ahead.SpeedPair().speed_class;
    node.speed_limit_step = ahead.SpeedPair().step;
    node.speed_in_mph = ahead.SpeedPair().mph;
    node.flags = StretchFlags(pass.mwa.cfg, pass.mwa.map, ahead, DirectionOf(node)) &
                 (gcAlongLink | gcControlledAccess | gcLaneGuidance);
    // The arriving branch's heading points back along the road, so it is reversed to give the
    // direction of travel.
    SetTurn(node, ahead.heading - Reversed(fork.topology.arriving_branch.heading));
    node.position = pass.mwa.site.node.posn;
    UNT_TRY(ReadElevation(pass.mwa, node));
    UNT_TRY(pass.nodes.Insert(fork.stretch + 1, node));
    pass.nodes[fork.stretch].distance -= node.distance;
    // Neither part covers the whole link any more. The new node lost this flag through the mask
    // above.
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
    Fork_t fork{index - 1, 0};
    if (const Status_t status = FindFork(pass, step.topology.arriving_branch, fork);
        status != Status_t::Ok) {
        // Finding no fork is no error; the route just stays as it is.
        return OkIfNotFound(status);
    }
    const std::optional<Code_t> keep = fork.topology.KeepAway();
    if (!keep) {
        return Status_t::Ok;
    }
    if (Node_t& from = pass.nodes[fork.stretch]; from.node_id == fork.topology.node_id) {
        SetCode(from, *keep);
        return Status_t::Ok;
    }
    // The fork goes in at fork.stretch + 1, which is at or before `index`, so the caller's node
    // moves up by one. With index 7 and stretch 6, the fork becomes node 7 and the keep node 8.
    ++index;
    return InsertFork(pass, fork, *keep);
}

}  // namespace unt::guide
