#pragma once

#include <cstdint>

#include "RTE/lists/treap.h"
#include "RTE/records/work_area.h"

// The states that a direction has found and not yet expanded. The root is the cheapest.
namespace unt {

constexpr std::uint32_t PriorityOf(const RTE_olist_entry_type& entry) {
    return entry.cost + entry.h_cost;
}
constexpr bool IsCheaper(const RTE_olist_entry_type& a, const RTE_olist_entry_type& b) {
    return PriorityOf(a) < PriorityOf(b);
}
using OpenTreap_t = Treap_t<RTE_olist_entry_type, IsCheaper>;

inline void RTE_open_list_init(RTE_open_list_trp& list) {
    list.root = nullptr;
}
inline bool RTE_open_list_is_empty(const RTE_open_list_trp& list) {
    return list.root == nullptr;
}
inline RTE_olist_entry_type* RTE_open_list_insert(RTE_open_list_trp& list,
                                                  RTE_olist_entry_type* entry) {
    return OpenTreap_t::Insert(list.root, entry);
}
// Call it after the entry's costs were lowered.
inline void RTE_open_list_propagate(RTE_open_list_trp& list, RTE_olist_entry_type* entry) {
    OpenTreap_t::Raise(list.root, entry);
}
inline void RTE_open_list_remove(RTE_open_list_trp& list, RTE_olist_entry_type* entry) {
    OpenTreap_t::Remove(list.root, entry);
}
inline RTE_olist_entry_type* RTE_open_list_search(const RTE_open_list_trp& list,
                                                  const RTE_seg_id_type& key,
                                                  UTL_avl_search_type mode) {
    return OpenTreap_t::Search(list.root, key, mode);
}
inline RTE_olist_entry_type* RTE_open_list_search_least(const RTE_open_list_trp& list) {
    return OpenTreap_t::Least(list.root);
}

// An iterator walks the list in the order of the keys.
inline void RTE_open_list_init_iter(RTE_open_list_iter& iter) {
    iter = {};
}
inline void RTE_open_list_start_iter_node(RTE_open_list_iter& iter, RTE_open_list_trp& list,
                                          RTE_olist_entry_type* entry) {
    iter = {&list, entry};
}
inline void RTE_open_list_start_iter_least(RTE_open_list_iter& iter, RTE_open_list_trp& list) {
    iter = {&list, RTE_open_list_search_least(list)};
}
inline RTE_olist_entry_type* RTE_open_list_get_iter(const RTE_open_list_iter& iter) {
    return iter.current;
}
inline void RTE_open_list_incr_iter(RTE_open_list_iter& iter) {
    iter.current = iter.current != nullptr ? OpenTreap_t::Next(iter.current) : nullptr;
}

inline bool IsInOpenList(const RTE_srch_wa_type& search, const RTE_olist_entry_type& entry) {
    return entry.trp_parent != nullptr || search.open_list.root == &entry;
}

// A cleared entry, or null when not even pruning finds memory. Closed entries may move or vanish.
RTE_olist_entry_type* rte_alloc_olist_entry(RTE_wa_type& wa, RTE_srch_wa_type& search);

// Takes the entry from its parent and, if it is there, out of the list, and frees it. It must have
// no children.
void rte_release_olist_entry(RTE_wa_type& wa, RTE_srch_wa_type& search,
                             RTE_olist_entry_type* entry);

// Adds the entry, also to its parent's children. Of two that reach a node over the same link only
// the cheaper stays, and the other is released. Answers the one that stays.
RTE_olist_entry_type* RTE_olist_add_entry(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                          RTE_olist_entry_type* entry);

// Keeps an entry beyond a jump into the fallback map out of the list for now. Failure, and the
// entry is released, when the search has no room for such.
Status_t HoldBackJump(RTE_wa_type& wa, RTE_srch_wa_type& search, RTE_olist_entry_type* entry);
// Adds the jumps that were held back. Later ones are not held back.
Status_t rte_add_bmap_jumps_to_open_list(RTE_wa_type& wa, RTE_srch_wa_type& search);

// Releases all open entries, also those that were held back. None may be in the middle of its
// expansion.
void release_olist_entries(RTE_wa_type& wa, RTE_srch_wa_type& search);

}  // namespace unt
