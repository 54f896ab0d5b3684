/*
 * Moves entries from the open list of a search into its closed entries, and settles what happens
 * when a node is closed twice. The open entry is copied, taken out of the tree and freed, and a
 * closed entry then takes its place between parent and children. If one with the same key exists,
 * one of the two takes over the other's children and the other is freed. When the newcomer takes
 * over, its saving is passed down the whole subtree, and solutions that rest on it are judged
 * again. Entries hold plain pointers to each other, so each must be unlinked before its memory
 * goes.
 */
#include "RTE/search/closing.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "RTE/lists/closed_list.h"
#include "RTE/lists/open_list.h"
#include "RTE/lists/validation.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/meeting.h"
#include "RTE/search/meeting_costs.h"
#include "RTE/search/progress.h"

namespace unt {
namespace {

using Closed_t = RTE_clist_entry_type;
using Entry_t = RTE_list_entry_base_type;
using Open_t = RTE_olist_entry_type;

// With `top` itself, and every entry before its children.
void ForEachDescendant(Entry_t& top, const auto& visit) {
    // The walk follows the tree's own links without a stack, so `visit` must not relink entries.
    for (Entry_t* entry = &top;;) {
        visit(*entry);
        if (entry->first_child != nullptr) {
            entry = entry->first_child;
            continue;
        }
        // Climbs to the nearest ancestor with another child. Stopping at `top` keeps the walk out
        // of the siblings of `top`.
        while (entry != &top && entry->next_sibling == nullptr) {
            entry = entry->parent;
        }
        if (entry == &top) {
            return;
        }
        entry = entry->next_sibling;
    }
}

// Adds to `solutions` the entries that gave one.
void propagate_cost(RTE_srch_wa_type& search, Entry_t& top, std::uint32_t saving,
                    std::vector<Closed_t*>& solutions) {
    ForEachDescendant(top, [&](Entry_t& entry) {
        // The cost stops at 0 instead of wrapping round.
        entry.cost -= std::min(saving, entry.cost);
        if (entry.link_word.detour_depth != 0) {
            // The parent has its new depth already, since it is visited first. For the topmost
            // entry this needs the new parent to be linked beforehand.
            entry.link_word.detour_depth = entry.parent->link_word.detour_depth + 1;
        }
        if (entry.Is(EntryState_t::Open)) {
            RTE_open_list_propagate(search.open_list, static_cast<Open_t*>(&entry));
        } else if (entry.Is(EntryState_t::OnSolution)) {
            // Only noted here, as judging has to wait until all the subtrees have their new costs.
            solutions.push_back(AsClosed(&entry));
        }
    });
}

// It is in no list and takes none of their memory.
std::optional<Open_t> convert_clist_to_olist(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                             const Entry_t& closed) {
    MDB_adj_node_info_type link;
    if (ReadLinkOf(wa, closed, link) != Status_t::Ok) {
        return std::nullopt;
    }
    Open_t entry;
    // The copy points at its parent and children, but they do not point back at it, so it must not
    // be linked into the tree or freed.
    static_cast<Entry_t&>(entry) = closed;
    entry.elevation = gcUnknownElevation;
    entry.link_attrs = AttributesOf(wa, search, link);
    (void)get_clist_entry_turn_angle(wa, closed, wa.IsForward(search), entry.turn_angle);
    if (wa.cfg->curvy_roads && RestoreCurvyWindow(wa, search, entry) != Status_t::Ok) {
        return std::nullopt;
    }
    return entry;
}

// The best solution's entry stays marked whatever comes of it, or pruning might take it.
void propagate_solution_cost(RTE_wa_type& wa, RTE_srch_wa_type& search, Closed_t& entry,
                             std::uint32_t saving) {
    Solution_t& best = wa.best_solution;
    const auto isBest = [&] { return entry.Key() == (wa.IsForward(search) ? best.fwd : best.bwd); };
    // Without a link there is nothing to evaluate again, so the saving is taken straight off the
    // best cost if the entry belongs to the best solution.
    if (!entry.HasLink()) {
        best.best_cost -= isBest() ? std::min(saving, best.best_cost) : 0;
        return;
    }
    const std::optional<Open_t> open = convert_clist_to_olist(wa, search, entry);
    if (!open || wa.solution_count == 0) {
        return;
    }
    // The solution is taken out of the count and evaluated as if new. With 3 solutions this leaves
    // 2, and a count that differs from 2 afterwards shows that the evaluation has dealt with it.
    const std::uint8_t others = --wa.solution_count;
    const bool hasFailed = rte_eval_solution(wa, search, *open) != Status_t::Ok;
    if (wa.solution_count != others) {
        return;
    }
    // The count is put back if the evaluation failed, or if the entry is the best or the only
    // solution. Any other one is a solution no longer and becomes an ordinary closed entry.
    if (hasFailed || isBest() || others == 0) {
        ++wa.solution_count;
    } else {
        SetState(wa, entry, EntryState_t::Closed);
    }
}

void TraceClosed(const RTE_wa_type& wa, const Closed_t& entry,
                 std::optional<TraceEvent_t> before = {}) {
    constexpr auto cKind = &RTE_trace_hook_type::closed_entries;
    // With an event given, the entry itself is traced only if the hook answers that event with 0.
    if (!before || Trace(wa.trace, cKind, *before, std::uint32_t{0}) == 0) {
        Trace(wa.trace, cKind, TraceEvent_t::ClosedEntry, entry);
    }
}

// Children that are closed or held back are in use elsewhere, and go over to the older entry.
void GiveWay(RTE_wa_type& wa, RTE_srch_wa_type& search, Closed_t& entry, Closed_t& older) {
    for (Entry_t* next = entry.first_child; next != nullptr;) {
        // The next sibling is fetched first, because the child may be released below.
        Entry_t* const child = std::exchange(next, next->next_sibling);
        if (child->Is(EntryState_t::Open) && IsInOpenList(search, *static_cast<Open_t*>(child))) {
            rte_release_olist_entry(wa, search, static_cast<Open_t*>(child));
        }
    }
    // The remaining children and the solution mark must move before the entry is detached and
    // freed.
    rte_transfer_clist_entry_children(wa, entry, older);
    if (entry.Is(EntryState_t::OnSolution)) {
        rte_clist_mark_solution(wa, older);
    }
    DetachFromParent(wa, entry);
    rte_free_clist_entry_without_validation(wa.list_mem, &entry);
}

// Neither of two entries may take in the other's children if it is among their descendants.
void AddClosed(RTE_wa_type& wa, RTE_srch_wa_type& search, Closed_t& entry) {
    // The list hands back the entry that holds this key, which is the new one itself if there was
    // none.
    Closed_t& listed = *rte_clist_add_entry(search, &entry);
    if (&listed == &entry) {
        TraceClosed(wa, entry);
    } else if (DescendsFrom(listed, entry) ||
               (entry.cost < listed.cost && !DescendsFrom(entry, listed))) {
        rte_replace_closed_entry(wa, search, listed, entry);
        TraceClosed(wa, entry, TraceEvent_t::ReplacedClosedEntry);
    } else {
        TraceClosed(wa, entry, TraceEvent_t::LostToClosedEntry);
        GiveWay(wa, search, entry, listed);
    }
}

}  // namespace

Status_t rte_clist_close_root(RTE_wa_type& wa, RTE_srch_wa_type& search, Open_t& entry,
                              EntryState_t state) {
    RTE_open_list_remove(search.open_list, &entry);
    UnlinkFromParent(entry);
    // From here on the copy stands in for the entry, whose memory is freed below.
    Entry_t head = entry;
    head.entry_flags.state = state;
    const std::uint32_t estimate = entry.h_cost;
    UNT_TRY(rte_update_progress_with_base_entry(wa, progress_phase::gcEntryClosed, head, estimate,
                                                wa.DirectionOf(search)));
    --search.open_count;
    mdb_blk_heap_free(wa.list_mem.heap, &entry);

    // Once memory is that short, a dead end would be the next to go.
    if (state == EntryState_t::Closed && head.first_child == nullptr && search.frontier_pruned) {
        rte_update_parent_child_cnt(wa, head);
    } else {
        Closed_t& closed = *rte_alloc_closed_entry(wa.list_mem);  // a block has just been freed
        static_cast<Entry_t&>(closed) = head;
        LinkToParent(closed);
        // The children still point at the freed entry until this is done, and the following steps
        // climb by these pointers.
        for (Entry_t* child = closed.first_child; child != nullptr; child = child->next_sibling) {
            child->parent = &closed;
        }
        // The new entry may lose to an older one and be freed in here, so `closed` must not be
        // used afterwards.
        AddClosed(wa, search, closed);
    }
    AssertListsIfAsked(wa);
    ++wa.closing_count;
    if (wa.stats != nullptr) {
        ++wa.stats->closed_nodes;
    }
    return Status_t::Ok;
}

void rte_replace_closed_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, Closed_t& old,
                              Closed_t& cheaper) {
    MDB_utl_assert_impl(old.Key() == cheaper.Key());
    // Replacing 100 by 80 saves 20. An entry that wins by descent although it costs more saves 0,
    // so the children never become dearer.
    const std::uint32_t saving = old.cost - std::min(cheaper.cost, old.cost);
    std::vector<Closed_t*> solutions;
    if (old.Is(EntryState_t::OnSolution)) {
        // The mark passes to the new entry, which then has to be judged like the solutions among
        // its descendants.
        cheaper.entry_flags.state = EntryState_t::OnSolution;
        solutions.push_back(&cheaper);
    }
    // Unlinking takes the child off the front, which is what ends the loop. The parent is changed
    // between unlinking and linking, as both work on the parent the child names at that moment.
    while (Entry_t* const child = old.first_child) {
        UnlinkFromParent(*child);
        child->parent = &cheaper;
        LinkToParent(*child);
        propagate_cost(search, *child, saving, solutions);
    }
    // The old entry goes once it has no children left, and before the new one is listed, as two
    // entries must not share a key there.
    free_clist_entry(wa, search, &old);
    CountChildren(cheaper);
    (void)rte_clist_add_entry_verify_non_existing(search, &cheaper);

    // Judging may follow a road into a new map, whose record would need memory and move entries.
    const MapProvider_t provider = std::exchange(wa.map_open_cb, nullptr);
    for (Closed_t* const entry : solutions) {
        propagate_solution_cost(wa, search, *entry, saving);
    }
    wa.map_open_cb = provider;
}

}  // namespace unt
