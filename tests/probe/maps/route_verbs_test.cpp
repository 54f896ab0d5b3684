// Whole calculations, seen through `probe`.
#include <gmock/gmock.h>

#include <fstream>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::MatchesRegex;
using testing::StartsWith;

// Writes a tile with a grid of nine junctions and asks for the way from A to I, so that each test
// varies only the settings and the two roads that end at I.
class RouteVerbs : public TestFolder_t {
protected:
    // A--B--C   The roads into I have the given options.
    // D--E--F
    // G--H--I
    std::string FromAToI(const std::string& settings, const std::string& lastRoad = "F I",
                         const std::string& options = "") {
        std::string recipe = "tile T id=1\nlevel 0\n";
        for (int i = 0; i < 9; ++i) {
            // The letters run along the rows: F is number 5, thus column 2 and row 1, at 754,-293.
            recipe += std::string("node ") + char('A' + i) + " " + std::to_string(i % 3 * 377) +
                      "," + std::to_string(i / 3 * -293) + "\n";
        }
        const bool isAway = lastRoad == "I F";
        recipe += R"(
            road 6 A B length=1001 speed=6
            road 6 B C length=1001 speed=6
            road 6 C F length=800 speed=6
            road 6 A D length=800 speed=3
            road 6 D G length=800 speed=3
            road 6 D E length=1001
            road 6 E F length=1001
            road 6 G H length=1001
            road 6 B E length=800
            road 6 E H length=800
            road 6 )" +
                  lastRoad + " length=800 speed=6 " + options +
                  (isAway ? "\nroad 6 I H" : "\nroad 6 H I") + " length=1001 " + options;
        map_writer::WriteFiles(recipe, Narrow(mFolder));
        return ProbeAnswers({"route find " + Narrow(mFolder) + " " + RecipePos(0, 0) + " " +
                             RecipePos(754, -586) + " " + settings});
    }
};

TEST_F(RouteVerbs, FindTheFastestAndTheShortestWay) {
    const std::string fastest = FromAToI("exact");
    // One attempt with nothing relaxed. A-B-C-F-I is the only way whose roads all have `speed=6`,
    // hence the junctions B, C and F below.
    EXPECT_THAT(fastest, StartsWith("0\t1\t0\t120\t"));
    for (const std::string& junction :
         {RecipePos(377, 0), RecipePos(754, 0), RecipePos(754, -293)}) {
        EXPECT_THAT(fastest, testing::HasSubstr(junction + "\n"));
    }
    // With this cost type the cost equals the length: two roads of 1001 and two of 800 make 3602.
    EXPECT_THAT(FromAToI("exact cost_type=0"), StartsWith("0\t1\t0\t3602\t"));
    EXPECT_THAT(FromAToI("exact", "I F", "one-way"), MatchesRegex("7\t[0-9]+\t[0-9]+\n"));
}

TEST_F(RouteVerbs, TakeATollRoadWhenThereIsNoOther) {
    EXPECT_THAT(FromAToI("exact toll_level=2", "F I", "toll"), StartsWith("0\t2\t16\t"));
    EXPECT_THAT(FromAToI("toll_level=2", "F I", "toll"), StartsWith("0\t2\t16\t"));
}

TEST_F(RouteVerbs, HeedViasAndPlacesToKeepOff) {
    // The position is the last field of an entry's line, so the line break ties the match to a
    // whole field.
    const auto passesG = testing::HasSubstr(RecipePos(0, -586) + "\n");
    EXPECT_THAT(FromAToI("kind=car via=" + RecipePos(100, -586)), passesG);
    EXPECT_THAT(FromAToI("via=" + RecipePos(-10, -600) + "/100 date=2026-04-15T12:00:00Z"),
                passesG);
    // The box spans 300 to 900 across and 50 to -400 down. It covers B, C, E and F and leaves only
    // A-D-G-H-I.
    EXPECT_THAT(FromAToI("avoid=" + RecipePos(900, 50) + "," + RecipePos(300, -400)), passesG);
    EXPECT_THAT(FromAToI("size=100"), StartsWith("2\t"));
}

// 2 km beside a road, from 10 m to 20 m away, and 1 km across the fields.
TEST_F(RouteVerbs, TurnATrackIntoARoute) {
    map_writer::WriteFiles("tile T id=1\nlevel 0\nroad 6 -100,0 400,0\nroad 6 400,0 1000,0",
                           Narrow(mFolder));
    const std::string file = Narrow(mFolder + L"track");
    std::ofstream track(file);
    // 41 points, 21 apart, run from 0 to 840 along both roads, while the distance from them grows
    // from 4.25 to 8.25.
    for (int i = 0; i <= 40; ++i) {
        track << RecipePos(i * 21, 4.25 + i * 0.1) << "\n";
    }
    // The track turns off at a right angle. With 840 units for 2 km, the first of these points, 29
    // units out, is about 69 m from the road and so beyond the usual radius of 50.
    for (int i = 1; i <= 20; ++i) {
        track << RecipePos(840, 8 + i * 21) << "\n";
    }
    // Closing writes out what is still buffered; the probe could otherwise read a track without
    // its end.
    track.close();
    // An entry off the road has map 0, no link and distance 0. The pattern for the road leaves out
    // the kind, which the test puts in front.
    const std::string offRoad = "23\t0\tnone\t", onRoad = "\t1\t[0-9]+\t[0-9.,]+\t[0-9]+\n";
    EXPECT_THAT(ProbeAnswers({"route track " + Narrow(mFolder) + " " + file}),
                MatchesRegex("0\n" + offRoad + RecipePos(0, 4.25) + "\t0\n22" + onRoad + "0" +
                             onRoad + "23" + onRoad + "(" + offRoad + "[0-9.,]+\t0\n)+" + offRoad +
                             RecipePos(840, 428) + "\t0\n"));
}

}  // namespace
