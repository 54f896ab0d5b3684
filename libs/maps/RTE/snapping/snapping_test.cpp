/*
 * Checks where MDB_get_nrst_nodes puts a position in small towns written out as text, and towards
 * which nodes the goal may be left. Snapper_t runs one snap and returns a short string, while its
 * members keep the full goal and line until the next call, so a test reads them right after Snap.
 * Distances in a goal are in map units, 256 to one step of At. The last tests ask about round
 * regions on two maps, and repeat a row of searches with small pages and damaged files.
 */
#include "RTE/snapping/snapping.h"

#include <gtest/gtest.h>

#include "RTE/snapping/fuzzy_regions.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/nearest/areas.h"
#include "UNT/nearest/crossings.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/points.h"
#include "UNT/nearest/testing.h"
#include "UNT/road/start_info.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using Start_t = MDB_rte_start_info_type;

// A heading is one byte, clockwise from north, so 255 lies just west of north.
constexpr std::uint8_t cNorth = 0, cEast = 64, cSouth = 128, cWest = 192;

// The town is itself the work area that is searched. Each snap uses the member `cfg`, so a test
// changes the rush hour or the treatment of access by writing to `town.cfg`.
struct Snapper_t : Town_t {
    using Town_t::Town_t;

    // "ROAD A<>B": its nodes, and towards which of them it may be left.
    std::string Snap(Start_t start) {
        const Unchanged_t unchanged(*this);
        MDB_uline_type line;
        // Without a radius a start gets 5000 metres. An `rte_cfg` set by a test would be replaced
        // in the next line.
        start.max_dist = start.max_dist != 0 ? start.max_dist : 5000;
        start.rte_cfg = &cfg;
        if (const Status_t status = MDB_get_nrst_nodes(*this, start, line, gcAll, nearest, goal);
            status != Ok) {
            return "!" + std::to_string(static_cast<int>(status));
        }
        // "R A<>B" may be left both ways. "R ->B" may be left towards B alone, and its "-" stands
        // for a node that was set to gcNone. A node without a name shows as "?".
        return LinkName(goal.net_ofs) + " " + NodeName(goal.node_a) +
               (goal.goal_flags & goal_flag::gcTowardsA ? "<" : "") +
               (goal.goal_flags & goal_flag::gcTowardsB ? ">" : "") + NodeName(goal.node_b);
    }

    MDB_rte_cfg_type cfg;
    MDB_nrst_linfo_type nearest;
    MDB_rte_goal_type goal;
};

// Node B splits the road into two stretches. A goal has to name the nodes of the stretch it lies
// on, not the ends of the road.
TEST(Snapping, LiesBetweenTwoNodesOrOnOne) {
    for (const char* form : gcGraphForms) {
        SCOPED_TRACE(form);
        Snapper_t town(form, R"(node A 0,0
            node B 100,0
            node C 200,100
            road 5 name=R class=2 speed=3 rush=1,5 lines=1,3 marks=3 A 50,0 B 200,0 C)");
        const MDB_rte_goal_type& goal = town.goal;
        // The nearest point is 70,0: 70 steps back to A, 30 on to B, and 4 * 256 = 1024 units from
        // the position to the road.
        EXPECT_EQ("R A<>B", town.Snap({.posn = At(70, 4)}));
        EXPECT_EQ(0, goal.posn.lat);
        EXPECT_NEAR(70 * 256, goal.posn.lon, 1);
        EXPECT_NEAR(70 * 256, goal.dist_a, 4);
        EXPECT_NEAR(30 * 256, goal.dist_b, 4);
        EXPECT_EQ(std::tuple(5u, 2, 3, 1024u),
                  std::tuple(goal.line_type, +goal.Level(), +Bits(goal.goal_flags, 12, 3),
                             goal.snap_dist));

        // The second value of rush=1,5 now replaces speed=3. The flags hold the speed once for
        // each direction, so it can be read at bit 19 as well as at bit 12.
        town.cfg.rush_hour = 2;
        EXPECT_EQ("R B<>C", town.Snap({.posn = At(204, 30)}));
        // From B the road runs 100 steps east and 30 north, which makes 130. With the 100 from A
        // to B the goal is 230 along the road.
        EXPECT_NEAR(130 * 256, goal.dist_a, 4);
        EXPECT_NEAR(230 * 256, goal.link_dist, 6);
        EXPECT_NEAR(cWest, goal.angle_a, 1);
        // The angles are those on arrival at the node. North may come out as 255, which is -1 as a
        // signed byte and so near 0.
        EXPECT_NEAR(cNorth, static_cast<std::int8_t>(goal.angle_b), 1);
        EXPECT_EQ(std::tuple(1, 2, 5u),
                  std::tuple(+goal.nodes_before, +goal.node_b_ndx, Bits(goal.goal_flags, 19, 3)));

        // A gap of 321 is within the 383 units of cOntoNodeWithin and 428 is not, so only the
        // first goal moves onto B. Bit 10 tells of the move.
        EXPECT_EQ("R ->B", town.Snap({.posn = {9, At(100, 0).lon - 321}}));
        EXPECT_EQ(std::tuple(At(100, 0), 0u, true),
                  std::tuple(goal.posn, goal.dist_b, Bit(goal.goal_flags, 10)));
        EXPECT_EQ("R A<>B", town.Snap({.posn = {9, At(100, 0).lon - 428}}));
        // West of A the nearest point of the road is A itself. The goal is on the node without
        // having been moved, so bit 10 stays clear.
        EXPECT_EQ("R A<-", town.Snap({.posn = At(-9, 0)}));
        EXPECT_FALSE(Bit(goal.goal_flags, 10));
        EXPECT_EQ("R A<>B", town.Snap({.posn = At(-9, 0), .no_node_snap = true}));
    }
}

// The node where a closed link ends is also the one where it starts. Taking the node's first place
// on the link would give the wrong length and angle for the last stretch.
TEST(Snapping, TheLastStretchOfAClosedLinkEndsAtItsFirstNode) {
    for (const char* form : gcGraphForms) {
        SCOPED_TRACE(form);
        Snapper_t town(form, R"(node A 0,0
            node B 400,400
            node E 5000,0
            road 6 name=ring A 400,0 B 0,400 A
            road 6 name=loop E 5400,0 5400,400 5000,400 E)");
        const MDB_rte_goal_type& goal = town.goal;
        // From 0,150 it is 250 + 400 = 650 back to B by the corner at 0,400, and 150 on to A.
        EXPECT_EQ("ring B<>A", town.Snap({.posn = At(-4, 150)}));
        EXPECT_NEAR(650 * 256, goal.dist_a, 16);
        EXPECT_NEAR(150 * 256, goal.dist_b, 16);
        EXPECT_NEAR(cEast, goal.angle_a, 1);
        EXPECT_NEAR(cSouth, goal.angle_b, 1);

        // Both nodes are E, so only distances and angles tell the directions apart: 100 + 400 back
        // to the start, 300 + 400 + 400 on to the end.
        EXPECT_EQ("loop E<>E", town.Snap({.posn = At(5404, 100)}));
        EXPECT_NEAR(500 * 256, goal.dist_a, 16);
        EXPECT_NEAR(1100 * 256, goal.dist_b, 16);
        EXPECT_NEAR(cWest, goal.angle_a, 1);
        EXPECT_NEAR(cSouth, goal.angle_b, 1);
    }
}

// Both roads join A and B, so a rule looked up by its nodes alone would close a direction of the
// bow too.
TEST(Snapping, ARuleOfAnotherRoadBetweenTheSameNodesDoesNotCount) {
    for (const char* form : gcGraphForms) {
        SCOPED_TRACE(form);
        Snapper_t town(form, R"(node A 0,0
            node B 400,0
            road 6 name=straight A B
            road 6 name=bow A 200,300 B
            rule 3 A B over=straight)");
        EXPECT_EQ("straight A>B",
                  town.Snap({.posn = At(200, 0), .snap_flag = true, .road_only = true}));
        EXPECT_EQ("bow A<>B",
                  town.Snap({.posn = At(200, 300), .snap_flag = true, .road_only = true}));
    }
}

TEST(Snapping, CirclesGrowAndMissNoCorner) {
    Snapper_t town("", "road 6 name=R 146,146 150,146");  // 350 m north and east
    // The near end is 350 m away on each axis, which is about 495 m in a straight line. A square
    // of 400 m holds it, but the circle does not.
    EXPECT_EQ("!3", town.Snap({.max_dist = 400}));
    // The largest radius must not wrap when metres become map units. The goal falls on the near
    // end, so the other node is dropped.
    for (const std::uint32_t metres : {2000u, 0xFFFFFFFF}) {
        EXPECT_EQ("R ?<-", town.Snap({.max_dist = metres}));
    }
    EXPECT_EQ("!3", town.Snap({.posn = At(146, 1000), .max_dist = 1000}));
    EXPECT_EQ("R ?<-", town.Snap({.posn = At(146, 30000), .max_dist = 0xFFFFFFFF}));
}

// Each step adds a demand or changes the configuration, and the road that is taken shows which
// demand was dropped.
TEST(Snapping, AccessAndHeadingGiveWayInThatOrder) {
    for (const char* form : gcGraphForms) {
        SCOPED_TRACE(form);
        Snapper_t town(form, R"(road 6 name=CLOSED access=0x3CF -90,5 90,5
            road 6 name=ONEWAY one-way -90,10 90,10
            road 6 name=ACROSS access=0x3CF 20,-90 20,-9
            road 6 name=LANE access=0x1F1 -90,5000 90,5000)");
        Start_t start{.snap_flag = true, .road_only = true};
        // CLOSED is nearest, at 5 steps, and is taken because access is not asked for. `access_ok`
        // is worked out all the same.
        EXPECT_EQ("CLOSED ?<>?", town.Snap(start));
        EXPECT_FALSE(town.goal.access_ok);
        start.check_access = true;
        EXPECT_EQ("ONEWAY ?>?", town.Snap(start));
        EXPECT_TRUE(town.goal.access_ok);
        start.use_heading = true;
        start.no_node_snap = true;
        // 48 off east is the widest angle that passes. Heading west, only the closed road has a
        // fitting direction. Heading south is square to both CLOSED and ONEWAY, which leaves
        // ACROSS, towards its southern node.
        for (const auto& [heading, goal] :
             {std::pair{cEast + 48, "ONEWAY ?>?"}, {cWest, "CLOSED ?<?"}, {cSouth, "ACROSS ?<?"}}) {
            start.heading = heading;
            EXPECT_EQ(goal, town.Snap(start)) << heading;
        }
        // The heading is still south while this road runs east, so here both access and heading
        // were dropped.
        start.posn = At(0, 5000);
        EXPECT_EQ("LANE ?<>?", town.Snap(start));
        EXPECT_FALSE(town.goal.access_ok);
        town.cfg.avoid_carpool = false;
        town.Snap(start);
        EXPECT_TRUE(town.goal.access_ok);

        // A relaxed configuration minds access only at a start. This goal is none, so the closed
        // road wins again by distance.
        town.cfg.cfg_snap_relax = true;
        EXPECT_EQ("CLOSED ?<>?", town.Snap({.check_access = true}));
    }
}

TEST(Snapping, TheCallerMayNameTheRoad) {
    Snapper_t town("", R"(node N 90,-3
        road 6 name=NEAR label=ASH -90,2 90,2
        road 6 name=OAK label=OAK -90,-3 0,-4 N
        road 6 name=ELM label=ELM -90,5 90,5)");
    const auto roadOf = [&](const Start_t& start) { return town.Snap(start).substr(0, 3); };
    // OAK is over 3 steps away and NEAR only 2, so the label decides. The goal then reports a
    // distance of 1, not the measured one.
    EXPECT_EQ("OAK", roadOf({.pref_label = town.Header("OAK").lbl[0].lbl_ref}));
    EXPECT_EQ(1u, town.goal.snap_dist);
    // A copy, since the next Snap writes to `town.nearest` again.
    const MDB_nrst_linfo_type oak = town.nearest;
    // A label has its limits: ELM, at 5 steps, still loses to NEAR. The street name or the link
    // itself does bring it up.
    EXPECT_EQ("NEA", roadOf({.pref_label = town.Header("ELM").lbl[0].lbl_ref}));
    EXPECT_EQ("ELM", roadOf({.street_name = L"Elm Street"}));
    const MapLink_t link{1, town.Link("ELM")};
    EXPECT_EQ("ELM", roadOf({.link_ref = &link}));
    const std::uint32_t node = town.Node("N");
    // With the line given, the node picks the segment: number 1 runs from 0,-4 to N.
    EXPECT_EQ("OAK", roadOf({.given_linfo = &oak, .node_ref = &node}));
    EXPECT_EQ(std::pair(1, At(0, -4)), std::pair(+town.goal.seg_ndx, town.goal.seg_start));
}

// The same position south of the road gives opposite directions with and without `snap_flag`. On
// the line itself there is no side, so both directions stay.
TEST(Snapping, TheSideOfTheRoadMayMatter) {
    Snapper_t town("", "road 6 name=R guidance=1,80 -90,0 90,0");
    EXPECT_EQ("R ?<?", town.Snap({.posn = At(0, -5), .side_value = gcNone}));
    EXPECT_EQ("R ?>?", town.Snap({.posn = At(0, 5), .side_value = gcNone}));
    EXPECT_EQ("R ?>?", town.Snap({.posn = At(0, -5), .snap_flag = true, .side_value = gcNone}));
    EXPECT_EQ("R ?<>?", town.Snap({.posn = At(0, 0), .side_value = gcNone}));
    // A number adds to the cost of the direction across the road and forbids nothing. 999 is
    // capped at 255 to fit the byte, and the other direction keeps 0.
    EXPECT_EQ("R ?<>?", town.Snap({.posn = At(0, -5), .side_value = 999}));
    EXPECT_EQ(std::pair(0, 255), std::pair(+town.goal.side_val_a, +town.goal.side_val_b));
}

TEST(Snapping, FuzzyRegions) {
    FolderHost_t host(map_writer::MakeFiles(R"(tile A id=1
        road 6 -200,10 200,10
        road 3 class=2 -200,90 200,90
        road 2 class=3 access=0x80 -200,20 200,20
        road 1 class=4 90,90 99,99
        tile B id=2
        road 1 class=4 -200,-50 200,-50)"));
    std::array<MDB_rte_map_info_type, 2> maps;
    for (const int i : {0, 1}) {
        maps[i] = {i == 1, &host, i == 1 ? "B" : "A", {}};
        maps[i].info.map_id = i + 1;
    }
    MDB_rte_cfg_type cfg;
    MDB_uline_type line;
    const auto judge = [&](int radius, bool skipBaseMaps) {
        bool found = false;
        // Starts above the levels used here, so a search that finds no road and leaves the value
        // alone would be noticed.
        std::uint8_t highest = 9;
        const MDB_rte_shape_point_type region{At(0, 0), radius * 256};
        // An empty region is a failure to the first question, but simply level 0 to the second.
        EXPECT_EQ(radius > 0 ? Ok : Failure, mdb_does_fuzzy_region_contain_roads(
                                                 maps, cfg, skipBaseMaps, line, region, found));
        EXPECT_EQ(Ok, mdb_est_max_rte_lvl_in_fuzzy_region(maps, cfg, skipBaseMaps, line, region,
                                                          highest));
        return std::pair(found, +highest);
    };
    EXPECT_EQ(std::pair(false, 0), judge(0, false));
    // Radius 9 ends short of the road at 10. Radius 30 also reaches the class 3 road at 20, whose
    // access keeps it from raising the level.
    EXPECT_EQ(std::pair(false, 0), judge(9, false));
    EXPECT_EQ(std::pair(true, 0), judge(30, false));
    // The road at 90 gives 2. The class 4 road from 90,90 is inside the square but about 127 from
    // the centre. Only the base map, with its road at -50, gives 4.
    EXPECT_EQ(std::pair(true, 2), judge(100, true));
    EXPECT_EQ(std::pair(true, 4), judge(100, false));
    cfg.road_class_levels[road_category::gcInterstate] = avoidance::gcAvoidStrongly;
    EXPECT_EQ(std::pair(true, 2), judge(100, false));
}

// The status of every search, and a number from its result.
std::vector<std::pair<Status_t, std::uint32_t>> SearchEverything(const NamedFiles_t& files,
                                                                 unsigned page) {
    FolderHost_t host(files, page);
    MDB_work_area_type wa;
    std::vector<std::pair<Status_t, std::uint32_t>> found;
    // The number comes by reference because the order in which arguments are evaluated is not
    // fixed. It is read inside the call, after the search has filled it. A number of another type
    // would be converted first, perhaps before the search ran.
    const auto note = [&](Status_t status, const std::uint32_t& number) {
        found.emplace_back(status, number);
    };
    if (MDB_open(wa, "T", "", host) != Ok) {
        return found;
    }
    const Unchanged_t unchanged(wa);
    const MDB_rte_cfg_type cfg;
    MDB_uline_type line, other;
    MDB_nrst_linfo_type nearest;
    MDB_nrst_adrs_type address;
    MDB_rte_goal_type goal;
    MDB_nrst_xinfo_type crossing;
    MDB_upnt_type point;
    MDB_nrst_pinfo_type best;
    const scposn_type here = At(70, 4);
    note(MDB_get_nrst_lines(wa, here, line, gcAll, {&nearest, 1}, &address),
         address.side[0].city_idx);
    for (const std::uint8_t kind : {1, 3}) {
        const Start_t start{.posn = here,
                            .max_dist = 3000,
                            .pref_label = 1,
                            .road_only = true,
                            .check_access = true,
                            .rte_cfg = &cfg,
                            .street_name = L"ELM",
                            .dest_type = kind};
        note(MDB_get_nrst_nodes(wa, start, line, gcAll, nearest, goal), goal.dist_a);
    }
    note(MDB_get_nrst_xlines(wa, here, line, other, gcAll, crossing, 5,
                             CrossingMode_t::InsideSegments),
         crossing.dist);
    note(MDB_get_nrst_clip_poly(wa, here, line.shape, gcAll), line.shape.feature_ref);
    note(MDB_get_nrst_areas(wa, here, line.shape, gcAll | gcByDistance, {&best.pnt_ref, 1}),
         best.pnt_ref);
    const MDB_nrst_pnt_input_type input{
        .kind = PointSearch_t::Name, .need_phone = true, .pattern = "IN", .partial = true};
    note(MDB_get_nrst_pnts(wa, here, point, {&best, 1}, &input), best.dist);
    const MDB_rte_map_info_type map{false, &host, "T", {}};
    bool hasRoads = false;
    note(mdb_does_fuzzy_region_contain_roads({&map, 1}, cfg, false, line, {here, 9000}, hasRoads),
         0);
    return found;
}

TEST(Snapping, EverySearchBearsSmallPagesAndDamage) {
    for (const std::string format : {"format=1", "format=2"}) {
        const auto files = map_writer::MakeFiles("tile T " + format + R"(
            town A
            road 6 name=R label=SR-9 label2=ELM next=R numbers=1-9/2-8,11-19/ towns=1 0,0 50,0 100,0
            road 7 one-way 50,0 50,50
            road 48 60,9 80,9
            area 75 -9,-9 200,-9 50,99
            point 0x10B label=WIRT aliases=4:INN phone=1 60,5)");
        const auto sound = SearchEverything(files, 4096);
        // One entry for each search, and all must succeed on sound files. A search added above
        // changes the 8.
        EXPECT_EQ(8, std::ranges::count(sound, Ok, &std::pair<Status_t, std::uint32_t>::first));
        // With tiny pages a record has to be read in pieces, yet the results must be the same.
        for (const unsigned page : {1, 3, 512}) {
            EXPECT_EQ(sound, SearchEverything(files, page));
        }
        // The results are ignored here: on damaged files the searches need only return.
        ForEachDamagedFile(files,
                           [](const NamedFiles_t& damaged) { SearchEverything(damaged, 512); },
                           {.cuts = 40, .mutations = 300, .places = {}});
    }
}

}  // namespace
}  // namespace unt
