#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"

// Tells the caller what a search is doing. Each answers Failure when the caller cancels, and does
// nothing without a callback.
namespace unt {

namespace progress_phase {
inline constexpr std::uint8_t gcEntryOpened = 0;
inline constexpr std::uint8_t gcEntryClosed = 1;
inline constexpr std::uint8_t gcSolution = 3;
inline constexpr std::uint8_t gcMapEntered = 4;
inline constexpr std::uint8_t gcMapEnds = 5;
inline constexpr std::uint8_t gcSearching = 7;
inline constexpr std::uint8_t gcGapSearch = 8;
inline constexpr std::uint8_t gcDetour = 9;
inline constexpr std::uint8_t gcAttempt = 11;
}  // namespace progress_phase

// Reports the percentage alone.
Status_t ReportProgress(RTE_wa_type& wa, std::uint8_t phase);

// Reports a node too, as the two functions below do, and is silent while the configuration's
// `detour_search` is set. `previous` may be gcNone.
Status_t rte_update_progress(RTE_wa_type& wa, std::uint8_t phase, std::uint32_t node,
                             std::uint32_t previous = gcNone);

// When an entry is opened or closed, the record of its node also has its `cost`, the estimate as
// `travel_time`, its `link_attrs` as `flags`, its `entry_flags` as `speed`, its `stage_byte` as
// `speed_category` and the direction as `speed_reserve`.
Status_t rte_update_progress_with_base_entry(RTE_wa_type& wa, std::uint8_t phase,
                                             const RTE_list_entry_base_type& entry,
                                             std::uint32_t estimate, SearchDirection_t direction);
Status_t rte_update_progress_with_olist_entry(RTE_wa_type& wa, std::uint8_t phase,
                                              const RTE_olist_entry_type& entry,
                                              SearchDirection_t direction);

}  // namespace unt
