/*
 * Checks the two ways in which a level is chosen: from the connections that a search has closed,
 * and from a radius file together with a via. Close and Level share one controller and one entry,
 * so Level asks about the cost that the last Close left, unless the test sets another. The
 * controller keeps what it has learned between calls, which makes the order of the steps part of
 * each case.
 */
#include "RTE/tuning/level_controller.h"

#include <gtest/gtest.h>

#include "RTE/partitions/radius_file.h"
#include "UNT/core/math/fixed_point.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace unt {
namespace {

class LevelController : public ::testing::Test {
protected:
    // 10 connections are enough for level 0 there.
    LevelController() {
        rte_routing_level_controller_construct(controller, {}, SwitchingStyle_t::Normal,
                                               TuningRegion_t::Australasia, true, 8 * gcMebibyte);
    }

    void Close(std::uint32_t cost, unsigned sector, std::uint32_t nextLevel) {
        // The middle of the sector, with 2^32 to the full circle and so 2^27 to a sector: sector 0
        // gives 2^26. From sector 16 on the cast turns the angle negative, which is still the same
        // direction.
        const auto angle = static_cast<std::int32_t>((2 * sector + 1) << 26);
        const MDB_adj_node_info_type next{.flags = nextLevel << adj_flag::gcLinkLevelAt};
        entry.cost = cost;
        rte_routing_level_controller_notify_of_closing_node(
            controller, entry, {mdb_fxd_sin_s32(angle) >> 12, mdb_fxd_cos_s32(angle) >> 12},
            {&next, 1}, nullptr);
    }

    int Level(MDB_rlr_wa_type* rlr = nullptr, const ShapedRoute_t* shaped = nullptr,
              scposn_type position = {}, bool allowed = true) {
        std::uint8_t level = 0;
        // ASSERT_EQ would not compile in a function that returns a value.
        EXPECT_EQ(Status_t::Ok, rte_routing_level_controller_get_routing_level_for_node(
                                    controller, shaped, rlr, position, SearchDirection_t::Forward,
                                    entry, allowed, level));
        return level;
    }

    rte_routing_level_controller_tag controller;
    RTE_olist_entry_type entry;
};

TEST_F(LevelController, LearnsARadiusFromHowMuchWasExplored) {
    for (unsigned sector = 0; sector < 16; ++sector) {
        Close(5000, sector, 0);
    }
    EXPECT_EQ(0, Level());
    // With falling costs each new connection is the cheapest so far. Ten are held after 300, so
    // 200 and 100 push out 1200 and 1100.
    for (std::uint32_t cost = 1200; cost > 0; cost -= 100) {
        Close(cost, 0, 1);
    }
    // Of the ten cheapest, five lie at 600 or beyond; in the whole disc that would be ten.
    EXPECT_EQ(600, controller.level_radius[0]);
    // Once the other half is seen too, nothing is scaled up any more: all ten from 100 to 1000 are
    // needed, and the radius falls to 100.
    for (unsigned sector = 16; sector < 32; ++sector) {
        Close(5000, sector, 0);
    }
    entry.cost = 99;
    EXPECT_EQ(0, Level());
    entry.cost = 100;
    EXPECT_EQ(1, Level());
    // Has to come last: asking once without levels makes this controller answer 0 from then on,
    // even for the cost that has just given 1.
    EXPECT_EQ(0, Level(nullptr, nullptr, {}, false));
    EXPECT_EQ(0, Level());
}

TEST_F(LevelController, GoesUpByARadiusFileAndDownNearAVia) {
    FolderHost_t host(map_writer::MakeFiles(R"(
        radii R 0,0 100,100
        partition 10 20 30  1 1 1  1 1 1  1 1 1)"));
    MDB_rlr_wa_type rlr;
    ASSERT_EQ(Status_t::Ok, MDB_rlr_open_work_area_from_sid(host, 0, rlr));
    entry.stage_distance = 20;
    // A distance equal to a radius already counts as beyond it: 20 gives level 2 here, and 30
    // gives level 3 below.
    EXPECT_EQ(2, Level(&rlr));
    const scposn_type outside{1070000, 0};  // 10 km away
    entry.stage_distance = 30;
    EXPECT_EQ(3, Level(&rlr, nullptr, outside));

    Via_t via;
    via.forward_radii = {10, 100, 20000, 30000, gcUnlimitedRadius};
    ShapedRoute_t shaped;
    shaped.last_stage = 2;
    shaped.vias = {&via, 1};
    // The file alone still gives 3 for this entry, as just seen, so the lower levels below come
    // from the via.
    entry.stage_byte.shape_stage = 1;
    EXPECT_EQ(1, Level(&rlr, &shaped, outside));
    via.level = 3;
    EXPECT_EQ(2, Level(&rlr, &shaped, outside));
}

}  // namespace
}  // namespace unt
