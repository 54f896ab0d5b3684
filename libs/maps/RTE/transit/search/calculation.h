#pragma once

#include "RTE/calculation/request.h"

namespace unt {

// Finds a way on foot and by public transport. This is where a caller begins.
//
// When the search runs out of memory it is repeated with a rougher estimate, or with less walking,
// and without a way with more walking. Failure also for a trip that ends where it begins.
//
// No file is open afterwards. The solutions lie in the request's buffer, and the configuration is
// one for pedestrians then.
RouteCode_t MDB_multimodal_route(MDB_rte_srch_wa_type& request);

}  // namespace unt
