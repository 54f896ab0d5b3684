#pragma once

#include <vector>

#include "RTE/records/work_area.h"

namespace unt {

struct MoveReport_t;

// Makes an open entry for each move that may be made from the cheapest open entry, and closes that.
// The open list must not be empty. `reports`, if given, is told of every move.
//
// Full when the memory is used up; the entry is then closed with the moves made so far. After any
// other failure, as when the caller has cancelled, the lists are of no use.
Status_t rte_olist_expand_root(RTE_wa_type& wa, RTE_srch_wa_type& search,
                               std::vector<MoveReport_t>* reports = nullptr);

}  // namespace unt
