#pragma once

#include <span>

#include "RTE/transit/solutions/solution.h"
#include "UNT/core/status.h"

namespace unt {

struct _MDB_multi_nod_wa_type;
struct _MDB_rte_multi_config_type;
struct _RTE_multimodal_adj_type;

// Whether a vehicle goes from the one place to the next.
constexpr bool IsRide(const _MDB_rte_multi_sol_node_type& node,
                      const _MDB_rte_multi_sol_node_type& next) {
    return node.IsStop() && next.IsStop() && node.leg_link != gcNone;
}

// Looks up when the rides of a solution leave, and when the next ones do. Until then each node has
// the time at which one is there; afterwards only those from which a ride leaves have one, and the
// last node.
//
// `last` may be null. It receives the last ride that was found in the timetables.
Status_t rte_multimodal_get_departure_times(const _MDB_rte_multi_config_type& cfg,
                                            const _MDB_multi_nod_wa_type& tables,
                                            std::span<_MDB_rte_multi_sol_node_type> nodes,
                                            _RTE_multimodal_adj_type* last = nullptr);

}  // namespace unt
