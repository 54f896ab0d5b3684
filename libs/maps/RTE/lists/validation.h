#pragma once

#include "RTE/records/work_area.h"

// Checks that the closed lists are treaps, and that they agree with the tree of paths.
namespace unt {

struct rte_clist_validation_options_tag {
    bool earlier_lists = false;  // `prev_clists` in place of `clists`
    bool skip_parents = false;   // a closed parent need not be in the same lists
};

bool rte_validate_clists(const RTE_wa_type& wa, rte_clist_validation_options_tag options = {});
bool rte_validate_clist_for_srch_wa(const RTE_srch_wa_type& search,
                                    rte_clist_validation_options_tag options = {});
bool rte_validate_clist_entry_priority(const RTE_clist_entry_type& entry);

// If the configuration wants that.
inline void AssertListsIfAsked(const RTE_wa_type& wa,
                               rte_clist_validation_options_tag options = {}) {
    if (wa.cfg != nullptr && wa.cfg->ValidatesLists()) {
        MDB_utl_assert_impl(rte_validate_clists(wa, options));
    }
}

}  // namespace unt
