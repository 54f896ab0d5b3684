/*
 * Reads and reshapes the stretches between the nodes of a route. Bearings and roads are found
 * across map borders by going back to the node that was reached over a link. expand_adjacency
 * splits a stretch at the neighbouring junction, ApplySpan repeats this along a span, and
 * MergePlainNodes removes nodes that tell nothing. Inserting and erasing shift the indices behind
 * them, and merging must come after the codes, flags and elevations by which it judges a node are
 * set.
 */
#include "RTE/guide/walk/stretches.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "RTE/assembly/compaction.h"
#include "RTE/assembly/route_chain.h"
#include "RTE/graph/access.h"
#include "RTE/maps/map_cache.h"
#include "RTE/search/first_entries.h"
#include "RTE/travel/speeds.h"

namespace unt::guide {

namespace {

Status_t BearingOfGoal(const MDB_rte_goal_type& goal, const Node_t& node, std::uint8_t& bearing) {
    const bool isA = IsEndA(goal, node.node_id);
    bearing = AngleAt(goal, isA);
    // The flag names one of two ends in any case, so the node there is compared, and one at
    // neither end fails.
    return goal.NodeAt(isA) == node.node_id ? Status_t::Ok : Status_t::Failure;
}

Status_t BearingOfLink(RTE_wa_type& wa, const Node_t& node, std::uint32_t link, bool direction,
                       std::uint8_t& bearing) {
    const MDB_rte_nod_wa_type* const map =
        rte_get_map_by_id(wa.map_cache, node.map_id, true, wa.stats);
    Adj_t adj;
    UNT_TRY(map == nullptr ? Status_t::Failure
                           : rte_get_node_adjacency_along_link_ex(&wa, *map, node.node_id, link,
                                                                  direction, adj));
    bearing = adj.heading;
    return Status_t::Ok;
}

// The second part of a stretch, which begins at `node`. The first keeps `kept` of the length.
Node_t SplitOff(Node_t& first, std::uint32_t node, std::uint32_t kept) {
    Node_t second{.map_id = first.map_id,
                  .link_id = first.link_id,
                  .node_id = node,
                  .distance = first.distance - std::min(first.distance, kept),
                  .speed_category = first.speed_category,
                  .speed_limit_step = first.speed_limit_step,
                  .speed_in_mph = first.speed_in_mph,
                  .speed = first.speed,
                  .elevation = gcUnknownElevation};
    // With a distance of 100, 30 of it kept and a value of 50, the first part gets 15 and the
    // second 35. The second takes what rounding leaves over, so the sum stays the same. A value
    // that is zero or negative when signed is not shared out.
    if (static_cast<std::int32_t>(first.split_value) > 0 && first.distance != 0) {
        second.split_value = first.split_value - std::uint64_t{first.split_value} *
                                                     std::min(first.distance, kept) /
                                                     first.distance;
        first.split_value -= second.split_value;
    }

    // Only now, as the shares above need the old length.
    first.distance = kept;
    return second;
}

// The walk has passed such a node, so it gets here what the walk would have given it.
Status_t DescribePassedNode(rte_maneuver_wa_type& mwa, const Node_t& before, Node_t& node) {
    UNT_TRY(get_maneuver_adj(mwa, node.node_id));
    node.position = mwa.site.node.posn;
    node.flags |= before.flags & (route_node_flag::gcToll | route_node_flag::gcSharpTurnAllowed |
                                  route_node_flag::gcInEnvironmentalZone);
    const Adj_t* const onward = FindAdjacency(mwa.Adjs(), node.link_id, DirectionOf(node));
    const Adj_t* const back = FindAdjacency(mwa.Adjs(), node.link_id, !DirectionOf(node));
    if (onward != nullptr && back != nullptr) {
        SetTurn(node, onward->heading - Reversed(back->heading));
    }
    return ReadElevation(mwa, node);
}

}  // namespace

Status_t get_outgoing_bearing(Pass_t& pass, std::size_t index, bool leaving,
                              std::uint8_t& bearing) {
    const RouteEditor_t& nodes = pass.nodes;
    if (leaving && !nodes.IsLast(index)) {
        return BearingOfLink(pass.mwa.search, nodes[index], nodes[index].link_id,
                             DirectionOf(nodes[index]), bearing);
    }
    // The nodes of one junction on a border follow each other without a link, so the way in is
    // found at the first of them.
    while (!leaving && !pass.ArrivesByLink(index)) {
        --index;
    }
    if (!leaving && index == 0) {
        return BearingOfGoal(pass.start, nodes[index], bearing);
    }
    // Both of these bearings run against the travel and are turned round below, while that of the
    // start already follows it.
    UNT_TRY(leaving ? BearingOfGoal(pass.destination, nodes[index], bearing)
                    : BearingOfLink(pass.mwa.search, nodes[index], nodes[index - 1].link_id,
                                    !DirectionOf(nodes[index - 1]), bearing));
    bearing = Reversed(bearing);
    return Status_t::Ok;
}

const RoadBeyond_t* RoadOverBorder(Pass_t& pass, std::size_t index) {
    if (pass.ArrivesByLink(index)) {
        return nullptr;
    }
    while (!pass.ArrivesByLink(index)) {
        --index;
    }
    // At index 0 the route came over the road of the start itself, otherwise over the link of the
    // node before.
    const MDB_rte_goal_type& start = pass.start;
    const auto [map, link, back] =
        index == 0
            ? std::tuple(start.map_id, start.net_ofs, IsEndA(start, pass.nodes[index].node_id))
            : std::tuple(std::uint32_t{pass.nodes[index - 1].map_id},
                         std::uint32_t{pass.nodes[index - 1].link_id},
                         !DirectionOf(pass.nodes[index - 1]));
    const std::span<const RoadBeyond_t> roads = RoadsBeyond(pass.mwa);
    const auto found = std::ranges::find_if(roads, [&](const RoadBeyond_t& road) {
        return road.map_id == map && road.link_id == link && road.adj.Direction() == back;
    });
    return found == roads.end() ? nullptr : &*found;
}

Status_t DoubleLoneNodes(RouteEditor_t& nodes) {
    for (std::size_t i = 1; i + 1 < nodes.size(); ++i) {
        if (Node_t first = nodes[i];
            first.map_id != nodes[i - 1].map_id && first.map_id != nodes[i + 1].map_id) {
            // The copy goes in front without length or cost, so the sums of the route don't
            // change.
            first.distance = first.travel_time = first.cost = first.split_value = 0;
            first.speed_category = first.speed_limit_step = first.speed_in_mph = 0;
            // The index moves on to the original and the loop then past it, so the pair isn't
            // looked at again.
            UNT_TRY(nodes.Insert(i++, first));
        }
    }

    return Status_t::Ok;
}

Status_t expand_adjacency(Pass_t& pass, std::size_t& index, bool forward) {
    RouteEditor_t& nodes = pass.nodes;
    // Forward splits the stretch that begins at the index, backward the one that ends there, for
    // which the index must not be 0.
    const std::size_t from = forward ? index : index - 1;
    Node_t first = nodes[from];
    UNT_TRY(GoTo(pass.mwa, nodes[index]));
    const Adj_t* const adj =
        FindAdjacency(pass.mwa.Adjs(), first.link_id, DirectionOf(first) == forward);
    if (adj == nullptr) {
        return Status_t::Failure;
    }
    if (adj->node == nodes[forward ? index + 1 : from].node_id) {
        return Status_t::Ok;
    }
    // Of 100 units with a link of 30, forward keeps 30 for the first part and backward 70. If the
    // link is longer than the stretch, the second part gets nothing.
    const std::uint32_t length = adj->length_units;
    Node_t second =
        SplitOff(first, adj->node,
                 forward ? length : first.distance - (first.distance > length ? length : 0));
    second.flags = StretchFlags(pass.mwa.cfg, pass.mwa.map, *adj, DirectionOf(first));
    UNT_TRY(forward ? Status_t::Ok : DescribePassedNode(pass.mwa, first, second));
    UNT_TRY(nodes.Insert(from + 1, second));
    SetFlag(first, route_node_flag::gcWholeLink, false);
    nodes[from] = first;
    // The caller's index follows its node, which the insertion has pushed back.
    index += forward ? 0 : 1;
    return Status_t::Ok;
}

Status_t ApplySpan(Pass_t& pass, std::size_t index, const rte_topology_type& topology) {
    RouteEditor_t& nodes = pass.nodes;
    std::size_t last = index;
    while (last < topology.span_end && !nodes.IsLast(last)) {
        // Each junction within the span has to be a node to carry the marks set below.
        UNT_TRY(expand_adjacency(pass, last, true));
        if (!HasLink(nodes[last + 1])) {
            break;
        }
        ++last;
    }

    for (std::size_t i = index; i <= last; ++i) {
        // For a span from 3 to 5, node 3 has the code, 3 and 4 skip the name, and 5 doesn't, by
        // which MergePlainNodes knows the end.
        SetCode(nodes[i],
                gcInSpan | (i == index ? topology.span_code : 0) | (i < last ? gcSkipName : 0));
    }

    return Status_t::Ok;
}

bool compare_elevations(std::int16_t a, std::int16_t b, const MDB_rte_cfg_type& cfg) {
    // A known and an unknown elevation count as different, two unknown ones as equal.
    return IsAnyOf(gcUnknownElevation, a, b)
               ? a != b
               : std::abs(a - b) >= static_cast<std::int16_t>(cfg.elev_compare);
}

bool MergeIfPlain(Pass_t& pass, std::size_t index) {
    using namespace route_node_flag;
    const MDB_rte_cfg_type& cfg = pass.mwa.cfg;
    if (cfg.KeepsAllNodes() || index == 0 || pass.nodes.IsLast(index)) {
        return false;
    }
    Node_t& before = pass.nodes[index - 1];
    const Node_t& node = pass.nodes[index];
    const bool goesOn = !IsJump(before) && node.link_id == before.link_id &&
                        DirectionOf(node) == DirectionOf(before) &&
                        node.speed_category == before.speed_category &&
                        !compare_elevations(before.elevation, node.elevation, cfg);
    const bool tellsSomething =
        CodeOf(node) != NoManeuver || Has(node, gcLaneState | gcJunctionView | gcPassesVia) ||
        (Has(node, gcInEnvironmentalZone) && !Has(before, gcInEnvironmentalZone));
    if (!goesOn || tellsSomething || MDB_are_route_node_paths_equivalent(&node, pass.keep)) {
        return false;
    }
    // The average takes both lengths, so it must come before they are summed.
    before.speed =
        rte_get_average_hist_speed(before.speed, before.distance, node.speed, node.distance);
    before.distance += node.distance;
    before.split_value += node.split_value;
    before.travel_time += node.travel_time;
    before.cost += node.cost;
    // The node is a reference into the route, so it is erased only after its last value has been
    // read.
    pass.nodes.Erase(index);
    return true;
}

void MergePlainNodes(Pass_t& pass) {
    for (std::size_t i = 1; i < pass.nodes.size();) {
        const bool endsSpan = IsInSpan(pass.nodes[i]) && (pass.nodes[i].maneuver & gcSkipName) == 0;
        // After a merge the next node has moved to this index, so the index stays.
        i += !endsSpan && MergeIfPlain(pass, i) ? 0 : 1;
    }
}

}  // namespace unt::guide
