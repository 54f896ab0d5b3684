#pragma once

#include "RTE/records/route.h"
#include "RTE/records/work_area.h"

namespace unt {

// Makes metres of the nodes' distances, adds the time and the fuel of their links, puts the dynamic
// delay in place of their speed, and sums the totals. The last node's values are final already.
Status_t SumUpRoute(RTE_wa_type& wa, MDB_rte_type& route, const MDB_rte_goal_type& start);

}  // namespace unt
