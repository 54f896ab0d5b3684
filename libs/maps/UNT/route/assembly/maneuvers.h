#pragma once

#include <cstddef>
#include <cstdint>

#include "UNT/route/records/work_area.h"

// The last that is done to a route before its caller gets it.
namespace unt {

// Completes a route whose nodes lie in their array. What it adds must fit below `roomEnd`.
// `solutionNode` is where the two searches met, or gcNone; `joinEntry` may be null.
//
// It names no maneuvers yet, and adds no costs of junctions. It gives the last node the
// destination's link, gives nodes and jump records their positions, and calls SumUpRoute().
Status_t RTE_get_route_maneuvers(RTE_wa_type& wa, MDB_rte_type& route,
                                 const MDB_rte_goal_type& start,
                                 const MDB_rte_goal_type& destination, std::uint32_t solutionNode,
                                 std::byte* roomEnd, const MDB_rte_node_id_type* joinEntry);

// Makes metres of the nodes' distances, adds the time and the fuel of their links, puts the dynamic
// delay in place of their speed, and sums the totals. The last node's values are final already.
Status_t SumUpRoute(RTE_wa_type& wa, MDB_rte_type& route, const MDB_rte_goal_type& start);

}  // namespace unt
