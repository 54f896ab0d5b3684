/*
 * Works out the fuel for going steadily and for changing speed from tables of rates with a row for
 * each speed and a column for each acceleration. Steady travel multiplies seconds by one rate.
 * Changes of speed are played through second by second, with the accelerations that the
 * configuration gives for the speed of the moment. The exported functions first put the two pairs
 * in the order in which the vehicle drives them. The work area must already hold the average
 * rates, which serve pairs that name a class but no step.
 */
#include "RTE/travel/fuel.h"

#include <algorithm>
#include <utility>

#include "RTE/records/work_area.h"
#include "RTE/travel/speeds.h"

// Speeds are in half mph or half km/h here, the unit in which the columns count.
namespace unt {
namespace {

// 3296 / 1024 is 3.21875, twice the 1.609375 km of a mile.
constexpr int gcHalfKphPer1024Mph = 3296;

// The top class has no next one to end at.
constexpr unsigned gcRowsOfTopClass = 6;

// The part of the tables that is in one unit.
struct Part_t {
    // A reference, so a Part_t must not outlive the table it was made from.
    const MDB_rte_fuel_consumption_rates_table_type& rates;
    bool mph;

    const auto& Starts() const { return mph ? mph_start_indices : kph_start_indices; }
    unsigned LastRow() const { return (mph ? gcFuelRowsMph : gcFuelRowsKph) - 1; }
    // Rounds half units up to whole ones, then adds 2 so that the division doesn't simply round
    // down. 61 half units are 31 units, and 33 is divided. Speeds beyond the table take its last
    // row.
    unsigned NearestRow(int speed) const {
        return std::min<unsigned>(((speed + 1) / 2 + 2) / gcSpeedStepSize, LastRow());
    }

    std::uint64_t Rate(unsigned row, int acceleration = 0) const {
        const std::uint8_t column = MDB_rte_fuel_get_acceleration_idx(acceleration, mph);
        return mph ? rates.mph[row][column] : rates.kph[row][column];
    }

    // The first start beyond the row belongs to the next class, and counting from Starts()[1]
    // takes off that one. Row 5 in mph: the first greater start is 6, at index 3, so the class is
    // 2 and the step 5 - 4 = 1.
    SpeedPair_t PairAt(int speed) const {
        const unsigned row = NearestRow(speed);
        const std::uint8_t speedClass = std::ranges::upper_bound(Starts(), row) - &Starts()[1];
        return {speedClass, static_cast<std::uint8_t>(row - Starts()[speedClass]), mph};
    }
};

// What a change of speed takes.
struct Effort_t {
    std::uint64_t fuel = 0;
    std::uint32_t seconds = 0;

    // Charges the mean of the rates at the two ends of the second, rounded down: 101 and 104 add
    // 102.
    void AddSecond(std::uint64_t rateBefore, std::uint64_t rateAfter) {
        fuel += (rateBefore + rateAfter) / 2;
        ++seconds;
    }
};

const FuelColumns_t& ColumnsAt(const RTE_wa_type& wa, const Part_t& part, int speed) {
    const unsigned row = part.NearestRow(speed);
    return part.mph ? wa.cfg->fuel_accels->mph[row] : wa.cfg->fuel_accels->kph[row];
}

// These two change the speed even when a caller's table says otherwise, so that every loop ends.
int Gain(const RTE_wa_type& wa, const Part_t& part, int speed) {
    const std::uint8_t column = ColumnsAt(wa, part, speed).accelerating;
    return std::max(MDB_rte_fuel_get_acceleration_from_idx(column, part.mph), 1);
}

int Loss(const RTE_wa_type& wa, const Part_t& part, int speed) {
    const std::uint8_t column = ColumnsAt(wa, part, speed).decelerating;
    // Columns for braking lie below the steady one and give negative values, hence the sign. The
    // result is a positive number of half units a second.
    return std::max(-MDB_rte_fuel_get_acceleration_from_idx(column, part.mph), 1);
}

// The part is in the pair's unit, or in km/h.
int SpeedIn(const RTE_wa_type& wa, const Part_t& part, SpeedPair_t pair) {
    const auto& classSpeeds = pair.mph ? wa.class_speeds.mph : wa.class_speeds.kph;
    // A pair without a step stands for its whole class and takes the speed that the work area has
    // for it.
    const int speed = pair.HasStep() ? pair.Speed() : classSpeeds[pair.speed_class];
    // Within one unit, doubling gives half units. Otherwise mph becomes half km/h, rounded down:
    // 60 mph is 60 * 3296 / 1024 = 193.
    return pair.mph == part.mph ? 2 * speed : speed * gcHalfKphPer1024Mph / 1024;
}

SpeedPair_t convert_speed_cat_lmt_from_mph_to_kph(const RTE_wa_type& wa, SpeedPair_t pair) {
    const Part_t kph{*wa.cfg->fuel_rates, false};
    // Goes by the nearest row, so a converted pair has a step even if it had none before. A pair
    // in km/h comes back unchanged.
    return pair.mph ? kph.PairAt(SpeedIn(wa, kph, pair)) : pair;
}

Effort_t get_cost_to_accelerate(const RTE_wa_type& wa, SpeedPair_t from, SpeedPair_t to) {
    // Counts in mph only if both pairs do, since SpeedIn can turn mph into km/h but not the
    // reverse.
    const Part_t part{*wa.cfg->fuel_rates, from.mph && to.mph};
    const int target = SpeedIn(wa, part, to);
    const auto rateAt = [&](int speed) {
        // Once the target is reached the steady rate applies, so the last second is the mean of an
        // accelerating rate and a steady one.
        return part.Rate(part.NearestRow(speed), speed < target ? Gain(wa, part, speed) : 0);
    };
    Effort_t effort;
    // The last second isn't cut short: from 40 to 50 with a gain of 4 the speeds are 44, 48 and
    // 52, which makes 3 seconds. If the vehicle is already fast enough, the effort stays zero.
    for (int speed = SpeedIn(wa, part, from); speed < target;) {
        const int before = std::exchange(speed, speed + Gain(wa, part, speed));
        effort.AddSecond(rateAt(before), rateAt(speed));
    }
    return effort;
}

// For `seconds`, or to a stop. `pair` becomes the speed that was reached.
Effort_t Brake(const RTE_wa_type& wa, SpeedPair_t& pair, std::uint32_t seconds) {
    const Part_t part{*wa.cfg->fuel_rates, pair.mph};
    const auto rateAt = [&](int speed) {
        return part.Rate(part.NearestRow(speed), -Loss(wa, part, speed));
    };
    Effort_t effort;
    int speed = SpeedIn(wa, part, pair);
    // Ends at a stop or when the time is up, whichever comes first, so effort.seconds never
    // exceeds `seconds`. From 10 with a loss of 4 the speeds are 6, 2 and 0; given 2 seconds, it
    // ends at 2.
    while (speed > 0 && effort.seconds < seconds) {
        const int before = std::exchange(speed, std::max(speed - Loss(wa, part, speed), 0));
        effort.AddSecond(rateAt(before), rateAt(speed));
    }
    pair = part.PairAt(speed);
    return effort;
}

// Both are in one unit.
bool IsSlower(SpeedPair_t a, SpeedPair_t b) {
    const auto rank = [](SpeedPair_t p) {
        // The class decides before the step, and a pair without a step ranks as the start of its
        // class. Class 3 with step 1 is thus not slower than class 3 alone.
        return std::pair(p.speed_class, p.HasStep() ? p.step : 0);
    };
    return rank(a) < rank(b);
}

// What getting from `reached` up to `to` burns more than going at `to` for as long. It may be less.
std::int64_t ExtraToRegain(const RTE_wa_type& wa, SpeedPair_t reached, SpeedPair_t to) {
    // Only the comparison needs a common unit. The costs below are still taken from `to` itself,
    // because converting it would round its speed to a row.
    SpeedPair_t comparable = to;
    if (reached.mph != to.mph) {
        reached = convert_speed_cat_lmt_from_mph_to_kph(wa, reached);
        comparable = convert_speed_cat_lmt_from_mph_to_kph(wa, to);
    }
    if (!IsSlower(reached, comparable)) {
        return 0;
    }
    const Effort_t effort = get_cost_to_accelerate(wa, reached, to);
    // Signed, because going steadily may burn more: 900 in 4 seconds against a rate of 250 gives
    // -100.
    const std::int64_t steady =
        std::int64_t{effort.seconds} * RTE_fuel_get_consumption_rate(wa, to);
    return static_cast<std::int64_t>(effort.fuel) - steady;
}

std::pair<SpeedPair_t, SpeedPair_t> AsDriven(SpeedPair_t first, SpeedPair_t second,
                                             SearchDirection_t direction) {
    return direction == SearchDirection_t::Forward ? std::pair(first, second)
                                                   : std::pair(second, first);
}

}  // namespace

PerSpeedClass_t<std::uint32_t> rte_fuel_get_average_rates_for_speed_cats(
    const MDB_rte_fuel_consumption_rates_table_type& table, bool mph) {
    const Part_t part{table, mph};
    PerSpeedClass_t<std::uint32_t> averages{};
    for (std::size_t i = 0; i < averages.size(); ++i) {
        const unsigned first = part.Starts()[i];
        // The class's rows run up to the start of the next: in mph, class 2 has rows 4 and 5. The
        // top class has rows 16 to 21 in mph and 26 to 31 in km/h, which the tables must hold.
        const unsigned rows =
            i == gcTopSpeedClass ? gcRowsOfTopClass : part.Starts()[i + 1] - first;
        std::uint64_t sum = 0;
        for (unsigned row = first; row < first + rows; ++row) {
            sum += part.Rate(row);
        }
        averages[i] = static_cast<std::uint32_t>(sum / rows);
    }
    return averages;
}

std::uint32_t RTE_fuel_get_consumption_rate(const RTE_wa_type& wa, SpeedPair_t pair) {
    if (!pair.HasSpeed()) {
        return 0;
    }
    if (!pair.HasStep()) {
        // Averages were taken over all rows of the class, so nothing is looked up in the table
        // here.
        return (pair.mph ? wa.average_rates_mph : wa.average_rates_kph)[pair.speed_class];
    }
    const Part_t part{*wa.cfg->fuel_rates, pair.mph};
    return static_cast<std::uint32_t>(part.Rate(part.Starts()[pair.speed_class] + pair.step));
}

std::uint32_t RTE_spd_dist_to_fuel_cost(const RTE_wa_type& wa, std::uint32_t metres,
                                        SpeedPair_t pair, std::uint16_t speed) {
    if (!pair.HasSpeed()) {
        return 0;
    }
    // A given speed changes only how long the stretch takes; the rate still comes from the pair.
    const std::uint64_t seconds = SecondsFor(wa, metres, speed != 0 ? speed : SpeedOf(wa, pair));
    // The product is formed in 64 bits, before LimitedCost makes a cost of it.
    return LimitedCost(seconds * RTE_fuel_get_consumption_rate(wa, pair));
}

std::uint32_t rte_fuel_get_cost_to_accelerate(const RTE_wa_type& wa, SpeedPair_t first,
                                              SpeedPair_t second, SearchDirection_t direction) {
    // A pair without a speed has no class to look up, so this check has to come before the work
    // below.
    if (!first.HasSpeed() || !second.HasSpeed()) {
        return 0;
    }
    const auto [from, to] = AsDriven(first, second, direction);
    return LimitedCost(get_cost_to_accelerate(wa, from, to).fuel);
}

std::uint32_t rte_fuel_get_cost_to_decelerate_accelerate(const RTE_wa_type& wa, SpeedPair_t first,
                                                         SpeedPair_t second,
                                                         SearchDirection_t direction,
                                                         std::uint32_t seconds) {
    if (!first.HasSpeed() || !second.HasSpeed()) {
        return 0;
    }
    auto [pair, to] = AsDriven(first, second, direction);
    // Brake overwrites `pair` with the speed that was reached, which the idle rate and
    // ExtraToRegain below rely on.
    const Effort_t braking = Brake(wa, pair, seconds);
    const std::uint64_t idleRate = RTE_fuel_get_consumption_rate(wa, {.mph = pair.mph});
    // What braking leaves of the hold-up is spent idling: a stop after 4 of 10 seconds leaves 6.
    // If the time ran out first, the difference is 0, and it can't fall below that.
    const std::int64_t heldUp = LimitedCost(braking.fuel + (seconds - braking.seconds) * idleRate);
    // Regaining speed may count as a saving, so the sum is held at 0 or more before it becomes a
    // cost.
    return LimitedCost(std::max<std::int64_t>(heldUp + ExtraToRegain(wa, pair, to), 0));
}

int MDB_rte_fuel_get_acceleration_from_idx(std::uint8_t column, bool mph) {
    return column - (mph ? gcSteadyColumnMph : gcSteadyColumnKph);
}

// The inverse of the function above within the table; beyond it, the outermost column is taken.
// Were column 5 of 12 the steady one, -9 would give column 0 and 9 column 11.
std::uint8_t MDB_rte_fuel_get_acceleration_idx(int acceleration, bool mph) {
    const int steady = mph ? gcSteadyColumnMph : gcSteadyColumnKph;
    const int last = (mph ? gcFuelColumnsMph : gcFuelColumnsKph) - 1;
    return static_cast<std::uint8_t>(steady + std::clamp(acceleration, -steady, last - steady));
}

}  // namespace unt
