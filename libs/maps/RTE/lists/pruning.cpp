/*
 * Gets memory back from the closed lists when an allocation fails. The allocation is tried again
 * after each pruning step, and the steps go from the least loss to the greatest: single dead ends,
 * then the far frontier without its anchors, then the anchors too. Pruning a frontier takes a
 * direction's treaps apart and builds them again from what is kept. Meanwhile `reach`, `is_kept`
 * and `trp_left` of the closed entries serve as its notes.
 */
#include "RTE/lists/pruning.h"

#include <span>

#include "RTE/lists/closed_list.h"
#include "RTE/lists/open_list.h"
#include "RTE/lists/validation.h"

namespace unt {
namespace {

using Closed_t = RTE_clist_entry_type;
using Entry_t = RTE_list_entry_base_type;

// Takes null, so it can be asked about the root of an empty list or the parent of an entry without
// one. Anchors, origins and open entries are never dead ends.
bool IsDeadEnd(const Entry_t* entry) {
    return entry != nullptr && entry->Is(EntryState_t::Closed) && entry->first_child == nullptr;
}

void remove_deadend(RTE_wa_type& wa, RTE_srch_wa_type& search, Entry_t* entry, bool cascade) {
    do {
        // `entry` moves on to the parent before the old one is freed. The parent may have lost its
        // last child by that, which the loop then checks.
        free_clist_entry(wa, search, AsClosed(std::exchange(entry, entry->parent)));
    } while (cascade && IsDeadEnd(entry));
}

// One pruning of a direction's frontier. The entries leave their treaps for a plain list, because
// the keys of those that lose their parents change.
class FrontierPruning_t {
public:
    FrontierPruning_t(RTE_wa_type& wa, RTE_srch_wa_type& search, PruningMode_t mode)
        : mWa(wa), mSearch(search), mMode(mode) {}

    // The passes can't be merged. All decisions come before the first cut, because they look at
    // children, and all cuts before the first entry is freed, so that nothing kept still points to
    // it. Only then are the keys final enough to sort by.
    bool Run() {
        MarkAncestorsOfOpenEntries();
        TakeOutOfLists();
        ForEach([&](Closed_t& entry) { entry.is_kept = IsWorthKeeping(entry); });
        ForEach([&](Closed_t& entry) { CutFromWhatGoes(entry); });
        bool hasDropped = false;
        ForEach([&](Closed_t& entry) {
            // Read before PutBack(), which clears the mark.
            hasDropped |= !entry.is_kept;
            entry.is_kept ? PutBack(entry) : Free(entry);
        });
        return hasDropped;
    }

private:
    void MarkAncestorsOfOpenEntries() {
        for (const RTE_olist_entry_type* entry = RTE_open_list_search_least(mSearch.open_list);
             entry != nullptr; entry = OpenTreap_t::Next(entry)) {
            MarkAncestors(*entry);
        }
        // Held back jumps are not in the treap, but the way to them is needed just as much.
        for (const Entry_t* jump : std::span(mSearch.pending_jumps, mSearch.pending_jump_count)) {
            MarkAncestors(*jump);
        }
    }

    // The entry that is being expanded is open, and has children.
    static void MarkAncestors(const Entry_t& open) {
        // The parent gets 31, its parent 30, and the 31st ancestor 1. The walk ends early at an
        // entry with as much reach, because the walk that marked it has gone at least as far. This
        // needs all marks to be 0 at the start, which PutBack() sees to.
        std::uint8_t reach = gcKeptAncestors;
        for (Entry_t* entry = open.parent; entry != nullptr && entry->reach < reach;
             entry = entry->parent, --reach) {
            if (entry->Is(EntryState_t::Open)) {
                return;
            }
            entry->reach = reach;
        }
    }

    // The origins end up first, so that nothing takes their keys.
    void TakeOutOfLists() {
        Closed_t* origins = nullptr;
        for (RTE_closed_list_trp& list : ListsOf(mSearch)) {
            ClosedTreap_t::Drain(list.root, [&](Closed_t* entry) {
                // Puts the entry in front of its chain. `trp_left` is free for this, since Drain()
                // hands over entries with nothing below them.
                entry->trp_left =
                    std::exchange(entry->Is(EntryState_t::Origin) ? origins : mFirst, entry);
            });
        }
        while (Closed_t* const origin = origins) {
            origins = std::exchange(origin->trp_left, mFirst);
            mFirst = origin;
        }
    }

    // `visit` may use up the entry.
    void ForEach(const auto& visit) {
        for (Closed_t* entry = mFirst; entry != nullptr;) {
            // The next entry is read before the visit, because PutBack() overwrites `trp_left` and
            // Free() ends the entry.
            visit(*std::exchange(entry, entry->trp_left));
        }
    }

    static bool HasAnchorChild(const Entry_t& entry) {
        const Entry_t* child = entry.first_child;
        while (child != nullptr && !child->Is(EntryState_t::Anchor)) {
            child = child->next_sibling;
        }
        return child != nullptr;
    }

    // An anchor needs its parent for its key.
    bool IsWorthKeeping(const Closed_t& entry) const {
        // Relies on the order of EntryState_t: OnSolution and the states after it stay in either
        // mode.
        if (entry.reach > 0 || entry.entry_flags.state >= EntryState_t::OnSolution) {
            return true;
        }
        return mMode == PruningMode_t::KeepAnchors &&
               (entry.Is(EntryState_t::Anchor) || HasAnchorChild(entry));
    }

    static void CutFromWhatGoes(Closed_t& entry) {
        const Entry_t* const parent = entry.parent;
        if (parent == nullptr) {
            return;
        }
        // An open parent is not in the chain and so has no `is_kept`, but it stays too.
        const bool isParentOpen = parent->Is(EntryState_t::Open);
        // Marks where the kept ancestors begin: with 25 as the last one in reach, 25 is marked
        // because 24 has no reach. An entry that lost its parent earlier returned above and keeps
        // its mark.
        if (entry.reach > 0) {
            entry.entry_flags.frontier =
                parent->reach == 0 && !isParentOpen && !parent->Is(EntryState_t::Origin);
        }
        // Such an entry stays only for the anchor below it, and is cut even from a parent that
        // stays.
        const bool onlyHoldsAnchor = entry.reach == 0 && entry.Is(EntryState_t::Closed);
        if (!entry.is_kept || onlyHoldsAnchor || !(parent->is_kept || isParentOpen)) {
            // An entry that goes is unlinked as well, or its parent would keep a pointer to freed
            // memory. The parent is cleared last, because the two calls before need it.
            UnlinkFromParent(entry);
            CountChildren(*entry.parent);
            entry.parent = nullptr;
        }
    }

    // Without their parents two entries may have the same key. Either stands for both, but none
    // for an origin: what descends from that would seem to have its whole path.
    void PutBack(Closed_t& entry) {
        constexpr std::uint32_t cLostLink = gcNoId24 - 1;

        entry.reach = 0;
        entry.is_kept = false;
        Closed_t* listed = rte_clist_add_entry(mSearch, &entry);
        // The origins are already listed, as they come first in the chain. The second try may meet
        // another entry with the lost link, and the two are then merged below.
        if (listed != &entry && listed->Is(EntryState_t::Origin)) {
            entry.link_word.link_id = cLostLink;
            listed = rte_clist_add_entry(mSearch, &entry);
        }
        if (listed != &entry) {
            rte_transfer_clist_entry_children(mWa, entry, *listed);
            Free(entry);
        }
    }

    // Validation would fail here, as the lists are still incomplete. rte_clist_prune_frontier()
    // checks them at the end.
    void Free(Closed_t& entry) { rte_free_clist_entry_without_validation(mWa.list_mem, &entry); }

    RTE_wa_type& mWa;
    RTE_srch_wa_type& mSearch;
    const PruningMode_t mMode;
    Closed_t* mFirst = nullptr;  // the others follow by `trp_left`
};

// A direction keeps its turn until it has nothing to give.
bool PruneEitherFrontier(RTE_wa_type& wa, PruningMode_t mode) {
    RTE_srch_wa_type& due = wa.next_to_prune == SearchDirection_t::Forward ? wa.fwd : wa.bwd;
    if (rte_clist_prune_frontier(wa, due, mode)) {
        return true;
    }
    // The turn passes even if the other direction has nothing to give either.
    wa.next_to_prune = wa.DirectionOf(wa.Opposite(due));
    return rte_clist_prune_frontier(wa, wa.Opposite(due), mode);
}

bool PruneFrontiers(RTE_wa_type& wa, PruningMode_t last) {
    // Both directions give up what they can without anchors before either loses one.
    if (PruneEitherFrontier(wa, PruningMode_t::KeepAnchors)) {
        return true;
    }
    const bool hasPruned =
        last == PruningMode_t::DropAnchors && PruneEitherFrontier(wa, PruningMode_t::DropAnchors);
    if (hasPruned && wa.stats != nullptr) {
        wa.stats->pruned_anchors = true;
    }
    return hasPruned;
}

// It goes on while there is anything to prune: one freed entry is only half a block.
auto AllocateByPruning(RTE_wa_type& wa, RTE_srch_wa_type& first, PruningMode_t last,
                       const auto& allocate) {
    auto* memory = allocate();
    const bool hasLists = first.clists != nullptr;
    for (bool mayPrune = wa.cfg->prune_when_full && hasLists; memory == nullptr && mayPrune;) {
        // Each round takes only the first step that frees something and then tries again. When
        // none does, one last try ends the loop.
        mayPrune = rte_clist_prune_deadends(wa, first, false) ||
                   rte_clist_prune_deadends(wa, wa.Opposite(first), false) ||
                   (wa.solution_count == 0 && PruneFrontiers(wa, last));
        memory = allocate();
    }
    return memory;
}

}  // namespace

bool rte_clist_prune_deadends(RTE_wa_type& wa, RTE_srch_wa_type& search, bool all) {
    bool hasPruned = false;
    // Only the roots are looked at, which relies on the order of ClosedTreap_t to bring dead ends
    // to the top. With `all`, parents are followed into whichever list they are in.
    for (RTE_closed_list_trp& list : ListsOf(search)) {
        while (IsDeadEnd(list.root)) {
            remove_deadend(wa, search, list.root, all);
            if (!all) {
                return true;
            }
            hasPruned = true;
        }
    }
    return hasPruned;
}

bool rte_clist_prune_frontier(RTE_wa_type& wa, RTE_srch_wa_type& search, PruningMode_t mode) {
    const bool hasDropped = FrontierPruning_t(wa, search, mode).Run();
    // Once set, the flag survives later prunings that drop nothing.
    search.frontier_pruned |= hasDropped;
    AssertListsIfAsked(wa);
    return hasDropped;
}

// Freed entries make a whole block only once the others are moved together.
void* AllocateBlockByPruning(RTE_wa_type& wa, RTE_srch_wa_type& first, PruningMode_t last) {
    return AllocateByPruning(wa, first, last, [&] {
        // The result can be ignored, because the allocation below shows whether a block was won.
        if (wa.list_mem.heap.free_count == 0) {
            (void)rte_clist_defrag_block(wa);
        }
        return mdb_blk_heap_alloc(wa.list_mem.heap);
    });
}

Closed_t* rte_alloc_closed_entry_aggressively(RTE_wa_type& wa) {
    return AllocateByPruning(wa, wa.fwd, PruningMode_t::DropAnchors,
                             [&] { return rte_alloc_closed_entry(wa.list_mem); });
}

}  // namespace unt
