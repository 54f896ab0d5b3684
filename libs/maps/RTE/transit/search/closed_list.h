#pragma once

#include <cstdint>

#include "RTE/memory/avl_tree.h"
#include "RTE/transit/search/entry.h"

// The places that one side of a transit search has expanded, where the other side may meet it.
namespace unt {

inline constexpr auto gcKeyOfEntry = [](const _rte_multi_entry_type* entry) {
    return entry->Key();
};

inline void RTE_multi_closed_list_init(RTE_multi_closed_list_avl& list) {
    list.root = nullptr;
}
inline bool RTE_multi_closed_list_is_empty(const RTE_multi_closed_list_avl& list) {
    return list.root == nullptr;
}
// Answers `entry`, or the one that has its key already.
inline _rte_multi_entry_type* RTE_multi_closed_list_insert(RTE_multi_closed_list_avl& list,
                                                           _rte_multi_entry_type* entry) {
    return avl::Insert(list.root, entry, gcKeyOfEntry);
}
// Answers the entry that had the key, or null.
inline _rte_multi_entry_type* RTE_multi_closed_list_remove(
    RTE_multi_closed_list_avl& list, const _rte_multi_entry_type::Key_t& key) {
    return avl::Remove(list.root, key, gcKeyOfEntry);
}
inline _rte_multi_entry_type* RTE_multi_closed_list_search(const RTE_multi_closed_list_avl& list,
                                                           const _rte_multi_entry_type::Key_t& key,
                                                           UTL_avl_search_type mode) {
    return avl::Search(list.root, key, mode, gcKeyOfEntry);
}
inline _rte_multi_entry_type* RTE_multi_closed_list_search_least(
    const RTE_multi_closed_list_avl& list) {
    return avl::Outermost(list.root, avl::Left);
}
inline _rte_multi_entry_type* RTE_multi_closed_list_search_greatest(
    const RTE_multi_closed_list_avl& list) {
    return avl::Outermost(list.root, avl::Right);
}

// In the order of the keys.
struct RTE_multi_closed_list_iter {
    const RTE_multi_closed_list_avl* list = nullptr;
    _rte_multi_entry_type* current = nullptr;
};
inline void RTE_multi_closed_list_start_iter(RTE_multi_closed_list_iter& iter,
                                             const RTE_multi_closed_list_avl& list,
                                             const _rte_multi_entry_type::Key_t& key,
                                             UTL_avl_search_type mode) {
    iter = {&list, RTE_multi_closed_list_search(list, key, mode)};
}
// Null at the end.
inline _rte_multi_entry_type* RTE_multi_closed_list_get_iter(
    const RTE_multi_closed_list_iter& iter) {
    return iter.current;
}
inline void RTE_multi_closed_list_incr_iter(RTE_multi_closed_list_iter& iter) {
    if (iter.current != nullptr) {
        iter.current = RTE_multi_closed_list_search(*iter.list, iter.current->Key(), gcSearchAbove);
    }
}

// The entries at one place, by their keys; null after the last.
_rte_multi_entry_type* rte_multimodal_clist_find_first_node(const RTE_multi_closed_list_avl& list,
                                                            std::uint32_t nodeKey);
_rte_multi_entry_type* rte_multimodal_clist_find_next_node(const RTE_multi_closed_list_avl& list,
                                                           std::uint32_t nodeKey,
                                                           const _rte_multi_entry_type* previous);

}  // namespace unt
