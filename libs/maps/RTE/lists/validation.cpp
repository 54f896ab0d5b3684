/*
 * Checks the closed treaps without changing them and answers false at the first broken rule. Each
 * treap is walked in the order of its keys, and every entry is held against its neighbours in the
 * treap, its children and its parent. Open entries are met only as children or parents, so their
 * own treap is not checked.
 */
#include "RTE/lists/validation.h"

#include <algorithm>

#include "RTE/lists/closed_list.h"

namespace unt {
namespace {

using Closed_t = RTE_clist_entry_type;
using Entry_t = RTE_list_entry_base_type;

bool AreChildrenRight(const Entry_t& entry) {
    unsigned count = 0;
    for (const Entry_t* child = entry.first_child; child != nullptr; child = child->next_sibling) {
        if (child->parent != &entry) {
            return false;
        }
        ++count;
    }
    // The stored count stops at cManyChildren, so the real one is capped before they are compared.
    return entry.entry_flags.child_cnt == std::min(count, EntryFlags_t::cManyChildren);
}

// The reverse of AreChildrenRight(): finds an entry whose parent has forgotten it. Without a
// parent the search starts at the entry itself and succeeds at once.
bool IsKnownToParent(const Entry_t& entry) {
    const Entry_t* sibling = entry.parent != nullptr ? entry.parent->first_child : &entry;
    while (sibling != nullptr && sibling != &entry) {
        sibling = sibling->next_sibling;
    }
    return sibling != nullptr;
}

bool IsParentListed(const Entry_t& entry, ClosedLists_t lists) {
    const Entry_t* const parent = entry.parent;
    // An open parent is in no closed list. For others the pointer must match, since another entry
    // may have the same key.
    return parent == nullptr || parent->Is(EntryState_t::Open) ||
           RTE_closed_list_search(ListFor(lists, parent->node_id), parent->Key(), gcSearchExact) ==
               parent;
}

bool IsListRight(const RTE_closed_list_trp& list, ClosedLists_t lists, bool skipParents) {
    // Next() climbs by `trp_parent`, and would leave the tree if the root had one.
    if (list.root != nullptr && list.root->trp_parent != nullptr) {
        return false;
    }
    const Closed_t* before = nullptr;
    for (const Closed_t* entry = RTE_closed_list_search_least(list); entry != nullptr;
         before = std::exchange(entry, ClosedTreap_t::Next(entry))) {
        // Compares addresses, so `list` must be an element of `lists` and not a copy. Keys must
        // rise strictly, which also rules out duplicates.
        const bool isInPlace = &ListFor(lists, entry->node_id) == &list &&
                               (before == nullptr || before->Key() < entry->Key()) &&
                               rte_validate_clist_entry_priority(*entry);
        if (!isInPlace || !AreChildrenRight(*entry) || !IsKnownToParent(*entry) ||
            !(skipParents || IsParentListed(*entry, lists))) {
            return false;
        }
    }
    return true;
}

}  // namespace

bool rte_validate_clists(const RTE_wa_type& wa, rte_clist_validation_options_tag options) {
    return rte_validate_clist_for_srch_wa(wa.fwd, options) &&
           rte_validate_clist_for_srch_wa(wa.bwd, options);
}

bool rte_validate_clist_for_srch_wa(const RTE_srch_wa_type& search,
                                    rte_clist_validation_options_tag options) {
    const ClosedLists_t lists = options.earlier_lists ? EarlierListsOf(search) : ListsOf(search);
    // A direction without lists counts as right.
    return lists.data() == nullptr || std::ranges::all_of(lists, [&](const auto& list) {
               return IsListRight(list, lists, options.skip_parents);
           });
}

bool rte_validate_clist_entry_priority(const Closed_t& entry) {
    return ClosedTreap_t::IsInOrder(entry);
}

}  // namespace unt
