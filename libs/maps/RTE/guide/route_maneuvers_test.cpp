
/*
 * Checks the maneuvers of calculated routes on small maps written as text, and on their own the
 * route editor and the turn classes. Trip_t builds the map, calculates between two places and
 * returns each node's letter with its maneuver byte in hex, so that one string such as B:02 D:06
 * shows both the way and the codes. The streets near the top are shared by many cases. Others read
 * the finished route for lengths, cues, zones, lanes and views, and two calculate on damaged
 * files, where it matters that the files are closed again.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <numeric>
#include <sstream>
#include <string>
#include <tuple>
#include <utility>

#include "RTE/calculation/testing.h"
#include "RTE/guide/junction/classification.h"
#include "support/damaged_input.h"

namespace unt::testing {

namespace {

using namespace guide;

// Cases that loop over these expect the same result from both map formats.
constexpr const char* gcFormats[] = {"format=1", "format=2"};

// A land whose first tile takes its options from the caller. The hook is set in the constructor's
// body, because views is a member here and is built after the base that holds the request.
struct Trip_t : Land_t {
    Trip_t(const std::string& options, const std::string& roads)
        : Land_t("tile 1 id=1 kinds " + options + "\nlevel 0\nregion\n" + roads) {
        request.jcv_cb = views.Hook();
    }

    // Each node's name and maneuver byte.
    std::string Bytes(const scposn_type& from, const scposn_type& to) {
        // EXPECT goes on after a failure, as it must in a function that returns a value, so a
        // failed calculation shows its code as well as the text.
        EXPECT_EQ(RouteCode_t::Ok, request.Calculate(from, to));
        std::string text;
        const std::string names = Nodes();
        for (std::size_t i = 0; i < names.size(); ++i) {
            // A space, a letter, a colon, two hex digits and the closing zero take 6 of the 8
            // bytes.
            char word[8];
            std::snprintf(word, sizeof word, " %c:%02x", names[i], request.Nodes()[i].maneuver);
            text += word;
        }

        // Takes off the leading space; with no nodes the text is empty and stays so.
        return text.erase(0, 1);
    }

    ViewFiles_t views{host};
};

// A--B--C
//    |
// G--D--F
const std::string gcCorners =
    "node A 0,0\nnode B 126,0\nnode C 252,0\nnode G 0,-126\nnode D 126,-126\nnode F 252,-126\n";
// Must stand below gcCorners: strings like these are initialised in the order in which they stand
// in the file.
const std::string gcZigzag =
    gcCorners + "road 6 A B label=FIRST name=ab\nroad 6 B D label=OAK\nroad 6 D F label=SECOND\n";
// The two roads added here give B and D a second way out, so that their turns become choices.
const std::string gcStreets = gcZigzag + "road 6 B C label=FIRST\nroad 6 G D label=SECOND\n";
// These are halfway from A to B and halfway from D to F, so a trip between them drives 63 + 126 +
// 63 = 252 m.
constexpr scposn_type gcOnAB = Place(63, 0), gcOnDF = Place(189, -126);

// A fast road, and at B a fork to either side of straight ahead.
const std::string gcFork = "node A 0,0\nnode B 0,400\nnode L -40,800\nnode R 60,800\n";

// Going east and then south at B is a right turn, 02; going south and then east at D is a left
// turn, 06. On the way back D is the right turn and B the left one.
TEST(Maneuvers, TurnsAreToldWhereThereIsAChoice) {
    for (const char* format : gcFormats) {
        Trip_t streets(format, gcStreets);
        EXPECT_EQ("B:02 D:06", streets.Bytes(gcOnAB, gcOnDF));
        // 252 m at about 2.389 units each make 602, which is within 6 of 600.
        EXPECT_NEAR(600, streets.request.route->total_distance, 6);
        const auto& metres = streets.request.stats.class_metres;
        EXPECT_EQ(streets.request.route->total_distance,
                  std::accumulate(metres.begin(), metres.end(), 0U));
        // The route drives the road from B to D from one end to the other.
        EXPECT_TRUE(Has(streets.request.Nodes()[0], route_node_flag::gcWholeLink));
        EXPECT_EQ("B:02", streets.Bytes(gcOnAB, Place(126, -63)));
        EXPECT_EQ("D:02 B:06", streets.Bytes(gcOnDF, gcOnAB));
        // The added roads touch C and G, which nothing joins to B or D here. Both corners still
        // bend, but without a choice they need no word.
        EXPECT_EQ(
            "B:00 D:00",
            Trip_t(format, gcZigzag + "road 6 C 300,0\nroad 6 G -50,-126\n").Bytes(gcOnAB, gcOnDF));
    }
}

// X and Y are the same place, written once in each tile. Without a family the border gives two
// nodes, the first with 14; with family=7 it becomes a jump with a record of its own. The turns at
// B and D and the 252 m must come out the same either way.
TEST(Maneuvers, BordersKeepTheTurnsAndTheLength) {
    const auto across = [](const std::string& options) {
        return gcCorners +
               "node X 126,-63 edge\nroad 6 A B C label=FIRST\nroad 6 B X label=OAK\ntile 2 id=2 " +
               options +
               "\nlevel 0\nregion\nnode G 0,-126\nnode D 126,-126\nnode F 252,-126\nnode Y 126,-63 "
               "edge\nroad 6 Y D label=OAK\nroad 6 G D F label=SECOND\n";
    };

    Trip_t plain("", across(""));
    EXPECT_EQ("B:02 X:14 Y:00 D:06", plain.Bytes(gcOnAB, gcOnDF));
    EXPECT_NEAR(600, plain.request.route->total_distance, 6);

    Trip_t series("", across("family=7"));
    const std::string bytes = series.Bytes(gcOnAB, gcOnDF);
    // Only the turns are fixed here, and that between them stands a node for which the recipe has
    // no letter.
    EXPECT_TRUE(bytes.starts_with("B:02 ") && bytes.ends_with(" D:06") &&
                bytes.find('?') != bytes.npos)
        << bytes;
    ASSERT_EQ(1, series.request.route->map_change_count);
    EXPECT_NEAR(Place(126, -63).lat, series.request.route->jump_records->position.lat, 256);
    EXPECT_NEAR(600, series.request.route->total_distance, 6);
}

// The way is 250 m to A, 1000 to B, 8010 east to Q, 3990 north to the height of C, 1000 to D and
// 250 beyond: 14500 m. The bytes 34 and 35 stand on the two sides of the jump into tile 9, 54 and
// 55 on those of the jump out of it.
TEST(Maneuvers, JumpsLeadIntoTheBaseMapAndOutOfIt) {
    Trip_t trip("family=7", R"(
        node A 0,0
        node B 1000,0 edge
        road 2 -500,0 A class=3
        road 2 A B class=3
        tile 2 id=2 family=7
        level 0
        node C 9000,4000 edge
        node D 9000,5000
        road 2 C D class=3
        road 2 D 9000,5500 class=3
        tile 9 id=9 family=8
        level 0
        node P 2000,10
        node Q 9010,10
        node R 9010,3000
        road 2 -900,10 P class=3 speed=6
        road 2 P Q 12000,10 class=3 speed=6
        road 2 Q R class=3
        road 2 R 9010,6000 class=3)");
    EXPECT_EQ("A:00 B:34 ?:35 P:00 Q:51 R:00 ?:54 C:55 D:00",
              trip.Bytes(Place(-250, 0), Place(9000, 5250)));
    const MDB_rte_type& route = *trip.request.route;
    ASSERT_EQ(2, route.map_change_count);
    // The second jump leaves tile 9 beside C, which stands 10 m west of the road at 4000 m north.
    EXPECT_NEAR(Place(9010, 4000).lat, route.jump_records[1].position.lat, 256);
    EXPECT_NEAR(14500 * 2.389, route.total_distance, 100);
    // base_distance and the distances of the nodes must together give the total, with the jumps
    // included.
    std::uint32_t metres = route.base_distance;
    for (const Node_t& node : trip.request.Nodes()) {
        metres += node.distance;
    }
    EXPECT_EQ(route.total_distance, metres);
}

// The road of one series runs on beside that of the other. Which of the two searches crosses over
// decides whose road leads to the border.
TEST(Maneuvers, JumpsBetweenSeriesGoByTheSearchThatCrossed) {
    // The arguments are the places of C, where the road of the first series ends, and of D, where
    // the other one begins. The rest of both roads is the same.
    const auto recipe = [](const std::string& first, const std::string& second) {
        return "node A 0,0\nnode B 1000,0\nnode C " + first +
               "\nroad 2 -1000,0 A class=3\nroad 2 A B class=3\nroad 2 B C class=3\ntile 2 id=2 "
               "family=7\nlevel 0\nnode D " +
               second +
               "\nnode E 3000,0\nnode F 4000,0\nroad 2 D E class=3\nroad 2 E F class=3\nroad 2 F "
               "5000,0 class=3\n";
    };
    // In the first case the edge is C at 2000, beside the road from D to E. In the second it is D
    // at 2000, beside the road from B to C. The jump is expected at 2000 in both.
    const struct {
        std::string roads;
        const char* bytes;
    } cases[] = {{recipe("2000,0 edge", "1500,0"), "A:00 B:00 C:74 ?:75 E:00 F:00"},
                 {recipe("2500,0", "2000,0 edge"), "A:00 B:00 ?:94 D:95 E:00 F:00"}};
    for (const auto& c : cases) {
        Trip_t trip("", c.roads);
        EXPECT_EQ(c.bytes, trip.Bytes(Place(-500, 0), Place(4500, 0)));
        const MDB_rte_type& route = *trip.request.route;
        std::uint32_t metres = route.base_distance;
        for (const Node_t& node : trip.request.Nodes()) {
            metres += node.distance;
            // The recipe writes these roads from west to east, which is also the way the route
            // drives them.
            EXPECT_TRUE(!HasLink(node) || DirectionOf(node));
        }
        EXPECT_EQ(route.total_distance, metres);
        // From -500 to 4500 are 5000 m, whichever of the two roads is used near the border.
        EXPECT_NEAR(5000 * 2.389, metres, 20);
        ASSERT_EQ(1, route.map_change_count);
        EXPECT_NEAR(Place(2000, 0).lon, route.jump_records->position.lon, 256);
    }

    // One who starts at the border may set out either way.
    Trip_t back("", recipe("2000,0 edge", "1500,0") + "road 2 D 1500,900 class=3\n");
    // The start is beside C and the goal north of D, at 1500. The route jumps at once, goes back
    // west and turns right at D.
    EXPECT_EQ("C:74 ?:75 D:02", back.Bytes(Place(2000, 30), Place(1500, 800)));
}

// The exit's number less one stands in the top two bits, in steps of 40 hex. Right-hand traffic
// passes E, N and W in turn, so E is 0f and W, the third, is 0f + 80 = 8f. Left-hand traffic
// passes W first, which makes N the second exit: 10 + 40 = 50.
TEST(Maneuvers, RoundaboutExitsAreCounted) {
    const std::string arms =
        "node S 0,-20\nnode E 20,0\nnode N 0,20\nnode W -20,0\nroad 6 0,-200 S label=S\nroad 6 E "
        "200,0 label=E\nroad 6 N 0,200 label=N\nroad 6 W -200,0 label=W\n";
    for (const std::string format : gcFormats) {
        Trip_t right(
            format,
            arms + "road 12 S 14,-14 E 14,14 N -14,14 W one-way\nroad 12 W -14,-14 S one-way\n");
        EXPECT_EQ("S:0e W:8f", right.Bytes(Place(0, -100), Place(-100, 0)));
        EXPECT_EQ("S:0e E:0f", right.Bytes(Place(0, -100), Place(100, 0)));
        Trip_t left(
            format + " left-hand",
            arms + "road 12 S -14,-14 W -14,14 N 14,14 E one-way\nroad 12 E 14,-14 S one-way\n");
        EXPECT_EQ("S:0e N:50", left.Bytes(Place(0, -100), Place(0, 100)));
    }
}

// The rule silences the exit at N, so no maneuver uses up the count of the first ring, which has
// reached 2. In the second ring U is exit 1 and V exit 2, hence 4f. A count that was carried over
// would make them 3 and 4.
TEST(Maneuvers, ASilentExitDoesNotCountForTheNextRoundabout) {
    const auto ring = [](const std::string& names, int north) {
        std::string text;
        const auto at = [&](int east, int itsNorth) {
            return std::to_string(east) + "," + std::to_string(north + itsNorth);
        };
        const std::string s(1, names[0]), e(1, names[1]), n(1, names[2]);
        // names gives the letters of entry, first exit and second exit, and north shifts the whole
        // ring.
        text += "node " + s + " " + at(0, -20) + "\nnode " + e + " " + at(20, 0) + "\nnode " + n +
                " " + at(0, 20) + "\nroad 6 " + e + " " + at(200, 0) + " label=" + e;
        return text + "\nroad 12 " + s + " " + at(14, -14) + " " + e + " " + at(14, 14) + " " + n +
               " one-way\nroad 12 " + n + " " + at(-20, 0) + " " + s + " one-way\n";
    };
    Trip_t trip("", ring("SEN", 0) + ring("TUV", 400) +
                        "road 6 0,-200 S label=S\nroad 6 N T label=N\nroad 6 V 0,600 label=V\nrule "
                        "16 E N T\n");
    EXPECT_EQ("S:2e N:00 T:0e V:4f", trip.Bytes(Place(0, -100), Place(0, 500)));
}

TEST(Maneuvers, ForksRampsAndWhatRulesSayOfThem) {
    const std::string mainRoad =
        "road 6 A B label=A class=2\nroad 6 B R label=A class=2\nroad 6 B L label=L\n";
    const std::string rampEnd = "road 9 A B label=A\nroad 6 B L label=L\nroad 6 B R label=R\n";
    // The goal lies halfway from B to R, so each trip takes the branch slightly to the right.
    // Several cases differ by one rule from a neighbour, to show what that rule adds: rule 16
    // gives 00 if it ends at R, but changes nothing if it ends at L, which the route does not
    // take.
    const struct {
        const char* what;
        std::string roads;
        const char* bytes;
    } cases[] = {
        {"a fork of streets", "road 6 A B label=A\nroad 6 B L label=L\nroad 6 B R label=R\n",
         "B:19"},
        {"an exit", "road 1 A B L label=A speed=6 class=4\nroad 9 B R label=R\n", "B:8a"},
        {"a fork of ramps", "road 9 A B label=A\nroad 9 B L label=L\nroad 9 B R label=R\n", "B:19"},
        {"a ferry", "road 6 A B L label=A\nroad 27 B R label=R\n", "B:0c"},
        {"silenced", "road 6 A B label=A\nroad 6 B L\nroad 6 B R label=R\nrule 16 A B R\n", "B:00"},
        {"a rule for the other way",
         "road 6 A B label=A\nroad 6 B L\nroad 6 B R label=R\nrule 16 A B L\n", "B:19"},
        {"a toll booth", "road 6 A B label=A\nroad 6 B R label=A\nrule 0 A B subtype=1\n", "B:1b"},
        {"a span", "road 6 A B label=A\nroad 6 B R label=A\nrule 18 A B R subtype=0x30\n", "B:43"},
        {"a span with a jump's code",
         "road 6 A B label=A\nroad 6 B R label=A\nrule 18 A B R subtype=0x140\n", "B:00"},
        {"a main road past a street", mainRoad, "B:00"},
        {"the same where the map wants a maneuver", mainRoad + "rule 7 A B R subtype=1\n", "B:19"},
        {"the same by a rule that is off", mainRoad + "rule 7 A B R\n", "B:00"},
        {"a ramp's end at a fork", rampEnd, "B:19"},
        {"the same with the other way banned", rampEnd + "rule 5 A B L\n", "B:0b"},
        {"a carpool lane beside the road",
         "road 6 A B label=A\nroad 6 B L label=L\nroad 6 B R label=R\nrule 6 B L exempt=0x20a\n",
         "B:00"},
    };

    for (const auto& c : cases) {
        for (const char* format : gcFormats) {
            EXPECT_EQ(c.bytes, Trip_t(format, gcFork + c.roads + "road 6 L -40,900\n")
                                   .Bytes(Place(0, 200), Place(30, 600)))
                << c.what << ", " << format;
        }
    }
}

TEST(Maneuvers, ManeuversAtBothEndsOfAConnectorAreOne) {
    // B to C bends right twice, past a road that goes on each time.
    const auto bytes = [](const std::string& connector, const std::string& options = "",
                          bool fuses = false) {
        Trip_t trip("format=2",
                    "node B 0,0\nnode C 20,20\nroad 6 0,-200 B 0,200 label=FIRST\nroad 6 -20,20 "
                    "C 200,20 label=SECOND\nroad 6 C 120,120\nroad " +
                        connector + " B C " + options + "\n");
        // The last parameter sets uturn_exempt, on which the fusing of the named connector
        // depends.
        trip.request.config.uturn_exempt = fuses;
        return trip.Bytes(Place(0, -100), Place(100, 20));
    };
    // Each bend is 45 degrees, or 32 of 256, the lowest turn of class 2. Fused, the two make one
    // maneuver, 22 at B, and C falls silent. An unnamed connector with guidance 2,0001 is fused at
    // once; the named one is fused with 2,0010 and uturn_exempt.
    EXPECT_EQ("B:02 C:02", bytes("6", "label=LINK guidance=2,0001"));
    EXPECT_EQ("B:02 C:02", bytes("6"));
    EXPECT_EQ("B:22 C:00", bytes("6", "guidance=2,0001"));
    EXPECT_EQ("B:02 C:02", bytes("6", "label=LINK guidance=2,0010"));
    EXPECT_EQ("B:22 C:00", bytes("6", "label=LINK guidance=2,0010", true));
}

// The rule names four nodes in a row. The first trip follows them to F and gets the rule's codes,
// 68 and 40. The second turns off at D towards G, so B must not keep a code of the rule, and both
// get their plain right turns.
TEST(Maneuvers, ARuleOverSeveralNodesHoldsOnlyIfTheRouteKeepsToIt) {
    for (const char* format : gcFormats) {
        Trip_t trip(format, gcStreets + "rule 18 A B D F subtype=0x80\n");
        EXPECT_EQ("B:68 D:40", trip.Bytes(gcOnAB, gcOnDF));
        EXPECT_EQ("B:02 D:02", trip.Bytes(gcOnAB, Place(63, -126)));
    }
}

// Both maps have the same shape, with a street from the south that meets two parallel roads 8 m
// apart. In the first these are one-way and carry no guidance, and no cue is given. In the second
// they are open both ways, and the turn at B gets a cue of type 8.
TEST(Maneuvers, TheEndOfADividedRoadIsACue) {
    Trip_t trip(
        "format=2",
        "node B 0,0\nnode C 0,8\nroad 6 0,-200 B label=SIDE\nroad 4 -200,0 B 200,0 one-way "
        "label=MAIN\nroad 4 200,8 C -200,8 one-way label=MAIN\nroad 6 B C guidance=2,0001\n");
    trip.request.config.natural_guidance = true;
    EXPECT_EQ("B:02", trip.Bytes(Place(0, -100), Place(100, -1)));
    EXPECT_EQ(0U, trip.request.route->guidance_record_count) << "one-way roads must be marked";

    Trip_t open("format=2",
                "node B 0,0\nnode C 0,8\nroad 6 0,-200 B label=SIDE\nroad 4 -200,0 B 200,0 "
                "label=MAIN\nroad 4 200,8 C -200,8 label=MAIN\nroad 6 B C guidance=2,0001\n");
    open.request.config.natural_guidance = true;
    // Called for the calculation alone; the record is read from the request afterwards.
    open.Bytes(Place(0, -100), Place(100, -1));
    ASSERT_EQ(1U, open.request.route->guidance_record_count);
    EXPECT_EQ(8, open.request.route->guidance_records->cues[0].type);
}

// Up the one road, left through the gap and left again down the other. At 8 m the two turns become
// one at B, at 40 m they stay apart, unless the connector has the given attribute. The low digit 4
// is also the class of a turn by 128, half a circle.
TEST(Maneuvers, TwoTurnsAcrossAMedianAreAUTurn) {
    const auto bytes = [](const std::string& width, const std::string& attributes) {
        Trip_t trip("format=2", "node B 0,0\nnode C -" + width +
                                    ",0\nroad 4 0,-200 B 0,200 one-way label=UP\nroad 4 -" + width +
                                    ",200 C -" + width +
                                    ",-200 one-way label=DOWN\nroad 6 B C label=GAP " + attributes +
                                    "\n");
        trip.request.config.uturn_exempt = true;
        // The start is 1 m east of the one road and the goal 1 m west of the other, so that each
        // lies nearest to its own.
        return trip.Bytes(Place(1, -100), Place(-1 - std::stoi(width), -100));
    };
    EXPECT_EQ("B:24 C:00", bytes("8", ""));
    EXPECT_EQ("B:06 C:06", bytes("40", ""));
    EXPECT_EQ("B:a4 C:00", bytes("40", "attrs=0x1000000"));
}

// The fork at B needs a keep, and the exit at K comes before it, so K gets a node with a keep of
// its own. Cue and toll indexes taken earlier must follow such an insertion.
TEST(Maneuvers, AKeepIsAlsoToldAtTheChoiceBeforeAndStoredIndexesFollow) {
    // The route has no node at K until the keep at B asks for one.
    Trip_t trip("format=2",
                gcFork +
                    "node S 0,-400\nnode K 0,200\nnode T 30,600\nroad 1 0,-800 S label=A "
                    "speed=6\nroad 1 S A K B label=A speed=6\nroad 9 K 30,350\nroad 1 B L label=L "
                    "speed=6\nroad 1 B T label=R speed=6 toll\nroad 1 T R label=R speed=6\n");
    trip.request.config.toll_positions = true;
    EXPECT_EQ("S:00 K:18 B:19 T:00", trip.Bytes(Place(0, -600), Place(45, 700)));
    const MDB_rte_type& route = *trip.request.route;
    // From K to B are 200 m, or 478 units, so the new node carries the length of its own stretch.
    EXPECT_NEAR(478, route.nodes[1].distance, 3);
    ASSERT_EQ(1U, route.toll_position_count);
    // The toll road begins at B. B was node 1 after S, and is node 2 now that K stands between
    // them.
    EXPECT_EQ(2U, route.toll_node_indexes[0]);
    EXPECT_EQ(2U, route.toll_node_index);
}

// With the exit on the right the early word is 18, keep left, although the route bears right at B;
// with the exit on the left it is 19. Exits on both sides leave no side to point away from, and a
// mere side street needs no keep, so K then gets no node.
TEST(Maneuvers, AnEarlyKeepPointsAwayFromWhatLeavesThere) {
    const std::string right = "road 9 K 30,350\n", left = "road 9 K -30,350\n";
    const struct {
        const char* what;
        std::string roads;
        const char* bytes;
    } cases[] = {
        {"an exit on the right", right, "A:00 K:18 B:19"},
        {"an exit on the left", left, "A:00 K:19 B:19"},
        {"exits on both sides", right + left, "A:00 B:19"},
        {"a side street", "road 6 K 200,250\n", "A:00 B:19"},
    };
    for (const auto& c : cases) {
        Trip_t trip("", gcFork +
                            "node K 0,200\nroad 1 0,-400 A label=A speed=6\nroad 1 A K B label=A "
                            "speed=6\nroad 1 B L label=L speed=6\nroad 1 B R label=R speed=6\n" +
                            c.roads);
        EXPECT_EQ(c.bytes, trip.Bytes(Place(0, -200), Place(30, 600))) << c.what;
    }
}

// Each case is driven to the left and to the right of the same fork. A branch that keeps the name
// of the road before goes without a word if the other does not share it and the options are
// otherwise alike.
TEST(Maneuvers, AtAnEvenForkOnlyTheSameRoadNeedsNoWord) {
    const struct {
        const char* what;
        std::string before, left, right;  // the roads' options
        const char* bytes;                // to the left, and to the right
    } cases[] = {
        {"other names", "label=A", "label=L", "label=R", "B:07 B:01"},
        {"one keeps its name", "label=A", "label=L", "label=A", "B:07 B:00"},
        {"one keeps it, but is smaller", "label=A", "label=L class=2", "label=A", "B:07 B:01"},
        {"both keep it", "label=A", "label=A", "label=A", "B:07 B:01"},
        {"no names", "", "", "", "B:07 B:01"},
    };
    for (const auto& c : cases) {
        // The pairs are 30 degrees to either side, nearly that, and 40 degrees. In 256ths 30
        // degrees are 21 and 40 are 28, both in class 1 to the right and 7 to the left, and a
        // degree of difference must not decide anything.
        for (const char* ends : {"-200,346 200,346", "-200,346 190,346", "-250,298 250,298"}) {
            std::string left, right;
            std::istringstream(ends) >> left >> right;
            Trip_t trip("", "node B 0,0\nroad 6 0,-400 B " + c.before + "\nroad 6 B " + left + " " +
                                c.left + "\nroad 6 B " + right + " " + c.right + "\n");
            const scposn_type from = Place(0, -200);
            EXPECT_EQ(c.bytes,
                      trip.Bytes(from, Place(-100, 150)) + " " + trip.Bytes(from, Place(100, 150)))
                << c.what << ", " << ends;
        }
    }
}

// Both streets on the one side turn off by more than 45 degrees.
TEST(Maneuvers, NobodyIsSentToTheSideAwayFromHisTurnWhereAStreetLeavesThere) {
    // BRIDGE turns off by 50 degrees and EAST by 75, both to the same side, and the goal is on
    // BRIDGE. As the lesser turn it is told as a keep to the far side, 18 for a keep left. Where
    // SIDE leads off on that side, such words would point into it, so the turn itself is told, 01
    // or 07. Roads that lead only towards B offer no such way.
    const struct {
        const char* what;
        std::string other;
        const char* bytes;  // on the way to the street that turns off less
    } cases[] = {
        {"nothing on the other side", "", "B:18 B:19"},
        {"a street", "road 6 -200,0 B 200,0 label=SIDE\n", "B:01 B:07"},
        {"one that only comes from there", "road 6 -200,0 B one-way\nroad 6 200,0 B one-way\n",
         "B:18 B:19"},
    };
    // A side of 1 bends both streets to the right, and -1 mirrors the map, so each case is checked
    // both ways.
    const auto bytes = [](const std::string& other, int side) {
        const auto to = [&](int east, int north) {
            return " " + std::to_string(side * east) + "," + std::to_string(north) + " ";
        };
        Trip_t trip("", "node B 0,0\nroad 6 0,-400 B label=STEM\nroad 6 B" + to(153, 129) +
                            "label=BRIDGE\nroad 6 B" + to(193, 52) + "label=EAST\n" + other);
        return trip.Bytes(Place(0, -200), Place(side * 76, 64));
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.bytes, bytes(c.other, 1) + " " + bytes(c.other, -1)) << c.what;
    }
}

// One branch goes straight on and the other bears 30 degrees to the right. Nothing but the angle
// tells them apart, so the straight one is silent and the other gets a keep.
TEST(Maneuvers, WithoutNamesOnlyThoseWhoGoStraightOnNeedNoWord) {
    Trip_t trip("", "node B 0,0\nroad 6 0,-400 B\nroad 6 B 0,400\nroad 6 B 200,346\n");
    EXPECT_EQ("B:00", trip.Bytes(Place(0, -200), Place(0, 200)));
    EXPECT_EQ("B:19", trip.Bytes(Place(0, -200), Place(100, 173)));
}

// A Main Street that crosses the border where a side street begins.
TEST(Maneuvers, AJunctionOnABorderHasTheRoadsOfAllItsTiles) {
    // B stands in both tiles: MAIN comes from the west in the first, while its other half and SIDE
    // lie in the second. A trip across the border has two nodes at B, the first with 14 and the
    // second with the turn.
    const std::string main = "road 6 0,0 B label=MAIN\n",
                      others = "road 6 B 400,0 label=MAIN\nroad 6 B 200,-300 label=SIDE\n",
                      second = "tile 2 id=2 ", edge = "node B 200,0 edge\n";
    for (const std::string format : gcFormats) {
        const std::string head = format + "\nlevel 0\nregion\n";
        Trip_t across(format, edge + main + second + head + edge + others);
        EXPECT_EQ("B:14 B:02", across.Bytes(Place(100, 0), Place(200, -150)));
        EXPECT_EQ("B:14 B:00", across.Bytes(Place(100, 0), Place(300, 0)));
        EXPECT_EQ("B:14 B:06", across.Bytes(Place(200, -150), Place(100, 0)));
        // The route stays in its tile, past a road of the other.
        EXPECT_EQ("B:06", across.Bytes(Place(300, 0), Place(200, -150)));

        Trip_t alone(format, edge + others);
        // Without the first tile nothing but SIDE goes on from B, so the same bend needs no word.
        // That the trip above gets 06 is due to the road in the other tile.
        EXPECT_EQ("B:00", alone.Bytes(Place(300, 0), Place(200, -150)));
    }
}

// The unnamed connector turns right at B and runs straight into HIGH at C, which makes one
// maneuver, 22. The second map adds a street at M, halfway along, and must give the same.
TEST(Maneuvers, ALaneBesideAConnectorDoesNotHideWhatItLeadsTo) {
    const std::string roads =
        "node B 0,0\nnode M 100,0\nnode C 200,0\nroad 6 0,-200 B 0,200 label=FIRST\nroad 6 B M "
        "C\nroad 6 C 400,0 label=HIGH\n";
    EXPECT_EQ("B:22 C:00", Trip_t("", roads).Bytes(Place(0, -100), Place(300, 0)));
    EXPECT_EQ("B:22 C:00",
              Trip_t("", roads + "road 6 M 100,-100\n").Bytes(Place(0, -100), Place(300, 0)));
}

// Rule 13 names Q and A, so the route shows both, though neither has a maneuver. The digits below
// are the lane states of P, Q, A, B and D in turn.
TEST(Maneuvers, LanesBringTheNodeBeforeThemBack) {
    const std::string roads = gcStreets +
                              "node P -400,0\nnode Q -200,0\nroad 6 -600,0 P label=FIRST\nroad 6 P "
                              "Q A label=FIRST\nrule 13 Q A\n";
    Trip_t trip("format=2", roads);
    EXPECT_EQ("P:00 Q:00 A:00 B:02 D:06", trip.Bytes(Place(-500, 0), gcOnDF));
    std::string states;
    for (const Node_t& node : trip.request.Nodes()) {
        states += std::to_string(static_cast<int>(LanesOf(node)));
    }
    EXPECT_EQ("03130", states);
    // Q stands within the road from P to A, so the stretch from P to Q is not the whole of it.
    EXPECT_FALSE(Has(trip.request.Nodes()[0], route_node_flag::gcWholeLink));
    const std::uint32_t metres = trip.request.route->total_distance;
    // With this setting Q is merged away again. Its length must pass to P, so the total may differ
    // by no more than 1.
    trip.request.config.maneuver_flag = 1;
    EXPECT_EQ("P:00 A:00 B:02 D:06", trip.Bytes(Place(-500, 0), gcOnDF));
    EXPECT_NEAR(metres, trip.request.route->total_distance, 1);
}

// Each rule is tried in both flavours. Rules 12 and 13 speak in flavour 0, and 26 and 25 in
// flavour 1; in the other flavour the states of B and D are both 0.
TEST(Maneuvers, LanesAreToldByTheRulesOfTheirFlavour) {
    const struct {
        int flavour;
        std::string rule;
        const char* states;
    } cases[] = {
        {0, "12 A B D F subtype=3", "12"},
        {1, "12 A B D F subtype=3", "00"},
        {1, "26 A B D F data=03", "12"},
        {0, "26 A B D F data=03", "00"},
        {0, "13 A B", "13"},
        {1, "13 A B", "00"},
        {1, "25 A B data=00000000", "13"},
        {0, "25 A B data=00000000", "00"},
    };
    for (const auto& c : cases) {
        Trip_t trip("format=2", gcStreets + "rule " + c.rule + "\n");
        trip.request.config.lane_flavour = c.flavour;
        // The text is not needed here; the call fills the nodes that are read below.
        trip.Bytes(gcOnAB, gcOnDF);
        std::string states;
        for (const Node_t& node : trip.request.Nodes()) {
            states += std::to_string(static_cast<int>(LanesOf(node)));
        }
        EXPECT_EQ(c.states, states) << c.rule << " in flavour " << c.flavour;
    }
}

// C is the one node whose height changes, so the way climbs from B to C. On foot a height of 10
// adds 27 to the time; with the default settings it adds nothing.
TEST(Maneuvers, OnlyWalkersPayForClimbing) {
    const auto seconds = [](int height, bool onFoot) {
        Trip_t trip("format=2",
                    "node A 0,0 height0=0\nnode B 100,0 height0=0\nnode C 200,0 height0=" +
                        std::to_string(height) +
                        "\nnode D 300,0\nroad 6 A B\nroad 6 B C\nroad 6 C D\nroad 6 D 400,0\n");
        if (onFoot) {
            MDB_init_route_config_ped(trip.request.config);
        }
        // Set after the walker's settings have been filled in, so that they cannot replace it.
        trip.request.config.elevation_mode = 1;
        trip.Bytes(Place(50, 0), Place(350, 0));
        return trip.request.route->total_time;
    };

    EXPECT_EQ(seconds(0, true) + 27, seconds(10, true));
    EXPECT_EQ(seconds(0, false), seconds(10, false));
}

// One map with cues, a zone and a view, also used below for the damaged files. The zone's data
// 07000000 is the number 7 with its lowest byte first.
const std::string gcAnnotated =
    gcStreets +
    "rule 27 A B D preposition=9 distance=60\nrule 27 A B D preposition=1 distance=50 "
    "attributes=1\nrule 27 A B D preposition=1 "
    "distance=20\nrule 21 A B data=14\nrule 10 B D subtype=0x60 data=07000000\nviews V.JCV\npath 1 "
    "ab B special\nimage 00\n";

// Each kind of record must point at the right node: B is node 0 and D is node 1.
TEST(Maneuvers, CuesZonesAndViewsAreStoredWithTheirNodes) {
    Trip_t trip("format=2 prepositions=AT", gcAnnotated);
    trip.request.config.natural_guidance = true;
    EXPECT_EQ("B:02 D:06", trip.Bytes(gcOnAB, gcOnDF));
    const MDB_rte_type& route = *trip.request.route;
    EXPECT_TRUE(Has(route.nodes[0], route_node_flag::gcJunctionView) &&
                Has(route.nodes[0], route_node_flag::gcSpecialView));
    ASSERT_EQ(1U, route.zone_count);
    EXPECT_EQ(7U, route.zone_ids[0]);
    ASSERT_EQ(2U, route.guidance_record_count);
    // The records run backwards along the route, so that of D comes before that of B.
    const auto &atD = route.guidance_records[0], &atB = route.guidance_records[1];
    EXPECT_EQ(std::tuple(1, 1, 8), std::tuple(atD.node_index, atD.cue_count, atD.cues[0].type));
    // Three rules name a landmark for this turn, but B has just two cues, and the second carries
    // the distance 50 of one of those rules.
    EXPECT_EQ(std::tuple(0, 2, 4, 10, 50),
              std::tuple(atB.node_index, atB.cue_count, atB.cues[0].type, atB.cues[1].type,
                         atB.cues[1].distance));
}

// The nodes are A, B and D, with indexes 0, 1 and 2. Zone 7 on both stretches is entered once, at
// 0. A change from 7 to 8 at B gives a second entry and a toll position at 1. For rule 28 the
// first node with subtype 0x10 counts, and without that subtype no zone is entered.
TEST(Maneuvers, ZonesBeginWhereTheRouteEntersThem) {
    const struct {
        std::string rules;
        const char* zones;      // node and id
        const char* positions;  // nodes
        std::uint32_t environmental;
    } cases[] = {
        {"rule 10 A B subtype=0x60 data=07000000\nrule 10 B D subtype=0x60 data=07000000\n", "0:7 ",
         "", gcNone},
        {"rule 10 A B subtype=0x60 data=07000000\nrule 10 B D subtype=0x60 data=08000000\n",
         "0:7 1:8 ", "1 ", gcNone},
        {"rule 28 B D subtype=0x10\n", "", "", 1},
        {"rule 28 A B subtype=0x10\nrule 28 B D subtype=0x10\n", "", "", 0},
        {"rule 28 B D\n", "", "", gcNone},
    };
    for (const auto& c : cases) {
        Trip_t trip("format=2", gcStreets + "road 6 -126,0 A label=FIRST\n" + c.rules);
        trip.request.config.toll_positions = true;
        EXPECT_EQ("A:00 B:02 D:06", trip.Bytes(Place(-63, 0), gcOnDF));
        const MDB_rte_type& route = *trip.request.route;
        std::string zones, positions;
        for (std::uint32_t i = 0; i < route.zone_count; ++i) {
            zones += std::to_string(route.zone_node_indexes[i]) + ":" +
                     std::to_string(route.zone_ids[i]) + " ";
        }
        for (std::uint32_t i = 0; i < route.toll_position_count; ++i) {
            positions += std::to_string(route.toll_node_indexes[i]) + " ";
        }
        EXPECT_EQ(std::tuple(c.zones, c.positions), std::tie(zones, positions)) << c.rules;
        EXPECT_EQ(c.environmental, route.env_zone_node_index) << c.rules;
        EXPECT_EQ(c.environmental != gcNone, route.env_zone_entered) << c.rules;
        // The statistics must agree with the route itself.
        EXPECT_EQ(route.env_zone_entered, trip.request.stats.env_zone_entered) << c.rules;
    }
}

// The first number in moves picks one of the three roads at B. Just one of the three can be the
// way to D, and the test need not know which.
TEST(Maneuvers, AViewMustShowTheWayThatTheRouteTakes) {
    int matches = 0;
    for (const char* index : {"0", "1", "2"}) {
        Trip_t trip("format=2", gcStreets + "views V.JCV\npath 1 ab B moves=" + index + ":2\n");
        trip.Bytes(gcOnAB, gcOnDF);
        matches += Has(trip.request.Nodes()[0], route_node_flag::gcJunctionView);
    }

    EXPECT_EQ(1, matches);
}

// The view covers two steps, the second beyond the border. It must match for one index at B, and
// then only if map and node are those that the route really comes to.
TEST(Maneuvers, AViewMayLeadIntoTheNextMap) {
    const std::string tiles =
        gcCorners +
        "node X 126,-63 edge\nroad 6 A B C label=FIRST name=ab\nroad 6 B X label=OAK\ntile 2 id=2 "
        "format=2\nlevel 0\nregion\nnode D 126,-126\nnode Y 126,-63 edge\nroad 6 Y D label=OAK\n"
        "road 6 0,-126 D 252,-126 label=SECOND\n";
    const auto matches = [&](const std::string& mapAndNode) {
        int count = 0;
        for (const char* index : {"0", "1", "2"}) {
            Trip_t trip("", tiles + "views V.JCV\npath 1 ab B count=2 moves=" + index + ":2," +
                                mapAndNode + ":24\n");
            EXPECT_EQ("B:02 X:14 Y:00 D:06", trip.Bytes(gcOnAB, gcOnDF));
            count += Has(trip.request.Nodes()[0], route_node_flag::gcJunctionView);
        }
        return count;
    };
    // This trip is made for its ids alone, since the number of a node is known once the map is
    // written.
    const auto nodes = Trip_t("", tiles).ids.at("2").nodes;
    EXPECT_EQ(1, matches("2:32," + std::to_string(nodes.at("Y"))));
    // D is on the route too, but it is not the node that follows directly on the crossing, so the
    // view must not match.
    EXPECT_EQ(0, matches("2:32," + std::to_string(nodes.at("D"))));
    EXPECT_EQ(0, matches("7:32," + std::to_string(nodes.at("Y")))) << "a map that nobody knows";
}

// Calculates on each damaged copy of the map and asks for no particular code, as some damage does
// no harm and some makes the route fail. What counts is that the calculation returns and that no
// file is left open.
void SurviveDamage(const std::string& roads, const scposn_type& from, const scposn_type& to) {
    ForEachDamagedFile(map_writer::MakeFiles("tile 1 id=1 kinds format=2 prepositions=AT\nlevel "
                                             "0\nregion\n" +
                                             roads),
                       [&](const NamedFiles_t& files) {
                           CountingHost_t host(files);
                           {
                               // The inner block ends the maps, the request and the views while
                               // the host still lives, so the files are counted after all of them
                               // are gone.
                               const RoutableMaps_t maps(host);
                               RouteRequest_t request(maps, 1 << 20);
                               ViewFiles_t views(host);
                               request.jcv_cb = views.Hook();
                               request.config.natural_guidance = request.config.toll_positions =
                                   true;
                               (void)request.Calculate(from, to);
                           }

                           EXPECT_EQ(0, host.OpenFiles());
                       },
                       {.cuts = 20, .mutations = 120, .places = {}});
}

TEST(Maneuvers, DamagedFilesGiveACodeAndAreClosed) {
    SurviveDamage(gcAnnotated + "path 1 ab B moves=1:2,0:2\n", gcOnAB, gcOnDF);
}

// Here the trip crosses a border at B, so that damage also strikes the tile into which the route
// leads.
TEST(Maneuvers, DamagedNeighboursGiveACodeAndAreClosed) {
    SurviveDamage(
        "node B 126,0 edge\nroad 6 0,0 B 252,0 label=FIRST\ntile 2 id=2 format=2\nlevel "
        "0\nregion\nnode B 126,0 edge\nroad 6 B 126,-126 label=OAK\nroad 6 B 126,126 label=FIRST\n",
        gcOnAB, Place(200, 0));
}

// The buffer holds five nodes and three are in use, so two insertions fit and the third is Full.
TEST(RouteEditor, MarksStayWithTheirNodesAndRoomEnds) {
    std::array<Node_t, 5> room{{{.node_id = 1}, {.node_id = 2}, {.node_id = 3}}};
    MDB_rte_type route{.node_count = 3, .nodes = room.data()};
    RouteEditor_t nodes(route, reinterpret_cast<std::byte*>(room.data() + room.size()));
    const auto second = nodes.Mark(1), third = nodes.Mark(2);
    // The ids go from 1 2 3 to 1 2 8 3 and then to 9 1 2 8 3. Erasing index 2 takes out id 2 and
    // leaves 9 1 8 3.
    EXPECT_EQ(Status_t::Ok, nodes.Insert(2, {.node_id = 8}));
    EXPECT_EQ(Status_t::Ok, nodes.Insert(0, {.node_id = 9}));
    EXPECT_EQ(Status_t::Full, nodes.Insert(1, {}));
    nodes.Erase(2);
    nodes.CloseGap();
    // The mark on the erased id 2 has gone to the node before it, id 1, while the other still
    // finds id 3 at its new index.
    EXPECT_EQ(1U, std::uint32_t{room[nodes.IndexOf(second)].node_id});
    EXPECT_EQ(3U, std::uint32_t{room[nodes.IndexOf(third)].node_id});
    EXPECT_TRUE(nodes.WasErased(second) && !nodes.WasErased(third));
}

// A full circle is 256, so 64 is a right angle to the right and 192 one to the left. The runs
// mirror each other around 128, which has class 4 to itself: 32 to 96 are class 2 and 160 to 224
// class 6. Class 0 is split, 0 to 15 at the start and 241 to 255 at the end.
TEST(TurnClasses, CoverTheCircle) {
    std::string digits, wanted;
    for (int turn = 0; turn < 256; ++turn) {
        digits += static_cast<char>('0' + rte_get_turn_maneuver(turn));
    }
    for (const auto& [count, digit] : {std::pair{16, '0'},
                                       {16, '1'},
                                       {65, '2'},
                                       {31, '3'},
                                       {1, '4'},
                                       {31, '5'},
                                       {65, '6'},
                                       {16, '7'},
                                       {15, '0'}}) {
        wanted.append(count, digit);
    }
    EXPECT_EQ(wanted, digits);
}

}  // namespace

}  // namespace unt::testing
