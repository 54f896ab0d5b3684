/*
 * Tests cost files, radius files and the partition tree under them. The files are written from
 * text recipes and lent out by a folder host, which counts those that are still lent, so that a
 * lost file shows up. The tree tests load bytes given in hex instead, without a host.
 */
#include <gtest/gtest.h>

#include "RTE/partitions/radius_file.h"
#include "RTE/partitions/via_costs.h"
#include "RTE/records/work_area.h"
#include "UNT/core/testing.h"
#include "support/damaged_input.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace unt {
namespace {

using enum Status_t;
using enum SearchDirection_t;

constexpr scposn_type At(int east, int north = 50) {
    // The latitude comes first in the position. The default north of 50 is the middle of the
    // recipes' areas, which are 100 high.
    return {north * 256, east * 256};
}

// Four partitions side by side, each 100 wide. A is larger than B, and R is too old.
constexpr char gcRecipe[] = R"(
    costs A 0,0 800,100
    partition 0
    costs B 0,0 400,100 splits=xx side=2
    partition 0 10 20 30
    partition 11 0 12 none
    partition 21 17 0 14
    partition 31 none 15 0
    radii R 0,0 400,100 version=1
    partition 1 1 1 1
    radii S 0,0 400,100 splits=yx ids first=1
    partition 10 90  1 1  1 1  1 1
    partition 20 80  1 1  1 1  1 1
    partition 30 70  1 1  1 1  1 1
    partition 40 0   1 1  1 1  1 1
    radii T 0,0 200,100
    partition 1 1 1 1)";

// From partition 0, through a circle over 1 and 2 and a point in 3, back to 0.
struct ViaTrip_t {
    Status_t Open(FolderHost_t& host) {
        wa.start_pos = wa.goal_pos = At(10);
        wa.shaped = &shaped;
        wa.stats = &stats;
        UNT_TRY(MDB_ppd_open_work_area(host, {At(10), At(10), vias}, wa.ppd_wa));
        return RTE_precalc_ppd_costs_for_shaped_routing(wa);
    }
    std::uint32_t Cost(int east, std::uint8_t stage, SearchDirection_t direction) {
        std::uint32_t cost = 0;
        // A failure becomes gcNone, which no expected sum equals.
        return rte_calc_ppd_cost(wa, At(east), stage, direction, cost) == Ok ? cost : gcNone;
    }

    std::array<Via_t, 2> vias = {Via_t{{At(200), 20 * 256}}, Via_t{{At(350), 0}}};
    // There is one leg more than there are vias. `shaped` refers to these arrays and `wa` to
    // `shaped` and `stats`, so a trip must not be copied or moved once it is open.
    std::array<std::uint32_t, 3> legs{};
    std::array<std::uint32_t, 2> crossings{};
    RecentCache_t<RegionCostKey_t, std::uint32_t>::Entry_t kept[2];
    ShapedRoute_t shaped{0, 3, vias, {}, legs, crossings, {kept}};
    MDB_rte_stats_type stats;
    RTE_wa_type wa;
};

TEST(CostFile, TheSmallestBoundsARouteOverItsVias) {
    for (const unsigned page : {1, 3, 512, 4096}) {
        FolderHost_t host(map_writer::MakeFiles(gcRecipe), page);
        ViaTrip_t trip;
        ASSERT_EQ(Ok, trip.Open(host));
        EXPECT_EQ(1, host.LentSidFiles());
        // From 0 into the circle costs min(10, 20) = 10, from the circle to 3 min(none, 14) = 14,
        // and from 3 back to 0 31. With the larger file A, which has a single partition, there
        // would be no such costs.
        EXPECT_EQ((std::array{10U, 14U, 31U}), trip.legs);
        // Between 1 and 2 the costs are 12 and 17, and the larger is expected. A point has nothing
        // to cross.
        EXPECT_EQ((std::array{17U, 0U}), trip.crossings);
        EXPECT_EQ(10 + 14 + 31, trip.Cost(10, 1, Forward));
        EXPECT_EQ(14 + 10, trip.Cost(350, 1, Backward));
        // 20 lies in partition 0 as 10 does, so this is answered from `kept`, whose two records
        // still hold the first cost after the backward one.
        EXPECT_EQ(10 + 14 + 31, trip.Cost(20, 1, Forward));
        EXPECT_EQ(1, trip.stats.ppd_region_cache.hits);
        // From partition 1 there is no connection to 3. The bound takes 0 for that part, and only
        // the last leg's 31 remains.
        EXPECT_EQ(0 + 31, trip.Cost(150, 2, Forward));
        EXPECT_EQ(31 + 14 + 17 + 10, trip.Cost(10, 2, Backward));
        EXPECT_EQ(21, trip.Cost(200, 3, Forward));
        EXPECT_EQ(0, trip.Cost(500, 3, Forward));
        // Neither cost file reaches 900. B was still open here, so the next line also shows that
        // opening gives back the earlier file.
        EXPECT_EQ(NotFound, MDB_ppd_open_work_area(host, {At(900)}, trip.wa.ppd_wa));
        EXPECT_EQ(0, host.LentSidFiles());
    }
}

TEST(RadiusFile, TheFirstGivesTheLargestRadiiOfAnArea) {
    FolderHost_t host(map_writer::MakeFiles(gcRecipe), 3);
    MDB_rlr_wa_type rlr;
    // R comes first but is too old. S is taken although T is smaller and serves as well, because
    // size doesn't count for radius files.
    ASSERT_EQ(Ok, MDB_rlr_open_work_area(host, {At(10)}, rlr));
    MDB_bbox_type box;
    ASSERT_EQ(Ok, MDB_npt_get_bbox_for_partition(rlr.tree, 1, box));
    // The latitude is split first and lower sides are numbered first, so 1 is the southeast
    // quarter.
    EXPECT_EQ((MDB_bbox_type{50 * 256, 400 * 256, 0, 200 * 256}), box);

    alignas(4) std::byte memory[60];
    std::size_t size = 0;
    EXPECT_EQ(Full, MDB_rlr_create_cache(rlr, memory, 3, size));
    ASSERT_EQ(Ok, MDB_rlr_create_cache(rlr, memory, 2, size));
    LevelRadii_t radii;
    // With two records, 0 and 1 are misses, 0 is a hit, 2 pushes out 1, 0 is a hit again and 1 a
    // miss. If a hit didn't renew its record, 2 would push out 0 and there would be one hit.
    for (const std::uint32_t partition : {0, 1, 0, 2, 0, 1}) {
        ASSERT_EQ(Ok, MDB_rlr_get_radii_for_partition(rlr, partition, 0, Forward, radii));
        EXPECT_EQ(10 * partition + 10, radii[1]);
    }
    EXPECT_EQ(2, rlr.cache_counts.hits);
    // The north edge lies on the split at 50, which belongs to the upper side, so partitions 0 and
    // 2 are met. The levels are compared one by one: max(10, 30) = 30 and max(90, 70) = 90.
    ASSERT_EQ(Ok, MDB_rlr_get_radii_for_bbox(rlr, {50 * 256, 100, 0, 0}, 0, Forward, radii));
    EXPECT_EQ((LevelRadii_t{0, 30, 90, gcNone, gcNone}), radii);
}

TEST(PartitionFiles, SurviveDamageAndAreGivenBack) {
    const NamedFiles_t all = map_writer::MakeFiles(gcRecipe);
    const NamedFiles_t sound = {*all.find("B.SID"), *all.find("S.SID")};
    ForEachDamagedFile(sound, [](const NamedFiles_t& files) {
        FolderHost_t host(files, 3);
        ViaTrip_t trip;
        MDB_rlr_wa_type rlr;
        if (trip.Open(host) == Ok) {
            trip.Cost(350, 1, Backward);
        }
        if (MDB_rlr_open_work_area(host, {At(10)}, rlr) == Ok) {
            LevelRadii_t radii;
            MDB_bbox_type box;
            (void)MDB_rlr_get_radii_for_bbox(rlr, gcWorldBox, 1, Backward, radii);
            (void)MDB_npt_get_bbox_for_partition(rlr.tree, 3, box);
        }
        // This goes by `is_open` and not by the answer of Open, which also fails when the cost
        // file was opened but the step after it went wrong.
        EXPECT_EQ(trip.wa.ppd_wa.is_open + rlr.is_open, host.LentSidFiles());
    });
}

TEST(CostFile, ServesOnlyItsFamilyAndKeepsTheLatestCosts) {
    FolderHost_t host(map_writer::MakeFiles(R"(
        costs A 0,0 200,100 splits=x family=7
        partition 0 5
        partition none 0)"));
    MDB_ppd_wa_type ppd;
    EXPECT_EQ(NotFound, MDB_ppd_open_work_area(host, {.start = At(10), .family = 8}, ppd));
    EXPECT_EQ(Ok, MDB_ppd_open_work_area(host, {.start = At(10), .family = 0}, ppd));
    ASSERT_EQ(Ok, MDB_ppd_open_work_area(host, {.start = At(10), .family = 7}, ppd));

    decltype(ppd.cache)::Entry_t kept[1];
    ppd.cache.records = kept;
    CacheCounts_t counts;
    // The single record gives miss, hit, miss, hit, miss. The second 1 is a hit, so a missing
    // connection is kept like any other cost.
    for (const std::uint32_t from : {0, 0, 1, 1, 0}) {
        std::uint32_t cost = 0;
        ASSERT_EQ(Ok, MDB_ppd_get_cost_from_cache(ppd, from, 1 - from, &counts, cost));
        EXPECT_EQ(from == 0 ? 5 : gcNoConnection, cost);
    }
    EXPECT_EQ(2, counts.hits);
    EXPECT_EQ(3, counts.misses);
}

TEST(PartitionTree, PassesOverUnknownBytesAndIsWalkedAcrossThe180thMeridian) {
    // Headers of 8 bits. The world is split at 0, with two unknown bytes, and then at 90° W and E.
    const File_t file =
        testing::FileOf(testing::Hex("26 00 05aabb  1e 000000fc 00 00  1e 00000004 00 00"));
    PartitionTree_t tree;
    // The leaves store no partition, so they are numbered 0 to 3 from west to east. A point on a
    // split, as at longitude 0, goes to the upper side.
    ASSERT_EQ(Ok, MDB_npt_load_tree(file, {gcWorldBox, 4, 7, 7, 0}, tree));
    EXPECT_EQ(1, MDB_ntp_get_partition_from_point(tree, {0, -1}));
    EXPECT_EQ(2, MDB_ntp_get_partition_from_point(tree, {0, 0}));

    std::vector<std::uint32_t> met;
    const MDB_bbox_type box = MDB_calc_bbox_around_position({0, gcEastmost - 5}, 1000);
    EXPECT_EQ(Ok, ForEachPartitionIn(tree, box, [&](std::uint32_t partition) {
                  met.push_back(partition);
                  return Ok;
              }));
    // The box starts in 3 and goes on in 0 beyond the meridian, but partitions are met in the
    // order of the tree.
    EXPECT_EQ((std::vector{0U, 3U}), met);
}

TEST(PartitionTree, MayBeLopsidedButNotBeyondAllMemory) {
    // Split at 0, 16 and 32 semicircles, the east side each time. Of 15 places 7 are taken.
    const File_t file = testing::FileOf(testing::Hex("06 00 00  06 01 00  06 01 00 00"));
    PartitionTree_t tree;
    // Each split is stored as the difference to the one above in units of 16 semicircles: 0, 0 + 1
    // and 1 + 1 give 0, 16 and 32. A leaf's number is its place in its depth, empty places
    // included, hence 0, 2, 6 and 7.
    ASSERT_EQ(Ok, MDB_npt_load_tree(file, {gcWorldBox, 8, 7, 15, 0}, tree));
    std::vector<std::uint32_t> partitions;
    for (const int east : {-1, 0, 16, 32}) {
        partitions.push_back(MDB_ntp_get_partition_from_point(tree, {0, east}));
    }
    EXPECT_EQ((std::vector{0U, 2U, 6U, 7U}), partitions);
    // Even with 65536 places allowed to be empty, the rest would need billions of bytes. The file
    // has ten, so loading fails before memory is taken for the nodes.
    EXPECT_EQ(Failure, MDB_npt_load_tree(file, {gcWorldBox, 8, 7, 0xFFFFFFFF, 0}, tree));
}

}  // namespace
}  // namespace unt
