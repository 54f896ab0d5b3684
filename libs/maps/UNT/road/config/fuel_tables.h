#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// What a vehicle burns and how briskly it is driven. Each table has a part in mph and one in km/h,
// with a row for every 5 of that unit from 0 on. A column stands for an acceleration: each one
// beyond the steady column is half a unit a second more.
namespace unt {

inline constexpr std::size_t gcFuelRowsMph = 23;
inline constexpr std::size_t gcFuelColumnsMph = 29;
inline constexpr std::uint8_t gcSteadyColumnMph = 10;

inline constexpr std::size_t gcFuelRowsKph = 33;
inline constexpr std::size_t gcFuelColumnsKph = 41;
inline constexpr std::uint8_t gcSteadyColumnKph = 12;

// Fuel units a second.
struct MDB_rte_fuel_consumption_rates_table_type {
    std::array<std::array<std::uint32_t, gcFuelColumnsMph>, gcFuelRowsMph> mph{};
    std::array<std::array<std::uint32_t, gcFuelColumnsKph>, gcFuelRowsKph> kph{};
};

// The columns in which the vehicle speeds up and slows down.
struct FuelColumns_t {
    std::uint8_t accelerating = 0;
    std::uint8_t decelerating = 0;
};

struct MDB_rte_fuel_accelerations_table_type {
    std::array<FuelColumns_t, gcFuelRowsMph> mph{};
    std::array<FuelColumns_t, gcFuelRowsKph> kph{};
};

// An estimate for an ordinary car, drawn through a few known values.
extern const MDB_rte_fuel_consumption_rates_table_type MDB_rte_fuel_default_consumptions_table;
extern const MDB_rte_fuel_accelerations_table_type MDB_rte_fuel_default_accelerations_table;

}  // namespace unt
