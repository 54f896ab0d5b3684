#include "UNT/road/config/fuel_tables.h"

#include <algorithm>

namespace unt {
namespace {

constexpr int gcKphPerKphRow = 5;
constexpr int gcKphPerMphRow = 8;

// The known rates at a steady speed.
struct SteadyRate_t {
    int kph;
    int rate;
};
constexpr auto gcSteadyRates =
    std::to_array<SteadyRate_t>({{0, 24}, {8, 29}, {80, 97}, {100, 131}, {160, 292}});

// The known rates at a standstill, for every column of the km/h part.
constexpr std::array<int, gcFuelColumnsKph> gcStandingRates = {
    19, 18, 18, 18, 18, 19, 19, 19, 20, 20,  21,  23,  24,  25,  27,  29,  32,  35,  38,  41, 45,
    49, 54, 59, 64, 70, 77, 83, 91, 99, 107, 116, 126, 136, 147, 159, 171, 184, 198, 212, 227};

// To the nearest; `divisor` is positive.
constexpr int DivideRounded(int value, int divisor) {
    return (2 * value + (value < 0 ? -divisor : divisor)) / (2 * divisor);
}

// On straight lines through the known rates, the last line continued.
constexpr int SteadyRate(int kph) {
    std::size_t upper = 1;
    while (upper + 1 < gcSteadyRates.size() && gcSteadyRates[upper].kph < kph) {
        ++upper;
    }
    const SteadyRate_t from = gcSteadyRates[upper - 1];
    const SteadyRate_t to = gcSteadyRates[upper];
    return from.rate + DivideRounded((kph - from.kph) * (to.rate - from.rate), to.kph - from.kph);
}

// Accelerating is taken to add at every speed what it adds at a standstill.
constexpr int AddedRate(int halfKphASecond) {
    const int column = std::clamp<int>(gcSteadyColumnKph + halfKphASecond, 0, gcFuelColumnsKph - 1);
    return gcStandingRates[column] - gcStandingRates[gcSteadyColumnKph];
}

constexpr void FillRates(auto& rows, int kphPerRow, int steadyColumn) {
    for (int row = 0; row < std::ssize(rows); ++row) {
        for (int column = 0; column < std::ssize(rows[row]); ++column) {
            const int gain = DivideRounded((column - steadyColumn) * kphPerRow, gcKphPerKphRow);
            rows[row][column] = SteadyRate(row * kphPerRow) + AddedRate(gain);
        }
    }
}

// The columns hold from `firstRow` on.
constexpr void FillFrom(auto& rows, std::size_t firstRow, FuelColumns_t columns) {
    std::fill(rows.begin() + firstRow, rows.end(), columns);
}

}  // namespace

constexpr MDB_rte_fuel_consumption_rates_table_type MDB_rte_fuel_default_consumptions_table = [] {
    MDB_rte_fuel_consumption_rates_table_type table;
    FillRates(table.mph, gcKphPerMphRow, gcSteadyColumnMph);
    FillRates(table.kph, gcKphPerKphRow, gcSteadyColumnKph);
    return table;
}();

// The faster it goes, the gentler the driver.
constexpr MDB_rte_fuel_accelerations_table_type MDB_rte_fuel_default_accelerations_table = [] {
    MDB_rte_fuel_accelerations_table_type table;
    FillFrom(table.mph, 0, {15, 6});
    FillFrom(table.mph, 8, {15, 8});
    FillFrom(table.mph, 10, {13, 8});
    FillFrom(table.kph, 0, {20, 5});
    FillFrom(table.kph, 14, {20, 8});
    FillFrom(table.kph, 18, {17, 8});
    return table;
}();

}  // namespace unt
