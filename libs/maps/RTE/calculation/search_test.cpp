// What the search does for a whole calculation: with databases, with a trace, and in little memory.
#include <gmock/gmock.h>

#include <cstdlib>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "RTE/calculation/calculation.h"
#include "RTE/calculation/testing.h"
#include "RTE/costs/terrain.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/side/sql/preferred_links.h"
#include "UNT/side/sql/query.h"
#include "UNT/tile/opening/open.h"
#include "support/test_folder.h"

namespace unt {
namespace {

using namespace testing;
using enum RouteCode_t;

std::string At(int east, int north) {
    return " " + std::to_string(east) + "," + std::to_string(north);
}

//        N        The way over N is a little shorter than that over S.
//  W--A     B--E
//        S
class TwoWays : public TestFolder_t {
protected:
    // Both ends lie within a road, 100 between W and A and 2900 between B and E, so W and E are
    // not passed and the answers are "ANB" or "ASB". The configuration is replaced as a whole, so
    // that nothing set for an earlier call in the same test lingers.
    std::string Way(const MDB_rte_cfg_type& cfg) {
        mLand.request.config = cfg;
        EXPECT_EQ(Ok, mLand.request.Calculate(Place(100, 0), Place(2900, 0)));
        return mLand.Nodes();
    }

    // Builds the file first, then has the host open it, and returns the host's handle, through
    // which a test can add rows. The path is the same each time, so a test can call this just
    // once: a second call would find brelko_metadata already there and its CREATE TABLE would
    // fail.
    SQL_dbhndl_struct* AddDatabase(int databaseClass, std::vector<std::string> statements) {
        const std::string path = Narrow(mFolder) + "db";
        mdb::SqlFile_t file(path);
        EXPECT_TRUE(file.Open(sql_mode::gcReadWrite | sql_mode::gcCreate));
        statements.push_back(
            "CREATE TABLE brelko_metadata AS SELECT 1 schema_version, '' copyright, "
            "'2020-1-1 0:0:0' create_timestamp, " +
            std::to_string(databaseClass) + " database_class");
        for (const std::string& statement : statements) {
            EXPECT_EQ(Status_t::Ok, Query_t(file.DatabaseHandle(), statement.c_str()).Run());
        }
        return mLand.host.AddDatabase(path, sql_mode::gcReadWrite)->DatabaseHandle();
    }

    // Every segment that is added was driven five times, at half past seven.
    SQL_dbhndl_struct* AddDrivenRoutes(const std::string& keyColumns) {
        // The caller names the columns that identify a segment, as they differ between the tests.
        // The trigger completes each insert: it enters the position in the rtree as a box without
        // extent, and sets the time of day to 27000 seconds, which is 7.5 * 3600 and so equals
        // cTime.
        return AddDatabase(
            6,
            {"CREATE TABLE route(_id INTEGER PRIMARY KEY, start_tod, end_tod, start_lat, "
             "start_lon, end_lat, end_lon, day_of_week, last_time, driven_count INTEGER)",
             "CREATE TABLE route_segment(_id INTEGER PRIMARY KEY, route_id, traveled_tod, "
             "traveled_time, travel_count INTEGER, posn_lat, posn_lon, " +
                 keyColumns + ")",
             "CREATE VIRTUAL TABLE route_segment_rtree USING rtree(_id, lat_min, lat_max, lon_min, "
             "lon_max)",
             "CREATE TRIGGER t AFTER INSERT ON route_segment BEGIN INSERT INTO route_segment_rtree "
             "VALUES(new._id, new.posn_lat, new.posn_lat, new.posn_lon, new.posn_lon); UPDATE "
             "route_segment SET traveled_tod = 27000, traveled_time = 1, travel_count = 5; END"});
    }

    // The block is settled only when the tile is written, so it is read back from tile 1 for the
    // recipe of the stable ids.
    std::uint32_t BlockOf(char node) {
        MDB_work_area_type tile;
        MDB_rte_nod_wa_type map;
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type info{.node_id = Node(node)};
        EXPECT_EQ(Status_t::Ok, MDB_open(tile, "1", "", mLand.host));
        EXPECT_EQ(Status_t::Ok, MDB_open_rte_nod_work_area(tile, map, true));
        EXPECT_EQ(Status_t::Ok, MDB_get_node_info(map, block, info));
        return info.blk_id;
    }

    static constexpr date_type cDate{5, 1, 2020};
    static constexpr time_type cTime{7, 30, 0};

    std::uint32_t Node(char name) { return mLand.ids["1"].nodes.at({name}); }
    std::uint32_t Link(const std::string& name) { return mLand.ids["1"].links.at(name); }

    // From A to B it is about 2 * 1020 = 2040 over N and 2 * 1044 = 2088 over S, so a small
    // preference turns the route to S. The toll lies on the shorter way, where avoiding it changes
    // the result.
    Land_t mLand{R"(
        tile 1 id=1 format=2
        level 0
        node W 0,0
        node A 500,0
        node N 1500,200
        node S 1500,-300
        node B 2500,0
        node E 3000,0
        road 6 W A
        road 6 A N one-way
        road 6 N B toll
        road 6 A S name=AS
        road 6 S B name=SB
        road 6 B E)"};
};

TEST_F(TwoWays, ATrailIsFollowed) {
    // The defaults supply what both rows share: trail 5 on map 1, at the position of S, since -300
    // * 256 = -76800 and 1500 * 256 = 384000.
    std::vector<std::string> statements = {
        "CREATE TABLE trail_segs(trail_id DEFAULT 5, org_pnt_lat DEFAULT -76800, org_pnt_lon "
        "DEFAULT 384000, map_id DEFAULT 1, link_id, org_node_id, dst_node_id)"};
    // Both segments start from S, so the one on AS points against the direction of travel; the
    // trail has to be followed all the same.
    for (const auto& [link, end] : {std::pair{"AS", 'A'}, {"SB", 'B'}}) {
        statements.push_back("INSERT INTO trail_segs(link_id, org_node_id, dst_node_id) VALUES(" +
                             std::to_string(Link(link)) + ", " + std::to_string(Node('S')) + ", " +
                             std::to_string(Node(end)) + ")");
    }
    AddDatabase(13, statements);
    EXPECT_EQ("ASB", Way({.trail_id = 5}));
    EXPECT_EQ("ANB", Way({.trail_id = 6}));
}

TEST_F(TwoWays, TheWayThatWasDrivenBeforeIsPreferred) {
    SQL_dbhndl_struct* const db = AddDrivenRoutes("map_id, node_id, from_node_id, link_id");
    const std::uint32_t route = MDB_add_preferred_route(db, {}, Place(3000, 0), cDate, cTime, 10);
    // A link's name gives its ends in the order of travel: for "AS", link[0] is the node that is
    // left and link[1] the one that is reached.
    for (const std::string link : {"AS", "SB"}) {
        ASSERT_EQ(Status_t::Ok,
                  MDB_add_preferred_node_link_segment(db, 1, Node(link[1]), Node(link[0]),
                                                      Link(link), Place(1500, -300), route));
    }
    EXPECT_EQ("ASB", Way({.pref_date = &cDate, .pref_time = &cTime, .spare_flag_b = false}));
    EXPECT_EQ("ANB", Way({}));
}

TEST_F(TwoWays, TheWayThatWasDrivenBeforeIsKnownByItsStableIds) {
    SQL_dbhndl_struct* const db = AddDrivenRoutes("low_ssid, high_ssid_dir");
    const std::uint32_t route = MDB_add_preferred_route(db, {}, Place(3000, 0), cDate, cTime, 10);
    // The file gives the links AS and SB the ids 1005 and 1006. The database gets these ids with
    // no node or link, so the preference can take effect only if the search matches them through
    // this file.
    std::string recipe = "stable S map=1 block=" + std::to_string(BlockOf('S'));
    for (const auto& [link, id] : {std::pair{"AS", 1005}, {"SB", 1006}}) {
        recipe += "\nadjacency link=" + std::to_string(Link(link)) +
                  " from=" + std::to_string(Node(link[0])) +
                  " to=" + std::to_string(Node(link[1])) + " " + std::to_string(id);
        const MDB_ssid_direction_type driven{static_cast<std::uint32_t>(id), 0};
        ASSERT_EQ(Status_t::Ok,
                  MDB_add_preferred_ssid_segment(db, driven, Place(1500, -300), route));
    }
    FolderHost_t files(map_writer::MakeFiles(recipe));
    // The callback captures nothing and gets the host through the data pointer, so `files` has to
    // outlive both calculations. The first request opens the file, and each other one gets
    // NotFound, which leaves it the only one.
    mLand.request.g2s_params = {
        [](MDB_g2s_wa_type& ids, G2sRequest_t request, void* data) {
            return request == G2sRequest_t::First
                       ? MDB_g2s_open_wa(static_cast<FolderHost_t*>(data)->OpenMapFile("S"), ids)
                       : Status_t::NotFound;
        },
        &files};
    EXPECT_EQ("ASB", Way({.pref_date = &cDate, .pref_time = &cTime}));
    EXPECT_EQ("ANB", Way({}));
}

TEST_F(TwoWays, ATraceTellsOfEntriesAndRefusals) {
    using enum TraceEvent_t;
    // Static, because the callback captures nothing. It keeps its contents if the test is repeated
    // in one process, hence the clear() before the first calculation.
    static std::set<TraceEvent_t> events;
    mLand.request.trace_hook = {
        .enabled = true, .refusals = true, .log_cb = [](std::uint32_t code, auto...) {
            events.insert(static_cast<TraceEvent_t>(code));
            return 0L;
        }};
    events.clear();
    // At level 2 a toll adds the link's own cost once more, so N to B counts double and the small
    // gain of the way over N is lost. The set is sorted by code, and ElementsAre depends on that
    // order.
    EXPECT_EQ("ASB", Way({.toll_level = 2}));
    EXPECT_THAT(events, ::testing::ElementsAre(UTurn, Toll));

    mLand.request.trace_hook.open_entries = mLand.request.trace_hook.closed_entries = true;
    // The events of the first calculation are still in the set, so only a superset can be asked
    // for.
    EXPECT_EQ("ANB", Way({}));
    EXPECT_THAT(events, ::testing::IsSupersetOf({OpenEntry, ClosedEntry}));
}

// One winding road, on which the size of a batch decides where the two directions meet.
TEST(Search, ARouteCostsTheSameWhereverTheDirectionsMeet) {
    constexpr int cLinks = 14;
    std::mt19937 random(1);
    std::string recipe = "tile 1 id=1 format=2\nlevel 0\n", roads;
    int east = 0, north = 0;
    for (char node = 'A'; node < 'A' + cLinks; ++node) {
        // The height is 130 where random() % 4 is 3 and 100 otherwise, since 0, 1 and 2 divided by
        // 3 give 0.
        recipe += std::string("node ") + node + At(east, north) +
                  " height0=" + std::to_string(100 + random() % 4 / 3 * 30) + "\n";
        east += 60 + random() % 3 * 100;
        north += (static_cast<int>(random() % 3) - 1) * 150;
        roads += std::string("road 6 ") + node + " " + char(node + 1) +
                 " speed=" + std::to_string(2 + random() % 5) +
                 " class=" + std::to_string(random() % 5) + "\n";
    }
    Land_t land(recipe + "node O" + At(east, north) + " height0=100\n" + roads + R"(
        rule 2 D E group both-ways
        rule 2 K L group both-ways
        rule 28 F G subtype=16 both-ways
        rule 28 G H subtype=16 both-ways
        rule 30 C D both-ways
        rule 30 I J both-ways)");

    using Change_t = void (*)(MDB_rte_cfg_type&);
    const std::pair<const char*, Change_t> cases[] = {
        {"turns", [](auto& cfg) { cfg.turn_factor = 3; }},
        {"changes of class", [](auto& cfg) { cfg.class_change_cost = 20; }},
        {"groups", [](auto& cfg) { cfg.sol_penalty_on = true; }},
        {"zones", [](auto& cfg) { cfg.sol_flag = true; }},
        {"curves", [](auto& cfg) { cfg.curvy_roads = true; }},
        {"hills", [](auto& cfg) { cfg.elevation_mode = elevation_mode::gcHilly; }},
    };
    // The change comes last so that it can override the base, as it does for groups, whose flag is
    // switched off just before. Distances and ramps are the same in each run, so that a case
    // differs from the plain one in a single option.
    const auto cost = [&](Change_t change, std::uint8_t batch) {
        MDB_rte_cfg_type& cfg = land.request.config = {.batch_count = batch};
        MakeExact(cfg);
        cfg.sol_penalty_on = false;
        cfg.group_distances[0] = 100;
        cfg.curvy_ramp = cfg.hilly_ramp = 900;
        change(cfg);
        EXPECT_EQ(Ok, land.request.Calculate({}, Place(east, north)));
        return static_cast<double>(land.request.stats.solution_cost);
    };
    const double plain = cost([](auto&) {}, 1);
    for (const auto& [what, change] : cases) {
        SCOPED_TRACE(what);
        const double first = cost(change, 1);
        // Makes sure that the option costs something on this road; otherwise the comparison below
        // would pass without testing it.
        EXPECT_GT(first, plain + 10);
        for (std::uint8_t batch = 2; batch <= cLinks; ++batch) {
            EXPECT_NEAR(first, cost(change, batch), 2) << +batch;
        }
    }
}

// A straight road of 20 km, and a curvy one that is 2 km longer.
TEST(Search, ACurvyRoadIsTakenWhenItIsWanted) {
    // The curves are marked in both directions, then only along the way of travel, then only
    // against it; the result has to be the same for all three.
    for (const char* const marks : {"rule 30 A C both-ways\nrule 30 C B both-ways",
                                    "rule 30 A C\nrule 30 C B", "rule 30 C A\nrule 30 B C"}) {
        SCOPED_TRACE(marks);
        // A to B is 8400 units, and over C about 2 * 4620 = 9240: 840 more, or 2 km at 2.39 m
        // each.
        Land_t land(std::string(R"(
            tile 1 id=1 format=2
            level 0
            node W 0,0
            node A 500,0
            node C 4700,1925
            node B 8900,0
            node E 9400,0
            road 6 W A
            road 6 A B
            road 6 A C
            road 6 C B
            road 6 B E
            )") + marks);
        for (const auto& [wantsCurves, way] : {std::pair(true, "ACB"), {false, "AB"}}) {
            land.request.config = {.curvy_roads = wantsCurves};
            EXPECT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(9300, 0)));
            EXPECT_EQ(way, land.Nodes());
        }
    }
}

//      R--T        All roads are curvy but the straight one from Q on.
//       \/
//  P-----Q------------F--E
//
// Only a leg that had no curvy road behind it at Q would gain by the ring over R and T.
TEST(Search, ALegThatBeginsOnACurvyRoadPassesItsStartOnce) {
    // The ring is about 539 + 400 + 539 = 1478 units long, and a route that went round it would
    // read "QRTQF".
    Land_t land(R"(
        tile 1 id=1 format=2
        level 0
        node P 0,0
        node Q 1000,0
        node R 800,500
        node T 1200,500
        node F 9000,0
        node E 9500,0
        road 6 P Q
        road 6 Q R
        road 6 R T
        road 6 T Q
        road 6 Q F
        road 6 F E
        rule 30 P Q both-ways
        rule 30 Q R both-ways
        rule 30 R T both-ways
        rule 30 T Q both-ways)");
    for (const CostType_t type : {CostType_t::Distance, CostType_t::Time}) {
        land.request.config = {.cost_type = type, .curvy_roads = true};
        for (const int start : {100, 900}) {
            EXPECT_EQ(Ok, land.request.Calculate(Place(start, 0), Place(9300, 0)));
            EXPECT_EQ("QF", land.Nodes()) << start;
        }
    }
}

// Long roads side by side, and few between them. Unlike in a grid, there are few open entries and
// long paths behind them, of which pruning can take most.
TEST(Search, PrunedPathsAreRebuiltWithTheirVias) {
    // Rungs join neighbouring roads at every 40th column from 0 to 240, so at seven columns;
    // between them a path has 40 links without a choice.
    constexpr int cRoads = 12, cLength = 240, cRungsApart = 40, cBlock = 100;
    std::mt19937 random(1);
    std::string recipe = "tile 1 id=1\nlevel 1 bits=18 inherited\nregion\nlevel 0\n";
    for (int x = 0; x <= cLength; ++x) {
        recipe += x % 10 == 0 ? "region\n" : "";
        for (int y = 0; y < cRoads; ++y) {
            const std::string road =
                "road 6 speed=" + std::to_string(2 + random() % 5) + At(x * cBlock, y * cBlock);
            recipe += x < cLength ? road + At((x + 1) * cBlock, y * cBlock) + "\n" : "";
            recipe +=
                x % cRungsApart == 0 && y > 0 ? road + At(x * cBlock, (y - 1) * cBlock) + "\n" : "";
        }
    }
    Land_t land(recipe);
    RouteRequest_t& request = land.request;
    // The loop below ends with the first result other than Ok, so a buffer that is too small must
    // not be made good by a retry.
    const auto calculate = [&](std::size_t size) {
        request.SetBufferSize(size);
        request.allow_level_memory_retry = false;
        MakeExact(request.config = {});
        return request.Calculate({}, Place(cLength * cBlock, 0));
    };

    // Both lie halfway between two crossings, on the roads at 300 and 500, so a rebuilt path has
    // to keep points that are not nodes.
    const MDB_rte_shape_point_type vias[] = {{Place(2050, 300), 0}, {Place(21050, 500), 1000}};
    for (const std::size_t viaCount : {0, 2}) {
        request.via_points = std::span(vias).first(viaCount);
        ASSERT_EQ(Ok, calculate(2 << 20));
        const std::uint32_t least = request.route->total_time;
        std::uint32_t mostGaps = 0;
        // Each round has three quarters of the memory of the last, as in 250000, 187500, 140625,
        // until a calculation fails.
        for (std::size_t size = viaCount == 0 ? 250000 : 480000; calculate(size) == Ok;
             size = size * 3 / 4) {
            SCOPED_TRACE(::testing::Message() << viaCount << " vias, " << size << " bytes");
            EXPECT_NEAR(least, request.route->total_time, least / 100);
            EXPECT_EQ(viaCount, request.route->shape_match_len);
            // Adjacent nodes must be exactly one block apart, 100 * 256 = 25600 in latitude and
            // longitude together. If a gap were filled with a node left out or doubled, a pair at
            // another distance would turn up here.
            EXPECT_EQ(request.Nodes().end(),
                      std::ranges::adjacent_find(request.Nodes(), [](auto& a, auto& b) {
                          return std::abs(a.position.lat - b.position.lat) +
                                     std::abs(a.position.lon - b.position.lon) !=
                                 cBlock * 256;
                      }));
            mostGaps = std::max<std::uint32_t>(mostGaps, request.stats.gap_searches);
        }
        // Proves that some run had at least two gaps to fill. If the first size already failed,
        // mostGaps would still be 0 and the test could not pass unnoticed.
        EXPECT_GE(mostGaps, 2U);
    }
}

}  // namespace
}  // namespace unt
