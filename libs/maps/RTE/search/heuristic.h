#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"

// What the search takes the rest of a trip to cost.
namespace unt {

// The metres from a position to the direction's target, over the vias from that of `stage` on.
std::uint32_t rte_calculate_distance_h_cost(const RTE_wa_type& wa, const RTE_srch_wa_type& search,
                                            std::uint8_t stage, const scposn_type& position);

// In time mode, raises an estimate to what the search's cost file knows, if there is one.
Status_t RaiseToPartitionCost(RTE_wa_type& wa, const RTE_srch_wa_type& search, std::uint8_t stage,
                              const scposn_type& position, std::uint32_t& estimate);

// The `h_cost` of an entry that an expansion on that routing level makes.
Status_t EstimateRest(RTE_wa_type& wa, const RTE_srch_wa_type& search, std::uint8_t stage,
                      const scposn_type& position, std::uint8_t level, std::uint32_t& estimate);

}  // namespace unt
