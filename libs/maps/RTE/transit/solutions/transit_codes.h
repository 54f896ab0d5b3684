#pragma once

#include <span>

#include "RTE/transit/solutions/solution.h"
#include "UNT/core/status.h"

namespace unt {

struct _MDB_multi_nod_wa_type;

// Says at each stop and access of a solution what the traveller does there. An access that no ride
// is next to keeps its code.
Status_t SetTransitCodes(const _MDB_multi_nod_wa_type& tables,
                         std::span<_MDB_rte_multi_sol_node_type> nodes);

}  // namespace unt
