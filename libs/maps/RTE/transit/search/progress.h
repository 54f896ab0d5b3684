#pragma once

#include "RTE/transit/search/records.h"

namespace unt {

// Tells the caller, if it wants to know of that phase. `entry` and `previous` may be null. Failure
// when the search is to end.
Status_t rte_multimodal_update_progress(const _rte_multimodal_ws_type& ws, std::uint8_t phase,
                                        const _rte_multi_entry_type* entry = nullptr,
                                        const _rte_multi_entry_type* previous = nullptr);

}  // namespace unt
