#pragma once

#include <cstddef>

#include "RTE/records/route.h"
#include "RTE/records/work_area.h"

namespace unt {

// What the search's heap must have left for the pass.
inline constexpr std::size_t gcManeuverScratchSize = 13400;

// Makes a route that a driver can follow of one that was found: see the README. What it adds must
// fit below `roomEnd`, or it is Full. After any failure the route is of no use.
//
// `solutionNode` is where the two searches met. With gcNone the nodes keep their angles, and
// junctions cost nothing. A node that is left as `keep` is, which may be null, is never merged.
Status_t RTE_get_route_maneuvers(RTE_wa_type& wa, MDB_rte_type& route,
                                 const MDB_rte_goal_type& start,
                                 const MDB_rte_goal_type& destination, std::uint32_t solutionNode,
                                 std::byte* roomEnd, const MDB_rte_node_id_type* keep);

}  // namespace unt
