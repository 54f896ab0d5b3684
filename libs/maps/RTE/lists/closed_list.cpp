/*
 * Keeps a search direction's closed entries in two structures at once: treaps ordered by key, and
 * the tree of paths made of parent, child and sibling pointers. An entry's state and count of
 * children also decide its height in the treap, so the functions that change them in place restore
 * its position afterwards. `LinkToParent` and `UnlinkFromParent` touch the pointers alone, while
 * attaching, detaching and transferring also recount. `release_clist_entries` rebuilds the treaps
 * from the solution's path.
 */
#include "RTE/lists/closed_list.h"

#include <algorithm>

namespace unt {
namespace {

using Closed_t = RTE_clist_entry_type;
using Entry_t = RTE_list_entry_base_type;

void CountLookup(RTE_wa_type& wa) {
    if (wa.stats != nullptr) {
        ++wa.stats->closed_lookups;
    }
}

Closed_t* IfOfNode(Closed_t* entry, std::uint32_t nodeId) {
    return entry != nullptr && entry->node_id == nodeId ? entry : nullptr;
}

// The entry may be in any of the lists, or in none.
void RestorePlace(RTE_wa_type& wa, Closed_t& entry) {
    if (ClosedTreap_t::IsInOrder(entry)) {
        return;
    }
    // Restoring may replace the root, so the link that holds it is needed. Climbing to the root
    // finds it without knowing the list.
    const Closed_t* root = &entry;
    while (root->trp_parent != nullptr) {
        root = root->trp_parent;
    }
    ClosedTreap_t::Restore(*LinkToClosedEntry(wa, root), &entry);
}

void RecountChildren(RTE_wa_type& wa, Entry_t& entry) {
    CountChildren(entry);
    // The count affects the order among entries in state Closed alone, so others need no move.
    if (entry.Is(EntryState_t::Closed)) {
        RestorePlace(wa, *AsClosed(&entry));
    }
}

// Takes the path out of the lists and out of the tree, and answers its beginning.
Closed_t& CutOutPath(RTE_srch_wa_type& search, Closed_t& end) {
    Closed_t* below = nullptr;
    for (Closed_t* entry = &end;; below = std::exchange(entry, AsClosed(entry->parent))) {
        // Must precede the changes below, which alter what the treap orders by: the count here,
        // and the parent at the path's beginning.
        rte_clist_remove_entry(search, entry);
        entry->first_child = below;
        entry->next_sibling = nullptr;
        entry->entry_flags.child_cnt = below != nullptr ? 1 : 0;
        // After pruning, a frontier entry is where the path was cut, so its `parent` is cleared
        // and not followed.
        if (entry->parent == nullptr || (search.frontier_pruned && entry->entry_flags.frontier)) {
            entry->parent = nullptr;
            return *entry;
        }
    }
}

}  // namespace

Closed_t* RTE_clist_find_seg_in_lists(RTE_wa_type& wa, ClosedLists_t lists,
                                      const RTE_seg_id_type& key) {
    CountLookup(wa);
    return RTE_closed_list_search(ListFor(lists, key.node_id), key, gcSearchExact);
}

Closed_t* rte_clist_find_first_node(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                    std::uint32_t nodeId) {
    CountLookup(wa);
    // Zeros make the node's lowest key, so the search lands on its first entry, or on one of a
    // later node, which `IfOfNode` rejects.
    return IfOfNode(RTE_closed_list_search(ListFor(ListsOf(search), nodeId), {nodeId, 0, 0, 0},
                                           gcSearchExact | gcSearchAbove),
                    nodeId);
}

Closed_t* rte_clist_find_next_node(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                   std::uint32_t nodeId, const Closed_t* entry) {
    if (entry == nullptr) {
        return rte_clist_find_first_node(wa, search, nodeId);
    }
    return entry->node_id == nodeId ? IfOfNode(ClosedTreap_t::Next(entry), nodeId) : nullptr;
}

Status_t rte_clist_add_entry_verify_non_existing(RTE_srch_wa_type& search, Closed_t* entry) {
    // On a duplicate key the entry already there is answered, and the new one is not inserted.
    const bool isNew = rte_clist_add_entry(search, entry) == entry;
    MDB_utl_assert_impl(isNew);
    return isNew ? Status_t::Ok : Status_t::Failure;
}

void SetState(RTE_wa_type& wa, Closed_t& entry, EntryState_t state) {
    entry.entry_flags.state = state;
    RestorePlace(wa, entry);
}

void free_clist_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, Closed_t* entry) {
    rte_clist_remove_entry(search, entry);
    // Reads the entry's `parent`, so it comes before the freeing. A parent left without children
    // may rise towards its treap's root.
    DetachFromParent(wa, *entry);
    rte_free_clist_entry_without_validation(wa.list_mem, entry);
}

Status_t release_clist_entries(RTE_wa_type& wa, RTE_srch_wa_type& search) {
    const Solution_t& best = wa.best_solution;
    Closed_t* const end =
        RTE_clist_find_seg(wa, search, wa.IsForward(search) ? best.fwd : best.bwd);
    if (end == nullptr) {
        return Status_t::Failure;
    }
    // With the path out of the treaps, draining them frees just the rest.
    Closed_t& first = CutOutPath(search, *end);
    for (RTE_closed_list_trp& list : ListsOf(search)) {
        ClosedTreap_t::Drain(list.root, [&](Closed_t* entry) {
            rte_free_clist_entry_without_validation(wa.list_mem, entry);
        });
    }
    // `CutOutPath` has left each entry with its successor on the path as its single child, so this
    // runs from the beginning to the solution.
    for (Closed_t* entry = &first; entry != nullptr; entry = AsClosed(entry->first_child)) {
        UNT_TRY(rte_clist_add_entry_verify_non_existing(search, entry));
    }
    search.frontier_pruned = !first.Is(EntryState_t::Origin);
    return Status_t::Ok;
}

unsigned rte_count_list_entry_children(const Entry_t& entry) {
    unsigned count = 0;
    for (const Entry_t* child = entry.first_child; child != nullptr; child = child->next_sibling) {
        ++count;
    }
    return count;
}

void CountChildren(Entry_t& entry) {
    // Entries with `cManyChildren` or more get the same count and rank alike.
    entry.entry_flags.child_cnt =
        std::min(rte_count_list_entry_children(entry), EntryFlags_t::cManyChildren);
}

// An entry does not descend from itself, as the walk starts at its parent.
bool DescendsFrom(const Entry_t& entry, const Entry_t& ancestor) {
    const Entry_t* above = entry.parent;
    while (above != nullptr && above != &ancestor) {
        above = above->parent;
    }
    return above != nullptr;
}

void LinkToParent(Entry_t& entry) {
    if (entry.parent != nullptr) {
        // The entry goes to the front, which needs no walk along its siblings.
        entry.next_sibling = std::exchange(entry.parent->first_child, &entry);
    }
}

void UnlinkFromParent(Entry_t& entry) {
    if (entry.parent == nullptr) {
        return;
    }
    // Walking the links, not the entries, lets the first child be taken out like any other.
    for (Entry_t** link = &entry.parent->first_child; *link; link = &(*link)->next_sibling) {
        if (*link == &entry) {
            *link = std::exchange(entry.next_sibling, nullptr);
            return;
        }
    }
}

void rte_update_parent_child_cnt(RTE_wa_type& wa, const Entry_t& entry) {
    if (entry.parent != nullptr) {
        RecountChildren(wa, *entry.parent);
    }
}

void AttachToParent(RTE_wa_type& wa, Entry_t& entry) {
    LinkToParent(entry);
    rte_update_parent_child_cnt(wa, entry);
}

void DetachFromParent(RTE_wa_type& wa, Entry_t& entry) {
    // `parent` stays set, and the recount that follows relies on it.
    UnlinkFromParent(entry);
    rte_update_parent_child_cnt(wa, entry);
}

void rte_transfer_clist_entry_children(RTE_wa_type& wa, Entry_t& from, Entry_t& to) {
    while (Entry_t* const child = from.first_child) {
        // Must come before linking, which overwrites the child's `next_sibling`. Children end up
        // reversed in front of those already there: a, b, c moved to d's parent give c, b, a, d.
        from.first_child = child->next_sibling;
        child->parent = &to;
        LinkToParent(*child);
    }
    // The counts are stale during the loop, and one recount of each entry at the end puts them
    // right.
    RecountChildren(wa, from);
    RecountChildren(wa, to);
}

}  // namespace unt
