/*
 * Prices the node at which two paths meet. Each step takes the meeting, compares the open entry
 * with the closed one of the other direction, and adds to the sum or refuses. What depends on
 * distance is found by walking back along the closed path, and in a gap the route behind it counts
 * too. For turns and restrictions the links and nodes on both sides are read again from the map.
 * The steps add to one running sum, and the turn step reads it to see whether its work is still
 * worth doing.
 */
#include "RTE/search/meeting_costs.h"

#include <algorithm>
#include <array>

#include "RTE/costs/junctions.h"
#include "RTE/costs/terrain.h"
#include "RTE/costs/units.h"
#include "RTE/graph/access.h"
#include "RTE/restrictions/costs.h"
#include "RTE/restrictions/paths.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/road_changes.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Entry_t = RTE_list_entry_base_type;
using Map_t = MDB_rte_nod_wa_type;

const PreviousDistances_t& DistancesBehindClosed(const Meeting_t& meeting) {
    return meeting.wa.Opposite(meeting.search).prev_dists;
}

// Along the closed entry's path, and in a gap on along the route that lies behind that.
Status_t WalkClosedPath(const Meeting_t& meeting, std::uint16_t behind, AttributeWalk_t& walk) {
    // Where the path ends before the limit, the distance known for the route behind is added. With
    // a limit of 500, a path of 300 and 150 behind it make a hit at 450, while 200 behind it make
    // 500 and no hit. Clearing `reached_end` lets the callers use the sum as a measured distance.
    UNT_TRY(get_distance_to_youngest_ancestor_with_attr(meeting.wa, *meeting.closed, walk));
    if (walk.reached_end && meeting.wa.gap_srch != nullptr) {
        walk.distance += behind;
        walk.first_hit = walk.distance < walk.limit;
        walk.reached_end = false;
    }
    return Status_t::Ok;
}

// Filled in by position in AddGroupPenalties(), so the order of the members matters.
struct Group_t {
    EntryTest_t test;
    std::uint16_t window;  // that a route must go to have left it
    bool has_open_link;    // the open entry's link is one of it
    std::uint16_t left;    // of the window, at the open entry
    std::uint16_t behind;  // see PreviousDistances_t
};

// The forward search pays when it enters a group, and the backward one once it has left it.
Status_t should_group_cost_be_applied_for_solution(const Meeting_t& meeting, const Group_t& group,
                                                   bool& applies) {
    const bool isForward = meeting.IsForward();
    applies = false;
    // A forward path whose last link is in the group has paid already. A backward one that is
    // outside, with nothing left of its window, has no group still open.
    if (isForward ? group.has_open_link : !group.has_open_link && group.left == 0) {
        return Status_t::Ok;
    }
    // Without a window only the next link counts.
    AttributeWalk_t walk{.first_test = group.test,
                         .limit = std::max<std::uint32_t>(group.window, 1)};
    UNT_TRY(WalkClosedPath(meeting, group.behind, walk));
    // A path that ends without a hit has no such link before its end, so it counts as free of the
    // group for the whole limit.
    const std::uint32_t distance = walk.reached_end ? walk.limit : walk.distance;
    if (isForward) {
        // With 200 m left of the window, a group link 300 m past the meeting is a new entry and is
        // charged. One at 100 m still belongs to the group that the forward path has paid for.
        applies = walk.first_hit && group.left <= distance;
    } else {
        // The backward path pays only if the forward one has been clear of the group for long
        // enough. With a window of 500 and the open link in the group, that takes 500 m; with 200
        // left, 200 m are enough. If it is less, both paths are in the same stay, which the
        // forward one has paid for.
        applies = (group.has_open_link ? walk.limit : group.left) <= distance;
    }
    return Status_t::Ok;
}

// `free` may be null, and the walk then has only the test for the wanted links.
struct Terrain_t {
    EntryTest_t wanted, free;
    std::uint16_t ramp;
    std::uint8_t factor;
    Rte::EntryPropagationDistance at_open;
    std::uint16_t behind;
};

// The metres that the backward search has counted up, at the price that the forward one has got to.
Status_t get_propagation_cost_for_solution(const Meeting_t& meeting, const Terrain_t& terrain,
                                           std::uint32_t& cost) {
    cost = 0;
    // Nothing has been counted up, so nothing is owed. The forward search can't stop here, since
    // its unpaid metres lie on the closed path.
    if (!meeting.IsForward() && terrain.at_open.dist == 0) {
        return Status_t::Ok;
    }
    AttributeWalk_t walk{terrain.wanted, terrain.free, terrain.ramp};
    UNT_TRY(WalkClosedPath(meeting, terrain.behind, walk));
    const std::uint16_t distance = std::min<std::uint32_t>(walk.distance, terrain.ramp);

    RampedLink_t unpaid{.length = distance, .propagation = terrain.at_open};
    if (!meeting.IsForward()) {
        unpaid.length = terrain.at_open.dist;
        // In a backward entry `dist` counts metres up, while the price needs what is left of the
        // ramp, as a forward entry holds it. With a ramp of 1000 and the last wanted link 300 m
        // before the meeting, 700 are left; without such a link, none.
        unpaid.propagation.dist = walk.first_hit ? terrain.ramp - distance : 0;
    }
    cost = rte_distance_to_time_or_fuel_cost_using_heuristic(
        meeting.wa, rte_get_propagation_cost(terrain.ramp, unpaid, terrain.factor).cost);
    return Status_t::Ok;
}

// A curvy first road begins one also in a town. The backward search owes nothing for its first.
Status_t BeginsCurvyWindow(RTE_wa_type& wa, const Entry_t& entry, const Adjacency_t& link,
                           bool& passes) {
    const bool isForward = !entry.entry_flags.backward;
    UNT_TRY(rte_is_entry_curvy(wa, entry, link, passes));
    // At the first link of a path the general rule isn't asked. A backward path then passes
    // whatever its link is like, so its walk ends there with a hit.
    passes = entry.parent->Is(EntryState_t::Origin)
                 ? passes || !isForward
                 : RestartsCurvyWindow(*wa.cfg, link, passes, isForward);
    return Status_t::Ok;
}

// The turn

Status_t list_entry_crosses_roundabout(RTE_wa_type& wa, const Entry_t& entry,
                                       const Junction_t& junction, bool& crosses) {
    Adjacency_t before;
    // An entry at the start of its path has no link before its own, which is no failure. The two
    // links at the junction are still tested.
    UNT_TRY(OkIfNotFound(get_list_entry_parent_to_grandparent_adjacency(wa, entry, before)));
    crosses = IsRoundabout(before) || IsRoundabout(junction.back) || IsRoundabout(junction.onward);
    return Status_t::Ok;
}

// With the turn at the far end of either link, if that is short.
Status_t FindNearReversal(const Meeting_t& meeting, const Junction_t& junction, bool& isFound) {
    // Only ever sets `isFound`, so the caller has to begin with false. The open entry carries the
    // angle at its far end, whereas that of the closed one has to be worked out again.
    RTE_wa_type& wa = meeting.wa;
    const auto test = [&](const Entry_t& entry, std::int8_t angle) {
        bool crosses = false;
        UNT_TRY(list_entry_crosses_roundabout(wa, entry, junction, crosses));
        isFound |= !crosses && IsNearReversal(*wa.cfg, junction.map, junction.Angle(), angle);
        return Status_t::Ok;
    };
    if (IsShort(*wa.cfg, junction.back)) {
        UNT_TRY(test(meeting.open, meeting.open.turn_angle));
    }
    if (IsShort(*wa.cfg, junction.onward)) {
        std::int8_t angle = 0;
        UNT_TRY(OkIfNotFound(
            get_clist_entry_turn_angle(wa, *meeting.closed, !meeting.IsForward(), angle)));
        UNT_TRY(test(*meeting.closed, angle));
    }
    return Status_t::Ok;
}

// Without a turn factor an expansion charges no turn, so a meeting doesn't either.
Status_t AddCostOfTurning(Meeting_t& meeting, const Junction_t& junction,
                          TrafficControl_t control) {
    const RTE_wa_type& wa = meeting.wa;
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    bool isUTurn = false;
    // Worked out even if the turn factor is zero, because the same call tells whether this is a
    // U-turn, and that can refuse the meeting without costing anything.
    const std::uint64_t turn =
        WeightedTurnCost(cfg, RTE_get_turn_cost(wa, junction, cfg.cost_type, &isUTurn));
    meeting.is_refused = isUTurn && !cfg.allow_u_turns;
    if (cfg.turn_factor == 0) {
        return Status_t::Ok;
    }
    bool isNearReversal = false;
    UNT_TRY(FindNearReversal(meeting, junction, isNearReversal));
    meeting.sum += turn + rte_get_traffic_light_cost(wa, junction, control);
    if (isNearReversal) {
        // Comes on top of the turn itself: a turn of 20 with a factor of 3 costs 80 in all.
        meeting.sum += NearReversalFactor(cfg) * turn;
        meeting.is_refused |= !cfg.allow_u_turns && (cfg.has_dimensions || cfg.min_distance != 0);
    }
    return Status_t::Ok;
}

// The nodes around the meeting, in the order of travel, as many as a restriction can have.
class NodesAround_t {
public:
    // The meeting lies in the middle, the forward path fills the array downwards from there and
    // the backward one upwards. A forward path over nodes 5 and 6 to the meeting at 9, and a
    // backward one that came there from 4, give 5, 6, 9, 4 at places 28 to 31. Only the places
    // from `first` to `last` are filled.
    static constexpr std::size_t cMiddle = 30;

    std::array<std::uint32_t, 2 * cMiddle + 1> ids{};
    std::size_t first = cMiddle, last = cMiddle;

    Status_t fill_solution_restriction_list(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                            const Entry_t& end) {
        mIsForward = wa.IsForward(search);
        // Both directions write the same node here, since their entries meet at it. One call for
        // each of them completes the list.
        ids[cMiddle] = end.node_id;
        for (const Entry_t* entry = &end; !entry->IsBeginningOfPath() && HasRoom();
             entry = entry->parent) {
            if (!entry->HasLink()) {
                break;  // no restriction leads out of its map
            }
            UNT_TRY(AddSkippedNodes(wa, *entry));
            Add(entry->parent->node_id);
            if (entry->entry_flags.from_clist_goal) {
                // In a gap the path goes on from an earlier search, whose nodes have no entries
                // here. Without them a restriction that reaches back past the beginning of the gap
                // would be missed.
                AddEarlierPath(search);
            }
        }
        return Status_t::Ok;
    }

private:
    bool HasRoom() const { return mIsForward ? first > 0 : last + 1 < ids.size(); }

    void Add(std::uint32_t nodeId) {
        if (HasRoom()) {
            ids[mIsForward ? --first : ++last] = nodeId;
        }
    }

    void AddEarlierPath(const RTE_srch_wa_type& search) {
        for (const PreviousAdjacency_t& link : search.prev_adjs) {
            if (link.link_id == gcNoId24) {
                break;
            }
            Add(link.node_id);
        }
    }

    // Those between the entry's node and its parent's, on a higher routing level.
    Status_t AddSkippedNodes(RTE_wa_type& wa, const Entry_t& entry) {
        // On the lowest level a link leads straight to the parent's node, so there is nothing
        // between them. The first link from an earlier search is followed on any level.
        if (entry.entry_flags.route_level == 0 && !entry.entry_flags.from_clist_goal) {
            return Status_t::Ok;
        }
        Adjacency_t step;
        Map_t* map = nullptr;
        Status_t status = ReadWayBackOf(wa, entry, step);
        UNT_TRY(GetMapOf(wa, entry.node_id, map));
        // Goes from the entry's node towards its parent, the same way as the caller, so the nodes
        // come out in the right order. The parent's own node ends the walk and is left to the
        // caller. Should the link not lead on, the nodes found so far stay.
        while (status == Status_t::Ok && HasRoom() && step.node != gcNone &&
               step.node != wa.IndexOf(entry.parent->node_id)) {
            Add(NodeId(wa.MapOf(entry.node_id), wa.IndexOf(step.node), wa.cfg->node_id_bits));
            status = rte_get_node_adjacency_along_link_ex(&wa, *map, step.node, step.link_id,
                                                          step.Direction(), step);
        }
        return OkIfNotFound(status);
    }

    bool mIsForward = true;
};

}  // namespace

Status_t AddZonePenalty(Meeting_t& meeting) {
    RTE_wa_type& wa = meeting.wa;
    const RTE_seg_id_type key = meeting.closed->Key();
    const bool isOpenInside = meeting.open.link_attrs.environmental_zone;
    // Only going in costs anything. A forward path must therefore end outside, with the closed
    // link after it inside; a backward path must begin inside, with the closed link before it
    // outside. This settles the open side, and the comparison below the closed one.
    if (!wa.cfg->ChargesZones() || !meeting.closed->HasLink() ||
        isOpenInside == meeting.IsForward()) {
        return Status_t::Ok;
    }
    Map_t* map = nullptr;
    Zone_t zone = Zone_t::None;
    UNT_TRY(GetMapOf(wa, key.node_id, map));
    UNT_TRY(rte_find_env_zone_restr(&wa, *map, wa.cfg, wa.IndexOf(key.node_id),
                                    wa.IndexOf(key.from_node_id), key.link_id, std::nullopt, zone));
    if ((zone == Zone_t::Inside) != isOpenInside) {
        meeting.sum += CostOfDelay(wa, wa.cfg->sol_time);
    }
    return Status_t::Ok;
}

Status_t AddGroupPenalties(Meeting_t& meeting) {
    RTE_wa_type& wa = meeting.wa;
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const RTE_olist_entry_type& open = meeting.open;
    const auto add = [&](const Group_t& group, std::uint32_t penalty) {
        bool applies = false;
        UNT_TRY(should_group_cost_be_applied_for_solution(meeting, group, applies));
        meeting.sum += applies ? CostOfDelay(wa, penalty) : 0;
        return Status_t::Ok;
    };
    if (!cfg.sol_penalty_on) {
        return Status_t::Ok;
    }
    const PreviousDistances_t& behind = DistancesBehindClosed(meeting);
    UNT_TRY(add({RTE_is_entry_in_restr_group, cfg.group_distances[0],
                 open.link_attrs.restriction_group != 0, open.restr_group_dist, behind.restr_group},
                cfg.sol_penalty[0]));
    Map_t* map = nullptr;
    UNT_TRY(GetMapOf(wa, open.node_id, map));
    // The access group has a window and a penalty of its own, and the map in which the paths meet
    // decides whether it is charged at all.
    return PaysAccessPenalty(cfg, *map) ? add({RTE_is_entry_in_access_group, cfg.group_distances[1],
                                               open.link_attrs.access_group != 0,
                                               open.access_group_dist, behind.access_group},
                                              cfg.sol_penalty[1])
                                        : Status_t::Ok;
}

Status_t AddTerrainCosts(Meeting_t& meeting) {
    const MDB_rte_cfg_type& cfg = *meeting.wa.cfg;
    const PreviousDistances_t& behind = DistancesBehindClosed(meeting);
    std::uint32_t curvy = 0, hilly = 0;
    if (cfg.curvy_roads) {
        UNT_TRY(get_propagation_cost_for_solution(
            meeting,
            {rte_is_entry_curvy, cfg.curvy_strict ? rte_is_entry_urban : nullptr, cfg.curvy_ramp,
             cfg.curvy_factor, meeting.open.curvy_prop, std::min(behind.curvy, behind.urban)},
            curvy));
    }
    if (cfg.elevation_mode == elevation_mode::gcHilly) {
        UNT_TRY(get_propagation_cost_for_solution(
            meeting,
            {rte_is_entry_hilly, nullptr, cfg.hilly_ramp, cfg.hilly_factor, meeting.open.elev_prop,
             behind.hilly},
            hilly));
    }
    // Widened first, as the two together may exceed 32 bits.
    meeting.sum += std::int64_t{curvy} + hilly;
    return Status_t::Ok;
}

Status_t RestoreCurvyWindow(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                            RTE_olist_entry_type& entry) {
    const bool isForward = wa.IsForward(search);
    const std::uint16_t ramp = wa.cfg->curvy_ramp;
    AttributeWalk_t walk{.first_test = BeginsCurvyWindow, .limit = ramp};
    UNT_TRY(get_distance_to_youngest_ancestor_with_attr(wa, entry, walk));
    // In a gap there may be a route behind the path.
    if (walk.reached_end && RTE_get_earliest_ancestor(entry).entry_flags.from_clist_goal) {
        const PreviousDistances_t& behind = search.prev_dists;
        walk.distance += isForward ? behind.curvy : std::min(behind.curvy, behind.urban);
        // Can be set whatever the distance is: one beyond the ramp is cut down to the ramp below,
        // which leaves a forward window of 0, just as without a hit.
        walk.first_hit = true;
    }
    const std::uint16_t distance = std::min<std::uint32_t>(walk.distance, ramp);
    // The two directions keep opposite things here. With a ramp of 1000 and the last start of a
    // window 300 m back, a backward entry holds the 300 m gone since then and a forward one the
    // 700 m still to go.
    entry.curvy_prop.dist = !isForward ? distance : walk.first_hit ? ramp - distance : 0;
    return Status_t::Ok;
}

Status_t AddTurnCosts(Meeting_t& meeting) {
    RTE_wa_type& wa = meeting.wa;
    // Such a meeting isn't refused. It goes on without a price for its turn and may still count as
    // a solution, though not as the best.
    if (!meeting.IsBestSoFar()) {
        return Status_t::Ok;
    }
    Adjacency_t back, onward;
    Status_t status = ReadWayBackOf(wa, meeting.open, back);
    // If either entry has no way back to read, there is no turn to price, and the meeting goes on
    // as it is.
    if (status != Status_t::Ok ||
        (status = ReadWayBackOf(wa, *meeting.closed, onward)) != Status_t::Ok) {
        return OkIfNotFound(status);
    }
    meeting.sum += ClassChangeCost(wa, meeting.open, onward);
    // Both links are read as leading away from the meeting. If they are the same way, the joined
    // path would turn round on the spot, which only the fallback map lets pass.
    meeting.is_refused = IsSameWay(back, onward) && !meeting.is_in_fallback_map;
    if (meeting.is_refused ||
        (wa.cfg->uturn_exempt && onward.Has(adj_access::gcSharpTurnAllowed))) {
        return Status_t::Ok;
    }

    Map_t* map = nullptr;
    NodeSite_t site;
    std::array<Adjacency_t, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;
    TrafficControl_t control = TrafficControl_t::None;
    UNT_TRY(GetMapOf(wa, meeting.open.node_id, map));
    UNT_TRY(ReadNodeSite(*map, &wa, wa.IndexOf(meeting.open.node_id), {}, site, adjs, count));
    UNT_TRY(ReadTrafficControl(wa, *map, site, control));
    // The direction goes along because `back` belongs to the open entry: for the forward search it
    // is travelled before the node, for the backward one after it.
    return AddCostOfTurning(
        meeting, {*map, std::span(adjs).first(count), back, onward, wa.DirectionOf(meeting.search)},
        control);
}

// A restriction is found from either of its ends.
Status_t AddRestrictionCost(Meeting_t& meeting) {
    constexpr std::size_t cReach = MDB_rte_restriction_type::cMaxNodes - 1;
    RTE_wa_type& wa = meeting.wa;
    NodesAround_t nodes;
    UNT_TRY(nodes.fill_solution_restriction_list(wa, wa.fwd, meeting.Forward()));
    UNT_TRY(nodes.fill_solution_restriction_list(wa, wa.bwd, meeting.Backward()));
    // With no node on one side, no restriction can run across the meeting. Those within a single
    // path are not this step's concern.
    if (nodes.first == nodes.cMiddle || nodes.last == nodes.cMiddle) {
        return Status_t::Ok;
    }
    std::uint32_t cost = 0;
    for (std::size_t anchor = nodes.first; anchor <= nodes.last && !meeting.is_refused; ++anchor) {
        if (anchor == nodes.cMiddle) {
            continue;
        }
        // Each anchor looks towards the meeting and past it, as far as a restriction can extend or
        // the list is filled. If the reach were 4, anchor 28 would look on to 32 and anchor 32
        // back to 28. The middle is left out, as it is the end of neither side.
        const std::size_t end = anchor < nodes.cMiddle ? std::min(anchor + cReach, nodes.last)
                                                       : std::max(anchor - cReach, nodes.first);
        PathVerdict_t verdict;
        UNT_TRY(rte_is_path_restricted(wa, nodes.ids, anchor, end, true, verdict,
                                       meeting.open.node_id));
        meeting.is_refused = verdict.restricted;
        // The highest cost counts, not the sum, because the same restriction may turn up from both
        // of its ends and would otherwise be charged twice.
        cost = std::max(cost, verdict.cost);
    }
    meeting.sum += cost;
    return Status_t::Ok;
}

}  // namespace unt
