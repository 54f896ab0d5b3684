/*
 * Holds the travel estimates to worked numbers: dead reckoning, speed classes and averages, fuel
 * costs and time windows. The tests share nothing, and those that need speed tables build their
 * own configuration and work area. There the order counts: the work area gets its pointer to the
 * configuration, the tables are filled, and only then are speeds and costs asked for.
 */
#include <gtest/gtest.h>

#include "UNT/core/math/fixed_point.h"
#include "UNT/route/records/work_area.h"
#include "UNT/route/travel/fuel.h"
#include "UNT/route/travel/speeds.h"

namespace unt {
namespace {

using enum SearchDirection_t;

// Headings count 256 to the circle, so 64 is due east, but the estimate works in coarser steps:
// heading 3 is expected to go due north.
TEST(Estimates, DeadReckoningHoldsInEveryQuadrantFarNorth) {
    for (int i = 0; i < std::ssize(gcBearings); ++i) {
        EXPECT_EQ(mdb_fxd_cos_s32((16 - i) << 26), gcBearings[i].cosine);
        EXPECT_EQ(mdb_fxd_sin_s32((16 - i) << 26), gcBearings[i].sine);
    }
    const scposn_type from{900919000, 0};  // 75.5°, where meridians lie a quarter as far apart
    const struct {
        std::uint8_t heading;
        int north, east;
    } cases[] = {{3, 1000, 0},    {64, 0, 4000},      {96, -707, 2828},
                 {128, -1000, 0}, {160, -707, -2828}, {224, 707, -2828}};
    for (const auto& c : cases) {
        const scposn_type to = MDB_estimate_position(from, c.heading, 1000);
        EXPECT_NEAR(c.north, (to.lat - from.lat) / 107, 2);
        EXPECT_NEAR(c.east, to.lon / 107, 10);
    }
}

TEST(Speeds, ConvertAndAverage) {
    EXPECT_EQ((SpeedPair_t{3, 2, false}), rte_convert_speed_to_spd_cat_lmt(62, false));
    EXPECT_EQ((SpeedPair_t{7, 5, false}), rte_convert_speed_to_spd_cat_lmt(160, false));
    EXPECT_EQ((SpeedPair_t{5, 0, true}), rte_convert_speed_to_spd_cat_lmt(55, true));
    EXPECT_EQ(80, rte_convert_spd_cat_lmt_to_speed(7, 6));
    // Over equal distances, 40 and 80 average by time to 53.3 and not to 60; 54 is that within
    // rounding.
    EXPECT_EQ(54, rte_get_average_hist_speed(40, 1000, 80, 1000));
    EXPECT_EQ(80, rte_get_average_hist_speed(40, 10, 80, 10));
    // A difference of 25 over 1000 is enough, and 24 is not.
    EXPECT_TRUE(RTE_is_seg_hilly({}, 125, 100, 1000));
    EXPECT_FALSE(RTE_is_seg_hilly({}, 100, 124, 1000));
}

TEST(Speeds, TablesFollowTheConfiguration) {
    MDB_rte_cfg_type cfg{.cost_type = CostType_t::Distance, .speeds = {0, 29}, .max_speed = 250};
    RTE_wa_type wa;
    wa.cfg = &cfg;
    rte_fill_speed_tables(wa);
    EXPECT_EQ((ClassSpeeds_t{2, 3, 11, 16, 20, 25, 25, 25}), wa.class_speeds.mps);
    EXPECT_EQ((ClassSpeeds_t{0, 256}), wa.class_speeds.ratio);
    // The limit of 250 shows here in full, and as 25 for the three fastest classes in the table
    // above.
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
    // Each second costs the mean of the rates at its two ends, rounded down: (45 + 48) / 2 gives
    // 46, and (52 + 31) / 2 gives 41.
    EXPECT_EQ(46 + 50 + 41, rte_fuel_get_cost_to_accelerate(wa, standing, ten, Forward));
    EXPECT_EQ(0, rte_fuel_get_cost_to_accelerate(wa, standing, ten, Backward));
    // Braking through 10, 6.5, 3 and 0 km/h, at 26, 22, 22 and 19, and 7 seconds of waiting.
    EXPECT_EQ(24 + 22 + 20 + 7 * 24 + 137 - 3 * 31,
              rte_fuel_get_cost_to_decelerate_accelerate(wa, ten, ten, Forward, 10));
    // 50 mph are 80 km/h.
    EXPECT_EQ(rte_fuel_get_cost_to_accelerate(wa, ten, {4, 2, false}, Forward),
              rte_fuel_get_cost_to_accelerate(wa, ten, {4, 2, true}, Forward));
}

TEST(Estimates, HoldAcrossThe180thMeridian) {
    // The two lie 107,000 units apart across the meridian, at about 107 units to the metre.
    const scposn_type west{0, gcEastmost - 53499}, east{0, gcWestmost + 53500};
    EXPECT_NEAR(1000, MDB_estimate_distance(west, east), 2);
    EXPECT_NEAR(east.lon, MDB_estimate_position(west, 64, 1000).lon, 300);
    EXPECT_TRUE(MDB_calc_bbox_around_position(west, 110000).SpansLon(east.lon));
}

TEST(Estimates, ABoxGrowsRoundPositionsOnAFlatEarth) {
    const scposn_type from{900919000, 1000};
    MDB_bbox_type box{from.lat, from.lon, from.lat, from.lon};
    for (const std::uint8_t heading : {64, 128}) {
        MDB_update_bbox(box, MDB_estimate_flat_position(from, heading, 100));
    }
    // The steps east and south are equally long in units, as the narrowing of the meridians is
    // left out.
    EXPECT_EQ((MDB_bbox_type{from.lat, 1000 + 10593, from.lat - 10593, 1000}), box);
}

TEST(Estimates, AWindowIsAStartAndALength) {
    // The window runs from 69 to 158, so it reaches further above the estimate than below.
    EXPECT_EQ(69, rte_calculate_time_estimate_window(100).lower);
    EXPECT_EQ(89, rte_calculate_time_estimate_window(100).length);
    EXPECT_EQ(1440, rte_calculate_time_estimate_window(4000000000, 1440).length);
}

}  // namespace
}  // namespace unt
