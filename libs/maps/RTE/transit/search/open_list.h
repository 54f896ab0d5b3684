#pragma once

#include <cstdint>
#include <tuple>

#include "RTE/lists/treap.h"
#include "RTE/transit/search/entry.h"

// The places that one side of a transit search has found and not yet expanded. The root is the one
// to expand next.
namespace unt {

constexpr bool IsMoreUrgent(const _rte_multi_entry_type& a, const _rte_multi_entry_type& b) {
    const std::uint32_t totalOfA = a.cost + a.heuristic, totalOfB = b.cost + b.heuristic;
    return std::tie(totalOfA, a.cost) < std::tie(totalOfB, b.cost);
}
using MultiOpenTreap_t = Treap_t<_rte_multi_entry_type, IsMoreUrgent>;

inline void RTE_multi_open_list_init(RTE_multi_open_list_trp& list) {
    list.root = nullptr;
}
inline bool RTE_multi_open_list_is_empty(const RTE_multi_open_list_trp& list) {
    return list.root == nullptr;
}
// Answers `entry`, or the one that has its key already.
inline _rte_multi_entry_type* RTE_multi_open_list_insert(RTE_multi_open_list_trp& list,
                                                         _rte_multi_entry_type* entry) {
    return MultiOpenTreap_t::Insert(list.root, entry);
}
// The entry must be in the list.
inline void RTE_multi_open_list_remove(RTE_multi_open_list_trp& list,
                                       _rte_multi_entry_type* entry) {
    MultiOpenTreap_t::Remove(list.root, entry);
}
inline _rte_multi_entry_type* RTE_multi_open_list_search(const RTE_multi_open_list_trp& list,
                                                         const _rte_multi_entry_type::Key_t& key,
                                                         UTL_avl_search_type mode) {
    return MultiOpenTreap_t::Search(list.root, key, mode);
}
inline _rte_multi_entry_type* RTE_multi_open_list_search_least(
    const RTE_multi_open_list_trp& list) {
    return MultiOpenTreap_t::Least(list.root);
}

// In the order of the keys.
struct RTE_multi_open_list_iter {
    const RTE_multi_open_list_trp* list = nullptr;
    _rte_multi_entry_type* current = nullptr;
};
inline void RTE_multi_open_list_init_iter(RTE_multi_open_list_iter& iter) {
    iter = {};
}
inline void RTE_multi_open_list_start_iter_least(RTE_multi_open_list_iter& iter,
                                                 const RTE_multi_open_list_trp& list) {
    iter = {&list, RTE_multi_open_list_search_least(list)};
}
// Null at the end.
inline _rte_multi_entry_type* RTE_multi_open_list_get_iter(const RTE_multi_open_list_iter& iter) {
    return iter.current;
}
inline void RTE_multi_open_list_incr_iter(RTE_multi_open_list_iter& iter) {
    iter.current = iter.current != nullptr ? MultiOpenTreap_t::Next(iter.current) : nullptr;
}

}  // namespace unt
