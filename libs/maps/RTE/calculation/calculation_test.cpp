/*
 * Tests route calculation from request to finished route on small maps, most of them written as
 * text recipes with distances in recipe units of about 2.3887 m. A typical test builds the map,
 * fills in the request's config, calls Calculate, and then checks the code, the nodes passed, the
 * length and what was recorded about the search. State stays in the request between calls: the
 * route lies in its buffer, and the config is rewritten by the calculation, so tests that
 * calculate again usually reset the config first. Callbacks here are lambdas without captures, so
 * what they record or return is kept in static variables.
 */
#include "RTE/calculation/calculation.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <vector>

#include "RTE/assembly/route_chain.h"
#include "RTE/calculation/preparation.h"
#include "RTE/calculation/relaxing.h"
#include "RTE/calculation/testing.h"
#include "RTE/existing/testing.h"
#include "RTE/records/money.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/road_types.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using namespace testing;
using ::testing::ElementsAre;
using enum RouteCode_t;

//     G  H
//     |  |
//  A--B--C--D--E    one link from A to D, and one on to E
//           |
//           F
const std::string gcStreet = R"(
    tile 1 id=1 format=2
    level 0
    node A 0,0
    node B 400,0
    node C 800,0
    node D 1200,0
    node E 1600,0
    node F 1200,-400
    node G 400,400
    node H 800,400
    road 6 A B C D name=main
    road 6 D E name=east speed=4
    road 6 D F
    road 6 B G
    road 6 C H
)";
// West lies between A and B, east between D and E, 1400 units apart along the road, which makes
// 1400 * 2.3887 = 3344 m. Both are 2 units north of it, so snapping has a distance to report.
constexpr scposn_type gcWest = Place(100, 2), gcEast = Place(1500, 2);

// The trip runs over two links, main and east. Length and time are checked as sums over both, with
// the part of the first link before the start and the part of the second beyond the goal left out.
TEST(Calculation, MergesWhatStaysOnALinkAndSumsItUp) {
    Land_t land(gcStreet);
    MakeExact(land.request.config);
    land.request.config.compact_flag = true;
    ASSERT_EQ(Ok, land.request.Calculate(gcWest, gcEast));
    EXPECT_EQ("BCD", land.Nodes());
    // This is a copy because route points to the start of the request's buffer, and the next
    // Calculate writes its own route there.
    const MDB_rte_type whole = *land.request.route;
    // 1100 units at 11.1 m/s, and 300 at 20.1 m/s.
    EXPECT_NEAR(3344, whole.total_distance, 6);
    EXPECT_NEAR(237 + 36, whole.total_time, 3);
    // The route begins at the first byte of the buffer. Its size is a head of 144 bytes and 52 for
    // each of the three nodes, 300 in total.
    EXPECT_EQ(land.request.buffer.data(), reinterpret_cast<std::byte*>(land.request.route));
    EXPECT_EQ(144 + 3 * 52, land.request.route_size);
    // Snap distances are in 256ths of a recipe unit, so the 2 units between the start and the road
    // give 512.
    EXPECT_EQ(512, land.request.start_snap_dist);
    EXPECT_EQ(Place(1200, 0), land.request.Nodes().back().position);
    EXPECT_EQ(land.ids["1"].links["east"], land.request.Nodes().back().link_id);
    // A calculation has to close the files it opened. Other tests repeat this check after failures
    // and after routes through several maps.
    EXPECT_EQ(0, land.host.OpenFiles());

    // The searches meet at one of the nodes, which is kept.
    land.request.config = {};
    MakeExact(land.request.config);
    ASSERT_EQ(Ok, land.request.Calculate(gcWest, gcEast));
    EXPECT_THAT(land.Nodes(), ::testing::AnyOf("BD", "BCD"));
    EXPECT_NEAR(whole.total_distance, land.request.route->total_distance, 1);
    // The flag tells which way a link is travelled. What it says for this road is not fixed here,
    // just that it changes when start and goal are exchanged. It is read before the second call
    // overwrites the nodes.
    const bool eastward = MDB_get_route_node_link_direction(land.request.Nodes()[0].flags);
    ASSERT_EQ(Ok, land.request.Calculate(gcEast, gcWest));
    EXPECT_NE(eastward, MDB_get_route_node_link_direction(land.request.Nodes()[0].flags));
}

TEST(Calculation, ALongRoadBecomesFewEntriesButKeepsItsViasAndChangesOfSpeed) {
    std::string recipe = "tile 1 id=1 format=2\nlevel 0\n", road = "road 6";
    // Twenty nodes A to T stand 100 units apart. The stub of 50 units at each makes it a junction,
    // so an unmerged route would list every one between the ends.
    for (char name = 'A'; name <= 'T'; ++name) {
        const std::string east = std::to_string((name - 'A') * 100);
        recipe += std::string("node ") + name + " " + east + ",0\n";
        recipe += std::string("road 6 ") + name + " " + east + ",50\n";
        road += std::string(" ") + name;
    }
    Land_t land(recipe + road + "\nrule 8 P Q speed=20");
    // Both vias lie between E at 400 and F at 500, so they fall on the same stretch. They share
    // one entry in shape_match below, and its value is 2.
    const MDB_rte_shape_point_type vias[] = {{Place(450, 1), 0}, {Place(460, 3), 1000}};
    land.request.via_points = vias;
    ASSERT_EQ(Ok, land.request.Calculate(Place(50, 0), Place(1850, 0)));
    // The ends lie in A-B and S-T, so B and S come first and last. E has to stay because the vias
    // follow it, and P and Q because the speed changes there. The optional letters leave room for
    // one more node, such as the one where the two searches meet.
    EXPECT_THAT(land.Nodes(), ::testing::MatchesRegex("B.?E.?PQR?S"));
    const MDB_rte_type& route = *land.request.route;
    EXPECT_THAT(std::span(route.shape_match, route.shape_match_len), ElementsAre(2));
    EXPECT_NEAR(1800 * 2.3887, route.total_distance, 12);
}

TEST(Calculation, PassesAViaAtAJunction) {
    Land_t land(gcStreet);
    // The vias stand exactly on B, one unit beyond it, on C and on D. None of them may cause a
    // detour or a turn back, so the length stays that of the plain trip.
    for (const int east : {400, 401, 800, 1200}) {
        const MDB_rte_shape_point_type vias[] = {{Place(east, 0), 0}};
        land.request.via_points = vias;
        land.request.config = {};
        ASSERT_EQ(Ok, land.request.Calculate(gcWest, gcEast)) << east;
        EXPECT_EQ(0, land.request.relaxed_avoids);
        EXPECT_NEAR(1400 * 2.3887, land.request.route->total_distance, 12);
    }
}

// Each case spoils one thing in a request that would otherwise succeed, and the codes must tell
// the causes apart. Sixty-two vias are accepted and sixty-three refused. A buffer of 500 bytes is
// Full, while 15000 fails as OutOfMemory.
TEST(Calculation, TellsWhatIsWrongWithARequest) {
    using Change_t = void (*)(RouteRequest_t&);
    // These are static because the cases are plain function pointers, whose lambdas can't capture,
    // and because via_points is a span that doesn't own its points.
    static const std::vector<MDB_rte_shape_point_type> many(63, {Place(600, 0), 0});
    // The first point is 5000 units from its nearest road. The second is 300 units off, which is
    // 76800 in 256ths, far more than the 999 given with it.
    static constexpr MDB_rte_shape_point_type far[] = {{Place(0, 5000), 0}, {Place(0, 300), 999}};
    const std::pair<Change_t, RouteCode_t> cases[] = {
        {[](auto& r) { r.start_info.max_dist = 0; }, Failure},
        {[](auto& r) { r.map_enum_user = nullptr; }, Failure},
        {[](auto& r) { r.buffer = {}; }, Failure},
        {[](auto& r) { r.via_points = many; }, Failure},
        {[](auto& r) { r.via_points = std::span(many).first(62); }, Ok},
        {[](auto& r) { r.notify_cb = [](auto...) { return false; }; }, Failure},
        {[](auto& r) { r.SetBufferSize(500); }, Full},
        {[](auto& r) { r.SetBufferSize(15000); }, OutOfMemory},
        {[](auto& r) { r.start_info.posn = Place(0, 5000); }, NoRoadAtStart},
        {[](auto& r) { r.goal_posn = Place(0, 5000); }, NoRoadAtDestination},
        {[](auto& r) {
             r.via_points = {&far[0], 1};
         },
         NoRoadAtVia},
        {[](auto& r) {
             r.via_points = {&far[1], 1};
         },
         NoRoadAtVia},
    };
    for (int number = 0; const auto& [change, code] : cases) {
        SCOPED_TRACE(number++);
        Land_t land(gcStreet);
        const Vignette_t vignette;
        land.request.config = {.vignettes = &vignette, .vignette_count = 1};
        land.request.start_info.posn = gcWest;
        land.request.goal_posn = gcEast;
        // The change comes after the usual ends and config are set, so that a case can replace
        // them. For the same reason MDB_calc_route is called directly, and not through Calculate,
        // which takes the ends as arguments.
        change(land.request);
        EXPECT_EQ(code, MDB_calc_route(land.request));
        // The route pointer must agree with the code: null after a failure, set after success.
        EXPECT_EQ(code == Ok, land.request.route != nullptr);
        // The caller's vignettes must no longer be referred to after the call, whichever code it
        // returns.
        EXPECT_EQ(nullptr, land.request.config.vignettes);
        EXPECT_EQ(0, land.host.OpenFiles());
    }
}

// Levels below 255 matter by their differences. In {128, 128, 128, 255} the three equal ones drop
// to 0 and the 255 stays. Four times 255 would leave no road at all, so it becomes four zeros,
// while {200, 128, 128, 128} is kept, since it still prefers some roads to others.
TEST(Calculation, AvoidingAllRoadsAlikeIsAvoidingNone) {
    using Levels_t = std::array<std::uint8_t, 4>;
    Land_t land(gcStreet);
    for (const auto& [given, used] :
         {std::pair<Levels_t, Levels_t>{{128, 128, 128, 128}, {0, 0, 0, 0}},
          {{128, 128, 128, 255}, {0, 0, 0, 255}},
          {{255, 255, 255, 255}, {0, 0, 0, 0}},
          {{200, 128, 128, 128}, {200, 128, 128, 128}}}) {
        land.request.config = {.road_class_levels = given};
        EXPECT_EQ(Ok, land.request.Calculate(gcWest, gcEast));
        // The levels that were used are read back from the config, which Calculate has rewritten.
        EXPECT_EQ(used, land.request.config.road_class_levels);
    }
}

// A wish to avoid something limits how high the search may climb, and the limit depends on the
// wish and on the length of the trip. With toll_level 2 it is level 2 for 150 km and 3 for 250 km,
// and without wishes the 5 that was asked for remains.
TEST(Calculation, StaysBelowTheLevelsThatAreMadeOfWhatItAvoids) {
    Land_t land(R"(
        tile 1 id=1
        level 0
        region
        road 2 0,0 1000,0
        road 2 1000,0 30000,0
        road 2 30000,0 60000,0
        region
        road 2 60000,0 90000,0
        road 2 90000,0 110000,0)");
    // Asks for level 5 whatever cfg says, then returns the level found in the config afterwards.
    // This works because Calculate writes back the level it settled on.
    const auto levelTo = [&](int east, const MDB_rte_cfg_type& cfg) {
        land.request.config = cfg;
        land.request.config.hierarchy_level = 5;
        EXPECT_EQ(Ok, land.request.Calculate(Place(500, 0), Place(east, 0)));
        return land.request.config.hierarchy_level;
    };
    // At 2.3887 m a unit these are 150.5 km and 250.8 km. The start at 500 takes about 1.2 km off
    // each.
    constexpr int c150Km = 63000, c250Km = 105000;
    EXPECT_EQ(5, levelTo(c150Km, {}));
    EXPECT_EQ(2, levelTo(c150Km, {.toll_level = 2}));
    EXPECT_EQ(3, levelTo(c250Km, {.toll_level = 2}));
    EXPECT_EQ(3, levelTo(c150Km, {.road_class_levels = {0, 0, 0, 255}}));
    EXPECT_EQ(2, levelTo(c250Km, {.road_class_levels = {0, 0, 255, 0}}));
}

//  400,400 B----+      +----+      A ring with two nodes, and a loop with one. Each has a road to
//          |    |      |    |      the south.
//          +----A      E----+
TEST(Calculation, RingsAreLeftAndReachedFromBothSidesUnlessTheyAreOneWay) {
    const struct {
        std::string form, options;
        int fromRing, toRing, fromLoop, toLoop;  // in units of the recipe
    } cases[] = {{"format=1", "", 650, 650, 1000, 1000},
                 {"format=2", "", 650, 650, 1000, 1000},
                 {"format=1", "one-way", 650, 1950, 1600, 1000},
                 {"format=2", "one-way", 650, 1950, 1600, 1000}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.form + " " + c.options);
        Land_t land("tile 1 id=1 " + c.form + R"(
            level 0
            node A 0,0
            node B 400,400
            node E 5000,0
            road 6 A 0,-800
            road 6 E 5000,-800
            road 6 A 400,0 B 0,400 A )" +
                    c.options + R"(
            road 6 E 5400,0 5400,400 5000,400 E )" +
                    c.options);
        // Gives the length in recipe units, so that it can be compared with sums of coordinates.
        // Without a route it gives 0, so that a failure shows as a wrong length and the null route
        // isn't read.
        const auto length = [&](const scposn_type& from, const scposn_type& to) {
            MakeExact(land.request.config = {});
            EXPECT_EQ(Ok, land.request.Calculate(from, to));
            EXPECT_EQ(0U, land.request.relaxed_avoids);
            return land.request.route != nullptr ? land.request.route->total_distance / 2.3887 : 0;
        };
        // The ring is 1600 units round and is drawn from A eastward, so this point lies 150 before
        // its end at A. South is 500 below A, which gives 150 + 500 = 650. If the ring is one-way,
        // reaching the point takes 1600 - 150 = 1450 round it, and 1950 in total.
        const scposn_type onRing = Place(-4, 150), south = Place(0, -500);
        EXPECT_NEAR(c.fromRing, length(onRing, south), 3);
        EXPECT_NEAR(c.toRing, length(south, onRing), 3);
        // This point lies 400 + 100 = 500 along the loop from E, and the goal 500 south of E,
        // hence 1000. Leaving a one-way loop means driving on for the remaining 1100, hence 1600.
        const scposn_type onLoop = Place(5404, 100), southOfLoop = Place(5000, -500);
        EXPECT_NEAR(c.fromLoop, length(onLoop, southOfLoop), 3);
        EXPECT_NEAR(c.toLoop, length(southOfLoop, onLoop), 3);
    }
}

const std::string gcTwoLevels =
    "tile 1 id=1 format=2\nlevel 1 bits=18 inherited\nregion\nlevel 0\n";

// Streets every 100 m. Every fifth is a main road, of which alone the upper level is made.
std::string StreetsWithMainRoads(int side, int east = 0) {
    // A block of 42 units is 100.3 m, so main roads are 210 units, or about 500 m, apart.
    constexpr int cBlock = 42, cMainRoadsApart = 5;
    std::string recipe;
    for (int street = 0; street <= side; ++street) {
        recipe += "region\n";
        for (int first = 0; first < side; first += cMainRoadsApart) {
            std::string eastward, northward;
            for (int block = first; block <= first + cMainRoadsApart; ++block) {
                // Exchanging the two coordinates turns an eastward street into a northward one, so
                // one pass lays both.
                const int along = block * cBlock, across = street * cBlock;
                eastward += " " + std::to_string(east + along) + "," + std::to_string(across);
                northward += " " + std::to_string(east + across) + "," + std::to_string(along);
            }
            const std::string road =
                street % cMainRoadsApart == 0 ? "road 4 skips class=1 speed=3" : "road 6";
            recipe += road + eastward + "\n" + road + northward + "\n";
        }
    }
    return recipe;
}

std::string TownWithMainRoads(int side) {
    return gcTwoLevels + StreetsWithMainRoads(side);
}

// Two towns 10 km apart. A small road joins them far from their middle, and perhaps a main one.
std::string TwoTowns(const std::string& mainRoad) {
    constexpr int cSide = 20, cWest = 840, cEast = 5040, cStep = 840, cNorth = 1500;
    // Draws the road in five pieces of 840 units. They meet at coordinates such as 1680 and 2520,
    // where a case may place nodes for a rule.
    const auto road = [&](const std::string& kind, int north) {
        std::string lines;
        for (int east = cWest; east < cEast; east += cStep) {
            lines += "road " + kind + " " + std::to_string(east) + "," + std::to_string(north) +
                     " " + std::to_string(east + cStep) + "," + std::to_string(north) + "\n";
        }
        return lines;
    };
    return gcTwoLevels + StreetsWithMainRoads(cSide) + StreetsWithMainRoads(cSide, cEast) +
           "region\nroad 6 840,798 840,1500\nroad 6 5040,798 5040,1500\n" + road("6", cNorth) +
           (mainRoad.empty() ? "" : road(mainRoad, 420));
}

// In most cases the main road is absent or conflicts with a wish. The small road must then be
// found without relaxing anything, although a search that stays on the upper level wouldn't see
// it. The last case shows that the main road is preferred when nothing speaks against it.
TEST(Calculation, TakesTheSmallRoadBeforeItBreaksAWish) {
    // The corners are given as north, east, south and west. The box spans 300 to 500 north, so it
    // covers the main road at 420 but not the small one at 1500.
    const MDB_bbox_type onMainRoad{Place(0, 500).lat, Place(3100, 0).lon, Place(0, 300).lat,
                                   Place(2900, 0).lon};
    const std::string mainRoad = "4 class=1 speed=3";
    const struct {
        const char* what;
        std::string mainRoad;
        MDB_rte_cfg_type cfg;
        bool takesSmallRoad = true;
        std::string more{};
    } cases[] = {
        {"there is no other", "", {}},
        {"nor for a bicycle", "", {.vehicle_type = vehicle::gcBicycle}},
        {"or one who keeps off motorways", "", {.road_class_levels = {0, 0, 0, 255}}},
        {"the main road takes a toll", mainRoad + " toll", {.toll_level = 2}},
        {"it leads through an area", mainRoad, {.avoid_area_count = 1, .avoid_areas = &onMainRoad}},
        {"it has a low bridge",
         mainRoad,
         {.vehicle_type = vehicle::gcTruck, .has_dimensions = true, .height_cm = 400},
         true,
         "node P 1680,420\nnode Q 2520,420\nrule 17 P Q limit=0,300 both-ways"},
        {"nothing is wrong with it", mainRoad, {}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Land_t land(TwoTowns(c.mainRoad) + c.more);
        land.request.config = c.cfg;
        ASSERT_EQ(Ok, land.request.Calculate(Place(105, 84), Place(5775, 84)));
        EXPECT_EQ(0U, land.request.relaxed_avoids);
        // Outside the towns just the small road has nodes 1500 north, so one such node in the
        // route proves that it was taken.
        EXPECT_EQ(c.takesSmallRoad,
                  std::ranges::any_of(land.request.Nodes(), [](const MDB_rte_node_id_type& node) {
                      return node.position.lat == Place(0, 1500).lat;
                  }));
    }
}

//  --A---B--E--    The road from A to B bends to the north.
//    |   |
//    C---D
TEST(Calculation, KeepsOffAreasFromTheFirstPieceOfRoadToTheLast) {
    const std::string streets = R"(
        tile 1 id=1 format=2
        level 0
        node A 0,0
        node B 1000,0
        node C 0,-300
        node D 1000,-300
        node E 1500,0
        road 6 -400,0 A
        road 6 A 0,400 1000,400 B
        road 6 B E
        road 6 E 2000,0
        road 6 A C
        road 6 D B
    )",
                      wayRound = "road 6 C D\n";
    // The goals differ in how far they are from home: cSameStreet is on the bend itself, cNear on
    // the road after B, and cFar one road further. cCorner is 10 units from B, so an area around
    // it reaches past the junction into the next road.
    constexpr scposn_type cHome = Place(500, 400), cNear = Place(1200, 0), cFar = Place(1800, 0),
                          cSameStreet = Place(900, 400), cCorner = Place(1000, 10);
    // The area at 750,200 lies inside the bounds of the bend but touches none of its pieces, so
    // the route mustn't change. Without the road from C to D, an area on home's own road is simply
    // crossed. It counts as a broken wish just in the case where the goal is on that road too.
    const struct {
        const char* what;
        std::vector<scposn_type> areas;
        scposn_type goal;
        const char* nodes;
        std::string more;
        std::uint32_t relaxed;
        scposn_type home = cHome;
    } cases[] = {
        {"towards the goal", {Place(700, 400)}, cFar, "ACDBE", wayRound, 0},
        {"and that is in the next road", {Place(700, 400)}, cNear, "ACDB", wayRound, 0},
        {"or in the same", {Place(700, 400)}, cSameStreet, "ACDB", wayRound, 0},
        {"round the corner", {Place(1000, 200)}, cFar, "ACDBE", wayRound, 0},
        {"where the road doesn't go", {Place(750, 200)}, cFar, "BE", wayRound, 0},
        {"on the other side", {Place(300, 400)}, cFar, "BE", wayRound, 0},
        {"on both sides", {Place(300, 400), Place(700, 400)}, cFar, "BE", wayRound, 0},
        {"at home", {cHome}, cFar, "BE", wayRound, 0},
        {"at home, and the goal is in the same street", {cHome}, cSameStreet, "", wayRound, 0},
        {"round the corner from home", {cCorner}, Place(1000, -100), "B", wayRound, 0, cCorner},
        {"without a way round", {Place(700, 400)}, cFar, "BE", "", 0},
        {"nor to the next road", {Place(700, 400)}, cNear, "B", "", 0},
        {"nor in the same", {Place(700, 400)}, cSameStreet, "", "", relaxed::gcAreas},
        {"in a bend on the way", {Place(700, 400)}, cFar, "ACDBE", wayRound, 0, Place(-200, 0)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Land_t land(streets + c.more);
        std::vector<MDB_bbox_type> areas;
        for (const scposn_type& centre : c.areas) {
            // Each area reaches 20 units from its centre, written in 256ths of a unit. The vector
            // has to outlive the calculations, because the config holds just a pointer to it.
            areas.push_back(MDB_calc_bbox_around_position(centre, 20 * 256));
        }
        // The config is built anew for every call, since a calculation may have relaxed the
        // avoidance in it.
        const auto nodes = [&](const scposn_type& from, const scposn_type& to) {
            land.request.config = {.avoid_area_count = static_cast<std::uint16_t>(areas.size()),
                                   .avoid_areas = areas.data()};
            MakeExact(land.request.config);
            EXPECT_EQ(Ok, land.request.Calculate(from, to));
            EXPECT_EQ(c.relaxed, land.request.relaxed_avoids);
            return land.Nodes();
        };
        // The way back is calculated too, and its nodes reversed must match the same string. This
        // covers areas near the goal as well as near the start.
        std::string back = nodes(c.goal, c.home);
        std::ranges::reverse(back);
        EXPECT_EQ(c.nodes, nodes(c.home, c.goal));
        EXPECT_EQ(c.nodes, back);
    }
}

//      +--+
//      |  |    From A back to A.
//  ----A--+
TEST(Calculation, KeepsOffAreasOnEitherSideOfALoop) {
    const struct {
        std::vector<scposn_type> areas;
        int length;  // in units of the recipe
    } cases[] = {{{}, 1100},
                 {{Place(200, 0)}, 1500},
                 {{Place(0, 200)}, 1100},
                 {{Place(200, 0), Place(0, 200)}, 1100},
                 {{Place(400, 200)}, 1100}};
    for (const std::string form : {"1", "2"}) {
        Land_t land("tile 1 id=1 format=" + form + R"(
            level 0
            node A 0,0
            road 6 -800,0 A
            road 6 A 0,400 400,400 400,0 A
        )");
        for (const auto& c : cases) {
            std::vector<MDB_bbox_type> areas;
            for (const scposn_type& centre : c.areas) {
                areas.push_back(MDB_calc_bbox_around_position(centre, 20 * 256));
            }
            // Both directions must have the same length. One tests leaving A into the loop, the
            // other coming out of it.
            for (const auto& [from, to] :
                 {std::pair(Place(-500, 0), Place(400, 200)), {Place(400, 200), Place(-500, 0)}}) {
                land.request.config = {.avoid_area_count = static_cast<std::uint16_t>(areas.size()),
                                       .avoid_areas = areas.data()};
                MakeExact(land.request.config);
                ASSERT_EQ(Ok, land.request.Calculate(from, to));
                EXPECT_NEAR(c.length, land.request.route->total_distance / 2.3887, 3);
            }
        }
    }
}

// With 180'000 bytes the search can't get as far as the small road. If the caller has more memory,
// the answer must be OutOfMemory with no wish relaxed, so that he can try again. If not, the toll
// road is taken. Twice the memory finds the road without a toll.
TEST(Calculation, BreaksNoWishWhileTheCallerHasMoreMemory) {
    Land_t land(TwoTowns("4 class=1 speed=3 toll"));
    const auto calculate = [&](std::size_t size, bool hasMore) {
        land.request.SetBufferSize(size);
        land.request.has_more_memory = hasMore;
        land.request.config = {.toll_level = 2};
        // The order in which the arguments are evaluated isn't fixed, but pair takes
        // relaxed_avoids by reference and so reads it after Calculate has returned.
        return std::pair(land.request.Calculate(Place(105, 84), Place(5775, 84)),
                         land.request.relaxed_avoids);
    };
    constexpr std::size_t cTooLittle = 180'000;
    EXPECT_EQ(std::pair(OutOfMemory, 0U), calculate(cTooLittle, true));
    EXPECT_EQ(std::pair(Ok, relaxed::gcTolls), calculate(cTooLittle, false));
    EXPECT_EQ(std::pair(Ok, 0U), calculate(2 * cTooLittle, true));
}

// The application offers no map that lies only on the way.
void OfferOnlyMapsAtTheEnds(RouteRequest_t& request) {
    static MapEnumerator_t all;
    all = std::exchange(request.map_enum_cb, [](bool first, MDB_rte_map_info_type& map, auto* start,
                                                auto* goal, MDB_rte_cfg_type* cfg, void* user) {
        Status_t status = all(first, map, start, goal, cfg, user);
        // The argument first must be true for the opening call alone. Asking for the following map
        // passes false, or the enumeration would begin again and never end.
        while (status == Status_t::Ok && !map.is_base_map &&
               !MDB_bbxs_ovrlp(map.info.bbox, *start) && !MDB_bbxs_ovrlp(map.info.bbox, *goal)) {
            status = all(false, map, start, goal, cfg, user);
        }
        // When the enumeration ends it reports 999 as the number of maps. A test below expects the
        // calculation to bring this down to 255.
        cfg->map_cache_max = status == Status_t::Ok ? cfg->map_cache_max : 999;
        return status;
    });
}

// The memory is too small for a search of all streets, but not for one of those on the way.
TEST(Calculation, FindsTheSmallRoadThatABrokenWishOpens) {
    // The first town ends at 30 * 42 = 1260 and the second begins at 1360. The gap of 100 units is
    // bridged at 126, which is street 3 and no main road, so the upper level doesn't show the
    // link.
    constexpr int cSide = 30, cEast = 1360;
    constexpr unsigned cPageSize = 64;  // the quickest with sanitizers
    const std::string west = gcTwoLevels + StreetsWithMainRoads(cSide),
                      east = StreetsWithMainRoads(cSide, cEast), ends = " 1260,126 1360,126\n";
    // The base map's only road is far away.
    const std::string ferryBetweenMaps = west + R"(
        node edge 1260,126
        tile 2 id=2 format=2
        level 0
        node edge 1260,126
        node edge 1360,126
        road 27 1260,126 1360,126
        tile 3 id=3 format=2
        level 1 bits=18 inherited
        region
        level 0
        )" + east + R"(
        node edge 1360,126
        tile 9 id=9
        level 0
        road 1 -9000,-9000 -9000,9000 9000,9000)";
    // The masks show the order in which wishes are given up. The toll road opens after tolls are
    // allowed, but ferries were given up before that and stay in the mask, although this map has
    // none.
    const struct {
        const char* what;
        std::string recipe;
        std::uint32_t relaxed;
    } cases[] = {
        {"a ferry", west + east + "region\nroad 27" + ends, relaxed::gcFerries},
        {"a small toll road", west + east + "region\nroad 6 toll" + ends,
         relaxed::gcFerries | relaxed::gcTolls},
        {"a ferry between maps, beside a base map", ferryBetweenMaps, relaxed::gcFerries},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        FolderHost_t host(map_writer::MakeFiles(c.recipe), cPageSize);
        const RoutableMaps_t maps(host, "9");
        RouteRequest_t request(maps, 395'000);
        // Each case has a request of its own, so the enumerator is wrapped once for each.
        OfferOnlyMapsAtTheEnds(request);
        const auto calculate = [&](bool hasMoreMemory) {
            request.has_more_memory = hasMoreMemory;
            request.config = {.toll_level = 2};
            request.config.link_type_levels[link_type::gcFerry] = avoidance::gcAvoidStrongly;
            return request.Calculate(Place(105, 84), Place(cEast + 1155, 84));
        };
        // The failure with more memory in prospect comes first. The second call then has to start
        // from fresh avoidances, which the lambda restores.
        EXPECT_EQ(OutOfMemory, calculate(true));
        EXPECT_EQ(Ok, calculate(false));
        EXPECT_EQ(c.relaxed, request.relaxed_avoids);
    }
}

TEST(Calculation, ComesDownToTheSmallStreetsOfFarViasWithoutARadiusFile) {
    Land_t land(TownWithMainRoads(50));
    // Both vias lie in the middle of a block on street 7, which is no main road. Seen from the
    // start, the first is far east and the second far north.
    const MDB_rte_shape_point_type vias[] = {{Place(42 * 42 + 21, 7 * 42), 0},
                                             {Place(7 * 42, 42 * 42 + 21), 1000}};
    land.request.via_points = vias;
    ASSERT_EQ(Ok, land.request.Calculate(Place(105, 84), Place(1995, 2016)));
    EXPECT_EQ(1, land.request.attempts);
    // The search did climb to the upper level, so it had to come down again near each via, all
    // within a single attempt.
    EXPECT_NE(0, land.request.stats.highest_level);
    EXPECT_EQ(2, land.request.route->shape_match_len);
    // In blocks, the start is at 2.5,2 and the goal at 47.5,48. The legs are 40 + 5 = 45 to the
    // first via, 35.5 + 35.5 = 71 to the second, and 40.5 + 5.5 = 46 to the goal, 162 in total.
    EXPECT_NEAR(16200, land.request.route->total_distance, 1000);  // 162 blocks
}

TEST(Calculation, AViaFarFromAllMainRoadsIsSoughtOnTheLowestLevel) {
    // A country lane of 34 km, from one corner of the town to the next.
    std::string recipe = TownWithMainRoads(50) + "region\nroad 6 8100,0 8100,2100\n";
    // Lays the southern and the northern arm of the lane in pieces of 1000 units, so that it has
    // nodes on the way. With the eastern side this makes 6000 + 2100 + 6000 = 14100 units, or 33.7
    // km.
    for (int east = 2100; east < 8100; east += 1000) {
        for (const std::string north : {",0 ", ",2100 "}) {
            recipe += "road 6 " + std::to_string(east) + north + std::to_string(east + 1000) +
                      north + "\n";
        }
    }
    Land_t land(recipe);
    const MDB_rte_shape_point_type via{Place(8100, 1000), 0};
    land.request.via_points = {&via, 1};
    ASSERT_EQ(Ok, land.request.Calculate(Place(105, 84), Place(105, 2016)));
    // The first attempt, which uses the upper level, can't reach the via. The second finds it, and
    // this mustn't be taken for a reason to relax a wish.
    EXPECT_EQ(2, land.request.attempts);
    EXPECT_EQ(0U, land.request.relaxed_avoids);
}

TEST(Calculation, AnswersALackOfMemoryStepByStep) {
    static std::vector<std::string> attempts;
    // The callback has no other way to the config, so it reads the values in force at each attempt
    // through this pointer. The config belongs to land, which lives until the test ends.
    static const MDB_rte_cfg_type* cfg;
    Land_t land(gcStreet);
    cfg = &land.request.config;
    land.request.SetBufferSize(15000);
    land.request.notify_cb = [](std::uint8_t, auto...) {
        attempts.push_back(
            "level " + std::to_string(cfg->hierarchy_level) + ", " +
            std::to_string(cfg->heur_speed) + " m/s" + (cfg->ped_flag ? ", levels on foot" : "") +
            (cfg->use_ppd ? ", partitions" : "") + (cfg->forbid_ferries ? "" : ", ferries"));
        // Returning false would end the calculation with Failure.
        return true;
    };
    const auto firstAttempts = [&](std::size_t count, const MDB_rte_cfg_type& config) {
        attempts.clear();
        land.request.config = config;
        land.request.config.detour_search = false;
        EXPECT_EQ(OutOfMemory, land.request.Calculate(gcWest, gcEast));
        // Just the first steps are compared. Had there been fewer, resize would add empty strings
        // and the comparison would fail.
        attempts.resize(count);
        return attempts;
    };
    // The cheap measures come first: partitions are dropped, then the assumed speed falls from 27
    // to 16 m/s, then the level rises from 2 to 4. The ferry wish is touched last. A bicycle
    // already starts on level 4, so it goes on to the levels on foot and a lower speed.
    EXPECT_THAT(
        firstAttempts(9,
                      {.forbid_ferries = true, .toll_level = 2, .heur_speed = 27, .use_ppd = true}),
        ElementsAre("level 2, 27 m/s, partitions", "level 2, 27 m/s", "level 2, 25 m/s",
                    "level 2, 23 m/s", "level 2, 21 m/s", "level 2, 16 m/s", "level 3, 16 m/s",
                    "level 4, 16 m/s", "level 4, 16 m/s, ferries"));
    EXPECT_THAT(
        firstAttempts(
            3, {.forbid_ferries = true, .vehicle_type = vehicle::gcBicycle, .heur_speed = 7}),
        ElementsAre("level 4, 7 m/s", "level 4, 7 m/s, levels on foot", "level 4, 5 m/s"));
}

TEST(Relaxing, GivesUpOneThingAtATimeAndComesToAnEnd) {
    Vignette_t vignettes[] = {{1, 255}, {2, 7}};
    MDB_rte_cfg_type cfg{.forbid_ferries = true,
                         .toll_level = 255,
                         .vehicle_type = vehicle::gcBicycle,  // the first limits leave it out
                         .road_class_levels = {255, 0, 0, 255},
                         .avoid_area_count = 1,
                         .has_dimensions = true,
                         .link_type_levels = {255},
                         .surface_levels = {0, 255, 0, 255},
                         .toll_paid = true,
                         .propane_flag = true};
    std::vector<std::uint32_t> steps;
    // The result of each step is stored before it is compared, so the closing 0 is in the list
    // too. The limit of 99 ends the loop if relaxing never did.
    while (steps.size() < 99 && steps.emplace_back(relax_avoids(cfg, vignettes)) != 0) {
    }
    // One step may give up several things, as 0x300 and 0x24 show, and one bit may come back
    // later, as 0x2 does.
    EXPECT_THAT(steps, ElementsAre(0x1, 0x300, 0x8, 0x10, 0x20000, 0x40000, 0x400, 0x1000, 0x2000,
                                   0x4000, 0x10000, 0x2, 0x800, 0x24, 0x8000, 0x2, 0));
    // Just the vignette that was forbidden with 255 is softened, to 5. The other keeps its 7.
    EXPECT_EQ(std::pair(5, 7), (std::pair<int, int>(vignettes[0].level, vignettes[1].level)));
    EXPECT_EQ(std::pair(1800U, 3600U), std::pair(cfg.dimension_costs[0], cfg.dimension_costs[1]));
}

// The rows stand in the expected order, each group settling one criterion. A wanted map comes
// first even if it is a base map, and otherwise base maps come last whatever their priority.
// Between them count priority, the preferred family 40, the family, a later date, a higher series,
// and whether the box contains the point.
TEST(CandidateMaps, AreTriedInTheirOrder) {
    constexpr scposn_type cPoint{5, 5};
    constexpr std::uint16_t cPreferred = 40;
    const struct {
        bool wanted = false, base = false;
        std::uint8_t priority = 0;
        std::uint16_t family = 0, date = 0, series = 0;
        MDB_bbox_type box{};
    } rows[] = {{.wanted = true, .base = true},
                {.priority = 9, .family = 99},
                {.family = 40},
                {.family = 17},
                {.family = 22},
                {.family = 3, .date = 8, .series = 1},
                {.family = 3, .date = 7, .series = 3},
                {.family = 3, .date = 7, .series = 2},
                {.family = 4, .box = {9, 9, 0, 0}},
                {.family = 4},
                {.base = true, .priority = 31},
                {.base = true}};
    CandidateMaps_t maps;
    for (const auto& row : rows) {
        const MDB_map_info_tag_type info{.info_b10 = row.priority,
                                         .map_kind = row.series,
                                         .bbox = row.box,
                                         .date_code = row.date,
                                         .map_family = row.family};
        maps.push_back({row.base, nullptr, {}, info, &cPoint, &cPreferred, row.wanted});
    }
    for (std::size_t a = 0; a < maps.size(); ++a) {
        for (std::size_t b = 0; b < maps.size(); ++b) {
            // Comparing every pair in both directions, and each row with itself, also proves what
            // sorting needs: no map comes before itself, and no two come before each other.
            EXPECT_EQ(a < b, cmp_maps(maps[a], maps[b])) << a << " " << b;
        }
    }
}

// A road through three tiles.
const std::string gcThreeTiles = R"(
    tile 1 id=1 family=7
    level 0
    node A 0,0
    node B 1000,0 edge
    road 2 A B class=2
    tile 2 id=2 family=7 format=2
    level 0
    node C 1000,0 edge
    node D 9000,0 edge
    road 2 C D class=2
    tile 3 id=3 family=7
    level 0
    node E 9000,0 edge
    node F 10000,0
    road 2 E F class=2
)";

// The middle map is not offered, yet the route passes its nodes C and D. The node at each border
// appears twice, once for either map.
TEST(Calculation, TakesTheNumberOfMapsFromAnEnumerationThatOffersOnlyThoseAtTheEnds) {
    Land_t land(gcThreeTiles);
    OfferOnlyMapsAtTheEnds(land.request);
    ASSERT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(9900, 0)));
    EXPECT_EQ("BCDE", land.Nodes());
    EXPECT_EQ(255, land.request.config.map_cache_max);
    EXPECT_NEAR(9800 * 2.3887, land.request.route->total_distance, 20);
    EXPECT_EQ(0, land.host.OpenFiles());
}

TEST(Calculation, EntersAMapByALongRoadWithManyJunctions) {
    // The long road has 44 junctions, from 1100 to 5400, and the goal at 5300 is the last but one.
    // Whoever enters the map at 1000 has to get past the others in a single attempt.
    constexpr int cJunctions = 44;
    std::string road = "road 6 skips 1000,0", sideRoads;
    for (int east = 1100; east <= 1000 + cJunctions * 100; east += 100) {
        const std::string at = " " + std::to_string(east) + ",";
        road += at + "0";
        sideRoads += "road 6" + at + "0" + at + "50\n";
    }
    for (const std::string format : {"1", "2"}) {
        Land_t land(
            "tile 1 id=1\nlevel 0\nnode edge 1000,0\nroad 6 0,0 1000,0\ntile 2 id=2 format=" +
            format + "\nlevel 0\nnode edge 1000,0\n" + road + "\n" + sideRoads);
        EXPECT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(5300, 0))) << format;
        EXPECT_EQ(1, land.request.attempts);
    }
}

TEST(Calculation, TheMapsConnectTheEndsOnlyInAnUnbrokenChain) {
    Land_t land(gcThreeTiles + "tile 9 id=9\nlevel 0\nroad 1 0,900 10000,-900");
    land.request.start_info.posn = Place(100, 0);
    land.request.goal_posn = Place(9900, 0);
    // The order matters, because the middle map is erased for the second pass and isn't put back.
    for (const bool hasMiddle : {true, false}) {
        std::erase_if(land.maps.maps,
                      [&](auto& map) { return !hasMiddle && map.info.map_id == 2; });
        Preparation_t prepared;
        std::span<std::byte> room = land.request.buffer;
        ASSERT_EQ(Ok, mdb_init_route_search(land.request, prepared, room));
        EXPECT_TRUE(prepared.HasBaseMap());
        // The base map spans the whole way but doesn't count as a link in the chain, so without
        // map 2 the ends are unconnected.
        EXPECT_EQ(hasMiddle, prepared.connected);
    }
}

// Both ends lie on small roads, and 300 units north of the main one.
TEST(Calculation, StartsAndEndsOnTheRoadsThatTheCallerNames) {
    Land_t land(gcStreet);
    const map_writer::TileIds_t& ids = land.ids["1"];
    // The nearest roads are the side roads at 400 and 800, each 20 units away. They have no name
    // in the recipe, so NameIn gives a question mark.
    const scposn_type from = Place(420, 300), to = Place(780, 300);
    const auto roads = [&] {
        land.request.config = {};
        EXPECT_EQ(Ok, land.request.Calculate(from, to));
        const auto name = [&](auto& goal) { return Land_t::NameIn(ids.links, goal.net_ofs); };
        return name(land.request.start_goal) + " " + name(land.request.goal_goal);
    };
    EXPECT_EQ("? ?", roads());

    const std::uint32_t main = ids.links.at("main");
    // Both name the same link, but the second one places it in map 2, so it must be ignored and
    // the nearest road taken.
    const MapLink_t here{1, main}, elsewhere{2, main};
    land.request.start_info.link_ref = land.request.goal_node_hint = &elsewhere;
    EXPECT_EQ("? ?", roads());
    land.request.start_info.link_ref = &here;
    EXPECT_EQ("main ?", roads());
    land.request.goal_node_hint = &here;
    EXPECT_EQ("main main", roads());
    // On the main road the ends are at 420 and 780, between B and C, so the route passes no node
    // and is 360 units long.
    EXPECT_EQ("", land.Nodes());
    EXPECT_NEAR(360 * 2.3887, land.request.route->total_distance, 2);

    // A line of the start's map goes before a link.
    MDB_work_area_type tile;
    MDB_uline_type line;
    MDB_nrst_linfo_type east;
    ASSERT_EQ(Status_t::Ok, MDB_open(tile, "1", "", land.host));
    // The filter and the search box must be set before the lookup. Five thousand units of reach
    // are ample, as gcEast lies on the road named east.
    tile.line_fltr = RoadFilter();
    MDB_set_srch_bbox(tile, gcEast, 5000, 0);
    ASSERT_EQ(Status_t::Ok,
              mdb_get_nrst_lines(tile, gcEast, line, shape_mode::gcAllPoints, {&east, 1}, nullptr));
    land.request.start_info.given_linfo = &east;
    // The line is said to belong to map 2, so it isn't used, and neither is the link that link_ref
    // still names. With the right map id below, the line wins over that link.
    land.request.start_hint_map_id = 2;
    EXPECT_EQ("? main", roads());
    land.request.start_hint_map_id = 1;
    EXPECT_EQ("east main", roads());
}

// The first map's road runs at 0 and the other's at 300, so a start at 200 is 200 from one and 100
// from the other, and at 280 it is 280 from one and 20 from the other. Another series wins at 280,
// while the base map doesn't as long as the start lies within the first map.
TEST(Calculation, SnapsToAnotherSeriesOrTheBaseMapOnlyWhenItIsMuchNearer) {
    const std::string second = " family=8\nlevel 0\nroad 2 -2000,300 2000,300";
    // The area reaches from the south up to 100. With the clipped option it decides where the
    // first map ends, so a start at 90 is inside and one at 200 or 280 is not.
    const std::string clipped = " properties=1", toTheSouth = "area 75 -9000,100 9000,100 0,-900";
    // This point extends the first map northward past the start. Without it, nothing in that map
    // lies north of its road.
    const std::string north = "point 42 0,900\n";
    const struct {
        std::string other;
        int north;
        std::string options, more;  // of the first tile
        std::uint32_t map;
    } cases[] = {{"tile 2 id=2", 200, "", north, 1},
                 {"tile 2 id=2", 280, "", north, 2},
                 {"tile 2 id=2", 200, "", "", 2},
                 {"tile 2 id=2", 200, clipped, north + toTheSouth, 2},
                 {"tile 2 id=2", 90, clipped, north + toTheSouth, 1},
                 {"tile 9 id=9", 280, "", north, 1},
                 {"tile 9 id=9", 200, "", "", 1},
                 {"tile 9 id=9", 280, "", "", 9},
                 {"tile 9 id=9", 280, clipped, north + toTheSouth, 9}};
    for (const auto& c : cases) {
        Land_t land("tile 1 id=1 family=7" + c.options + "\nlevel 0\nroad 2 -2000,0 2000,0\n" +
                    c.more + "\n" + c.other + second);
        // Whether a route exists is of no interest here. What counts is the map that the start was
        // snapped to.
        std::ignore = land.request.Calculate(Place(500, c.north), Place(1500, 0));
        EXPECT_EQ(c.map, land.request.start_goal.map_id) << &c - cases;
    }
}

// One-way roads lead from a border into both maps. The start is on one, half a metre from the
// other.
TEST(Calculation, SnapsToTheNearestRoadAlsoWithinAMetreOfABorder) {
    // The roads are exchanged between the maps, so the order in which the maps are searched can't
    // decide the result.
    for (const auto& [first, second] :
         {std::pair("-100,300", "100,300"), {"100,300", "-100,300"}}) {
        const std::string border = "level 0\nregion\nnode B 0,0 edge\nroad 6 B ";
        Land_t land("tile 1 id=1\n" + border + first + " one-way\ntile 2 id=2\n" + border + second +
                    " one-way\n");
        // The start is given directly in 256ths of a unit, 77 north and 26 east. That is about 3
        // to 1, the slope of the road to 100,300, and 49 of these parts, or 0.46 m, from the other
        // road. Snapped to that one, a one-way road would lead away from the goal.
        EXPECT_EQ(Ok, land.request.Calculate({77, 26}, Place(50, 150)));
        EXPECT_EQ("", land.Nodes());
    }
}

// The base map has the only road between the two tiles.
TEST(Calculation, JumpsIntoTheBaseMapWhereTheDetailedMapsEnd) {
    Land_t land(R"(
        tile 1 id=1 family=7
        level 0
        node A 0,0
        node B 500,0
        node C 1000,0 edge
        road 2 A B class=3
        road 2 B C class=3
        tile 2 id=2 family=7 format=2
        level 0
        node X 9000,0 edge
        node Y 9500,0
        node Z 10000,0
        road 2 X Y class=3
        road 2 Y Z class=3
        tile 9 id=9 family=8
        level 0
        node K -2000,20
        node L 3000,20
        node M 7000,20
        node N 12000,20
        road 2 K L class=3
        road 2 L M class=3
        road 2 M N class=3)");
    ASSERT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(9900, 0)));
    // The route leaves the first map at C, passes L and M in the base map, and enters the second
    // map at X. These are the two map changes counted below. Nodes may appear between them where
    // it jumps.
    EXPECT_THAT(land.Nodes(), ::testing::MatchesRegex("BC.*LM.*XY"));
    EXPECT_EQ(2, land.request.route->map_change_count);
    EXPECT_NEAR(9800 * 2.389, land.request.route->total_distance, 30);
    EXPECT_EQ(1, land.request.attempts);
    EXPECT_EQ(0, land.host.OpenFiles());

    // An end in the base map is no reason to give up an avoidance.
    for (const auto& [from, to] : {std::pair{100, 5000}, {5000, 100}}) {
        land.request.config = {};
        ASSERT_EQ(Ok, land.request.Calculate(Place(from, 0), Place(to, 0)));
        EXPECT_EQ(0U, land.request.relaxed_avoids);
    }
}

// The two tiles touch, but nothing leads from one into the other.
TEST(Calculation, TheBaseMapsRoadIsTakenBeforeAWishIsBroken) {
    Land_t land(R"(
        tile 1 id=1 family=7
        level 0
        road 2 class=3 0,0 500,0
        road 2 class=3 500,0 1000,0
        node edge 1000,0
        area 75 0,-100 5000,-100 5000,100 0,100
        tile 2 id=2 family=7
        level 0
        road 2 class=3 9000,0 9500,0
        road 2 class=3 9500,0 10000,0
        node edge 9000,0
        area 75 5000,-100 10000,-100 10000,100 5000,100
        tile 9 id=9 family=8
        level 0
        road 2 class=3 -2000,20 3000,20
        road 2 class=3 3000,20 7000,20
        road 2 class=3 7000,20 12000,20)");
    ASSERT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(9900, 0)));
    EXPECT_EQ(2, land.request.route->map_change_count);
    EXPECT_EQ(0U, land.request.relaxed_avoids);
    EXPECT_GT(land.request.attempts, 1);
}

// Each end lies on a road of 400 units that has no connection. Both are moved to the base map's
// road 200 units north, the start between A and B and the goal between C and D, so the route
// passes B and C.
TEST(Calculation, AnEndOnRoadsThatLeadNowhereIsMovedToTheBaseMap) {
    const std::string recipe = R"(
        tile 1 id=1 family=7
        level 0
        road 6 0,0 400,0
        road 6 5000,0 5400,0
        tile 9 id=9 family=8
        level 0
        node A -500,200
        node B 2000,200
        node C 4000,200
        node D 6000,200
        road 2 A B class=3
        road 2 B C class=3
        road 2 C D class=3)";
    Land_t land(recipe);
    ASSERT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(5100, 0)));
    EXPECT_EQ(0U, land.request.relaxed_avoids);
    EXPECT_EQ("BC", land.Nodes());
    EXPECT_EQ(9, land.request.goal_goal.map_id);
    EXPECT_EQ(200 * 256, land.request.start_snap_dist);
    EXPECT_EQ(0, land.host.OpenFiles());

    // With dimensions or a distance limit in the config the ends aren't moved, and the answer is
    // NoRoute, for the limit after a single attempt.
    land.request.config = {.has_dimensions = true};
    EXPECT_EQ(NoRoute, land.request.Calculate(Place(100, 0), Place(5100, 0)));
    land.request.config = {.max_distance = 99000};
    EXPECT_EQ(NoRoute, land.request.Calculate(Place(100, 0), Place(5100, 0)));
    EXPECT_EQ(1, land.request.attempts);
}

// The memory is too small for a search of all streets, and there is no wish to break.
TEST(Calculation, TheBaseMapHelpsWhereASearchOfSmallRoadsLackedMemory) {
    constexpr int cSide = 30, cEast = 1360;
    FolderHost_t host(map_writer::MakeFiles(TownWithMainRoads(cSide) + R"(
        tile 2 id=2 format=2
        level 1 bits=18 inherited
        region
        level 0
        )" + StreetsWithMainRoads(cSide, cEast) +
                                            R"(
        tile 9 id=9
        level 0
        road 1 -200,400 4000,400)"));
    const RoutableMaps_t maps(host, "9");
    RouteRequest_t request(maps, 330'000);
    request.config = {.avoid_carpool = false,
                      .allow_u_turns = true,
                      .restr_time_c = 0,
                      .limit_table = {},
                      .dyn_cost_on = false};
    EXPECT_EQ(Ok, request.Calculate(Place(105, 84), Place(cEast + 1155, 84)));
    EXPECT_EQ(0U, request.relaxed_avoids);
}

// The only way from A to D is 14 km long, and has a toll on each of its links. The radius file
// sends the first search up a level.
TEST(Calculation, ARoundaboutRouteIsSoughtAgainAndItsTollsCountOnce) {
    Land_t land(R"(
        tile 1 id=1 format=2
        level 0
        node A 0,0
        node B 0,3000
        node M 100,3000
        node C 200,3000
        node D 200,0
        road 2 A B class=3
        road 2 B M class=3
        road 2 M C class=3
        road 2 C D class=3
        rule 10 A B subtype=3 when=02800401
        rule 10 B M subtype=3 when=02800402
        rule 10 M C subtype=3 when=02800404
        rule 10 C M subtype=3 when=02800408
        rule 10 C D subtype=3 when=02800410
        radii R 0,0 9000,9000
        partition 1 1 1 1)");
    MDB_rte_monetary_cost_wa_type money;
    // The tolls are added to what the caller already has, so the 100 has to survive.
    money.total = 100;
    // The log is static because the callback can't capture, and it is cleared so that a repeated
    // run of the test starts empty.
    static std::vector<std::uint32_t> log;
    log.clear();
    RouteRequest_t& request = land.request;
    request.money_ids = &money;
    request.config = {.log_detail = true, .log_switches = {true}, .use_rlr = true};
    request.trace_hook.log_cb = [](std::uint32_t code, const void*, std::uint64_t) {
        log.push_back(code);
        return 0L;
    };
    ASSERT_EQ(Ok, request.Calculate(Place(0, 100), Place(200, 100)));
    // The ends are 200 units apart, but the way is 2900 + 200 + 2900 = 6000 units. Such a detour
    // makes the calculation search again, this time on level 0.
    EXPECT_EQ(2, request.attempts);
    EXPECT_EQ(0, request.config.hierarchy_level);
    // The amounts are powers of two, so the sum tells which stretches were charged. The 8 is
    // missing because its rule runs from C to M, against the trip, and nothing is doubled by the
    // second search.
    EXPECT_EQ(100 + 1 + 2 + 4 + 16, money.total);
    // Both searches log the same four codes. The three that follow come once, after the second.
    EXPECT_THAT(log, ElementsAre(0, 4, 5, 1, 0, 4, 5, 1, 22, 22, 22));
}

//  X--A--B    One road, with a toll on each stretch, which comes back to its own junction.
//     |  |
//     D--C
TEST(Calculation, TheFirstAndLastStretchOfARoadThatMeetsItselfTakeTheirTolls) {
    for (const std::string format : {"1", "2"}) {
        Land_t land("tile 1 id=1 format=" + format + R"(
            level 0
            node X 0,0
            node A 1000,0
            node B 2000,0
            node C 2000,-1000
            node D 1000,-1000
            node Y 2000,-2000
            road 6 X A B C D A
            road 6 1000,500 A
            road 6 C Y
            rule 10 X A subtype=3 when=02800401 both-ways
            rule 10 A B subtype=3 when=02800402 both-ways
            rule 10 B C subtype=3 when=02800404 both-ways
            rule 10 C D subtype=3 when=02800408 both-ways
            rule 10 D A subtype=3 when=02800410 both-ways)");
        const auto tolls = [&](const scposn_type& from, const scposn_type& to) {
            MDB_rte_monetary_cost_wa_type money;
            land.request.money_ids = &money;
            land.request.config = {};
            EXPECT_EQ(Ok, land.request.Calculate(from, to));
            return money.total;
        };
        const scposn_type onTail = Place(500, 0), south = Place(2000, -1500);
        const scposn_type onAB = Place(1300, 0), onDA = Place(1000, -300);
        EXPECT_EQ(1 + 2 + 4, tolls(onTail, south)) << format;
        EXPECT_EQ(1 + 2 + 4, tolls(south, onTail)) << format;
        EXPECT_EQ(1 + 2, tolls(onTail, onAB)) << format;
        EXPECT_EQ(16 + 1, tolls(onDA, onTail)) << format;
    }
}

//     +-----+
//  X--A--+--B--Y    A ring whose two halves join the same nodes, with a toll booth on it, and a
//  lane
//   \    +--+ /     that goes around it.
//    +-------+
TEST(Calculation, ABoothOnARingIsAvoided) {
    for (const std::string format : {"1", "2"}) {
        Land_t land("tile 1 id=1 format=" + format + R"(
            level 0
            node X 500,0
            node A 1000,0
            node B 1500,0
            node Y 2000,0
            road 6 0,0 X
            road 6 X A
            road 6 A B 1500,300 1000,300 A
            road 6 1000,-300 A
            road 6 B Y
            road 6 X 500,-800 2000,-800 Y
            road 6 Y 2500,0
            rule 0 A B subtype=1 both-ways)");
        const auto length = [&](std::uint8_t tollLevel) {
            land.request.config = {.toll_level = tollLevel};
            EXPECT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(2400, 0))) << format;
            EXPECT_EQ(0, land.request.relaxed_avoids);
            return land.request.route != nullptr ? land.request.route->total_distance : 0;
        };
        EXPECT_NEAR(2300 * 2.3887, length(1), 12);
        EXPECT_NEAR((2300 + 1600) * 2.3887, length(2), 12);
    }
}

// A town, and a lane that leads from its far corner back to where the trip begins. On the lowest
// level the whole town would have to be searched.
TEST(Calculation, WithoutMemoryForAnExacterSearchTheFirstOneIsRepeated) {
    Land_t land(TownWithMainRoads(50) + R"(
        region
        road 4 class=1 speed=3 2100,2100 4000,2100 4000,-200 100,-200)");
    const auto calculate = [&](std::size_t size) {
        land.request.SetBufferSize(size);
        land.request.config = {};
        return land.request.Calculate(Place(105, 84), Place(200, -200));
    };
    ASSERT_EQ(Ok, calculate(4 << 20));
    // The first route is a long way round, so a second search on level 0 is made, and with 4 MiB
    // it succeeds.
    EXPECT_EQ(2, land.request.attempts);
    EXPECT_EQ(0, land.request.config.hierarchy_level);
    const std::uint32_t length = land.request.route->total_distance;

    ASSERT_EQ(Ok, calculate(500'000));
    // With less memory the second search fails. The third repeats the first on its level, pruning
    // when the memory is full, and may differ in length by a fiftieth.
    EXPECT_EQ(3, land.request.attempts);
    EXPECT_EQ(MDB_rte_cfg_type().hierarchy_level, land.request.config.hierarchy_level);
    EXPECT_TRUE(land.request.config.prune_when_full);
    EXPECT_NEAR(length, land.request.route->total_distance, length / 50);
}

//  --A==B~~C--    A short toll road and a long free one lead to a ferry.
//    |  |
//    +--+
TEST(Calculation, NoTollIsPaidInVainOnATripByFerry) {
    // The free road from A to B is 4500 units long instead of 500, which adds 4000. In the second
    // pass a toll bridge stands beside the ferry. The ferry wish is given up first, so the bridge
    // must stay unused and the toll from A to B unpaid in both passes.
    for (const std::string bridge : {"", "road 6 toll B 1000,500 2000,500 C"}) {
        Land_t land(R"(
            tile 1 id=1 format=2
            level 0
            node A 500,0
            node B 1000,0
            node C 2000,0
            road 6 0,0 A
            road 6 toll A B
            road 6 A 500,-2000 1000,-2000 B
            road 27 B C
            road 6 C 2500,0
        )" + bridge);
        land.request.config = {.toll_level = 2};
        land.request.config.link_type_levels[link_type::gcFerry] = avoidance::gcAvoidStrongly;
        ASSERT_EQ(Ok, land.request.Calculate(Place(100, 0), Place(2400, 0)));
        EXPECT_EQ(relaxed::gcFerries, land.request.relaxed_avoids);
        EXPECT_NEAR((2300 + 4000) * 2.3887, land.request.route->total_distance, 15);
    }
}

TEST(Calculation, TheCallersDelaysAddToTheTime) {
    Land_t land(gcStreet);
    static std::int32_t delay;
    // The delay is static because the hook can't capture. It is set before each calculation and
    // returned for whatever the hook is asked about.
    const auto seconds = [&](std::int32_t each) {
        delay = each;
        land.request.config = {.compact_flag = true, .dyn_cost_default = 5};
        EXPECT_EQ(Ok, land.request.Calculate(gcWest, gcEast));
        return land.request.route->total_time;
    };
    land.request.cost_hooks.dynamic_cost.call = [](const auto&, void*) { return delay; };
    const std::uint32_t without = seconds(0);
    // The delay of 30 counts twice, which matches the two links of the trip and not its three
    // junctions.
    EXPECT_EQ(without + 2 * 30, seconds(30));
    EXPECT_EQ(30, land.request.Nodes()[0].dynamic_delay());
    // A negative delay doesn't shorten the trip. The total time becomes gcNone instead.
    EXPECT_EQ(gcNone, seconds(-1));
}

TEST(Calculation, TellsWhereItJoinsTheRouteThatWasItsGoal) {
    Land_t land(gcStreet);
    ASSERT_EQ(Ok, land.request.Calculate(Place(0, 0), gcEast));
    const map_writer::TileIds_t& ids = land.ids["1"];
    // The first calculation serves to learn the flag that means eastward on this road, so that the
    // kept route can be written by hand in the same sense.
    const bool eastward = MDB_get_route_node_link_direction(land.request.Nodes()[0].flags);
    KeptRoute_t old;
    old.nodes = {{1, ids.nodes.at("A"), ids.links.at("main"), 0, eastward},
                 {1, ids.nodes.at("D"), ids.links.at("east"), 1, eastward}};

    land.request.config = {};
    // The kept route goes by A and D, and its last entry is named as the goal route's end. The new
    // trip comes down from the north and meets it at B, which is no entry of the old route but
    // lies on its first link. The join is therefore reported from B, with D as the entry it leads
    // to.
    land.request.ext_goal_route.last_node = old.At(1);
    ASSERT_EQ(Ok, land.request.Calculate(Place(400, 300), gcEast));
    const MDB_route_join_info_type& join = land.request.join_info;
    EXPECT_TRUE(join.join_found);
    EXPECT_EQ(1, join.leg_index);
    EXPECT_EQ("B", Land_t::NameIn(ids.nodes, join.start_entry.node_id));
    EXPECT_EQ("D", Land_t::NameIn(ids.nodes, join.join_entry.node_id));
}

}  // namespace
}  // namespace unt
