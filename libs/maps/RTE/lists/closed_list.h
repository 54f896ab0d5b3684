#pragma once

#include <cstdint>
#include <span>

#include "RTE/lists/treap.h"
#include "RTE/records/work_area.h"

// The states that a direction has expanded, in an array of treaps chosen by the node's low bits.
// With the open entries they form a tree of paths from the origin.
//
// An entry's key has its parent's node, so it must be out of its treap while that changes. Any
// allocation may move or prune closed entries: hold a key across it, and never a pointer.
namespace unt {

// Brings dead ends to the roots, where pruning finds them.
constexpr bool IsNeededLess(const RTE_clist_entry_type& a, const RTE_clist_entry_type& b) {
    const EntryFlags_t x = a.entry_flags, y = b.entry_flags;
    return x.state != y.state ? x.state < y.state
                              : x.state == EntryState_t::Closed && x.child_cnt < y.child_cnt;
}
using ClosedTreap_t = Treap_t<RTE_clist_entry_type, IsNeededLess>;

// One treap

inline void RTE_closed_list_init(RTE_closed_list_trp& list) {
    list.root = nullptr;
}
inline bool RTE_closed_list_is_empty(const RTE_closed_list_trp& list) {
    return list.root == nullptr;
}
inline RTE_clist_entry_type* RTE_closed_list_insert(RTE_closed_list_trp& list,
                                                    RTE_clist_entry_type* entry) {
    return ClosedTreap_t::Insert(list.root, entry);
}
inline void RTE_closed_list_remove(RTE_closed_list_trp& list, RTE_clist_entry_type* entry) {
    ClosedTreap_t::Remove(list.root, entry);
}
// Call it after the entry's state or its count of children has changed.
inline void RTE_closed_list_propagate(RTE_closed_list_trp& list, RTE_clist_entry_type* entry) {
    ClosedTreap_t::Restore(list.root, entry);
}
inline RTE_clist_entry_type* RTE_closed_list_search(const RTE_closed_list_trp& list,
                                                    const RTE_seg_id_type& key,
                                                    UTL_avl_search_type mode) {
    return ClosedTreap_t::Search(list.root, key, mode);
}
inline RTE_clist_entry_type* RTE_closed_list_search_least(const RTE_closed_list_trp& list) {
    return ClosedTreap_t::Least(list.root);
}

// An iterator walks the list in the order of the keys.
inline void RTE_closed_list_init_iter(RTE_closed_list_iter& iter) {
    iter = {};
}
inline void RTE_closed_list_start_iter_node(RTE_closed_list_iter& iter, RTE_closed_list_trp& list,
                                            RTE_clist_entry_type* entry) {
    iter = {&list, entry};
}
inline void RTE_closed_list_start_iter_least(RTE_closed_list_iter& iter,
                                             RTE_closed_list_trp& list) {
    iter = {&list, RTE_closed_list_search_least(list)};
}
inline RTE_clist_entry_type* RTE_closed_list_get_iter(const RTE_closed_list_iter& iter) {
    return iter.current;
}
inline void RTE_closed_list_incr_iter(RTE_closed_list_iter& iter) {
    iter.current = iter.current != nullptr ? ClosedTreap_t::Next(iter.current) : nullptr;
}

// The treaps of a direction

using ClosedLists_t = std::span<RTE_closed_list_trp>;

inline ClosedLists_t ListsOf(const RTE_srch_wa_type& search) {
    return {search.clists, search.clist_hash_mask + std::size_t{1}};
}
inline ClosedLists_t EarlierListsOf(const RTE_srch_wa_type& search) {
    return {search.prev_clists, search.clist_hash_mask + std::size_t{1}};
}
inline RTE_closed_list_trp& ListFor(ClosedLists_t lists, std::uint32_t nodeId) {
    return lists[nodeId & (lists.size() - 1)];
}

// Null when there is none.
RTE_clist_entry_type* RTE_clist_find_seg_in_lists(RTE_wa_type& wa, ClosedLists_t lists,
                                                  const RTE_seg_id_type& key);
inline RTE_clist_entry_type* RTE_clist_find_seg(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                                const RTE_seg_id_type& key) {
    return RTE_clist_find_seg_in_lists(wa, ListsOf(search), key);
}

// The entries of one node, by their keys. Null after the last; a null `entry` asks for the first.
RTE_clist_entry_type* rte_clist_find_first_node(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                                std::uint32_t nodeId);
RTE_clist_entry_type* rte_clist_find_next_node(RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                               std::uint32_t nodeId,
                                               const RTE_clist_entry_type* entry);

// Answers `entry`, or the one that has its key already.
inline RTE_clist_entry_type* rte_clist_add_entry(RTE_srch_wa_type& search,
                                                 RTE_clist_entry_type* entry) {
    return RTE_closed_list_insert(ListFor(ListsOf(search), entry->node_id), entry);
}
// Asserts that the key is new, and is a Failure otherwise.
Status_t rte_clist_add_entry_verify_non_existing(RTE_srch_wa_type& search,
                                                 RTE_clist_entry_type* entry);
inline void rte_clist_remove_entry(RTE_srch_wa_type& search, RTE_clist_entry_type* entry) {
    RTE_closed_list_remove(ListFor(ListsOf(search), entry->node_id), entry);
}

void SetState(RTE_wa_type& wa, RTE_clist_entry_type& entry, EntryState_t state);
inline void rte_clist_mark_solution(RTE_wa_type& wa, RTE_clist_entry_type& entry) {
    SetState(wa, entry, EntryState_t::OnSolution);
}

// Takes an entry without children out of its list and from its parent, and frees it.
void free_clist_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, RTE_clist_entry_type* entry);

// Frees all of the direction's entries but the path to its side of the best solution, from the
// origin or from where pruning has cut it. `frontier_pruned` then tells which. The open entries
// must be gone. Failure when the solution is not in the lists.
Status_t release_clist_entries(RTE_wa_type& wa, RTE_srch_wa_type& search);

// The tree of paths

// For an entry that is known to be closed, or null.
inline RTE_clist_entry_type* AsClosed(RTE_list_entry_base_type* entry) {
    return static_cast<RTE_clist_entry_type*>(entry);
}

unsigned rte_count_list_entry_children(const RTE_list_entry_base_type& entry);
// Sets the `child_cnt` of the entry. A closed one must be out of its treap.
void CountChildren(RTE_list_entry_base_type& entry);
bool DescendsFrom(const RTE_list_entry_base_type& entry, const RTE_list_entry_base_type& ancestor);

// Puts the entry among the children of its `parent`, if it has one, whose count stays as it is.
void LinkToParent(RTE_list_entry_base_type& entry);
// Takes the entry out of the children of its `parent`, if it is among them. `parent` and the
// parent's count stay as they are.
void UnlinkFromParent(RTE_list_entry_base_type& entry);

// Counts the children of the entry's parent anew, which moves that within its treap.
void rte_update_parent_child_cnt(RTE_wa_type& wa, const RTE_list_entry_base_type& entry);

// Links the entry to its parent, and counts the parent's children anew.
void AttachToParent(RTE_wa_type& wa, RTE_list_entry_base_type& entry);
// Unlinks the entry from its parent, and counts the parent's children anew.
void DetachFromParent(RTE_wa_type& wa, RTE_list_entry_base_type& entry);

// Moves children between two entries of the same node, so they keep their keys.
void rte_transfer_clist_entry_children(RTE_wa_type& wa, RTE_list_entry_base_type& from,
                                       RTE_list_entry_base_type& to);

}  // namespace unt
