#pragma once

#include "RTE/transit/search/records.h"

namespace unt {

// Fills the lists with the places next to both ends of the trip. The walking side's are expanded at
// once, and where one of them is the entrance of a station that side has ended. When both ends lie
// on one stretch of road, the sides have met already.
Status_t rte_multimodal_init_lists(_rte_multimodal_ws_type& ws);

}  // namespace unt
