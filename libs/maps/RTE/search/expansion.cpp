/*
 * Takes the cheapest open entry of a search, tries the links out of its node, and records where
 * each permitted one leads. One ExpandedNode_t serves the node and one Move_t each link; the
 * move's `next` grows into the new entry before it is copied into a list. TryMove runs a link
 * through BeginMove, Judge and CompleteEntry, then improves a closed entry or opens a new one. The
 * node's map is fetched again after reads of other nodes, because later steps use it. New entries
 * have the expanded one as parent, and it is closed only after its moves.
 */
#include "RTE/search/expansion.h"

#include <algorithm>

#include "RTE/costs/detours.h"
#include "RTE/costs/terrain.h"
#include "RTE/costs/units.h"
#include "RTE/graph/straight.h"
#include "RTE/lists/closed_list.h"
#include "RTE/lists/open_list.h"
#include "RTE/lists/pruning.h"
#include "RTE/maps/transitions.h"
#include "RTE/search/closing.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/explain.h"
#include "RTE/search/heuristic.h"
#include "RTE/search/move.h"
#include "RTE/search/progress.h"
#include "RTE/search/via_stages.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Open_t = RTE_olist_entry_type;

// Every so many entries of a path one is an anchor.
EntryState_t StateWhenClosed(const Open_t& entry) {
    // CompleteEntry counts the depth round a modulus: with 4, the entries along a path get 1, 2,
    // 3, 0, 1, and the one with 0 becomes an anchor.
    return entry.entry_flags.depth_mod == 0 ? EntryState_t::Anchor : EntryState_t::Closed;
}

// Judging one move

Move_t BeginMove(ExpandedNode_t& node, std::size_t index) {
    const RTE_wa_type& wa = node.wa;
    const Adjacency_t& adj = wa.adjs[index];
    Move_t move{node, *wa.cfg, adj, node.rules[index]};
    // The array holds the node's own links first and the transitions to another map after them, so
    // the index tells the two apart.
    move.is_transition = index >= node.own_count;
    move.has_dynamic_speed = Bit(node.dynamic_speeds, index);
    move.access = AccessLimitOf(wa, *node.map, node.entry, node.site.node.posn, adj);

    const std::int16_t map = move.is_transition ? node.next_map : wa.MapOf(node.entry.node_id);
    move.next.node_id = NodeId(map, wa.IndexOf(adj.node), wa.cfg->node_id_bits);
    move.next.link_word.link_id = adj.link_id;
    move.next.parent = &node.entry;
    move.next.stage_byte.shape_stage = node.entry.stage_byte.shape_stage;
    if (node.back) {
        move.next.turn_angle = TurnBetween(node.back->heading, adj.heading, node.IsForward());
    }
    return move;
}

Status_t TestForDetour(Move_t& move, bool& isDetour) {
    ExpandedNode_t& node = move.from;
    // The full test runs only when the path has a detour depth and the link qualifies. Otherwise
    // isDetour keeps the false that Judge gave it.
    if (node.entry.link_word.detour_depth == 0 || !RTE_is_adj_avoid_detour(node.wa, move.adj)) {
        return Status_t::Ok;
    }
    if (node.wa.stats != nullptr) {
        ++node.wa.stats->detour_tests;
    }
    return rte_is_avoidable_detour(node.wa, node.search, node.entry, move.adj, isDetour);
}

Status_t ReadFarEnd(Move_t& move) {
    UNT_TRY(ReadPosition(move.from.wa, move.next.node_id, move.far_end));
    UNT_TRY(ReadElevation(move.from.wa, move.next.node_id, move.next.elevation));
    // The reads above go to the far node, which may lie in another map, so the expanded node's map
    // is fetched anew for the steps that follow.
    return move.from.FetchMap();
}

// Also notes whether the link meets the via that was passed last, because then the other direction
// passes that via here too.
Status_t PassVias(Move_t& move) {
    ExpandedNode_t& node = move.from;
    RTE_wa_type& wa = node.wa;
    const EntryStage_t before = node.entry.stage_byte;
    EntryStage_t& after = move.next.stage_byte;
    // A transition is not tested against any via. It hands on the touched flag unchanged, or the
    // next link would lose the contact with the last via.
    if (move.is_transition) {
        after.touched_shape_point = before.touched_shape_point;
        return Status_t::Ok;
    }
    const Stretch_t stretch{node.site.node.posn, move.far_end, node.site.node.node_id,
                            move.adj.node, move.adj.link_id};
    std::uint8_t stage = before.shape_stage;
    UNT_TRY(RTE_calc_shaped_routing_destination(wa, *node.map, stretch, wa.DirectionOf(node.search),
                                                stage));
    after.shape_stage = stage;
    after.stage_advanced = stage != before.shape_stage;

    bool touches = after.stage_advanced;
    // Stages count up in the forward search and down in the backward one. At stage 2 the via
    // passed last is therefore 1 going forward and 3 going backward.
    const unsigned last = node.IsForward() ? stage - 1 : stage + 1;
    // Contact has to be unbroken. A link that advances the stage counts as touching; a later one
    // is tested only if the link before it still touched, and only for a region. After a miss the
    // flag stays false until the stage advances again.
    if (!touches && before.touched_shape_point && wa.shaped->ViaAt(last).IsRegion()) {
        UNT_TRY(do_link_seg_and_shape_point_intersect(wa, *node.map, stretch,
                                                      wa.shaped->ViaAt(last), touches));
    }
    after.touched_shape_point = touches;
    return Status_t::Ok;
}

// `refusal` stays null for a move that may be made. That then has its cost and its stage.
Status_t Judge(Move_t& move, MoveReport_t* report, const Refusal_t*& refusal) {
    static constexpr Refusal_t cDetour{"detour", nullptr};
    // This check runs before the far end, its elevation and the price are known. A rule that needs
    // one of these belongs in FindRefusalOfPriced.
    if ((refusal = FindRefusal(move))) {
        return Status_t::Ok;
    }
    bool isDetour = false;
    UNT_TRY(TestForDetour(move, isDetour));
    if (isDetour) {
        refusal = &cDetour;
        return Status_t::Ok;
    }
    UNT_TRY(ReadFarEnd(move));
    UNT_TRY(PriceMove(move, report));
    if (move.from.wa.shaped != nullptr) {
        UNT_TRY(PassVias(move));
    }
    refusal = FindRefusalOfPriced(move);
    return Status_t::Ok;
}

// Making its entry

std::uint16_t GroupDistanceAfter(const Move_t& move, bool isInside, bool wasInside,
                                 std::uint16_t window, std::uint16_t left) {
    // Leaving the group refills the window before this link is taken off it. With a window of 500
    // m, a first link of 200 m outside leaves 300, the next of 200 leaves 100, and one of 400 then
    // leaves 0 instead of wrapping. Inside the group the result is 0.
    left = wasInside ? window : left;
    return isInside ? 0 : left - std::min<std::uint32_t>(move.adj.length_m, left);
}

void CarryWindows(Move_t& move) {
    const MDB_rte_cfg_type& cfg = move.cfg;
    const Open_t& entry = move.from.entry;
    Open_t& next = move.next;
    // This reads the flags of `next`, so CompleteEntry has to set link_attrs first.
    next.restr_group_dist = GroupDistanceAfter(move, next.link_attrs.restriction_group,
                                               entry.link_attrs.restriction_group,
                                               cfg.group_distances[0], entry.restr_group_dist);
    next.access_group_dist =
        GroupDistanceAfter(move, next.link_attrs.access_group, entry.link_attrs.access_group,
                           cfg.group_distances[1], entry.access_group_dist);

    const bool isForward = move.from.IsForward();
    const std::uint32_t length = move.adj.length_m;
    if (cfg.elevation_mode == elevation_mode::gcHilly) {
        next.elev_prop = {cfg.hilly_ramp, length, isForward, move.is_hilly, entry.elev_prop};
    }
    if (cfg.curvy_roads) {
        const bool restarts = RestartsCurvyWindow(cfg, move.adj, move.is_curvy, isForward);
        next.curvy_prop = {cfg.curvy_ramp, length, isForward, restarts, entry.curvy_prop};
    }
}

LinkAttrs_t AttributesAfter(const Move_t& move) {
    const ExpandedNode_t& node = move.from;
    const LinkAttrs_t before = node.entry.link_attrs;
    LinkAttrs_t attrs = AttributesOf(node.wa, node.search, move.adj);
    attrs.is_short &= !(node.back && IsRoundabout(*node.back));
    attrs.preferred = move.is_preferred;
    attrs.environmental_zone = move.rules.zone == Zone_t::Inside;
    attrs.restriction_group = move.rules.in_group;
    attrs.highest_level = before.highest_level;
    // The node's own links all count, not just the one taken: a path at level 2 that merely
    // crosses a road of level 4 carries 4 from then on.
    for (const Adjacency_t& adj : node.Own()) {
        attrs.highest_level = std::max<unsigned>(attrs.highest_level, adj.LinkLevel());
    }
    // With the parent's flag kept, changing maps neither enters nor leaves the access group, so
    // its window does not restart there.
    if (move.is_transition) {
        attrs.access_group = before.access_group;
    }
    return attrs;
}

void CompleteEntry(Move_t& move) {
    constexpr unsigned cMostDepth = 15;
    const ExpandedNode_t& node = move.from;
    const Open_t& entry = node.entry;
    Open_t& next = move.next;
    const unsigned modulus = move.cfg.DepthModulus();
    next.entry_flags.backward = !node.IsForward();
    next.entry_flags.route_level = node.level;
    next.entry_flags.depth_mod = std::min((entry.entry_flags.depth_mod + 1U) % modulus, cMostDepth);
    next.link_attrs = AttributesAfter(move);
    // An entry that has just advanced begins a new stage and keeps its initial anchor and
    // distance. Others inherit the anchor and add this link's length, in 64 bits so that the sum
    // can't wrap.
    if (!next.stage_byte.stage_advanced) {
        next.stage_anchor = entry.stage_anchor;
        next.stage_distance = LimitedCost(std::uint64_t{entry.stage_distance} + move.adj.length_m);
    }
    CarryWindows(move);
    rte_set_avoid_detour_depth(entry, next);
}

// The state has been expanded already. If this way to it is cheaper, all behind it gains too.
Status_t ImproveClosedEntry(const Move_t& move, const RTE_clist_entry_type& known) {
    ExpandedNode_t& node = move.from;
    // An equal cost changes nothing. If the path being expanded itself runs through the known
    // state, hanging that state below it would close the chain of parents into a ring.
    if (known.cost <= move.next.cost || DescendsFrom(node.entry, known)) {
        return Status_t::Ok;
    }
    RTE_clist_entry_type* const cheaper = rte_alloc_closed_entry_aggressively(node.wa);
    if (cheaper == nullptr) {
        return Status_t::Full;
    }
    // The state is looked up again after the allocation instead of relying on `known`. If it is
    // gone, the spare entry is given back and the move is dropped without an error.
    RTE_clist_entry_type* const old = RTE_clist_find_seg(node.wa, node.search, move.next.Key());
    if (old == nullptr) {
        rte_free_clist_entry_without_validation(node.wa.list_mem, cheaper);
        return Status_t::Ok;
    }
    static_cast<RTE_list_entry_base_type&>(*cheaper) = move.next;
    cheaper->entry_flags.state = StateWhenClosed(move.next);
    AttachToParent(node.wa, *cheaper);
    rte_replace_closed_entry(node.wa, node.search, *old, *cheaper);
    return Status_t::Ok;
}

Status_t OpenEntry(Move_t& move) {
    const ExpandedNode_t& node = move.from;
    RTE_wa_type& wa = node.wa;
    RTE_srch_wa_type& search = node.search;
    Open_t& next = move.next;
    if (move.access.IsOpen() && !move.is_transition) {
        search.cost_ceiling = std::min(search.cost_ceiling, next.cost);
    }
    // One opened link outside a no-through zone is enough to set the flag, and no later move
    // clears it.
    search.zone_barred |= move.cfg.BarsNoThroughZones() && !move.is_transition &&
                          !IsInNoThroughZone(*node.map, move.adj);
    UNT_TRY(EstimateRest(wa, search, next.stage_byte.shape_stage, move.far_end, node.level,
                         next.h_cost));
    // Comparing with the difference avoids a sum that could wrap: with a limit of 1000 and a cost
    // of 900, an estimate of 100 passes and 101 fails. The failure ends the whole expansion, not
    // just this move.
    if (next.h_cost > gcForbidden - next.cost) {
        return Status_t::Failure;
    }

    Open_t* const entry = rte_alloc_olist_entry(wa, search);
    if (entry == nullptr) {
        return Status_t::Full;
    }
    *entry = next;
    if (move.is_transition && node.next_map == wa.fallback_map_index && !search.jumps_added) {
        return HoldBackJump(wa, search, entry);
    }
    // Progress hears of the entry only if the list answers with this very one. Any other answer is
    // no error.
    return RTE_olist_add_entry(wa, search, entry) == entry
               ? rte_update_progress_with_olist_entry(wa, progress_phase::gcEntryOpened, *entry,
                                                      wa.DirectionOf(search))
               : Status_t::Ok;
}

Status_t CompleteReport(Move_t& move, const Refusal_t* refusal, MoveReport_t& report) {
    if (refusal != nullptr) {
        // Assigning the whole record also clears the terms that pricing may have written before a
        // late refusal.
        report = {.refused_by = refusal->name};
    } else {
        report.cost = move.next.cost - move.from.entry.cost;
    }
    return move.adj.node != gcNone ? ReadPosition(move.from.wa, move.next.node_id, report.far_end)
                                   : Status_t::Ok;
}

Status_t TryMove(ExpandedNode_t& node, std::size_t index, std::vector<MoveReport_t>* reports,
                 bool& isMade) {
    UNT_TRY(node.FetchMap());
    Move_t move = BeginMove(node, index);
    MoveReport_t* const report = reports != nullptr ? &reports->emplace_back() : nullptr;
    const Refusal_t* refusal = nullptr;
    UNT_TRY(Judge(move, report, refusal));
    if (report != nullptr) {
        UNT_TRY(CompleteReport(move, refusal, *report));
        UNT_TRY(node.FetchMap());
    }
    // Made means not refused. It is true even if the closed entry proves as cheap already and
    // nothing changes.
    isMade = refusal == nullptr;
    if (!isMade) {
        if (refusal->event) {
            Trace(node.wa.trace, &RTE_trace_hook_type::refusals, *refusal->event, move.adj);
        }
        return Status_t::Ok;
    }
    CompleteEntry(move);
    const auto* const known = RTE_clist_find_seg(node.wa, node.search, move.next.Key());
    return known != nullptr ? ImproveClosedEntry(move, *known) : OpenEntry(move);
}

// Going straight on at the start

std::optional<std::uint8_t> FindStraightOn(ExpandedNode_t& node) {
    RTE_wa_type& wa = node.wa;
    // Transitions come last, so with 3 own links and 1 transition the answer is index 3, whatever
    // the angles are.
    if (node.count > node.own_count) {
        return node.count - 1;
    }
    if (!node.back) {
        return node.own_count == 1 ? std::optional<std::uint8_t>(0) : std::nullopt;
    }
    std::uint8_t straight = 0;
    // The order matters, as back_index must hold a value before it is dereferenced. An error with
    // the map counts as finding nothing and is not passed on.
    const bool isFound = node.back_index && node.FetchMap() == Status_t::Ok &&
                         RTE_open_series_map(*node.map, *wa.straight_wa) == Status_t::Ok &&
                         MDB_find_straight_adj(*wa.straight_wa, node.Own(), *wa.straight_link_hdr,
                                               *node.back_index, straight);
    if (!isFound || (IsRoundabout(*node.back) && IsRoundabout(wa.adjs[straight]))) {
        return std::nullopt;
    }
    return straight;
}

bool LeadsToDestination(const ExpandedNode_t& node, std::uint8_t index) {
    const RTE_wa_type& wa = node.wa;
    const MDB_rte_goal_type& goal = *node.search.target_goal;
    const std::int16_t map = index < node.own_count ? wa.MapOf(node.entry.node_id) : node.next_map;
    const std::uint32_t far = wa.adjs[index].node;
    return map == node.search.target_map_index && (far == goal.node_a || far == goal.node_b);
}

Status_t NoteStraightStep(ExpandedNode_t& node, std::uint8_t index) {
    RTE_wa_type& wa = node.wa;
    wa.straight_dist_left -= std::min(wa.adjs[index].length_m, wa.straight_dist_left);
    if (wa.straight_node_count < wa.straight_nodes.size()) {
        wa.straight_nodes[wa.straight_node_count++] = node.entry.node_id;
    }
    if (wa.stats == nullptr) {
        return Status_t::Ok;
    }
    UNT_TRY(node.FetchMap());
    return ReadPosition(wa, BeginMove(node, index).next.node_id, wa.stats->straight_end);
}

// Where the way straight on ends or is forbidden, the search goes on as any other.
Status_t MakeMoves(ExpandedNode_t& node, std::vector<MoveReport_t>* reports) {
    RTE_wa_type& wa = node.wa;
    bool isMade = false;
    std::optional<std::uint8_t> straight;
    if (node.IsForward() && wa.straight_dist_left != 0) {
        if ((straight = FindStraightOn(node))) {
            UNT_TRY(TryMove(node, *straight, reports, isMade));
        }
        // A straight move that was made is the only one from this node, and its other links are
        // not tried. Only when it reaches the destination do they get their turn below.
        if (isMade && !LeadsToDestination(node, *straight)) {
            return NoteStraightStep(node, *straight);
        }
        // This ends the straight running for later expansions too. The noted nodes are dropped if
        // the destination was reached and kept if no straight move was made.
        wa.straight_dist_left = 0;
        wa.straight_node_count = isMade ? 0 : wa.straight_node_count;
    }
    for (std::uint8_t index = 0; index < node.count; ++index) {
        // An empty `straight` differs from every index, so all links are tried. Otherwise that
        // link has had its turn above, made or refused.
        if (index != straight) {
            UNT_TRY(TryMove(node, index, reports, isMade));
        }
    }
    return Status_t::Ok;
}

bool IsTooFarFromTrack(const ExpandedNode_t& node) {
    const MDB_rte_cfg_type& cfg = *node.wa.cfg;
    return cfg.trk_begin != nullptr && cfg.trk_max_distance != 0 &&
           rte_get_trk_cost(node.wa, node.site.node.posn) > cfg.trk_max_distance;
}

void NoteApproach(const ExpandedNode_t& node) {
    RTE_srch_wa_type& search = node.search;
    const std::uint32_t remaining = rte_distance_to_time_or_fuel_cost_using_heuristic(
        node.wa, rte_calculate_distance_h_cost(node.wa, search, node.entry.stage_byte.shape_stage,
                                               node.site.node.posn));
    // The count tells how many expansions in a row have brought the search no nearer. An equal
    // estimate adds to it, and it stops at 255 instead of wrapping to 0.
    if (remaining < search.best_remaining) {
        search.best_remaining = remaining;
        search.stall_count = 0;
    } else if (search.stall_count < std::numeric_limits<std::uint8_t>::max()) {
        ++search.stall_count;
    }
}

}  // namespace

Status_t rte_olist_expand_root(RTE_wa_type& wa, RTE_srch_wa_type& search,
                               std::vector<MoveReport_t>* reports) {
    Open_t& entry = *search.open_list.root;
    ExpandedNode_t node{wa, search, entry};
    Status_t status = ReadNode(node);
    if (status == Status_t::Ok && IsTooFarFromTrack(node)) {
        // The node is closed without any moves, and as Closed even if its depth would make it an
        // anchor.
        return rte_clist_close_root(wa, search, entry, EntryState_t::Closed);
    }
    if (status == Status_t::Ok && (status = ReadAdjacencies(node)) == Status_t::Ok) {
        status = MakeMoves(node, reports);
        NoteApproach(node);
    }
    // A search that has a solution still ends well without memory, and needs whole lists for that.
    if (status == Status_t::Ok || status == Status_t::Full) {
        // Closing does not change the result: after Full the caller still gets Full. After other
        // failures the entry is not closed.
        UNT_TRY(rte_clist_close_root(wa, search, entry, StateWhenClosed(entry)));
    }
    return status;
}

}  // namespace unt
