#pragma once

#include <cstdint>

#include "RTE/costs/places.h"
#include "UNT/side/sql/preferred_links.h"

// Links that were driven before cost less. Both functions need the work area's `pref_wa`.
namespace unt {

// Fills the cache with the links around the position, for the time at which the vehicle may be
// there; or, when the work area has `all_cached`, with all that its filter lets through. Failure
// without a date and a time. After any failure the cache is empty.
Status_t rte_update_preferred_link_cache(RTE_wa_type& wa, const scposn_type& position,
                                         MDB_preferred_link_cache_type& cache);

// Lowers `cost` for the parts of the step that the cache has. `isPreferred` is set when it has any,
// and the links are those of one route. After a failure the cost is as it was.
Status_t rte_apply_preferred_link_cost(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                       const MDB_preferred_link_cache_type& cache,
                                       const LinkStep_t& step, std::uint32_t& cost,
                                       bool& isPreferred);

}  // namespace unt
