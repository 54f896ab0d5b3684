/*
 * Runs whole calculations on small invented maps and checks the result code, the manoeuvres at
 * stations, and the time and distance walked. One test changes a single trip step by step, so its
 * settings carry over; the others build a fresh trip for each row of a table. Transit is switched
 * off where walking alone is to be measured.
 */
#include "UNT/transit/search/calculation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "UNT/transit/search/testing.h"
#include "UNT/transit/solutions/solution.h"
#include "support/damaged_input.h"

namespace unt::testing {
namespace {

using Node_t = _MDB_rte_multi_sol_node_type;

// What is to be done at the stations, by the values of transit_code::Maneuver_t.
std::string CodesOf(const TransitTrip_t& trip) {
    // Road nodes add nothing, so a route on foot throughout gives an empty string.
    std::string codes;
    for (const Node_t& node : trip.request.solutions->Nodes()) {
        codes += node.IsRoad() ? "" : std::to_string(node.transit_code & transit_code::gcManeuver);
    }
    return codes;
}

TEST(TransitCalculation, TakesTheTrainOrWalks) {
    const TransitTown_t town = TwoStations();
    TransitTrip_t trip(town);
    ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
    EXPECT_EQ("2453", CodesOf(trip));
    EXPECT_EQ(0, trip.request.solutions->sol_transfers);

    trip.ArriveBy({9, 0, 0});
    ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
    EXPECT_EQ("2453", CodesOf(trip));
    EXPECT_EQ(9, trip.request.solutions->sol_time.hours);

    constexpr std::size_t cMode = 4;
    // Takes back the arrival time set above, since the trip is reused. The weight of 255 then
    // keeps the train out of the result, which must be a walk.
    trip.cfg.arrive_date = {};
    trip.cfg.mode_weight[cMode] = 255;
    ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
    EXPECT_EQ("", CodesOf(trip));
    EXPECT_NEAR(town.metres, trip.request.solutions->total_walk, town.metres / 100);
    // At 1.34 metres a second, 1000 metres take about 746 seconds, and the tolerance would be 10.
    EXPECT_NEAR(town.metres / 1.34, trip.request.solutions->total_time, town.metres / 100);
    // The trip still exists here, so it is the calculation itself that must have closed its files.
    EXPECT_EQ(0, trip.host.OpenFiles());
}

TEST(TransitCalculation, NeedsTheRightFile) {
    const std::string cShortHeader = "header=150";  // such a file has no rides to a stop
    const struct {
        std::string options;
        bool isThere, arrivesBy, isWalk;
        RouteCode_t code;
    } cases[] = {
        {cShortHeader, true, false, false, RouteCode_t::Ok},
        {cShortHeader, true, true, false, RouteCode_t::NotFound},
        {cShortHeader, true, true, true, RouteCode_t::Ok},
        {"", false, false, false, RouteCode_t::NotFound},
        {"", false, false, true, RouteCode_t::Ok},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.options + (c.arrivesBy ? " arriving" : "") + (c.isWalk ? " on foot" : ""));
        // Trains run from early morning to midnight, so an arrival at 12:00 does not fail for want
        // of service.
        const TransitTown_t town = TwoStations("from=05:00 every=10 until=24:00", c.options);
        FolderHost_t::Files_t files = map_writer::MakeFiles(town.recipe);
        // The file is taken out after the map is made, so the roads stay as they were and a walk
        // can still succeed.
        if (!c.isThere) {
            files.erase("CITY.MMR");
        }
        TransitTrip_t trip(files, town);
        if (c.arrivesBy) {
            trip.ArriveBy({12, 0, 0});
        }
        if (c.isWalk) {
            trip.ExcludeTransit();
        }
        EXPECT_EQ(c.code, trip.Calculate());
    }
}

// Four links one behind the other. The two sides of the search meet halfway.
TransitTown_t StreetOf(int kilometres) {
    // About 418.6 units to the kilometre: 25 km become 10464 units, cut at 2616, 5232 and 7848. A
    // link's end is computed just as the next one's start, so rounding leaves no gap between them.
    constexpr double cUnitsPerKilometre = 1000 / 2.389;
    const int length = kilometres * cUnitsPerKilometre;
    std::string recipe = "tile 1 id=1 format=2\n";
    for (int link = 0; link < 4; ++link) {
        recipe += "road 6 " + std::to_string(length * link / 4) + ",0 " +
                  std::to_string(length * (link + 1) / 4) + ",0\n";
    }
    return {recipe, {0, 0}, {length, 0}, 1000 * kilometres};
}

// The rows fit a limit of 13 km for each side that doubles with every further attempt, which spans
// 26, 52, 104 and then 208 km. So 25 km succeed at once, 27 need a second attempt, and 106 just
// miss the third.
TEST(TransitCalculation, WalksFartherWhenItMust) {
    const struct {
        int kilometres, attempts;
        RouteCode_t code;
    } cases[] = {{25, 1, RouteCode_t::Ok},
                 {27, 1, RouteCode_t::NotFound},
                 {27, 2, RouteCode_t::Ok},
                 {106, 3, RouteCode_t::NotFound},
                 {106, 4, RouteCode_t::Ok}};
    for (const auto& c : cases) {
        TransitTrip_t trip(StreetOf(c.kilometres));
        trip.ExcludeTransit();
        trip.cfg.mode_weight[gcWalkingMode] = 0;
        trip.cfg.attempts = c.attempts;
        EXPECT_EQ(c.code, trip.Calculate()) << c.kilometres << " km, " << c.attempts;
        // Checked after several attempts too: a wider limit must not remain in the caller's
        // settings.
        EXPECT_EQ(13000U, trip.cfg.max_walk_distance);
    }
}

}  // namespace
}  // namespace unt::testing
