/*
 * Joins the path of an entry to the paths by which the other direction has closed the same node.
 * rte_eval_solution() goes through those closed entries and has Judge() look at each: first come
 * the obstacles, which only read the meeting, then the steps, which add to its sum or refuse it.
 * Accept() counts what remains. The best solution and the counters lie in the work area that both
 * directions share, so each meeting is measured against those accepted before it.
 */
#include "RTE/search/meeting.h"

#include <algorithm>
#include <vector>

#include "RTE/costs/detours.h"
#include "RTE/lists/closed_list.h"
#include "RTE/lists/pruning.h"
#include "RTE/search/meeting_costs.h"
#include "RTE/search/progress.h"

namespace unt {
namespace {

using Closed_t = RTE_clist_entry_type;
using Entry_t = RTE_list_entry_base_type;
using Key_t = RTE_seg_id_type;

bool IsInFallbackMap(const RTE_wa_type& wa, const Entry_t& entry) {
    return wa.fallback_map_wa != nullptr && wa.MapOf(entry.node_id) == wa.fallback_map_index;
}

// The key that the other direction would have for the entry's link.
Key_t ReversedKeyOf(const RTE_wa_type& wa, bool forward, const Entry_t& entry) {
    // Swaps the two nodes and keeps the link. On a shaped route the stage moves as well: a forward
    // entry of stage 3 looks for stage 2, or for stage 1 if it has touched a shape point.
    Key_t key{entry.Key().from_node_id, entry.node_id, entry.link_word.link_id};
    if (wa.shaped != nullptr) {
        const int stages = entry.stage_byte.touched_shape_point ? 2 : 1;
        key.shape_stage = entry.stage_byte.shape_stage + (forward ? -stages : stages);
    }
    return key;
}

// The last solution is kept for the detailed maps.
bool UsesUpFallbackMap(const RTE_wa_type& wa, const Entry_t& entry) {
    // With at most 3 solutions, two from the fallback map may count, and the third place stays
    // free. None of this holds if either origin lies in that map or no other map is loaded.
    return IsInFallbackMap(wa, entry) && wa.map_cache.map_count > 1 &&
           !wa.fwd.origin_in_fallback_map && !wa.bwd.origin_in_fallback_map &&
           wa.fallback_solution_count + 1 == wa.cfg->max_solutions;
}

bool IsOnStraightStart(const RTE_wa_type& wa, const Entry_t& entry) {
    return std::ranges::count(std::span(wa.straight_nodes).first(wa.straight_node_count),
                              entry.node_id) != 0;
}

// What keeps two paths from being joined

bool MissesVia(const Meeting_t& meeting) {
    // The backward path must have come down to a lower stage than the forward one: forward 3 joins
    // backward 2, but not backward 3.
    return meeting.wa.shaped != nullptr &&
           meeting.Backward().stage_byte.shape_stage >= meeting.Forward().stage_byte.shape_stage;
}

// Restrictions across the meeting, and later across the gap, need that much of it.
bool IsCutTooShort(const RTE_srch_wa_type& search, const Entry_t& end) {
    // A path that begins within the kept ancestors is complete if it begins at the origin; any
    // other beginning there is where pruning has cut it. Without pruning the loop doesn't run at
    // all.
    const Entry_t* entry = &end;
    for (unsigned steps = 1; search.frontier_pruned && steps < gcKeptAncestors; ++steps) {
        if (entry->IsBeginningOfPath()) {
            return !entry->Is(EntryState_t::Origin);
        }
        entry = entry->parent;
    }
    return false;
}

bool IsPrunedTooShort(const Meeting_t& meeting) {
    return IsCutTooShort(meeting.wa.fwd, meeting.Forward()) ||
           IsCutTooShort(meeting.wa.bwd, meeting.Backward());
}

// In a gap the two would become one path, which can hold each state only once.
bool TakesLinkTwice(const Meeting_t& meeting) {
    if (meeting.wa.gap_srch == nullptr) {
        return false;
    }
    std::vector<Key_t> taken;
    for (const Entry_t* entry = meeting.closed; !entry->IsBeginningOfPath();
         entry = entry->parent) {
        taken.push_back(entry->Key());
    }
    // The binary search below relies on this order. The beginnings of both paths are left out, as
    // they stand for no link that was taken.
    std::ranges::sort(taken);
    for (const Entry_t* entry = &meeting.open; !entry->IsBeginningOfPath(); entry = entry->parent) {
        if (std::ranges::binary_search(taken,
                                       ReversedKeyOf(meeting.wa, meeting.IsForward(), *entry))) {
            return true;
        }
    }
    return false;
}

// Both have only stepped over from the same other map.
bool OnlyTouchesMap(const Meeting_t& meeting) {
    const RTE_wa_type& wa = meeting.wa;
    return !meeting.open.HasLink() && !meeting.closed->HasLink() &&
           wa.MapOf(meeting.open.Key().from_node_id) ==
               wa.MapOf(meeting.closed->Key().from_node_id);
}

bool HasWrongLength(const Meeting_t& meeting) {
    const MDB_rte_cfg_type& cfg = *meeting.wa.cfg;
    const std::uint32_t length = meeting.open.cost + meeting.closed->cost;
    return cfg.cost_type == CostType_t::Distance &&
           (length < cfg.min_distance || length > cfg.max_distance);
}

constexpr bool (*gcObstacles[])(const Meeting_t&) = {MissesVia, IsPrunedTooShort, TakesLinkTwice,
                                                     OnlyTouchesMap, HasWrongLength};

// The test may prune, after which `closed` is another or none.
Status_t TestForDetour(Meeting_t& meeting) {
    RTE_wa_type& wa = meeting.wa;
    // Copied before the call, because pruning may take away the entry that it is read from.
    const Key_t key = meeting.closed->Key();
    UNT_TRY(rte_is_sol_avoidable_detour(wa, meeting.search, meeting.open, *meeting.closed,
                                        meeting.is_refused));
    meeting.closed = RTE_clist_find_seg(wa, wa.Opposite(meeting.search), key);
    // The null test has to come first, since the test for pruning follows the parents of `closed`.
    // That test runs a second time because the paths may have been cut since the obstacles were
    // checked.
    meeting.is_refused |= meeting.closed == nullptr || IsPrunedTooShort(meeting);
    return Status_t::Ok;
}

Status_t Accept(const Meeting_t& meeting) {
    RTE_wa_type& wa = meeting.wa;
    // Has to come before the count goes up, because a count of zero is what makes the first
    // solution the best. At equal cost the earlier solution stays.
    if (meeting.IsBestSoFar()) {
        wa.best_solution = {meeting.Forward().Key(), meeting.Backward().Key(), meeting.Cost()};
    }
    rte_clist_mark_solution(wa, *meeting.closed);
    ++wa.solution_count;
    wa.fallback_solution_count += meeting.is_in_fallback_map;
    return rte_update_progress(wa, progress_phase::gcSolution, meeting.open.node_id,
                               meeting.open.Key().from_node_id);
}

// Each step adds to the cost, or refuses.
constexpr Status_t (*gcSteps[])(Meeting_t&) = {TestForDetour,   AddZonePenalty, AddGroupPenalties,
                                               AddTerrainCosts, AddTurnCosts,   AddRestrictionCost};

Status_t Judge(Meeting_t& meeting) {
    if (std::ranges::any_of(gcObstacles, [&](const auto& holds) { return holds(meeting); })) {
        return Status_t::Ok;
    }
    // Widened before the addition, so that two large costs can't wrap. The turn costs come late
    // among the steps because they are skipped once this sum has reached the best solution's cost.
    meeting.sum = std::int64_t{meeting.open.cost} + meeting.closed->cost;
    for (const auto& step : gcSteps) {
        UNT_TRY(step(meeting));
        if (meeting.is_refused) {
            return Status_t::Ok;
        }
    }
    return Accept(meeting);
}

}  // namespace

Status_t rte_eval_solution(RTE_wa_type& wa, RTE_srch_wa_type& search,
                           const RTE_olist_entry_type& entry) {
    RTE_srch_wa_type& other = wa.Opposite(search);
    const bool isForward = wa.IsForward(search);
    if (UsesUpFallbackMap(wa, entry)) {
        wa.fallback_map_closed = true;
        return Status_t::Ok;
    }
    // The backward search doesn't join on the nodes of the straight start. In a gap an entry is
    // also dropped if the other direction has already closed the same link the other way round.
    if ((!isForward && IsOnStraightStart(wa, entry)) ||
        (wa.gap_srch && RTE_clist_find_seg(wa, other, ReversedKeyOf(wa, isForward, entry)))) {
        return Status_t::Ok;
    }

    // By key, because judging may move the entries. An origin is no place that a path has reached.
    Closed_t* closed = rte_clist_find_first_node(wa, other, entry.node_id);
    // Entries of one node stand next to each other in the list, so the first one with another node
    // ends the loop. The limit is checked again each time, since judging may have added a
    // solution.
    while (closed != nullptr && closed->node_id == entry.node_id &&
           wa.solution_count < wa.cfg->max_solutions) {
        const Key_t key = closed->Key();
        if (!closed->Is(EntryState_t::Origin)) {
            Meeting_t meeting{wa, search, entry, closed, IsInFallbackMap(wa, entry)};
            UNT_TRY(Judge(meeting));
        }
        closed = RTE_closed_list_search(ListFor(ListsOf(other), key.node_id), key, gcSearchAbove);
    }
    return Status_t::Ok;
}

}  // namespace unt
