/*
 * Turns the configured speed of each road class, and the limits that roads state, into speeds,
 * paces and travel times. rte_fill_speed_tables comes first: it writes the class tables and the
 * least pace into the work area, where SpeedOf, SecondsFor and the mph conversion read them.
 * UseCustomSpeeds may then overwrite part of those tables. SpeedOf chooses between the class table
 * and the stated limit.
 */
#include "RTE/travel/speeds.h"

#include <algorithm>
#include <cstdlib>

#include "RTE/records/work_area.h"
#include "RTE/travel/fuel.h"
#include "UNT/core/math/fixed_point.h"

namespace unt {
namespace {

// A pace times its speed.
constexpr std::uint32_t gcPaceScale = 10240;
constexpr std::uint32_t gcRatioScale = 128;

constexpr std::uint32_t gcMphPer1024Mps = 2291;
constexpr std::uint32_t gcKphPer1024Mps = 3686;
constexpr std::uint32_t gcMphPer256Kph = 159;

// What a road without a limit is driven at.
constexpr std::uint8_t gcUnlimitedMph = 80;
constexpr std::uint8_t gcUnlimitedKph = 130;

// The highest speed of each class. In the top class it is that of the last step with a limit.
constexpr PerSpeedClass_t<std::uint16_t> gcClassTopsMph = {5, 20, 30, 40, 54, 64, 80, 105};
constexpr PerSpeedClass_t<std::uint16_t> gcClassTopsKph = {10, 30, 50, 70, 90, 100, 130, 155};

// From 1/1024 of a turn to semicircles.
constexpr unsigned gcGradeShift = 22;

std::uint16_t Capped(const MDB_rte_cfg_type& cfg, std::uint16_t speed) {
    return cfg.max_speed != 0 ? std::min(speed, cfg.max_speed) : speed;
}

// A speed of 0 counts as 1, which avoids a division by zero. The quotient is cut: 250 gives 40,
// not 40.96.
std::uint16_t PaceOf(std::uint16_t speed) {
    return gcPaceScale / std::max<std::uint16_t>(speed, 1);
}

void SetClassSpeed(const MDB_rte_cfg_type& cfg, std::size_t i, std::uint16_t speed,
                   SpeedTables_t& tables) {
    // The cap comes first, since the pace and the whole metres are derived from the capped value.
    tables.dmps[i] = Capped(cfg, speed);
    tables.pace[i] = PaceOf(tables.dmps[i]);
    tables.mps[i] = (tables.dmps[i] + 5) / 10;
}

void FillClass(const MDB_rte_cfg_type& cfg, std::size_t i, SpeedTables_t& tables) {
    const std::uint16_t usual = gcDefaultClassSpeeds[i];
    const std::uint16_t wanted = cfg.speeds[i] != 0 ? cfg.speeds[i] : usual;
    // Goes by the speed before max_speed cuts it. A class at its usual speed would get 128, which
    // is stored as 0, like the ratio of a search that doesn't go by distance.
    const std::uint32_t ratio = usual * gcRatioScale / wanted;
    tables.ratio[i] = cfg.cost_type == CostType_t::Distance && ratio != gcRatioScale ? ratio : 0;

    SetClassSpeed(cfg, i, wanted, tables);
    // Starts from the rounded metres a second and cuts again, so 25 m/s becomes 55 mph and 89
    // km/h.
    tables.mph[i] = tables.mps[i] * gcMphPer1024Mps / 1024;
    tables.kph[i] = tables.mps[i] * gcKphPer1024Mps / 1024;
}

}  // namespace

// Has to run after rte_fill_speed_tables, which would overwrite its work. A custom speed of 0
// leaves its class alone, and the ratio, mph and kph keep their configured values.
void UseCustomSpeeds(RTE_wa_type& wa) {
    for (std::size_t i = 0; i < gcSpeedClassCount; ++i) {
        if (const std::uint16_t speed = wa.cfg->custom_speeds[i]; speed != 0) {
            SetClassSpeed(*wa.cfg, i, speed, wa.class_speeds);
        }
    }
}

void rte_fill_speed_tables(RTE_wa_type& wa) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    for (std::size_t i = 0; i < gcSpeedClassCount; ++i) {
        FillClass(cfg, i, wa.class_speeds);
    }
    wa.min_time_factor = cfg.max_speed != 0 ? PaceOf(cfg.max_speed) : 0;
    if (cfg.fuel_rates != nullptr) {  // a configuration without them is refused later
        wa.average_rates_mph = rte_fuel_get_average_rates_for_speed_cats(*cfg.fuel_rates, true);
        wa.average_rates_kph = rte_fuel_get_average_rates_for_speed_cats(*cfg.fuel_rates, false);
    }
}

std::uint16_t SpeedOf(const RTE_wa_type& wa, SpeedPair_t pair) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    if (!pair.HasStep() || cfg.vehicle_type == vehicle::gcPedestrian || cfg.plain_class_speed) {
        return Capped(cfg, wa.class_speeds.dmps[pair.speed_class]);
    }
    return SpeedOfLimit(cfg, pair);
}

std::uint16_t SpeedOfLimit(const MDB_rte_cfg_type& cfg, SpeedPair_t pair) {
    const std::uint8_t unlimited = pair.mph ? gcUnlimitedMph : gcUnlimitedKph;
    const std::uint8_t speed = pair.IsUnlimited() ? unlimited : pair.Speed();
    return Capped(cfg, rte_convert_speed_to_dmps(speed, pair.mph));
}

void rte_assign_adj_speeds_from_speed_cat_lmt(const RTE_wa_type& wa,
                                              std::span<MDB_adj_node_info_type> adjacencies) {
    for (MDB_adj_node_info_type& adjacency : adjacencies) {
        adjacency.speed = SpeedOf(wa, adjacency.SpeedPair());
    }
}

std::uint32_t SecondsFor(const RTE_wa_type& wa, std::uint32_t metres, std::uint16_t speed) {
    // A larger pace is slower, so the maximum holds back speeds above max_speed. The 64-bit type
    // also widens the product below.
    const std::uint64_t pace = std::max(PaceOf(speed), wa.min_time_factor);
    // Dividing by 512 leaves half seconds, and adding one before halving rounds to the nearest:
    // 1000 m at a pace of 40 give 78, then 39.
    return LimitedCost((metres * pace / 512 + 1) / 2);
}

std::uint16_t rte_get_average_hist_speed(std::uint16_t speedA, std::uint32_t distanceA,
                                         std::uint16_t speedB, std::uint32_t distanceB) {
    if (speedA == 0 || speedA == speedB) {
        return speedB;
    }
    if (speedB == 0) {
        return speedA;
    }
    const std::uint64_t distance = std::uint64_t{distanceA} + distanceB;
    if (distance == 0) {
        return 0;
    }
    // Each time is cut to a whole number, so two short stretches can take none: 10 at 40 and 10 at
    // 80 give 0 + 0, and speedB is returned.
    const std::uint64_t time = std::uint64_t{distanceA / speedA} + distanceB / speedB;
    return time != 0 ? static_cast<std::uint16_t>(distance / time) : speedB;
}

std::optional<std::uint8_t> rte_convert_spd_cat_lmt_to_speed(std::uint8_t speedClass,
                                                             std::uint8_t step) {
    const SpeedPair_t pair{speedClass, step, true};
    if (!pair.HasSpeed()) {
        return std::nullopt;
    }
    return pair.IsUnlimited() ? gcUnlimitedMph : pair.HasStep() ? pair.Speed() : pair.Base();
}

SpeedPair_t rte_convert_speed_to_spd_cat_lmt(std::uint16_t speed, bool mph) {
    const auto& tops = mph ? gcClassTopsMph : gcClassTopsKph;
    // Stops at the last step with a limit, so that the search below always finds a class: 160 km/h
    // becomes 155.
    speed = std::min(speed, tops.back());
    SpeedPair_t pair{.mph = mph};
    // Takes the first top that isn't below the speed: 62 km/h passes 10, 30 and 50 and lands on
    // 70, class 3. The class must be set before Base() is asked for the step.
    pair.speed_class = std::ranges::lower_bound(tops, speed) - tops.begin();
    pair.step = (speed - pair.Base()) / gcSpeedStepSize;
    return pair;
}

std::uint8_t rte_speed_cat_lmt_to_mph_lmt(const RTE_wa_type& wa, SpeedPair_t pair) {
    if (!pair.HasStep()) {
        return static_cast<std::uint8_t>(wa.class_speeds.mph[pair.speed_class]);
    }
    return pair.mph ? pair.Speed() : pair.Speed() * gcMphPer256Kph / 256;
}

// Reports a road without a limit by a marker, where the conversions above give a speed to drive
// at. On Failure `limit` is left as it was.
Status_t MDB_get_speed_lmt(SpeedPair_t pair, std::uint8_t& limit) {
    if (!pair.HasSpeed() || !pair.HasStep()) {
        return Status_t::Failure;
    }
    limit = pair.IsUnlimited() ? gcUnlimitedSpeed : pair.Speed();
    return Status_t::Ok;
}

bool RTE_is_seg_hilly(const MDB_rte_cfg_type& cfg, std::int16_t from, std::int16_t to,
                      std::int32_t length) {
    if (from == gcUnknownElevation || to == gcUnknownElevation) {
        return false;
    }
    MDB_utl_assert_impl(length >= 0);
    // Without a rise there is no slope, even over no length.
    const std::int32_t slope = from == to ? 0 : mdb_fxd_atan2_s32(length, std::abs(from - to));
    // A full turn is 2^32, so one unit of hilly_grade is 2^22. A slope that just reaches the grade
    // counts.
    return slope >= std::int32_t{cfg.hilly_grade} << gcGradeShift;
}

}  // namespace unt
