#pragma once

#include "UNT/transit/search/found_way.h"
#include "UNT/transit/search/records.h"

// One search for a way on foot and by public transport, with one configuration.
//
// NotFound without a way, and when public transport is wanted but no file has it. Full when the
// memory is too small, and Failure when the caller has ended the search.
namespace unt {

// After a success `wa` has the maps and the transit file, and the memory that the way can be
// written to.
Status_t FindTransitWay(_RTE_multimodal_wa_type& wa, FoundWay_t& way);

}  // namespace unt
