/*
 * Checks the search for nearest lines on small towns written as text, and against a plain scan.
 * The ranking tests go through Ranking(), which turns a search from At(0, 0) into a string of road
 * labels, best first, so that an expected order reads as a word. The last test builds a random map
 * and compares the distances found with those from measuring each segment in turn.
 */
#include "UNT/nearest/lines/lines.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/lines/candidates.h"
#include "UNT/nearest/lines/line_info.h"
#include "UNT/nearest/testing.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using Options_t = mdb_get_nrst_lines_options_type;

// Blank slots add nothing, so six roads in nine slots give six letters. A failed search gives "!"
// and the number of its status, such as "!3" for NotFound.
std::string Ranking(MDB_work_area_type& wa, const Options_t& options, std::size_t count = 9) {
    const Unchanged_t unchanged(wa);
    std::vector<MDB_nrst_linfo_type> results(count);
    MDB_uline_type line;
    if (const Status_t status = mdb_get_nrst_lines_ex3(wa, At(0, 0), line, gcAll, results, options);
        status != Ok) {
        return "!" + std::to_string(static_cast<int>(status));
    }
    EXPECT_EQ(results[0].feature_ref, line.shape.feature_ref);
    std::string names;
    for (const MDB_nrst_linfo_type& result : results) {
        names += result.dist != gcNone ? NameOf(wa, result) : "";
    }
    return names;
}

TEST(NearestLines, OfOneLine) {
    MDB_uline_type line;
    line.one_way = true;
    line.shape.points = {At(0, 0), At(10, 0), At(10, 4), At(0, 4)};
    MDB_nrst_linfo_type info;
    using enum SegmentPlace_t;
    // The line is a U on its side: east, north, then back west. At(11, -1) is nearest to the
    // corner that segments 0 and 1 share, and At(5, 2) is 2 away from both segments 0 and 2, so in
    // each case the first has to win.
    for (const auto& [position, segment, place] : {std::tuple{At(-1, 0), 0, First},
                                                   {At(11, -1), 0, Between},
                                                   {At(5, 2), 0, Between},
                                                   {At(-1, 4), 2, Last}}) {
        EXPECT_TRUE(MDB_get_nrst_linfo(position, gcQ31One, nullptr, line, info));
        EXPECT_EQ(std::pair(segment, place), std::pair(+info.seg_ndx, info.seg_pos));
        EXPECT_EQ(Direction_t::East, Direction_t{info.one_way}) << "that of the first segment";
    }
    // A quarter turn is 2^30, so this is 90° to the left of north.
    constexpr int cWest = -(1 << 30);
    // At(4, 1) is 1 away from the eastbound segment 0 and 3 away from the westbound segment 2. A
    // radius of 900 reaches both, so the bearing decides. One of 300 reaches only segment 0, which
    // then wins although it heads the wrong way.
    for (const auto& [bearing, radius, segment] :
         {std::tuple{cWest, 900, 2}, {-cWest, 900, 0}, {cWest, 300, 0}}) {
        EXPECT_TRUE(MDB_get_nrst_linfo_brg(At(4, 1), bearing, gcQ31One, radius, line, info));
        EXPECT_EQ(segment, info.seg_ndx);
    }
    EXPECT_FALSE(MDB_get_nrst_linfo_brg(At(4, 1), 0, gcQ31One, 200, line, info));
    // A single point makes no segment, so there is nothing to be near to.
    line.shape.points.resize(1);
    EXPECT_FALSE(MDB_get_nrst_linfo(At(0, 0), gcQ31One, nullptr, line, info));
}

TEST(NearestLines, RankByAccessAvoidanceAndNameBeforeDistance) {
    // The roads run side by side, each farther north than the one before, so ABCDEF is the order
    // by distance alone and any other order shows an option at work.
    Town_t town("format=2", R"(road 22 label=A access=0x3EF -50,4 50,4
        road 8 label=B class=1 access=0x81 -50,8 50,8
        road 6 label=C attrs=0x1000 numbers=1-9/2-8 -50,12 50,12
        road 1 label=D class=4 controlled -50,16 50,16
        road 6 name=E label=E label2=W\x1eOAK\x1fST next=E -50,33 50,33
        road 6 label=F next=E -50,90 50,90)");
    EXPECT_EQ("ABCDEF", Ranking(town, {}));
    // A, at 4, falls behind E at 33 but stays ahead of F at 90, so the penalty works like added
    // distance and not like a rank of its own.
    EXPECT_EQ("BCDEAF", Ranking(town, {.penalize_walkways = true}));
    const _MDB_rte_link_activity_type car{0}, walker{4}, unheardOf{200, 9}, sport{10, 200};
    EXPECT_EQ("CDEFBA", Ranking(town, {.activity = &car}));
    // With one slot the box could shrink as soon as A is found. C lies farther out and must still
    // be reached, because it outranks A and B.
    EXPECT_EQ("C", Ranking(town, {.activity = &car}, 1));
    EXPECT_EQ("ABCDEF", Ranking(town, {.activity = &walker}));
    EXPECT_EQ("CDEFBA", Ranking(town, {.activity = &unheardOf}));
    EXPECT_EQ(6u, Ranking(town, {.activity = &sport}).size());
    EXPECT_EQ("AEFBCD", Ranking(town, {.street_name = L"7 oak dr"})) << "D has no addresses";

    Options_t options;
    std::uint8_t tunnels = 0;
    LineClassLevels_t classes;
    mdb_set_nrst_lines_tunnel_avoidance_from_dest_type(options, 1, nullptr, tunnels);
    mdb_set_nrst_lines_feature_type_avoidance_from_dest_type(options, 1, nullptr, classes);
    // Destination type 1 avoids tunnels and ramps, which puts B and C behind even the far-off F.
    EXPECT_EQ("ADEFBC", Ranking(town, options));
    // Of these levels only the 255 shows: D goes last and the others keep their order.
    const std::array<std::uint8_t, 4> levels{254, 0, 0, 255};
    EXPECT_EQ("ABCEFD", Ranking(town, {.road_class_avoid = &levels}));
    EXPECT_EQ("CDEFAB", Ranking(town, {.vehicle_type = &car.vehicle_type}));

    using Wanted_t = mdb_dsrd_id_info_type;
    // No road belongs to link 9999, so that search ends in NotFound.
    for (const auto& [wanted, names] :
         {std::pair{Wanted_t{Wanted_t::OfLink, town.Link("E")}, "E"},
          {{Wanted_t::WithLabel, town.Header("E").lbl[1].lbl_ref}, "E"},
          {{Wanted_t::WithAddresses}, "C"},
          {{Wanted_t::OfLink, 9999}, "!3"}}) {
        EXPECT_EQ(names, Ranking(town, {.dsrd_id = &wanted}));
    }
    const auto onlyRamps = [](auto&, const MDB_uline_type& l, void*) { return l.shape.type == 8; };
    EXPECT_EQ("B", Ranking(town, {.line_fltr_cb = onlyRamps}));
    // Comes last, since the callback stays set and would cancel later searches in this town too.
    town.prg_cb = Cancel;
    EXPECT_EQ("!4", Ranking(town, {}));
}

TEST(NearestLines, AlleysAndEntrancesDependOnWhatLiesBetween) {
    const Options_t address{.street_name = L"S", .prefer_addr_line = true};
    const Options_t parking{.prefer_parking = true};
    // The cases come in near pairs that differ in one respect. An alley across from the street
    // wins at 6 but not at 7, and one before the street wins only as type 7, not as type 6. An
    // entrance at -20 wins, but not at -30 or behind R. In the last case P touches R at 5,5, its
    // nearest point, and a road that is merely touched there does not count as lying before it.
    const struct {
        const char* roads;
        const Options_t& options;
        const char* best;
    } cases[] = {{"road 6 label=S -9,2 9,2\nroad 7 label=A -9,-6 9,-6", address, "A"},
                 {"road 6 label=S -9,2 9,2\nroad 7 label=A -9,-7 9,-7", address, "S"},
                 {"road 6 label=S -9,20 9,20\nroad 7 label=A -9,10 9,10", address, "A"},
                 {"road 6 label=S -9,20 9,20\nroad 6 label=A -9,10 9,10", address, "S"},
                 {"road 6 label=R -9,2 9,2\nroad 48 label=P -9,-20 9,-20", parking, "P"},
                 {"road 6 label=R -9,2 9,2\nroad 48 label=P -9,20 9,20", parking, "R"},
                 {"road 6 label=R -9,2 9,2\nroad 48 label=P -9,-30 9,-30", parking, "R"},
                 {"road 6 label=R -9,5 9,5\nroad 48 label=P 5,5 9,1", parking, "P"}};
    for (const auto& c : cases) {
        Town_t town("", c.roads);
        EXPECT_EQ(c.best, Ranking(town, c.options, 1)) << c.roads;
    }
    // From 535 to 2675 distance and promotion add up to 6955, as in 2100 + 4855. Nearer than that
    // the promotion stays at 6420, and with no distance at all it is 1070.
    for (const auto& [distance, promotion] :
         {std::pair{0u, 6420u}, {535, 6420}, {2100, 4855}, {2675, 4280}, {gcNone, 1070}}) {
        EXPECT_EQ(promotion, Mdb::NearestLines::GetParkingEntranceDynamicPromotionDist(distance));
    }
}

// Far enough north that longitudes shrink, and in several regions.
std::string RandomTown(const std::string& format) {
    // The fixed seed gives the same town on each run, so a failure can be repeated.
    std::mt19937 random(1);
    std::string recipe = "tile T " + format + "\nlevel 1 inherited\nregion\nlevel 0\n";
    for (int i = 0; i < 160; ++i) {
        recipe += i % 10 == 0 ? "region\nroad 6" : "road 6";
        // Each ten roads share a region and a cell of a 4 by 4 grid with cells 500 wide. Road 57
        // is in column 57 / 10 % 4 = 1 and row 57 / 40 = 1, so it starts 500 to 999 east.
        int east = i / 10 % 4 * 500 + random() % 500,
            north = 2400000 + i / 40 * 500 + random() % 500;
        for (int points = 2 + random() % 4; points > 0; --points) {
            // East grows by at least 1 per point, so no segment has zero length. The cast has to
            // come before the subtraction, because random() is unsigned and a remainder below 40
            // would wrap.
            recipe += " " + std::to_string(east += random() % 40 + 1) + "," +
                      std::to_string(north += static_cast<int>(random() % 81) - 40);
        }
        recipe += "\n";
    }
    return recipe;
}

// Each call opens its own host and work area, so two threads share nothing but the constant files.
void CompareWithScan(const map_writer::Files_t& files, unsigned page) {
    constexpr std::uint32_t cRadius = 100 * 256;
    FolderHost_t host(files, page);
    MDB_work_area_type wa;
    ASSERT_EQ(Ok, MDB_open(wa, "T", "", host));
    std::vector<std::vector<scposn_type>> shapes;
    MDB_uline_type line;
    // Gathers the shapes before any search box is set, as the scan needs the whole map.
    while (MDB_get_nxt_line(wa, line, gcAll) == Ok) {
        shapes.push_back(line.shape.points);
    }
    std::mt19937 random(page);
    int within = 0;
    for (int i = 0; i < 200; ++i) {
        const scposn_type position = At(random() % 20000 / 10.0, 2400000 + random() % 20000 / 10.0);
        std::uint32_t least = gcNone;
        for (const auto& shape : shapes) {
            for (std::size_t k = 1; k < shape.size(); ++k) {
                scposn_type unused{};
                least = std::min(least, mdb_nearest_segpnt(shape[k - 1], shape[k], position, unused,
                                                           CosOfLatitude(position.lat)));
            }
        }
        MDB_nrst_linfo_type nearest;
        MDB_set_srch_bbox(wa, position, cRadius, 0);
        // The status is ignored because finding nothing is a valid outcome, which leaves `dist` at
        // gcNone.
        std::ignore = MDB_get_nrst_lines(wa, position, line, gcAll, {&nearest, 1});
        // The box has corners beyond the radius, so the search may find a line there or none at
        // all. Capping both sides makes all such outcomes equal.
        EXPECT_EQ(std::min(least, cRadius), std::min(nearest.dist, cRadius));
        within += least < cRadius;
    }
    // Guards against a test that passes only because hardly any position has a line nearby.
    EXPECT_GT(within, 100);
}

TEST(NearestLines, AgreeWithAScanOnTwoThreads) {
    for (const char* format : {"format=1", "format=2"}) {
        const map_writer::Files_t files = map_writer::MakeFiles(RandomTown(format));
        // Joins at the end of each round, before `files`, which it only refers to, is destroyed.
        const std::jthread other(CompareWithScan, std::cref(files), 3);
        CompareWithScan(files, 512);
    }
}

}  // namespace
}  // namespace unt
