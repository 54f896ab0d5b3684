#pragma once

#include "RTE/records/work_area.h"

namespace unt {

// Tries to join the entry's path to each one by which the other direction has closed the same node.
// Every join that is allowed counts as a solution and marks the other direction's entry; the
// cheapest so far becomes `best_solution`. Failure also when the caller cancels.
Status_t rte_eval_solution(RTE_wa_type& wa, RTE_srch_wa_type& search,
                           const RTE_olist_entry_type& entry);

}  // namespace unt
