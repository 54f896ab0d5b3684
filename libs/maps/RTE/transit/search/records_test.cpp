/*
 * Checks how the bits of a key are shared out, and the comparisons of departure and arrival around
 * midnight.
 */
#include "RTE/transit/search/records.h"

#include <gtest/gtest.h>

#include <tuple>

namespace unt::testing {
namespace {

TEST(TransitRecords, KeysLeaveRoomForAllMaps) {
    // In the row with shift 255, a single map still counts as two, so one bit goes to the slot and
    // 31 remain.
    for (const auto& [shift, maps, bits] : {std::tuple{30, 8, 29},
                                            {30, 4, 30},
                                            {30, 5, 29},
                                            {24, 8, 24},
                                            {255, 1, 31},
                                            {30, 0, 30}}) {
        _MDB_rte_multi_config_type cfg;
        cfg.node_shift = shift;
        cfg.max_maps = maps;
        EXPECT_EQ(bits, NodeBitsOf(cfg)) << shift << ", " << maps;
    }
}

TEST(TransitRecords, ArrivesByATimeAcrossMidnight) {
    _MDB_rte_multi_config_type cfg;
    cfg.depart_date = {12, 31, 2026};
    cfg.depart_time = {23, 50, 0};
    EXPECT_FALSE(IsArriveBy(cfg));
    cfg.arrive_date = {1, 1, 2027};
    cfg.arrive_time = {0, 10, 0};
    EXPECT_TRUE(IsArriveBy(cfg));
    // 23:50 and 20 minutes is 0:10, just in time; the 59 seconds are dropped.
    EXPECT_FALSE(IsTooLate(cfg, 20 * 60 + 59));  // only whole minutes count
    EXPECT_TRUE(IsTooLate(cfg, 21 * 60));
}

}  // namespace
}  // namespace unt::testing
