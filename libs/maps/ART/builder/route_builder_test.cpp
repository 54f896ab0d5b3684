/*
 * Draws small maps from text recipes, calculates trips across them and compares each route with
 * what the drawn roads demand. A test makes a family from gcProduct and a recipe, gives Trip_t the
 * places to visit and calls Calculate() with the family's product id. PointsOf() then turns the
 * route into strings, "via" for a place of the trip and a code with its text for a calculated
 * point, while MetresOf() gives the length. Coordinates count east and north in units of about
 * 2.3887 metres. What belongs to one leg, such as profile and suggested line, is set on the via
 * where it begins.
 */
#include "ART/builder/route_builder.h"

#include <gmock/gmock.h>

#include <functional>

#include "ART/exception.h"
#include "ART/routers/direct_router.h"
#include "ART/testing.h"
#include "MPL/exception.h"
#include "support/no_free_files.h"

namespace art::testing {
namespace {

using mpl::testing::At;
using mpl::testing::MadeFamily_t;
using ::testing::ElementsAre;

// A--B--C
//    |
// G--D--F
constexpr char gcStreets[] = R"(leaf 1
tile TOWN id=101 kind=20 format=2
level 0
region
node B 126,0
node D 126,-126
road 6 0,0 B label="FIRST ST"
road 6 B D label="OAK AVE"
road 6 D 252,-126 label="SECOND ST"
road 6 B 252,0 label="FIRST ST"
road 6 0,-126 D label="SECOND ST"
)";
// Both places are in the middle of a road, 63 being half of 126 and 189 halfway from 126 to 252,
// so it is clear which road a leg starts and ends on. From one to the other it is 63 + 126 + 63 =
// 252 units, about 602 metres.
const geo::Position_t gcOnAB = At(63, 0), gcOnDF = At(189, -126);

// The same in two tiles, which meet in the middle of BD.
std::string InTwoTiles(const std::string& secondKind) {
    // The areas share just the line at -63, where X and Y are one place with a node in each tile,
    // both marked as edge. Each tile has half of Oak Ave, so a route from north to south has to
    // change maps there. Only the kind of SOUTH varies.
    return R"(leaf 1
tile NORTH id=101 kind=20 format=2
level 0
region
area 0x4B -10,-63 260,-63 260,10 -10,10
node X 126,-63 edge
node B 126,0
road 6 0,0 B 252,0 label="FIRST ST"
road 6 B X label="OAK AVE"
leaf 2
tile SOUTH id=102 format=2 kind=)" +
           secondKind + R"(
level 0
region
area 0x4B -10,-130 260,-130 260,-63 -10,-63
node Y 126,-63 edge
node D 126,-126
road 6 Y D label="OAK AVE"
road 6 0,-126 D 252,-126 label="SECOND ST"
)";
}

// Vias count as well as calculated points, because the path of a leg is spread over the points
// along it.
double MetresOf(const udb::Route_t& route) {
    double metres = 0;
    for (const udb::RoutePointIntf_t& point : route) {
        metres += point.Path().Length();
    }
    return metres;
}

// One map and two kinds of map pair must give the same turns and the same length. They may differ
// only in the points added where the route changes maps.
TEST(RouteBuilder, FollowsTheRoadsWithATextForEachTurn) {
    const struct {
        std::string streets;
        std::vector<std::string> atBorder;
    } cases[] = {
        {gcStreets, {}}, {InTwoTiles("20"), {"14", "00"}}, {InTwoTiles("21"), {"74", "75"}}};
    for (const auto& c : cases) {
        const MadeFamily_t family(gcProduct + c.streets);
        const RouteJob_t job = Trip_t({gcOnAB, gcOnDF}).Calculate(family.ProductId());
        std::vector<std::string> expected = {"via",
                                             "16 Drive east on First St",
                                             "02 Turn right onto Oak Ave",
                                             "06 Turn left onto Second St",
                                             "17",
                                             "via"};
        // The border cuts Oak Ave, so its points belong between the two turns: after the via, the
        // start and the right turn, which are the first three entries, and before the left turn.
        expected.insert(expected.begin() + 3, c.atBorder.begin(), c.atBorder.end());
        EXPECT_EQ(expected, PointsOf(*job.route));
        // By the roads it is about 602 metres. The straight line between the places would be only
        // some 426, so the length also shows that the roads were used.
        EXPECT_NEAR(600, MetresOf(*job.route), 6);
    }
}

// A map whose road files don't open looks like one without roads, and the leg would be straight.
TEST(RouteBuilder, FollowsTheRoadsOrTellsThatDescriptorsRunOut) {
    if (!gcCanLackFiles) {
        GTEST_SKIP();
    }
    const MadeFamily_t family(gcProduct + InTwoTiles("20"));
    // Each run gets a trip of its own, so none can profit from a route that an earlier one left
    // behind.
    const auto calculate = [&] {
        return PointsOf(*Trip_t({gcOnAB, gcOnDF}).Calculate(family.ProductId()).route);
    };
    const std::vector<std::string> whole = calculate();  // with all texts, which are files too
    int failed = 0;
    // Each failure raises the number given to the shortage by one, starting at 3, until a run gets
    // through. A run may end in two ways: with the whole route or with OutOfResources_t. One that
    // quietly returned a poorer route would fail the comparison, and another exception would end
    // the test.
    for (bool hasSucceeded = false; !hasSucceeded;) {
        const NoFreeFiles_t shortage(3 + failed);
        try {
            EXPECT_EQ(whole, calculate());
            hasSucceeded = true;
        } catch (const mpl::OutOfResources_t&) {
            ++failed;
        }
    }
    // At least six failures are wanted, so that the files ran out at several stages of the
    // calculation and not just at the first one opened.
    EXPECT_GT(failed, 5);
}

//        +--+
//        |  |    A road from A back to A. Another may begin at its far corner.
//  ------A--+
TEST(RouteBuilder, TakesTheRightSideOfALoop) {
    const struct {
        std::string options, otherRoad;
        // The stem's place is 150 west of A. By the short side it is 150 + 300 + 100 = 550 to the
        // east side. One-way in the order drawn, the trip there must go round by the north, 150 +
        // 300 + 300 + 200 = 950, while the way back still takes the short side, 100 + 300 + 150 =
        // 550. The other road touches the loop at 300,300 and must change none of this.
        double to, from;  // in units of the recipe, between the stem and the east side
    } cases[] = {{"", "", 550, 550},
                 {"", "road 6 300,300 600,600", 550, 550},
                 {" one-way", "", 950, 550},
                 {" one-way", "road 6 300,300 600,600", 950, 550}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.options + c.otherRoad);
        const MadeFamily_t family(gcProduct + R"(leaf 1
tile LOOP id=101 kind=20 format=2
level 0
node A 0,0
road 6 -300,0 A
road 6 A 0,300 300,300 300,0 A)" + c.options +
                                  "\n" + c.otherRoad);
        const geo::Position_t stem = At(-150, 0), east = At(300, 100);
        const auto length = [&](const geo::Position_t& from, const geo::Position_t& to) {
            // Dividing by the metres of one unit brings the length back to the numbers of the
            // recipe.
            return MetresOf(*Trip_t({from, to}).Calculate(family.ProductId()).route) / 2.3887;
        };
        EXPECT_NEAR(c.to, length(stem, east), 2);
        EXPECT_NEAR(c.from, length(east, stem), 2);
    }
}

// The ring is drawn S, E, N, W and is one-way in that order. Coming from the south, one passes
// East Rd and North Rd before West Rd, which makes it the third exit. The ring consists of two
// roads that join at S and W, and that must not disturb the count.
TEST(RouteBuilder, CountsTheExitsOfARoundabout) {
    const MadeFamily_t family(gcProduct + R"(leaf 1
tile RING id=101 kind=20 format=2
level 0
node S 0,-20
node E 20,0
node N 0,20
node W -20,0
road 6 0,-200 S label="SOUTH RD"
road 6 E 200,0 label="EAST RD"
road 6 N 0,200 label="NORTH RD"
road 6 W -200,0 label="WEST RD"
road 12 S 14,-14 E 14,14 N -14,14 W one-way
road 12 W -14,-14 S one-way
)");
    const RouteJob_t job = Trip_t({At(0, -100), At(-100, 0)}).Calculate(family.ProductId());
    EXPECT_THAT(PointsOf(*job.route),
                ElementsAre("via", "16 Drive north on South Rd", "0e Enter the roundabout",
                            "8f Take the third exit onto West Rd", "17", "via"));
}

// The four legs differ in what their first via asks for: the default profile, a direct line,
// walking, and a suggested line. A setting that leaked into the next leg would show in its points.
TEST(RouteBuilder, EachLegHasItsOwnProfileRangeAndLine) {
    const MadeFamily_t family(gcProduct + gcStreets);
    Trip_t trip({gcOnAB, gcOnDF, gcOnAB, gcOnDF, At(20, -126)});
    trip.route.Via(1)->profileId = udb::gcDirectProfile;
    trip.route.Via(2)->profileId = udb::gcWalkingProfile;
    geo::Polyline_t line;
    for (const auto& [east, north] : {std::pair(189, -126), {150, -126}, {80, -126}, {20, -126}}) {
        line.push_back(At(east, north));
    }
    trip.route.Via(3)->suggestedPolyline = line;

    RouteJob_t job = trip.Calculate(family.ProductId());
    std::vector<std::size_t> nodes;
    for (auto via = job.route->via_begin(); via != job.route->via_end(); ++via) {
        nodes.push_back(via.Nodes().size());
    }
    // These are the start, the two turns and the end, as in the first test.
    EXPECT_EQ(4, nodes[0]);
    // A direct leg has no points between its vias, and its path is just the two ends.
    EXPECT_EQ(0, nodes[1]);
    EXPECT_EQ(2, job.route->Via(1)->path.Polyline().size());
    EXPECT_EQ(L"Walk east on First St", job.route->Via(2).Nodes().front().turnDirections);
    // More than one node is required first, because the loop below would pass without checking
    // anything if the leg had none.
    EXPECT_LT(1, nodes[3]);
    for (const udb::RouteNode_t& node : job.route->Via(3).Nodes()) {
        EXPECT_NEAR(At(0, -126).Lat(), node.position.Lat(), 64) << "it left the line";
    }

    // Without a leg nothing changes, but a last via loses what it had.
    RouteJob_t rest(*job.route, trip.database, job.route->Via(4), job.route->via_end(),
                    family.ProductId());
    // The range begins at the last via, so it holds no second place to go to. The legs before it
    // are outside the range and must come out unchanged.
    BuildRoute(rest, trip.listener, trip.buffer, trip.cancelled);
    EXPECT_EQ(PointsOf(*job.route), PointsOf(*rest.route));
}

// The line goes round by C and F, which is 300 metres farther.
TEST(RouteBuilder, ALineIsFollowedOnlyFromItsBeginningToItsEnd) {
    // The added road joins C and F, which closes a block: the short way stays 252 units, about 602
    // metres, and the way of the line is 189 + 126 + 63 = 378 units, about 903.
    const MadeFamily_t family(gcProduct + gcStreets + "road 6 252,0 252,-126 label=\"LOOP LN\"\n");
    Trip_t trip({gcOnAB, gcOnDF});
    geo::Polyline_t line;
    for (const auto& [east, north] :
         {std::pair(63, 0), {160, 0}, {252, 0}, {252, -60}, {252, -126}, {189, -126}}) {
        line.push_back(At(east, north));
    }
    trip.route.Via(0)->suggestedPolyline = line;
    const udb::WaypointId_t start = trip.route.Via(0)->key, goal = trip.route.Via(1)->key;
    trip.database.wpt_insert({udb::Name_t(L"B"), udb::WaypointType_t::User},
                             udb::Waypoint_t(At(126, 0)));
    DirectRouter_t router(trip.route, trip.database);
    // Moves the waypoint in the database and leaves the route itself alone, so the next
    // calculation has to notice that a via no longer is where the line begins or ends.
    const auto move = [&](const udb::WaypointId_t& key, int east, int north) {
        udb::Waypoint_t waypoint = trip.database.wpt_find(key)->second;
        waypoint.Position(At(east, north));
        trip.database.wpt_update(key, waypoint, true);
    };

    // The edits build on each other and their order matters: each is made on the trip as the one
    // before left it. About 900 metres means that the line was followed, about 550 or 600 that the
    // leg took the short way.
    const struct {
        const char* what;
        std::function<void()> edit;
        double metres;
    } edits[] = {
        {"as it was suggested", [] {}, 900},
        {"the goal has moved", [&] { move(goal, 169, -126); }, 552},
        {"by a little", [&] { move(goal, 187, -126); }, 900},
        {"the start has moved", [&] { move(start, 83, 0); }, 548},
        {"and back", [&] { move(start, 63, 0); }, 900},
        {"by way of B",
         [&] {
             router.insert(trip.route.Via(1), {udb::Name_t(L"B"), udb::WaypointType_t::User});
         },
         600},
        {"without it", [&] { router.erase(trip.route.Via(1)); }, 900},
        {"the way back", [&] { router.reverse(); }, 900},
        {"and there again", [&] { router.reverse(); }, 900},
        {"there and back", [&] { router.push_back(start); }, 1500},
    };
    for (const auto& step : edits) {
        step.edit();
        EXPECT_NEAR(step.metres, MetresOf(*trip.Calculate(family.ProductId()).route), 12)
            << step.what;
    }
}

TEST(RouteBuilder, ALineMayLeadAcrossCountry) {
    // The area carries the map out to the goal at 800,600, while First St ends at 252,0. From
    // 300,200 on, the line has no road to follow.
    const MadeFamily_t family(gcProduct + gcStreets + "area 0x4A 0,-130 900,-130 900,700 0,700\n");
    Trip_t trip({gcOnAB, At(800, 600)});
    geo::Polyline_t line;
    for (const auto& [east, north] : {std::pair(63, 0),
                                      {100, 0},
                                      {140, 0},
                                      {180, 0},
                                      {220, 0},
                                      {300, 200},
                                      {600, 200},
                                      {800, 600}}) {
        line.push_back(At(east, north));
    }
    trip.route.Via(0)->suggestedPolyline = line;
    const std::vector<std::string> points = PointsOf(*trip.Calculate(family.ProductId()).route);
    EXPECT_THAT(points, ::testing::Contains("17 Drive east on First St"));
    // Several points of the line are off the road, yet the driver is to be told once.
    EXPECT_THAT(points, ::testing::Contains("17 Continue off the road").Times(1));
}

// The search finds the line's points within half a metre.
TEST(RouteBuilder, ALineThatEndsOnTheRoadDoesNotLeaveIt) {
    // The exact list below leaves no room for a text about leaving the road, although the goal is
    // also the last point of the line.
    const MadeFamily_t family(gcProduct + gcStreets);
    Trip_t trip({gcOnAB, gcOnDF});
    geo::Polyline_t line;
    for (const auto& [east, north] :
         {std::pair(63, 0), {100, 0}, {126, 0}, {126, -126}, {189, -126}}) {
        line.push_back(At(east, north));
    }
    trip.route.Via(0)->suggestedPolyline = line;
    EXPECT_THAT(PointsOf(*trip.Calculate(family.ProductId()).route),
                ElementsAre("via", "17 Drive east on First St", "16", "02 Turn right onto Oak Ave",
                            "06 Turn left onto Second St", "17", "17", "via"));
}

// Without names the texts must tell of turns and of getting on and off the ferry, and keep silent
// where B to C, or D to E, simply goes on. The walk ends on a road without a label, which is told
// by the name of its kind, Trail.
TEST(RouteBuilder, TellsOfRoadsWithoutNamesOnlyWhatHelps) {
    const MadeFamily_t family(gcProduct + R"(leaf 1
tile BAY id=101 kind=20 format=2 kinds
level 0
node B 100,0
node C 100,200
node D 100,600
node E 100,800
road 6 0,0 B
road 6 B 200,0
road 6 B C
road 27 C D
road 6 D E
road 22 0,800 E
road 6 E 200,800
)");
    const struct {
        int profile;
        geo::Position_t from, to;
        std::vector<std::string> points;
    } cases[] = {{udb::gcDrivingProfile,
                  At(50, 0),
                  At(150, 800),
                  {"via", "16 Drive east", "06 Turn left", "0c Take the ferry",
                   "0d Leave the ferry", "02 Turn right", "17", "via"}},
                 {udb::gcWalkingProfile,
                  At(100, 700),
                  At(50, 800),
                  {"via", "16 Walk north", "06 Turn left onto Trail", "17", "via"}}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.points,
                  PointsOf(*Trip_t({c.from, c.to}, c.profile).Calculate(family.ProductId()).route));
    }
}

// People pick corners, where the search may put the end of a leg on any of the roads that meet.
TEST(RouteBuilder, AtACornerTheNextLegTellsWhichRoadToTake) {
    // Quay and the ferry Gull meet at A, and Isle, Gull and a road without a name meet at B. That
    // road ends at 300,200, where Hill has its corner. A via at such a node lies on several roads
    // at once.
    const MadeFamily_t family(gcProduct + R"(leaf 1
tile BAY id=101 kind=20 format=2 kinds
level 0
node A 0,0
node B 300,0
road 6 0,200 A -200,0 label=QUAY
road 27 A B label=GULL
road 6 B 600,0 label=ISLE
road 6 500,200 300,200 300,400 label=HILL
road 6 B 300,200
road 6 600,0 900,0 label=ONE one-way
)");
    const geo::Position_t quay = At(0, 0), onIsle = At(450, 0);
    // A leg that ends at a corner must not announce a road that only the next leg takes. Thus Gull
    // appears after the second via and not before it, and Hill is not named at all where the route
    // stops at its corner.
    const struct {
        const char* what;
        std::vector<geo::Position_t> vias;
        std::vector<std::string> points;
    } cases[] = {
        {"onto a ferry, and off it again",
         {At(-100, 0), quay, onIsle},
         {"via", "16 Drive east on Quay", "00", "17", "via", "16 Take the ferry: Gull", "00",
          "0d Leave the ferry onto Isle", "17", "via"}},
        {"past a ferry",
         {At(-100, 0), quay, At(0, 100)},
         {"via", "16 Drive east on Quay", "00", "17", "via", "16 Drive north on Quay", "00", "17",
          "via"}},
        {"no leg at all", {quay, quay}, {"via", "16", "17", "via"}},
        {"nor between corners", {onIsle, onIsle}, {"via", "16", "17", "via"}},
        {"over a road without a name to one that has one",
         {onIsle, At(300, 200)},
         {"via", "16 Drive west on Isle", "02 Turn right", "00", "17", "via"}},
        {"behind the beginning of a one-way road",
         {At(601, 0), At(800, 0)},
         {"via", "16 Drive east on One", "17", "via"}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.points, PointsOf(*Trip_t(c.vias).Calculate(family.ProductId()).route))
            << c.what;
    }

    // The same leg along a line must give the same text. Contains() compares whole strings, so a
    // turn that named Hill would not match.
    Trip_t alongLine({onIsle, At(300, 200)});
    geo::Polyline_t line;
    for (const geo::Position_t& point :
         {onIsle, At(375, 0), At(300, 0), At(300, 100), At(300, 200)}) {
        line.push_back(point);
    }
    alongLine.route.Via(0)->suggestedPolyline = line;
    EXPECT_THAT(PointsOf(*alongLine.Calculate(family.ProductId()).route),
                ::testing::Contains("02 Turn right"));
}

TEST(RouteBuilder, LeavesALegStraightWhereThereAreNoRoads) {
    // The first leg starts on a road but ends in a map without roads, and the second has both ends
    // there. Neither may get calculated points, so only the three vias remain.
    const MadeFamily_t family(gcProduct + gcStreets + R"(leaf 2
tile FIELDS id=102 kind=20 format=2
level 0
region
area 0x4A 5000,0 5300,0 5300,300 5000,300
)");
    const RouteJob_t job =
        Trip_t({gcOnAB, At(5100, 100), At(5200, 100)}).Calculate(family.ProductId());
    EXPECT_THAT(PointsOf(*job.route), ElementsAre("via", "via", "via"));
}

TEST(RouteBuilder, PassesOverMapsWithoutRoads) {
    // FIELDS covers both tiles and has no roads, so it is found at each place of the trip and must
    // not be chosen over the maps that have some.
    const MadeFamily_t family(gcProduct + InTwoTiles("21") + R"(leaf 3
tile FIELDS id=103 kind=20 format=2
level 0
region
area 0x4A -10,-130 260,-130 260,10 -10,10
)");
    const RouteJob_t job = Trip_t({gcOnAB, gcOnDF}).Calculate(family.ProductId());
    // The count is two vias, the start and end, two turns and two points at the border.
    EXPECT_EQ(8, job.route->total_size()) << "two vias, ends, turns and points of the map jump";
}

TEST(RouteBuilder, AShortLegIsToldByWhereItLeads) {
    // The leg goes 50 units east and then 250 north, about 120 and 600 metres on the same street.
    // The text must give the direction in which it mostly leads, not that of its first metres.
    const MadeFamily_t family(gcProduct + R"(leaf 1
tile TOWN id=101 kind=20 format=2
level 0
region
road 6 0,0 100,0 100,300 label="ELM ST"
)");
    const RouteJob_t job = Trip_t({At(50, 0), At(100, 250)}).Calculate(family.ProductId());
    EXPECT_THAT(PointsOf(*job.route), ElementsAre("via", "16 Drive north on Elm St", "17", "via"));
}

TEST(RouteBuilder, TellsHowFarItIsAndCanBeStopped) {
    const MadeFamily_t family(gcProduct + gcStreets);
    Trip_t trip({gcOnAB, gcOnDF, gcOnAB});
    trip.Calculate(family.ProductId());
    EXPECT_THAT(trip.listener.texts,
                ElementsAre(L"Calculating from 1 to 2…", L"Calculating from 2 to 3…"));
    // The percentages run over the whole trip: they must not fall back when the second leg begins,
    // and they end at 100.
    EXPECT_TRUE(std::ranges::is_sorted(trip.listener.percentages));
    EXPECT_EQ(100, trip.listener.percentages.back());

    // Cancels from within the calculation, at the first progress it reports, so the request has to
    // be noticed while a search is under way.
    trip.listener.atProgress = [&] { trip.cancelled.Set(); };
    EXPECT_THROW(trip.Calculate(family.ProductId()), glo::Terminate_t);
    // The request stays set until it is cleared, and the next call would then end for that reason
    // instead of for the product id, which is not that of the family.
    trip.cancelled.Clear();
    EXPECT_THROW(trip.Calculate(family.ProductId() + 1), RouteAborted_t);
}

}  // namespace
}  // namespace art::testing
