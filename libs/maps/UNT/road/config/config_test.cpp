/*
 * Checks the route settings by their exact numbers: what an activity or a walking ratio writes
 * into the configuration, and what the setters, the tunnel lookup and the transit set-up make of
 * it. Where leftovers matter, one configuration goes through several calls in a row, so the order
 * of those calls is part of the check. The table tests take a fresh one for each row.
 */
#include "UNT/road/config/config.h"

#include <gtest/gtest.h>

#include "UNT/road/config/multimodal.h"

namespace unt {
namespace {

using Surfaces_t = std::array<std::uint8_t, 4>;

// The quotient b / a runs 80, 75, 60, 59.5, 40, 30: at 60 one step is expected, at 59.5 already
// two. An a of zero has no quotient and expects the last step, 5.
TEST(RouteConfig, TightensAWalkAsTheRatioFalls) {
    const struct {
        std::uint32_t a, b;
        unsigned steps, level, speed;
    } cases[] = {{1, 80, 0, 0, 15}, {1, 75, 0, 0, 15}, {1, 60, 1, 0, 13}, {2, 119, 2, 1, 12},
                 {1, 40, 3, 2, 10}, {1, 30, 4, 2, 8},  {0, 900, 5, 3, 8}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.b);
        MDB_rte_cfg_type cfg;
        EXPECT_EQ(c.steps, MDB_init_route_config_ped_dist(cfg, c.a, c.b));
        EXPECT_EQ(c.level, cfg.hierarchy_level);
        EXPECT_EQ(c.speed, cfg.heur_speed);
    }
}

TEST(RouteConfig, AnActivityLeavesNothingOfTheOneBefore) {
    MDB_rte_cfg_type cfg;
    MDB_init_route_config_activity(cfg, vehicle::gcPedestrian, 2);
    EXPECT_EQ(13, cfg.custom_speeds[7]);
    EXPECT_EQ(254, cfg.link_type_levels[2]);

    MDB_init_route_config_activity(cfg, vehicle::gcBicycle, 0);
    EXPECT_EQ((ClassSpeeds_t{22, 67, 67, 67, 67, 67, 67, 67}), cfg.custom_speeds);
    EXPECT_EQ((Surfaces_t{0, 63, 254, 0}), cfg.surface_levels);
    EXPECT_EQ(0, cfg.link_type_levels[2]);
    EXPECT_FALSE(cfg.plain_class_speed);

    MDB_init_route_config_activity(cfg, vehicle::gcOffRoad, 0);
    // The same values as gcDefaultClassSpeeds: 25 mph * 4580 / 1024 is 111.8, cut to 111.
    EXPECT_EQ((ClassSpeeds_t{22, 58, 111, 156, 201, 259, 299, 357}), cfg.speeds);
    EXPECT_EQ(0, cfg.access_avoid_mask);
    EXPECT_EQ(3, cfg.hierarchy_level);
}

TEST(RouteConfig, UnpavedRoadsAndApprovalsSwitchOnAndOff) {
    MDB_rte_cfg_type cfg;
    MDB_init_route_config_activity(cfg, vehicle::gcBicycle, 0);
    EXPECT_FALSE(MDB_rte_cfg_get_is_avoiding_unpaved(cfg));
    MDB_rte_cfg_set_is_avoiding_unpaved(cfg, true);
    EXPECT_TRUE(MDB_rte_cfg_get_is_avoiding_unpaved(cfg));
    // A level written straight into the field must not keep the avoidance on either.
    cfg.unpaved_level = 20;
    MDB_rte_cfg_set_is_avoiding_unpaved(cfg, false);
    EXPECT_FALSE(MDB_rte_cfg_get_is_avoiding_unpaved(cfg));
    EXPECT_EQ(Surfaces_t{}, cfg.surface_levels);

    MDB_rte_cfg_set_approval(cfg, 33, true);
    MDB_rte_cfg_set_approval(cfg, 31, true);
    // Approvals share 32 bits by their number modulo 32: 33 sets bit 1 and 31 sets bit 31. So
    // clearing 1 also clears 33, and 63 finds the bit of 31.
    EXPECT_EQ(0x80000002, cfg.approvals);
    MDB_rte_cfg_set_approval(cfg, 1, false);
    EXPECT_FALSE(MDB_rte_cfg_is_approval_set(cfg, 33));
    EXPECT_TRUE(MDB_rte_cfg_is_approval_set(cfg, 63));
}

TEST(RouteConfig, QualifiersDecideTheTunnelCategory) {
    const struct {
        std::uint8_t a, b;
        std::vector<int> levels;  // of the codes 0 to 12
    } cases[] = {{0, 0, {0, 12, 13, 14, 15, 13, 14, 14, 15, 14, 15, 15, 0}},
                 {1, 0, {0, 12, 13, 12, 12, 13, 14, 13, 13, 14, 14, 15, 0}},
                 {2, 1, {0, 12, 12, 14, 15, 13, 13, 14, 15, 14, 14, 15, 0}}};
    for (const auto& c : cases) {
        MDB_rte_cfg_type cfg{.tunnel_qual_a = c.a, .tunnel_qual_b = c.b};
        std::vector<int> levels;
        // Starts at the field's default, which has to be 0 for the 13 expected levels to line up.
        for (; cfg.tunnel_code <= 12; ++cfg.tunnel_code) {
            levels.push_back(MDB_get_transport_tunnel_category_restriction_level(cfg));
        }
        EXPECT_EQ(c.levels, levels);
    }
}

TEST(RouteConfig, ATransitDepartureIsRoundedUpToAMinute) {
    _MDB_rte_multi_config_type cfg;
    MDB_rte_multi_init_config(cfg, {12, 31, 2026}, {8, 15, 1});
    EXPECT_EQ((time_type{8, 16, 0}), cfg.depart_time);
    EXPECT_EQ((date_type{12, 31, 2026}), cfg.depart_date);
}

}  // namespace
}  // namespace unt
