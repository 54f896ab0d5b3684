#pragma once

#include <cstdint>

#include "RTE/records/entries.h"
#include "UNT/road/config/fuel_tables.h"
#include "UNT/road/config/speed_classes.h"

// What a vehicle burns, by the tables of its configuration. A pair without a speed burns nothing.
namespace unt {

// The row of the tables at which each speed class begins. A step is a row.
inline constexpr PerSpeedClass_t<std::uint8_t> mph_start_indices = {0, 1, 4, 6, 8, 11, 13, 16};
inline constexpr PerSpeedClass_t<std::uint8_t> kph_start_indices = {0, 2, 6, 10, 14, 18, 20, 26};

// The mean of each class's rates at a steady speed.
PerSpeedClass_t<std::uint32_t> rte_fuel_get_average_rates_for_speed_cats(
    const MDB_rte_fuel_consumption_rates_table_type& table, bool mph);

// What a second at a steady speed burns.
std::uint32_t RTE_fuel_get_consumption_rate(const RTE_wa_type& wa, SpeedPair_t pair);

// `speed` is what the stretch is travelled at, in tenths of a metre a second; 0 takes the pair's.
std::uint32_t RTE_spd_dist_to_fuel_cost(const RTE_wa_type& wa, std::uint32_t metres,
                                        SpeedPair_t pair, std::uint16_t speed = 0);

// Where speeds change, the two pairs come in the order in which the search meets them, so the
// vehicle of a backward search goes from the second to the first.

// 0 unless it has to get faster.
std::uint32_t rte_fuel_get_cost_to_accelerate(const RTE_wa_type& wa, SpeedPair_t first,
                                              SpeedPair_t second, SearchDirection_t direction);

// For a hold-up of some seconds between the two: braking, waiting if that ends in a stop, and what
// getting up to speed again burns more than going steadily.
std::uint32_t rte_fuel_get_cost_to_decelerate_accelerate(const RTE_wa_type& wa, SpeedPair_t first,
                                                         SpeedPair_t second,
                                                         SearchDirection_t direction,
                                                         std::uint32_t seconds);

// Between the columns of the rates and half units a second. What lies beyond the table is its edge.
int MDB_rte_fuel_get_acceleration_from_idx(std::uint8_t column, bool mph);
std::uint8_t MDB_rte_fuel_get_acceleration_idx(int acceleration, bool mph);

}  // namespace unt
