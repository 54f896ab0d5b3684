/*
 * Builds small tiles in memory, opens them through a FolderHost_t and checks which regions a walk
 * visits and which level a resolution selects. Walk() turns a whole walk into a string of region
 * numbers, so that order, omissions and failure show in one comparison. The walks share a tile of
 * two parents, numbered 1 and 2, whose children are 3 to 6.
 */
#include "UNT/tile/regions/walk.h"

#include <gtest/gtest.h>

#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/region.h"
#include "UNT/tile/testing.h"

namespace unt::testing {
namespace {

// A western and an eastern parent with two children each, 200 units wide and side by side. Level 1
// is missing.
Tile_t TwoParents(int firstChildOfEast = 5) {
    Tile_t tile;
    tile.tre.Table(33, Hex("8218 0200  0018 0400"));
    tile.tre.Table(41, Region(0, -200, 0, 200, 100, 3) +
                           Region(0, 200, 0, 200 | cLastChild, 100, firstChildOfEast) +
                           Region(0, -300, 0, 100, 100) +
                           Region(0, -100, 0, 100 | cLastChild, 100) + Region(0, 100, 0, 100, 100) +
                           Region(0, 300, 0, 100 | cLastChild, 100) + Stored(0, 4));
    return tile;
}

// The order is north, east, south, west. The height of 200 units either way exceeds the regions'
// 100, so only longitude decides.
MDB_bbox_type Between(int west, int east) {
    return {200 * 256, east * 256, -200 * 256, west * 256};
}

// The numbers, and "!" for a failure.
std::string Walk(MDB_work_area_type& wa) {
    std::string visited;
    std::uint16_t region = 0;
    Status_t status = MDB_get_1st_rgn(wa, region);
    for (; status == Status_t::Ok; status = MDB_get_nxt_rgn(wa, region)) {
        visited += std::to_string(region);
    }
    return visited + (status == Status_t::NotFound ? "" : "!");
}

TEST(RegionWalk, VisitsWhatMeetsTheBoxAndIsNotSkipped) {
    FolderHost_t host(TwoParents().Files(), 3);
    MDB_work_area_type wa;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    EXPECT_EQ("3456", Walk(wa));
    wa.srch_bbox = Between(-10, 10);
    EXPECT_EQ("45", Walk(wa));
    wa.srch_bbox = Between(500, 600);
    EXPECT_EQ("", Walk(wa));
    // Both radii are equal, so regions 4 and 5, from -200 to 200, lie wholly in the skipped box,
    // while 3 and 6 reach past 250.
    MDB_set_srch_bbox(wa, {0, 0}, 250 * 256, 250 * 256);
    EXPECT_EQ("36", Walk(wa));
    // Level 1 has no regions, so the walk moves up to level 2 and its parents.
    wa.cur_lvl = 1;
    EXPECT_EQ("12", Walk(wa));
}

TEST(RegionWalk, HeedsABoxThatShrinksAndSurvivesOtherReads) {
    FolderHost_t host(TwoParents().Files());
    MDB_work_area_type wa;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    std::uint16_t region = 0;
    MDB_bbox_type box;
    ASSERT_EQ(Status_t::Ok, MDB_get_1st_rgn(wa, region));
    ASSERT_EQ(Status_t::Ok, MDB_get_rgn_bbox(wa, box, 6));
    EXPECT_EQ((MDB_bbox_type{100 * 256, 400 * 256, -100 * 256, 200 * 256}), box);
    // The failed read comes between two steps, and the walk must still go on from region 3.
    EXPECT_EQ(Status_t::Failure, MDB_get_rgn_bbox(wa, box, 7));
    // Region 4 ends at 0 and now misses the box. It is a last child, so the walk goes on to parent
    // 2 and its first child, 5.
    wa.srch_bbox = Between(50, 60);
    ASSERT_EQ(Status_t::Ok, MDB_get_nxt_rgn(wa, region));
    EXPECT_EQ(5, region);
}

TEST(RegionWalk, FailsWhenParentsShareChildren) {
    FolderHost_t host(TwoParents(4).Files());
    MDB_work_area_type wa;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    // The second parent names 4 as its first child again, which is not above the last number
    // visited.
    EXPECT_EQ("34!", Walk(wa));
}

TEST(RegionWalk, ARegionMayGoRoundTheEarth) {
    Tile_t tile;
    tile.tre.Table(33, Hex("0010 0100"));
    // At 16 bits, 0x4000 units are a quarter turn, so the region reaches from pole to pole. Its
    // stored width of 0 must give all longitudes, not a strip without width.
    tile.tre.Table(41, Region(0, 0, 0, cLastChild, 0x4000) + Stored(0, 4));
    FolderHost_t host(tile.Files());
    MDB_work_area_type wa;
    MDB_bbox_type box;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    ASSERT_EQ(Status_t::Ok, MDB_get_rgn_bbox(wa, box, 1));
    EXPECT_EQ(gcWorldBox, box);
}

TEST(Resolution, ChoosesAmongLevelsWithFeatures) {
    Tile_t tile;
    tile.tre.Table(33, Hex("040e0100 03100100 82120100 01140100 00180100"));
    FolderHost_t host(tile.Files());
    MDB_work_area_type wa;
    ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
    // Asking for 19 passes 24 and 20, and the level of 18 has no features of its own, which leaves
    // 16. Nine steps either way stop at 14 and 24.
    const struct {
        int bits, step, chosen;
    } cases[] = {{32, 0, 24}, {23, 0, 20}, {19, 0, 16},  {1, 0, 16},
                 {20, 1, 16}, {24, 9, 14}, {16, -1, 20}, {16, -9, 24}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.chosen, MDB_set_rsltn(wa, c.bits, c.step)) << c.bits << " " << c.step;
    }
}

}  // namespace
}  // namespace unt::testing
