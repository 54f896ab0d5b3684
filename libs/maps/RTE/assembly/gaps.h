#pragma once

#include "RTE/records/work_area.h"

namespace unt {

// After RTE_calc_route(): searches again what pruning has cut out of the two halves of the best
// solution, so that each leads from its origin to the meeting. Such a search may prune too, and
// leave smaller gaps. Full when one of them finds no way, or no memory.
Status_t RebuildGaps(RTE_wa_type& wa);

}  // namespace unt
