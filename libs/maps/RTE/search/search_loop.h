#pragma once

#include "RTE/records/work_area.h"

namespace unt {

// Lets both directions take turns, from their first entries, until they have met often enough or no
// better meeting can come. Afterwards each one's closed lists hold only its half of
// `best_solution`, and the open lists are empty.
//
// NotFound when they don't meet, Full when the memory ends before they do, and Failure also when
// the caller cancels. The lists are then left as they are.
Status_t RTE_calc_route(RTE_wa_type& wa);

}  // namespace unt
