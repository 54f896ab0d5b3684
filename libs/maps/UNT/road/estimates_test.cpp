/*
 * Checks the estimates against known distances, mostly with a tolerance, at the places where they
 * are most easily wrong: far north, in each quadrant and across the 180° meridian. The bearing
 * table and the box are compared exactly.
 */
#include "UNT/road/estimates.h"

#include <gtest/gtest.h>

#include "UNT/core/math/fixed_point.h"

namespace unt {
namespace {

TEST(Estimates, DeadReckoningHoldsInEveryQuadrantFarNorth) {
    // A full turn is 2^32 here, so 1 << 26 is 5.625° and entry 0 stands for 90°.
    for (int i = 0; i < std::ssize(gcBearings); ++i) {
        EXPECT_EQ(mdb_fxd_cos_s32((16 - i) << 26), gcBearings[i].cosine);
        EXPECT_EQ(mdb_fxd_sin_s32((16 - i) << 26), gcBearings[i].sine);
    }
    const scposn_type from{900919000, 0};  // 75.5°, where meridians lie a quarter as far apart
    // Heading 3 is cut to 0, so it expects no way east at all.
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

TEST(Estimates, HoldAcrossThe180thMeridian) {
    // The two lie about 107000 semicircles apart across the meridian, which is 1000 metres at 107
    // each.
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
    // The sine of the table is just below one, so 100 metres are cut to 99, and 99 * 107 is 10593.
    EXPECT_EQ((MDB_bbox_type{from.lat, 1000 + 10593, from.lat - 10593, 1000}), box);
}

TEST(Estimates, AWindowIsAStartAndALength) {
    EXPECT_EQ(69, rte_calculate_time_estimate_window(100).lower);
    EXPECT_EQ(89, rte_calculate_time_estimate_window(100).length);
    EXPECT_EQ(1440, rte_calculate_time_estimate_window(4000000000, 1440).length);
}

}  // namespace
}  // namespace unt
