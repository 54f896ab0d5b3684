/*
 * Marks runs of nodes with lane information and takes the marks away again where a run holds no
 * maneuver. SetState counts a run down from node to node, so it needs the nodes in their order.
 * StartLaneGuidance puts a boundary on the link right before a run, and DropLanesWithoutManeuver
 * relies on the codes of the nodes being set.
 */
#include "RTE/guide/walk/lanes.h"

#include "RTE/guide/walk/stretches.h"

namespace unt::guide {

namespace {

void MarkBoundary(Node_t& node) {
    if (LanesOf(node) == Lanes_t::None) {
        SetLanes(node, Lanes_t::Boundary);
    }
}

void DropRun(RouteEditor_t& nodes, std::size_t first, std::size_t end) {
    for (std::size_t i = first; i < end; ++i) {
        SetLanes(nodes[i], Lanes_t::None);
    }
    if (end < nodes.size() && LanesOf(nodes[end]) == Lanes_t::Boundary) {
        SetLanes(nodes[end], Lanes_t::None);
    }
    // A boundary can serve two runs: with nodes 5 and 6 dropped, node 4 is cleared only if neither
    // it nor node 3 has lanes.
    if (first > 0 && HasLanes(nodes[first - 1])) {
        SetLanes(nodes[first], Lanes_t::Boundary);
    } else if (first == 1 || (first > 1 && !HasLanes(nodes[first - 2]))) {
        SetLanes(nodes[first - 1], Lanes_t::None);
    }
}

}  // namespace

void LaneRuns_t::SetState(RouteEditor_t& nodes, std::size_t index,
                          const has_lane_info_check_tag_type& check) {
    if (check.matched) {
        // With two further nodes, this one is the start, the next two are the run, and the one
        // after them is the boundary.
        mNodesLeft = check.further_nodes;
        SetLanes(nodes[index], Lanes_t::Start);
    } else if (mNodesLeft > 0) {
        --mNodesLeft;
        SetLanes(nodes[index], Lanes_t::Run);
    } else if (index > 0 && HasLanes(nodes[index - 1])) {
        SetLanes(nodes[index], Lanes_t::Boundary);
    }
}

Status_t StartLaneGuidance(Pass_t& pass, std::size_t& index) {
    if (LanesOf(pass.nodes[index]) == Lanes_t::Start && index > 0 && pass.ArrivesByLink(index)) {
        UNT_TRY(expand_adjacency(pass, index, false));
        MarkBoundary(pass.nodes[index - 1]);
    }

    return Status_t::Ok;
}

void DropLanesWithoutManeuver(RouteEditor_t& nodes) {
    for (std::size_t first = 0; first < nodes.size(); ++first) {
        if (LanesOf(nodes[first]) != Lanes_t::Start) {
            continue;
        }
        bool hasManeuver = CodeOf(nodes[first]) != NoManeuver;
        std::size_t end = first + 1;
        for (; end < nodes.size() && LanesOf(nodes[end]) == Lanes_t::Run; ++end) {
            hasManeuver |= CodeOf(nodes[end]) != NoManeuver;
        }
        if (!hasManeuver) {
            DropRun(nodes, first, end);
        } else if (first > 0) {
            // Dropping the run before may have cleared this boundary if both shared it.
            MarkBoundary(nodes[first - 1]);
        }
    }
}

}  // namespace unt::guide
