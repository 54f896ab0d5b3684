/*
 * Handles the places where a route passes from one map to another. Visit, called for the nodes in
 * ascending order, classifies a border, and where the maps don't simply join, it searches the
 * other map for the road on which the route goes on. The jump record and the bearing noted at the
 * border are completed at the node behind it, so the two visits belong together. Materialise then
 * gives each such jump a node of its own for the turn, using the records in the order in which
 * they were made.
 */
#include "RTE/guide/walk/jumps.h"

#include "RTE/graph/access.h"
#include "RTE/guide/walk/stretches.h"
#include "RTE/maps/map_cache.h"
#include "RTE/search/first_entries.h"
#include "UNT/tile/features/records.h"

namespace unt::guide {

namespace {

constexpr std::uint32_t gcMetresToOtherSeries = 100;

void SetJump(Node_t& node, Code_t code, JumpKind_t kind) {
    node.maneuver = code | static_cast<std::uint8_t>(kind) << gcJumpKindAt;
}

// The node keeps its place in the route but adds nothing to the sums of distance, time and cost.
void MakeEmpty(Node_t& node) {
    node.link_id = gcNoId24;
    node.flags = node.distance = node.travel_time = node.cost = 0;
    node.set_dynamic_delay(0);
}

// Finds the road on which the search came to that node. It may have known less of the road that
// leads to the border, and so looked for others too.
Status_t FindRoadTo(std::uint32_t node, const MDB_rte_cfg_type& cfg, MDB_work_area_type& tile,
                    const NodeSnap_t& snap, MDB_rte_goal_type& goal) {
    MDB_uline_type line;
    // Makes up to four attempts: with the heading and then without it, each time first with the
    // wish for any road as given and then with its opposite.
    for (const bool withHeading : {true, false}) {
        for (const bool otherRoads : {false, true}) {
            NodeSnap_t attempt = snap;
            attempt.heading = withHeading ? snap.heading : std::nullopt;
            attempt.any_road = snap.any_road != otherRoads;
            UNT_TRY(OkIfNotFound(rte_find_nrst_node(&cfg, &line, tile, attempt, goal)));
            // IsEndA only picks one of the two ends, so the node there is compared as well. A road
            // that doesn't touch the wanted node is passed over.
            if (goal.NodeAt(IsEndA(goal, node)) == node) {
                return Status_t::Ok;
            }
        }
    }
    return Status_t::Failure;
}

}  // namespace

Status_t Jumps_t::Visit(std::size_t index) {
    const RouteEditor_t& nodes = mPass.nodes;
    // Depends on the code that AtBorder set during the previous visit. It is tested first, so that
    // a node without a link behind a border isn't taken for a border itself.
    if (index > 0 && CodeOf(nodes[index - 1]) == BeforeBorder) {
        return BehindTheBorder(index);
    }
    const bool isBorder = !HasLink(nodes[index]) && !nodes.IsLast(index) &&
                          nodes[index + 1].map_id != nodes[index].map_id;
    return isBorder ? AtBorder(index) : Status_t::Ok;
}

Status_t Jumps_t::Materialise() {
    RouteEditor_t& nodes = mPass.nodes;
    const MDB_rte_jump_type* record = mPass.route.jump_records;
    for (std::size_t i = 1; i < nodes.size(); ++i) {
        const JumpKind_t kind = JumpKindOf(nodes[i]);
        if (CodeOf(nodes[i]) != BehindBorder || kind == JumpKind_t::Plain) {
            continue;
        }
        // BehindTheBorder uses one record for each jump that isn't Plain, so stepping on here
        // keeps nodes and records paired.
        const std::uint32_t flags = record++->flags;
        Node_t turn = nodes[SnapsAhead(kind) ? i : i - 1];
        const bool direction = DirectionOf(turn);
        turn.maneuver = rte_get_turn_maneuver(TurnIn(flags));
        turn.flags = SnapsAhead(kind) ? turn.flags & ~route_node_flag::gcWholeLink : flags;
        SetFlag(turn, route_node_flag::gcAlongLink, direction);
        // Ahead, the order becomes border, snapped point, turn. Otherwise it is turn, snapped
        // point, node behind the border: the copy takes the border's former place, and the old
        // border node becomes the snapped point.
        UNT_TRY(nodes.Insert(SnapsAhead(kind) ? i + 1 : i - 1, turn));
        // Taken after the insertion, which shifts the nodes that these indices name.
        Node_t &snapped = nodes[i], &border = nodes[i - 1];
        snapped.node_id = gcNoId24;
        // The part between the snapped point and the target was stored in the border's node. Here
        // it moves to the snapped point, and the border is emptied below.
        if (SnapsAhead(kind)) {
            snapped.link_id = border.link_id;
            snapped.flags = flags;
            snapped.distance = border.distance;
            snapped.travel_time = border.travel_time;
            snapped.cost = border.cost;
            snapped.set_dynamic_delay(border.dynamic_delay());
        }

        MakeEmpty(SnapsAhead(kind) ? border : snapped);
        // Skips the node that the insertion pushed up. When not snapping ahead, that is the same
        // BehindBorder node, which would otherwise be handled twice.
        ++i;
    }

    return Status_t::Ok;
}

JumpKind_t Jumps_t::KindBetween(const Node_t& border, const Node_t& next) const {
    const RTE_wa_type& wa = mPass.mwa.search;
    const auto* const from = rte_get_map_cache_info(wa.map_cache, border.map_id);
    const auto* const to = rte_get_map_cache_info(wa.map_cache, next.map_id);
    // JumpOnto writes to the record at mUsedRecords, so once they are used up a border has to
    // count as Plain.
    if (mUsedRecords == mPass.route.map_change_count || to == nullptr) {
        return JumpKind_t::Plain;
    }
    if (mPass.mwa.IsBaseMap(border.map_id)) {
        return JumpKind_t::OutOfBaseMap;
    }
    if (mPass.mwa.IsBaseMap(next.map_id)) {
        return JumpKind_t::IntoBaseMap;
    }
    if (from->family_id == to->family_id && from->series_id == to->series_id) {
        return JumpKind_t::Plain;
    }
    // The node where the two searches met counts as reached by the backward search, even without
    // the flag.
    const bool isMeeting = wa.MapOf(mPass.solution_node) == from->cache_idx &&
                           wa.IndexOf(mPass.solution_node) == border.node_id;
    return isMeeting || Has(border, route_node_flag::gcFromBackwardSearch)
               ? JumpKind_t::SeriesBackward
               : JumpKind_t::SeriesForward;
}

Status_t Jumps_t::AtBorder(std::size_t index) {
    Node_t& border = mPass.nodes[index];
    // A border node has no road of its own, so it continues the state of the road that leads to
    // it.
    SetFlag(border, route_node_flag::gcControlledAccess,
            index > 0 ? Has(mPass.nodes[index - 1], route_node_flag::gcControlledAccess)
                      : mPass.start.Has(goal_flag::gcControlledAccess));
    const JumpKind_t kind = KindBetween(border, mPass.nodes[index + 1]);
    SetJump(border, BeforeBorder, kind);
    return kind == JumpKind_t::Plain ? Status_t::Ok : setup_to_map_jump(index, kind);
}

Status_t Jumps_t::BehindTheBorder(std::size_t index) {
    const Node_t& border = mPass.nodes[index - 1];
    Node_t& node = mPass.nodes[index];
    const JumpKind_t kind = JumpKindOf(border);
    const bool isLone = !HasLink(node);
    // A Plain border leaves a node with a link its own code; one without a link is marked even
    // then.
    if (kind != JumpKind_t::Plain || isLone) {
        SetJump(node, BehindBorder, kind);
    }
    if (kind == JumpKind_t::Plain) {
        return Status_t::Ok;
    }
    if (isLone && SnapsAhead(kind)) {
        node.link_id = border.link_id;
        SetFlag(node, route_node_flag::gcAlongLink, DirectionOf(border));
    }

    // The record was filled at the border, and the index moves on only here, so both visits work
    // on the same one.
    MDB_rte_jump_type& record = mPass.route.jump_records[mUsedRecords++];
    std::uint8_t other = 0;
    // A lone node has no road to turn into, and a border node behind one has none to turn from.
    if (SnapsAhead(kind) ? !isLone : mPass.ArrivesByLink(index - 1)) {
        UNT_TRY(get_outgoing_bearing(mPass, SnapsAhead(kind) ? index : index - 1, SnapsAhead(kind),
                                     other));
        // The difference wraps within eight bits: from bearing 240 to 16 gives 32, stored as 8. A
        // turn whose deviation is under 32 is stored as 0. The result is merged in, because
        // JumpOnto may already have set a flag there.
        const std::uint8_t turn = SnapsAhead(kind) ? other - mBearing : Reversed(mBearing) - other;
        record.flags |= Deviation(turn) >= 32 ? turn / 4 : 0;
    }

    return Status_t::Ok;
}

Status_t Jumps_t::setup_to_map_jump(std::size_t index, JumpKind_t kind) {
    rte_maneuver_wa_type& mwa = mPass.mwa;
    RTE_wa_type& wa = mwa.search;
    const bool ahead = SnapsAhead(kind);
    // Ahead, the point of the border node is looked up in the next map, where the road has to lead
    // to the next node. Otherwise the point behind the border is looked up in the border's own
    // map, where the road has to start from the border node.
    const std::uint32_t targetMap = mPass.nodes[ahead ? index + 1 : index].map_id;
    const std::uint32_t target = mPass.nodes[ahead ? index + 1 : index].node_id;
    const bool toBaseMap = mwa.IsBaseMap(targetMap);
    NodeSnap_t snap;
    UNT_TRY(SnapFrom(ahead ? index : index + 1, ahead, toBaseMap, snap));

    MDB_rte_nod_wa_type map;
    MDB_rte_goal_type goal;
    MDB_work_area_type& tile = toBaseMap ? *wa.fallback_map_wa : mwa.jump_tile;
    UNT_TRY(Rte::GetMapFromRouteWorkAreaById(targetMap, map, &wa));
    UNT_TRY(RTE_open_series_map(map, tile));
    UNT_TRY(FindRoadTo(target, mwa.cfg, tile, snap, goal));
    JumpOnto(goal, IsEndA(goal, target), ahead, mPass.nodes[index]);
    return Status_t::Ok;
}

// As the search left the map of that node. The backward search came to it against the direction of
// travel.
Status_t Jumps_t::SnapFrom(std::size_t node, bool ahead, bool toBaseMap, NodeSnap_t& snap) {
    rte_maneuver_wa_type& mwa = mPass.mwa;
    std::uint8_t level = 0, bearing = 0;
    UNT_TRY(GoTo(mwa, mPass.nodes[node]));
    UNT_TRY(RTE_get_node_max_rte_lvl(mwa.map, &mwa.search, mwa.site.block, mwa.site.node, level));
    snap = {.position = mwa.site.node.posn,
            .forward = ahead,
            .metres = toBaseMap ? mwa.cfg.edge_radius : gcMetresToOtherSeries,
            .any_road = level == 0 && !toBaseMap,
            .usable_only = true};
    // A missing bearing is no failure. The heading then stays unset, and the road is found by
    // position alone.
    if (get_outgoing_bearing(mPass, node, !ahead, bearing) == Status_t::Ok) {
        snap.heading = ahead ? bearing : Reversed(bearing);
    }
    return Status_t::Ok;
}

// Notes where the road was snapped, and gives the border's node the part between there and the
// target.
void Jumps_t::JumpOnto(const MDB_rte_goal_type& goal, bool isA, bool ahead, Node_t& border) {
    mPass.route.jump_records[mUsedRecords] = {goal.posn, goal.feature_ref, goal.line_ndx,
                                              static_cast<std::uint16_t>(goal.seg_ndx + !isA),
                                              isA ? 0 : MDB_rte_jump_type::cAtSecondNode};
    mBearing = AngleAt(goal, isA);
    const SpeedPair_t speed = goal.SpeedTowards(isA);
    border.link_id = goal.net_ofs;
    // Ahead, the route runs towards the target, so with the target at end A it goes against the
    // link. Otherwise it runs away from the target, and end A means along the link.
    SetFlag(border, route_node_flag::gcAlongLink, isA != ahead);
    border.distance = goal.DistanceTo(isA);
    border.speed_category = speed.speed_class;
    border.speed_limit_step = speed.step;
    border.speed_in_mph = speed.mph;
}

}  // namespace unt::guide
