#pragma once

#include <cstdint>

#include "GEO/position.h"
#include "RTE/records/entries.h"
#include "UNT/core/status.h"

// The least that the rest of a route costs by the cost file of a search, also over its vias. A via
// with a radius stands for all partitions that meet the square around it. Where the file knows no
// connection, or no partition, the cost is 0.
namespace unt {

// Fills `leg_costs` and `crossing_costs` of `wa.shaped`.
Status_t RTE_precalc_ppd_costs_for_shaped_routing(RTE_wa_type& wa);

// The least cost of the way on from the position, for an entry whose next via is that of `stage`.
Status_t rte_calc_ppd_cost(RTE_wa_type& wa, const scposn_type& position, std::uint8_t stage,
                           SearchDirection_t direction, std::uint32_t& cost);

Status_t get_cost_between_two_points(RTE_wa_type& wa, const scposn_type& from,
                                     const scposn_type& to, std::uint32_t& cost);

// The least cost from the position into the circle of the via of that stage, or for the backward
// search out of it.
Status_t get_cost_between_point_and_fuzzy_region(RTE_wa_type& wa, const scposn_type& position,
                                                 std::uint8_t stage, SearchDirection_t direction,
                                                 std::uint32_t& cost);

}  // namespace unt
