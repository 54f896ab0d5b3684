#pragma once

#include "UNT/route/calculation/request.h"

namespace unt {

// Finds a route. This is where a caller begins.
//
// It snaps start, destination and vias to roads, and searches between them. When that fails it
// tries again with another configuration: on higher levels and less exactly when memory has run
// out, with one avoidance after the other relaxed when there is no way, and last between the
// nearest roads of the base map. The configuration keeps those changes, and loses its vignettes.
//
// No file is open afterwards. Callbacks are called on this thread.
RouteCode_t MDB_calc_route(MDB_rte_srch_wa_type& request);

// What a calculation makes of the configuration before it searches, in this order.
void AdaptAvoidances(MDB_rte_cfg_type& cfg);
void AdaptToTrip(MDB_rte_cfg_type& cfg, const scposn_type& start, const scposn_type& destination,
                 std::size_t bufferSize);

// They frame an attempt in the log of the request's `trace_hook`, and answer as that does. Without
// the configuration's `log_detail` they answer 1.
long MDB_rte_log_begin_route_calc_detail(const MDB_rte_srch_wa_type& request);
long MDB_rte_log_end_route_calc_detail(const MDB_rte_srch_wa_type& request);

}  // namespace unt
