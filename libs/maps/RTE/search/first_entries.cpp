/*
 * Builds the entries a search begins with, at the ends of the goal it sets out from, which is the
 * target of the opposite search. setup_goal_entries makes one for each usable end, shares out the
 * climb between them and puts them on the open list. The two RTE_init functions make a single
 * entry and leave adding it to the caller. All go through MakeFirstEntry, which supplies an origin
 * on the closed list as parent, the first stage and the estimate. Costs and attributes are filled
 * in after that, before the entry joins the open list.
 */
#include "RTE/search/first_entries.h"

#include <algorithm>

#include "RTE/costs/detours.h"
#include "RTE/costs/places.h"
#include "RTE/costs/terrain.h"
#include "RTE/costs/units.h"
#include "RTE/lists/closed_list.h"
#include "RTE/lists/open_list.h"
#include "RTE/lists/pruning.h"
#include "RTE/restrictions/node_site.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/heuristic.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"
#include "UNT/nearest/road_types.h"

namespace unt {
namespace {

using Goal_t = MDB_rte_goal_type;
using Open_t = RTE_olist_entry_type;

const Goal_t& OriginOf(RTE_wa_type& wa, const RTE_srch_wa_type& search) {
    return *wa.Opposite(search).target_goal;
}

std::uint8_t FirstStage(const RTE_wa_type& wa, const RTE_srch_wa_type& search) {
    if (wa.shaped == nullptr) {
        return 0;
    }
    // The search already stands at the outermost via, so it aims at the next one in. With stages 0
    // to 3, forward begins at 1 and backward at 2.
    return wa.IsForward(search) ? wa.shaped->first_stage + 1 : wa.shaped->last_stage - 1;
}

// Both ends of a link that is a loop have the same origin.
RTE_clist_entry_type* MakeOrigin(RTE_wa_type& wa, RTE_srch_wa_type& search, std::uint32_t nodeId) {
    if (auto* const known = RTE_clist_find_seg(wa, search, {nodeId})) {
        return known;
    }
    RTE_clist_entry_type* const origin = rte_alloc_closed_entry_aggressively(wa);
    // Without memory the result is null, which MakeFirstEntry turns into Full.
    if (origin != nullptr) {
        origin->node_id = nodeId;
        origin->link_word.link_id = gcNoId24;
        origin->entry_flags.state = EntryState_t::Origin;
        origin->entry_flags.backward = !wa.IsForward(search);
        (void)rte_clist_add_entry_verify_non_existing(search, origin);
    }
    return origin;
}

// All but its cost and what its link is like. The estimate is from the origin goal's position.
Status_t MakeFirstEntry(RTE_wa_type& wa, RTE_srch_wa_type& search, const RTE_seg_id_type& key,
                        Open_t*& entry) {
    entry = rte_alloc_olist_entry(wa, search);
    if (entry == nullptr || !(entry->parent = MakeOrigin(wa, search, key.from_node_id))) {
        return Status_t::Full;
    }
    const std::uint8_t stage = FirstStage(wa, search);
    entry->node_id = key.node_id;
    entry->link_word.link_id = key.link_id;
    entry->entry_flags.backward = !wa.IsForward(search);
    entry->stage_byte.shape_stage = stage;
    AttachToParent(wa, *entry);

    const scposn_type& position = OriginOf(wa, search).posn;
    std::uint32_t estimate = rte_distance_to_time_or_fuel_cost_using_heuristic(
        wa, rte_calculate_distance_h_cost(wa, search, stage, position));
    if (search.max_route_level != 0) {
        UNT_TRY(RaiseToPartitionCost(wa, search, stage, position, estimate));
    }
    entry->h_cost = EntryCost(estimate);
    return ReadElevation(wa, key.node_id, entry->elevation);
}

// The vehicle of a backward search drives away from the node.
SpeedPair_t SpeedOnWayTo(const RTE_wa_type& wa, const RTE_srch_wa_type& search, const Goal_t& goal,
                         bool a) {
    // For end A, a forward search asks for SpeedTowards(true) and a backward one for
    // SpeedTowards(false).
    return goal.SpeedTowards(a == wa.IsForward(search));
}

// A penalty counts like so many seconds at the heuristic's speed.
std::uint32_t CostToEnd(RTE_wa_type& wa, const RTE_srch_wa_type& search, bool a) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const Goal_t& goal = OriginOf(wa, search);
    std::int64_t penalty = a ? goal.side_val_a : goal.side_val_b;
    if (cfg.ChargesZones() && wa.IsForward(search) &&
        search.target_goal->Has(goal_flag::gcInEnvironmentalZone)) {
        penalty += cfg.sol_time;
    }
    // The penalty becomes extra metres, so that one formula prices both. A penalty of 10 at a
    // heuristic speed of 20 adds 200 to a way of 150 m, and 350 m are then priced by time, by fuel
    // or as they are.
    const std::uint32_t metres = EntryCost(penalty * cfg.heur_speed + MetresOf(goal.DistanceTo(a)));
    const SpeedPair_t pair = SpeedOnWayTo(wa, search, goal, a);
    switch (cfg.cost_type) {
        case CostType_t::Time:
            return EntryCost(SecondsFor(wa, metres, SpeedOf(wa, pair)));
        case CostType_t::Fuel:
            return EntryCost(RTE_spd_dist_to_fuel_cost(wa, metres, pair, SpeedOf(wa, pair)));
        default:
            return metres;
    }
}

Status_t AddCostOfAreas(RTE_wa_type& wa, const RTE_srch_wa_type& search, Open_t& entry) {
    if (wa.cfg->avoid_area_count == 0 && wa.cfg->forbid_area_count == 0) {
        return Status_t::Ok;
    }
    scposn_type node;
    MDB_rte_nod_wa_type* map = nullptr;
    UNT_TRY(ReadPosition(wa, entry.node_id, node));
    UNT_TRY(GetMapOf(wa, entry.node_id, map));
    const std::int64_t cost = AreaCostAtGoal(wa, *map, OriginOf(wa, search), node);
    entry.cost = EntryCost(entry.cost + cost);
    return Status_t::Ok;
}

// `link` is all zero when the goal has only one node.
LinkAttrs_t AttributesOfGoal(RTE_wa_type& wa, const RTE_srch_wa_type& search, bool a,
                             const MDB_adj_node_info_type& link) {
    const Goal_t& goal = OriginOf(wa, search);
    const SpeedPair_t pair = SpeedOnWayTo(wa, search, goal, a);

    LinkAttrs_t attrs;
    attrs.SetSpeedPair(pair);
    attrs.level = attrs.highest_level = goal.Level();
    attrs.forward = wa.IsForward(search);
    attrs.direction = !a;
    attrs.is_goal = true;
    attrs.controlled_access = goal.Has(goal_flag::gcControlledAccess);
    attrs.ramp = line_type::IsRamp(goal.line_type);
    attrs.no_through = IsClosedToThroughTraffic(*wa.cfg, link);
    attrs.avoidable_detour = RTE_is_avoid_detour(wa, link.LinkType(), pair);
    attrs.environmental_zone = search.target_goal->Has(goal_flag::gcInEnvironmentalZone);
    attrs.restriction_group = goal.Has(goal_flag::gcInRestrictionGroup);
    attrs.access_group = goal.Has(goal_flag::gcInAccessGroup);
    return attrs;
}

// A route that begins on a curvy road has the ramp behind it, as any other, or a ring that leads
// back to the start would pay off. The backward search owes nothing yet, on whatever road.
Status_t BeginCurvyRamp(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                        const MDB_adj_node_info_type& link, Open_t& entry) {
    bool isCurvy = false;
    if (wa.cfg->curvy_roads && wa.IsForward(search)) {
        UNT_TRY(rte_is_entry_curvy(wa, entry, link, isCurvy));
    }
    entry.curvy_prop.dist = isCurvy ? wa.cfg->curvy_ramp : 0;
    return Status_t::Ok;
}

Status_t MakeGoalEntry(RTE_wa_type& wa, RTE_srch_wa_type& search, bool a, Open_t*& entry) {
    const Goal_t& goal = OriginOf(wa, search);
    const auto idOf = [&](std::uint32_t node) {
        return NodeId(wa.Opposite(search).target_map_index, wa.IndexOf(node), wa.cfg->node_id_bits);
    };
    // The entry stands at the chosen end and has the other end as its origin, as if the path had
    // come along the whole link. CostToEnd charges only the part from the goal.
    RTE_seg_id_type key{idOf(goal.NodeAt(a)), idOf(goal.NodeAt(!a))};
    MDB_adj_node_info_type link;
    // A goal with only one node has no link to look up, so `link` and the key's link id keep their
    // initial values.
    if (goal.NodeAt(!a) != gcNone) {
        UNT_TRY(get_adjacency_between_list_entry_nodes(wa, key.from_node_id, key.node_id,
                                                       goal.net_ofs, link));
        key.link_id = link.link_id;
    }
    // A goal inside a no-through zone lifts the bar, or the search could not get out. OpenEntry
    // sets it once a link outside is opened.
    search.zone_barred &= !goal.Has(goal_flag::gcInNoThroughZone);
    UNT_TRY(MakeFirstEntry(wa, search, key, entry));
    // The cost has to be set before AddCostOfAreas adds to it, and the attributes before the curvy
    // test is given the entry.
    entry->cost = CostToEnd(wa, search, a);
    entry->link_attrs = AttributesOfGoal(wa, search, a, link);
    UNT_TRY(BeginCurvyRamp(wa, search, link, *entry));
    return AddCostOfAreas(wa, search, *entry);
}

// Each end pays its share of the climb from the other.
Status_t add_elev_cost_to_initial_olist_entries(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                                Open_t& atA, Open_t& atB) {
    const Goal_t& goal = OriginOf(wa, search);
    MDB_adj_node_info_type link;
    UNT_TRY(ReadLinkOf(wa, atB, link));
    const auto add = [&](Open_t& entry, const Open_t& other, std::uint32_t distance) {
        const std::int64_t whole =
            RTE_get_elevation_cost(wa, {.from = other.elevation,
                                        .to = entry.elevation,
                                        .length = link.length_m,
                                        .pair = entry.link_attrs.SpeedPair(),
                                        .direction = wa.DirectionOf(search)});
        // The climb over the whole link is scaled to the part driven. If it costs 80 over 400 m
        // and the goal lies 100 m from this end, the entry pays 80 * 100 / 400 = 20. Multiplying
        // first keeps the fraction from being lost early.
        entry.cost = EntryCost(entry.cost + whole * MetresOf(distance) / link.length_m);
    };
    if (link.length_m != 0) {
        add(atA, atB, goal.dist_a);
        add(atB, atA, goal.dist_b);
    }
    return Status_t::Ok;
}

// The windows that the path behind the entry has opened.
void setup_goal_entry_countdowns(const RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                 Open_t& entry) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const PreviousDistances_t& run = search.prev_dists;
    const auto left = [](std::uint16_t window, std::uint16_t distance) -> std::uint16_t {
        // With a window of 500, a distance of 200 leaves 300, and one of 700 leaves 0 instead of
        // wrapping.
        return window - std::min(distance, window);
    };
    // A distance of 0 means that the path is still in the group, provided that the group has a
    // window at all. The full window stored next is what leaving the group would give anyway.
    entry.link_attrs.restriction_group = run.restr_group == 0 && cfg.group_distances[0] != 0;
    entry.restr_group_dist = left(cfg.group_distances[0], run.restr_group);
    entry.access_group_dist = left(cfg.group_distances[1], run.access_group);

    const bool isForward = wa.IsForward(search);
    // The two directions keep opposite measures. Forward holds what is left of the ramp, while
    // backward holds the distance already run, for curvy roads the shorter of the two distances.
    entry.elev_prop.dist = isForward ? left(cfg.hilly_ramp, run.hilly) : run.hilly;
    entry.curvy_prop.dist =
        isForward ? left(cfg.curvy_ramp, run.curvy) : std::min(run.curvy, run.urban);
}

// How many steps back the path was last on a fast road; 0 for never.
std::uint8_t DetourDepthBehind(const RTE_srch_wa_type& search) {
    const auto fast = std::ranges::find_if(search.prev_adjs, [](const PreviousAdjacency_t& link) {
        return (link.flags & link.cAvoidableDetour) != 0;
    });
    // A match at index 2 gives 3. Adding 1 keeps a match at index 0 apart from the 0 that means
    // never.
    return fast != search.prev_adjs.end() ? fast - search.prev_adjs.begin() + 1 : 0;
}

}  // namespace

Status_t RTE_init_goal_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, std::uint32_t node,
                             Open_t*& entry) {
    const Goal_t& goal = OriginOf(wa, search);
    // gcNone is ruled out first, because a goal with a single node holds gcNone as its other one
    // and would match it.
    if (node == gcNone || (node != goal.node_a && node != goal.node_b)) {
        return Status_t::Failure;
    }
    return MakeGoalEntry(wa, search, IsEndA(goal, node), entry);
}

Status_t RTE_init_clist_goal_entry(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                   const RTE_seg_id_type& key, Open_t*& entry) {
    MDB_adj_node_info_type link{.link_id = gcNone};
    MDB_rte_nod_wa_type* map = nullptr;
    // A missing link is no error here. The entry is then made from the nearly empty `link` above,
    // whose id is gcNone.
    UNT_TRY(OkIfNotFound(get_adjacency_between_list_entry_nodes(wa, key.from_node_id, key.node_id,
                                                                key.link_id, link)));
    UNT_TRY(GetMapOf(wa, key.node_id, map));
    search.zone_barred &= !IsInNoThroughZone(*map, link);

    UNT_TRY(MakeFirstEntry(wa, search, key, entry));
    entry->entry_flags.from_clist_goal = true;
    entry->link_attrs = AttributesOf(wa, search, link);
    entry->link_attrs.is_short = false;  // the turn before it is not known
    // The steps behind matter only if this link is not itself such a road. Otherwise the depth
    // keeps its initial value.
    if (!entry->link_attrs.avoidable_detour) {
        entry->link_word.detour_depth = DetourDepthBehind(search);
    }
    // This must follow the assignment of link_attrs, which would overwrite the restriction_group
    // flag set in here.
    setup_goal_entry_countdowns(wa, search, *entry);
    return Status_t::Ok;
}

Status_t setup_goal_entries(RTE_wa_type& wa, RTE_srch_wa_type& search) {
    const Goal_t &goal = OriginOf(wa, search), &target = *search.target_goal;
    // Where an area lies between two goals on one road, the route sets out the other way: through
    // the area it would pass the other goal on its way to the node.
    const bool isAreaBetween = IsAreaBetweenGoals(wa);
    const auto mayUse = [&](bool a) {
        // Say the origin lies 300 m from end A and the target 100 m from it, with an area between
        // them. Driving to A would pass the target, so A is ruled out and only B remains, if the
        // goal allows it.
        return goal.MayUse(a) && !(isAreaBetween && target.DistanceTo(a) < goal.DistanceTo(a));
    };
    Open_t *atA = nullptr, *atB = nullptr;
    if (mayUse(true)) {
        UNT_TRY(MakeGoalEntry(wa, search, true, atA));
    }
    if (mayUse(false)) {
        UNT_TRY(MakeGoalEntry(wa, search, false, atB));
    }
    // Each share is worked out from the elevations at both ends, so a lone entry gets none.
    if (wa.elev_on && atA != nullptr && atB != nullptr) {
        UNT_TRY(add_elev_cost_to_initial_olist_entries(wa, search, *atA, *atB));
    }
    // Adding waits until here because the climb may still change the costs by which the entries
    // are ranked.
    for (Open_t* const entry : {atA, atB}) {
        if (entry != nullptr) {
            RTE_olist_add_entry(wa, search, entry);
        }
    }
    return atA != nullptr || atB != nullptr ? Status_t::Ok : Status_t::NotFound;
}

bool IsEndA(const Goal_t& goal, std::uint32_t node) {
    if (goal.node_a != goal.node_b) {
        return node == goal.node_a;
    }
    // On a loop both ends are the same node, so the number can't decide. End A wins if it may be
    // used and B may not, or if A is no farther: 40 against 60 gives A, and so does a tie.
    return goal.MayUse(true) && (!goal.MayUse(false) || goal.dist_a <= goal.dist_b);
}

}  // namespace unt
