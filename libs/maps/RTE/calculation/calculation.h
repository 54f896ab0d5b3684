#pragma once

#include "RTE/calculation/request.h"

namespace unt {

// Finds a route. This is where a caller begins.
//
// It snaps start, destination and vias to roads, and searches between them. When there is no way it
// looks at ever smaller roads, and when memory has run out it searches less exactly. Only then is
// one avoidance after the other relaxed, and last it tries the base map and its nearest roads. The
// configuration keeps what was changed, and loses its vignettes.
//
// No file is open afterwards. Callbacks are called on this thread.
RouteCode_t MDB_calc_route(MDB_rte_srch_wa_type& request);

// What a calculation makes of the configuration before it searches, in this order.
void AdaptAvoidances(MDB_rte_cfg_type& cfg);
void AdaptToTrip(MDB_rte_cfg_type& cfg, const scposn_type& start, const scposn_type& destination,
                 std::size_t bufferSize);

// Begins an attempt in the log of the request's `trace_hook`, and answers as that does.
// MDB_rte_log_end_route_calc_detail() ends it. Without the configuration's `log_detail` both answer
// 1.
long MDB_rte_log_begin_route_calc_detail(const MDB_rte_srch_wa_type& request);
long MDB_rte_log_end_route_calc_detail(const MDB_rte_srch_wa_type& request);

}  // namespace unt
