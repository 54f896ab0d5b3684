#pragma once

#include "RTE/records/work_area.h"

namespace unt {

// Makes a closed entry in that state of the open one, which is gone afterwards. Of two closed
// entries with one key the cheaper stays. It needs no memory. Failure when the caller cancels,
// after which the lists are of no use.
Status_t rte_clist_close_root(RTE_wa_type& wa, RTE_srch_wa_type& search,
                              RTE_olist_entry_type& entry, EntryState_t state);

// Puts a cheaper entry with the same key in the place of `old`, which is freed. It is among its
// parent's children, and in no list yet. All that descends from `old` becomes cheaper too, and
// solutions there are judged again.
void rte_replace_closed_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, RTE_clist_entry_type& old,
                              RTE_clist_entry_type& cheaper);

}  // namespace unt
