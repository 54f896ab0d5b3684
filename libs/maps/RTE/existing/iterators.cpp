/*
 * Expands a route of nodes and links into the segments between neighbouring nodes of the graph,
 * and searches it. RouteExpansionIterator holds one leg at a time, with an iterator at either end
 * and the map of its start. MoveIterator() takes the next leg when the current one is used up,
 * then follows the leg's link with a LinkWalk_t or crosses into the next map. The searches at the
 * end step copies, so the caller's iterators stay where they are.
 */
#include "RTE/existing/iterators.h"

#include "UNT/road/graph/adjacencies.h"

namespace unt::Mdb {

Status_t LinkWalk_t::Step(const MDB_rte_nod_wa_type& map, std::uint32_t node, std::uint32_t link,
                          bool direction, MDB_adj_node_info_type& adj) {
    // The places of a link's nodes have 16 bits.
    constexpr std::uint32_t cMostSteps = 0xFFFF;
    // The first call notes the start, and a later one from that node means a ring. The count stops
    // a walk caught in a ring that doesn't include the start.
    if (mSteps == 0) {
        mStart = node;
    } else if (node == mStart || mSteps == cMostSteps) {
        return Status_t::Failure;
    }
    ++mSteps;
    return RTE_get_node_adjacency_along_link(map, node, link, direction, adj);
}

std::optional<RouteNodeIterator> RouteNodeIterator::Create(std::uint32_t at, Step_t step,
                                                           void* stepUser, Info_t info,
                                                           void* infoUser) {
    if (step == nullptr || info == nullptr) {
        return std::nullopt;
    }
    return RouteNodeIterator(at, step, stepUser, info, infoUser);
}

std::optional<MDB_rte_node_iter_info_tag_type> RouteNodeIterator::GetNodeInfo() const {
    MDB_rte_node_iter_info_tag_type info;
    return info_fn(handle, info, info_user) == Status_t::Ok ? std::optional(info) : std::nullopt;
}

std::optional<RouteExpansionIterator> RouteExpansionIterator::Create(const RouteNodeIterator& at,
                                                                     MapLookup_t lookup,
                                                                     void* user) {
    RouteExpansionIterator made(at, lookup, user);
    const auto info = at.GetNodeInfo();
    // The null check must come before the call. `leg_end` and `segment` stay empty until the first
    // step.
    if (lookup == nullptr || !info || lookup(info->map_id, made.leg_map, user) != Status_t::Ok) {
        return std::nullopt;
    }
    made.leg_start.info = *info;
    return made;
}

bool RouteExpansionIterator::IsStartOfLeg() const {
    // The node's id is enough here, because a segment starts in the same map as its leg.
    return segment && segment->from_node == leg_start.info.node;
}

// Two maps may have a node of the same id.
bool RouteExpansionIterator::IsEndOfLeg() const {
    // `leg_end` can be read once there is a segment, as MoveLeg() has to succeed before the first
    // one is made.
    return segment && segment->to_node == leg_end->info.node &&
           segment->to_map_id == leg_end->info.map_id;
}

Status_t RouteExpansionIterator::MoveIterator(bool forward) {
    // A new leg is due on the first step, and when the segment already touches the end of the leg
    // that the step heads for.
    const bool needsLeg = !segment || (forward ? IsEndOfLeg() : IsStartOfLeg());
    if (needsLeg) {
        UNT_TRY(MoveLeg(forward));
    }
    // LinkWalk_t takes a return to its first node for a ring, so a walk must not go on over a turn
    // or into another leg.
    if (needsLeg || forward != walks_forward) {
        walk = {};
        walks_forward = forward;
    }
    const bool changesMap = leg_start.info.map_id != leg_end->info.map_id;
    // Starts from the side of the segment that the step heads for. After BC a step forward leaves
    // from C and one back from B, so that turning round gives AB and not BC again.
    std::uint32_t node = !needsLeg ? (forward ? segment->to_node : segment->from_node)
                                   : (forward ? leg_start : *leg_end).info.node;
    // The end of this leg lies in another map, which `leg_map` doesn't hold. Going back, the
    // crossing comes first, and the node before it is found by walking the link from the leg's
    // start.
    if (changesMap && needsLeg && !forward) {
        UNT_TRY(GetLastNodeOnCurrentRouteLegLink(node));
        CrossFrom(node);
        return Status_t::Ok;
    }
    const Status_t status = FollowLink(node, forward);
    // Going forward, the end of the link is the edge of the map, and the crossing follows.
    if (status == Status_t::NotFound && changesMap && forward) {
        CrossFrom(node);
        return Status_t::Ok;
    }
    // NotFound is kept for the end of the route, which MoveLeg() reports. A link that ends before
    // the leg does is a Failure.
    return status == Status_t::NotFound ? Status_t::Failure : status;
}

// A step that fails leaves the leg as it was.
Status_t RouteExpansionIterator::MoveLeg(bool forward) {
    // The first step forward has no `leg_end` yet and begins at the node the iterator was made
    // for. Later ones begin where the last leg ended.
    RouteNodeIterator start = forward && leg_end ? leg_end->at : leg_start.at;
    RouteNodeIterator end = start;
    UNT_TRY(forward ? end.StepForward() : start.StepBackward());
    const auto startInfo = start.GetNodeInfo(), endInfo = end.GetNodeInfo();
    if (!startInfo || !endInfo) {
        return Status_t::Failure;
    }
    if (startInfo->map_id != leg_map.map_id) {
        UNT_TRY(map_fn(startInfo->map_id, leg_map, map_user));
    }
    leg_start = {start, *startInfo};
    leg_end = {end, *endInfo};
    return Status_t::Ok;
}

Status_t RouteExpansionIterator::FollowLink(std::uint32_t node, bool forward) {
    const MDB_rte_node_iter_info_tag_type& leg = leg_start.info;
    MDB_adj_node_info_type adj;
    // Travelling forward keeps the leg's direction and going back reverses it: a leg against its
    // link (false) followed backward (false) gives true, along the link.
    UNT_TRY(walk.Step(leg_map, node, leg.link_id, leg.direction == forward, adj));
    segment = {forward ? node : adj.node,
               forward ? adj.node : node,
               adj.link_id,
               adj.length_m,
               leg.map_id,
               leg.map_id};
    return Status_t::Ok;
}

Status_t RouteExpansionIterator::GetLastNodeOnCurrentRouteLegLink(std::uint32_t& node) const {
    const MDB_rte_node_iter_info_tag_type& leg = leg_start.info;
    LinkWalk_t toEnd;
    MDB_adj_node_info_type adj{.node = leg.node};
    Status_t status = Status_t::Ok;
    // `node` trails one step behind, so it holds the last node reached when the link ends. A ring
    // never answers NotFound and is a Failure.
    while (status == Status_t::Ok) {
        node = adj.node;
        status = toEnd.Step(leg_map, node, leg.link_id, leg.direction, adj);
    }
    return status == Status_t::NotFound ? Status_t::Ok : Status_t::Failure;
}

void RouteExpansionIterator::CrossFrom(std::uint32_t node) {
    segment = {node, leg_end->info.node, gcNoId24, 0, leg_start.info.map_id, leg_end->info.map_id};
}

std::optional<RouteNodeIterator> FindFirstRouteNode(RouteNodeIterator at) {
    // `before` tries the step and `at` keeps the last good node, which is the answer when there is
    // nothing before it.
    for (RouteNodeIterator before = at;; at = before) {
        if (const Status_t status = before.StepBackward(); status != Status_t::Ok) {
            return status == Status_t::NotFound ? std::optional(at) : std::nullopt;
        }
    }
}

std::optional<RouteNodeIterator> FindStartOfMatchingLinkIdRouteLeg(RouteNodeIterator at,
                                                                   std::uint32_t linkId,
                                                                   std::uint32_t mapId) {
    do {
        const auto info = at.GetNodeInfo();
        // A node without info is passed over and doesn't end the search.
        if (info && info->link_id == linkId && info->map_id == mapId) {
            return at;
        }
    } while (at.StepForward() == Status_t::Ok);
    return std::nullopt;
}

std::optional<RouteExpansionIterator> FindSegmentOnRoute(
    const RouteNodeIterator& at, MapLookup_t lookup, void* user,
    RouteExpansionIterator::ExpandedRouteSegment wanted) {
    const auto leg = FindStartOfMatchingLinkIdRouteLeg(at, wanted.link_id, wanted.from_map_id);
    auto found = leg ? RouteExpansionIterator::Create(*leg, lookup, user) : std::nullopt;
    while (found && found->StepForward() == Status_t::Ok) {
        // Taking over the length found makes the comparison below depend on the other fields
        // alone.
        wanted.length_m = found->GetExpandedSegment()->length_m;
        if (found->GetExpandedSegment() == wanted) {
            return found;
        }
    }
    return std::nullopt;
}

}  // namespace unt::Mdb
