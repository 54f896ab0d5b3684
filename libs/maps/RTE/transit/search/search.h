#pragma once

#include "RTE/transit/search/found_way.h"
#include "RTE/transit/search/records.h"

// One search for a way on foot and by public transport, with one configuration.
//
// NotFound without a way, and when public transport is wanted but no file has it. Full when the
// memory is too small, and Failure when the caller has ended the search.
namespace unt {

// Finds the way, and makes the solution of it. After a success, CloseSearch() must follow once the
// maps are no longer needed.
Status_t RTE_multimodal_calc(_RTE_multimodal_wa_type& wa);

// The first half of RTE_multimodal_calc(): finds the way, and makes no solution of it.
Status_t FindTransitWay(_RTE_multimodal_wa_type& wa, FoundWay_t& way);

// Closes the maps and the transit file. The solution stays in the caller's memory.
void CloseSearch(_RTE_multimodal_wa_type& wa);

}  // namespace unt
