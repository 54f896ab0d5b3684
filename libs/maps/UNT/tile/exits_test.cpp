/*
 * Checks how exits and services are counted from small hand-made tables. Neither count is stored:
 * one follows from the next highway's first exit, the other from a mark on the last service.
 */
#include "UNT/tile/exits.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "UNT/core/testing.h"

namespace unt::testing {
namespace {

using ::testing::FieldsAre;

TEST(Exits, AHighwayOwnsThemUpToTheNext) {
    MDB_work_area_type wa;
    wa.lbl_file = FileOf(Hex("1100c0 0100c0  220000 040000"));
    wa.hwy = {.rec_sz = 6, .cnt = 2};
    wa.hwy_data.cnt = 5;
    MDB_ex_rd_type road{.hwy_ndx = 1};
    EXPECT_EQ(Status_t::Ok, MDB_get_road_exit_list(wa, road));
    // The next highway starts at exit 4, so this one has 4 - 1 = 3. The last one is closed by the
    // table's end: 5 + 1 - 4 = 2.
    EXPECT_THAT(road, FieldsAre(1, 0x11, 1, 3));
    road.hwy_ndx = 2;
    EXPECT_EQ(Status_t::Ok, MDB_get_road_exit_list(wa, road));
    EXPECT_THAT(road, FieldsAre(2, 0x22, 4, 2));
    road.hwy_ndx = -1;
    EXPECT_EQ(Status_t::NotFound, MDB_get_road_exit_list(wa, road));
    EXPECT_THAT(road, FieldsAre(-1, gcNone, gcNone, 0));
}

TEST(Exits, ServicesEndAtTheirMarkOrWithTheTable) {
    MDB_work_area_type wa;
    wa.lbl_file = FileOf(Hex("010000 0000  0200c0 4309  030000 0000  040000 0000  050080 0000"));
    wa.exit = {.rec_sz = 5, .cnt = 4};
    MDB_ex_srvc_type service{.srvc_ndx = 2};
    EXPECT_EQ(Status_t::Ok, MDB_get_exit_srvc(wa, service));
    // 0x43 splits into subtype 3 and class 2.
    EXPECT_THAT(service, FieldsAre(2, 2, 2, 3, 9));
    wa.exit.flags = 2;
    EXPECT_EQ(Status_t::Ok, MDB_get_exit_srvc(wa, service));
    EXPECT_EQ(0, service.srvc_extra);

    // Starting at 3, the count stops at record 4, the table's end, though a marked fifth record
    // lies behind it.
    for (const auto& [first, expected] : {std::pair{1, 2}, {2, 1}, {3, 2}}) {
        std::uint16_t count = 0;
        EXPECT_EQ(Status_t::Ok, MDB_get_n_exit_srvcs(wa, first, count));
        EXPECT_EQ(expected, count);
    }
    std::uint16_t count = 0;
    EXPECT_EQ(Status_t::NotFound, MDB_get_n_exit_srvcs(wa, 5, count));
}

}  // namespace
}  // namespace unt::testing
