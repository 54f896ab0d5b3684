/*
 * Checks the speed conversions, the class tables and the fuel costs against fixed numbers. The
 * last two tests point a work area at a configuration and fill its tables before they ask anything
 * of it.
 */
#include <gtest/gtest.h>

#include "RTE/records/work_area.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"

namespace unt {
namespace {

using enum SearchDirection_t;

TEST(Speeds, ConvertAndAverage) {
    EXPECT_EQ((SpeedPair_t{3, 2, false}), rte_convert_speed_to_spd_cat_lmt(62, false));
    EXPECT_EQ((SpeedPair_t{7, 5, false}), rte_convert_speed_to_spd_cat_lmt(160, false));
    EXPECT_EQ((SpeedPair_t{5, 0, true}), rte_convert_speed_to_spd_cat_lmt(55, true));
    EXPECT_EQ(80, rte_convert_spd_cat_lmt_to_speed(7, 6));
    // 1000 / 40 is 25 and 1000 / 80 is cut to 12, so the mean is 2000 / 37, cut to 54.
    EXPECT_EQ(54, rte_get_average_hist_speed(40, 1000, 80, 1000));
    EXPECT_EQ(80, rte_get_average_hist_speed(40, 10, 80, 10));
    EXPECT_TRUE(RTE_is_seg_hilly({}, 125, 100, 1000));
    EXPECT_FALSE(RTE_is_seg_hilly({}, 100, 124, 1000));
}

TEST(Speeds, TablesFollowTheConfiguration) {
    MDB_rte_cfg_type cfg{.cost_type = CostType_t::Distance, .speeds = {0, 29}, .max_speed = 250};
    RTE_wa_type wa;
    wa.cfg = &cfg;
    rte_fill_speed_tables(wa);
    // The speed 29 is rounded to 3 m/s, and max_speed lets no class go above 25.
    EXPECT_EQ((ClassSpeeds_t{2, 3, 11, 16, 20, 25, 25, 25}), wa.class_speeds.mps);
    // The usual speed of class 1 is 58, so 58 * 128 / 29 gives 256. Classes at their usual speed
    // have 0.
    EXPECT_EQ((ClassSpeeds_t{0, 256}), wa.class_speeds.ratio);
    EXPECT_EQ(250, SpeedOf(wa, {7, 6, true}));
    EXPECT_EQ(454 * 24, RTE_spd_dist_to_fuel_cost(wa, 1000, {0, 7, true}));
    EXPECT_EQ(0, RTE_spd_dist_to_fuel_cost(wa, 1000, {gcNoSpeedClass}));
}

TEST(Fuel, AddsUpSecondBySecond) {
    MDB_rte_cfg_type cfg;
    RTE_wa_type wa;
    wa.cfg = &cfg;
    rte_fill_speed_tables(wa);
    EXPECT_EQ(97, cfg.fuel_rates->mph[10][10]);
    EXPECT_EQ(227, cfg.fuel_rates->kph[0][40]);

    // Through 0, 4, 8 and 12 km/h, at the rates 45, 48, 52 and 31.
    const SpeedPair_t standing{0, 0, false}, ten{1, 0, false};
    // Each second costs the mean of the rates at its two ends, cut: (45 + 48) / 2 is 46.
    EXPECT_EQ(46 + 50 + 41, rte_fuel_get_cost_to_accelerate(wa, standing, ten, Forward));
    EXPECT_EQ(0, rte_fuel_get_cost_to_accelerate(wa, standing, ten, Backward));
    // Braking through 10, 6.5, 3 and 0 km/h, at 26, 22, 22 and 19, and 7 seconds of waiting.
    EXPECT_EQ(24 + 22 + 20 + 7 * 24 + 137 - 3 * 31,
              rte_fuel_get_cost_to_decelerate_accelerate(wa, ten, ten, Forward, 10));
    // 50 mph are 80 km/h.
    EXPECT_EQ(rte_fuel_get_cost_to_accelerate(wa, ten, {4, 2, false}, Forward),
              rte_fuel_get_cost_to_accelerate(wa, ten, {4, 2, true}, Forward));
}

}  // namespace
}  // namespace unt
