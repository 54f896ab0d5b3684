/*
 * Runs whole searches through small towns written as text recipes and compares the ways found with
 * distances and times worked out by hand. A test changes the configuration of a TransitTrip_t,
 * calls Find(), and reads the two halves of the way through the helpers below. The timed half runs
 * from the meeting point back to its own start, which is the destination when the trip has an
 * arrival time. Places on the map count in units of about 2.389 m, so 100 of them make 239 m.
 */
#include "RTE/transit/search/search.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "RTE/transit/search/testing.h"

namespace unt::testing {
namespace {

// Distances add up along each side, so the entry at the meeting point, the front of both halves,
// holds the whole sum of its side.
int MetresOnFoot(const FoundWay_t& way) {
    return way.timed.front().walk_distance + way.walking.front().walk_distance;
}

// The stops and accesses on the way, in the order of the timed side: `i1 s1 s2 o2`.
std::string TransitPlaces(const TransitTrip_t& trip) {
    // Walks the timed half backwards, because its front is the meeting point. Trips with an
    // arrival time therefore list the destination's station first.
    std::string text;
    for (auto entry = trip.way.timed.rbegin(); entry != trip.way.timed.rend(); ++entry) {
        // Road nodes are left out here, and this also keeps the index into "ios" to the kinds that
        // have a letter.
        if (entry->Kind() != TransitPlace_t::Road) {
            text += std::string(text.empty() ? "" : " ") + "ios"[entry->kind_bits] +
                    std::to_string(NodeIndexOf(entry->node_key, NodeBitsOf(trip.cfg)));
        }
    }
    return text;
}

// Seconds count from the start of the timed side. Inserting at the front turns the order round, so
// that the stop nearest to that start comes first.
std::vector<int> SecondsAtStops(const FoundWay_t& way) {
    std::vector<int> seconds;
    for (const _rte_multi_entry_type& entry : way.timed) {
        if (entry.Kind() == TransitPlace_t::Stop) {
            seconds.insert(seconds.begin(), entry.elapsed);
        }
    }
    return seconds;
}

// The transit modes have higher numbers than walking, so the maximum is the ride's mode even
// though the accesses were walked.
int ModeOfRide(const FoundWay_t& way) {
    int mode = 0;
    for (const _rte_multi_entry_type& entry : way.timed) {
        mode = std::max<int>(mode, entry.mode_index);
    }
    return mode;
}

// The walk is the same length whichever end the timed side starts from, so both directions must
// agree within one percent.
TEST(TransitSearch, WalksThroughSixTiles) {
    const TransitTown_t town = SixTilesInARow();
    TransitTrip_t trip(town);
    trip.ExcludeTransit();
    for (const bool arrivesBy : {false, true}) {
        if (arrivesBy) {
            trip.ArriveBy({11, 0, 0});
        }
        ASSERT_EQ(Status_t::Ok, trip.Find());
        EXPECT_NEAR(town.metres, MetresOnFoot(trip.way), town.metres / 100);
    }
    // Half an hour after the departure at eight is too soon for a walk of this length.
    trip.ArriveBy({8, 30, 0});
    EXPECT_EQ(Status_t::NotFound, trip.Find());
}

// The street has nodes only at its ends, far away.
TEST(TransitSearch, WalksStraightOnAlongOneRoad) {
    TransitTown_t town = TwoStations();
    // Going both ways along the road makes the search leave either end of it, and each pair lies
    // 100 units apart, which is 239 m.
    for (const auto& [start, goal] : {std::pair{1000, 1100}, {1100, 1000}}) {
        town.start.east = start;
        town.goal.east = goal;
        TransitTrip_t trip(town);
        for (const bool arrivesBy : {false, true}) {
            if (arrivesBy) {
                trip.ArriveBy({11, 0, 0});
            }
            ASSERT_EQ(Status_t::Ok, trip.Find());
            EXPECT_NEAR(239, MetresOnFoot(trip.way), 2);
        }
    }
}

// One work area must do for a walk through six tiles, but a limit of five maps cannot, as the way
// needs all six.
TEST(TransitSearch, HasFewMapsOpenAtOnce) {
    const TransitTown_t town = SixTilesInARow();
    TransitTrip_t trip(town);
    trip.ExcludeTransit();
    trip.cfg.map_work_areas = 1;
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_NEAR(town.metres, MetresOnFoot(trip.way), town.metres / 100);
    trip.cfg.max_maps = 5;
    EXPECT_EQ(Status_t::NotFound, trip.Find());
}

// Nobody walks through the middle one.
TEST(TransitSearch, RidesThroughTiles) {
    // The roads of the three tiles do not touch: they run from 3000 to 3500, 6000 to 6500 and 9000
    // to 9500. Only the ride joins them, so the maps of the second and third tile have to be
    // opened while following it.
    std::string recipe;
    for (const int tile : {1, 2, 3}) {
        const int west = 3000 * tile;
        const auto at = [&](int east, int north) {
            return " " + std::to_string(west + east) + "," + std::to_string(north);
        };
        const std::string id = std::to_string(tile);
        recipe += "tile " + id + " id=" + id + " format=2\nroad 6" + at(0, 0) + at(500, 0) +
                  "\nstop S" + id + at(100, 15) + "\nentrance S" + id + at(100, 5) + "\n";
    }
    recipe +=
        "transit CITY.MMR\nservice L\n"
        "strand L S1 S2 S3 minutes=7 from=05:00 every=10 until=24:00\n";
    TransitTrip_t trip({recipe, {3050, 0}, {9200, 0}, 0});
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_EQ("i1 s1 s2 s3 o1", TransitPlaces(trip));  // accesses are numbered in their tiles
    // The middle tile counts too, since the stop S2 on the way lies there.
    EXPECT_EQ(3, trip.wa.map_cache.map_count);
}

// All lines stand in the timetables of both days, and the only quick one comes last.
TEST(TransitSearch, KnowsAllRidesOfANight) {
    // There are 101 lines with one ride at 06:00 and one at 24:10, so at midnight the moves of
    // both days must fit together. If the last ones were cut off, a ride of 60 minutes would be
    // taken instead of that of 7.
    TransitTown_t town = TwoStations("at=06:00");
    for (int line = 0; line <= 100; ++line) {
        const std::string name = "N" + std::to_string(line);
        town.recipe += "service " + name + "\nstrand " + name +
                       " WEST EAST at=06:00,24:10 minutes=" + (line < 100 ? "60\n" : "7\n");
    }
    TransitTrip_t trip(town);
    // One is at the platform at 0:05:40, which counts as 0:06. The night ride of the day before
    // leaves at 0:10, hence 4 minutes of waiting and 7 of riding.
    trip.cfg.depart_time = {0, 0, 0};
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_EQ((std::vector{340, 340 + (4 + 7) * 60}), SecondsAtStops(trip.way));
}

// It is 112 m to the platform, and the way in takes four minutes more: one is there after 340 s.
TEST(TransitSearch, WaitsForTheNextRide) {
    // Leaving at 8:00, one is there at 8:05:40, counted as 8:06, and waits 4 minutes for 8:10.
    // Leaving at 8:04 makes it 8:10 and no wait. From 23:44 it is 23:50, so the ride at ten past
    // midnight is 20 minutes away, and from 23:58 it is 0:04, so 6 minutes remain.
    constexpr int cAtPlatform = 340, cRide = 7 * 60;
    const struct {
        const char* departures;
        time_type leave;
        int wait;  // whole minutes count, from the one after the arrival at the platform
    } cases[] = {
        {"from=05:00 every=10 until=24:00", {8, 0, 0}, 4 * 60},
        {"from=05:00 every=10 until=24:00", {8, 4, 0}, 0},
        {"from=00:10 every=10 count=5", {23, 44, 0}, 20 * 60},  // on the next day
        {"at=24:10", {23, 44, 0}, 20 * 60},                     // as the timetable of a night ends
        {"at=24:10", {23, 58, 0}, 6 * 60},
        {"at=24:10", {0, 0, 0}, 4 * 60},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.departures) + " at " + std::to_string(c.leave.minutes));
        TransitTrip_t trip(TwoStations(c.departures));
        trip.cfg.depart_time = c.leave;
        ASSERT_EQ(Status_t::Ok, trip.Find());
        EXPECT_EQ("i1 s1 s2 o2", TransitPlaces(trip));
        EXPECT_EQ((std::vector{cAtPlatform, cAtPlatform + c.wait + cRide}),
                  SecondsAtStops(trip.way));
        // Boarding the first vehicle is no transfer.
        EXPECT_EQ(0U, trip.way.timed.front().transfers);
    }
}

// It is 112 m from the platform, and the way out takes two minutes more. The road ends far behind.
TEST(TransitSearch, ArrivesFromAStationOnTheSameRoad) {
    // With the road's end moved to 9000, a walk by way of that node would be far too long. The
    // station has to be reached straight along the road on which the trip ends.
    TransitTown_t town = TwoStations();
    const std::string end = " 2300,0";
    town.recipe.replace(town.recipe.find(end), end.size(), " 9000,0");
    TransitTrip_t trip(town);
    trip.ArriveBy({9, 0, 0});
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_EQ("i2 s2 s1 o1", TransitPlaces(trip));
    // The 112 m take 100 s and the way out 120 s. The first stop in the list is the one nearest to
    // the destination, where the timed side starts here.
    EXPECT_EQ(220, SecondsAtStops(trip.way).front());
}

// Sunday's last train leaves at half past midnight.
TEST(TransitSearch, FindsTheNightTrainOfTheDayBefore) {
    // The trip is on a Monday, so 0:30 belongs to Sunday's timetable, as 24:30. With days=2 the
    // train is Monday's and leaves only in the following night, so the way is on foot and has no
    // transit places.
    const struct {
        const char* departures;
        time_type leave, arrive;
        std::string places;
    } cases[] = {
        {"at=24:30 days=1", {0, 5, 0}, {}, "i1 s1 s2 o2"},
        {"at=24:30 days=1", {0, 5, 0}, {2, 0, 0}, "i2 s2 s1 o1"},
        {"at=24:30 days=2", {0, 5, 0}, {}, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.departures) + " until " + std::to_string(c.arrive.hours));
        TransitTrip_t trip(TwoStations(c.departures));
        trip.cfg.depart_time = c.leave;
        if (c.arrive.hours != 0) {
            trip.ArriveBy(c.arrive);
        }
        ASSERT_EQ(Status_t::Ok, trip.Find());
        EXPECT_EQ(c.places, TransitPlaces(trip));
    }
}

// Each case alters one access or one setting and then checks which places, time and mode come out.
// A penalty of an access is added to the 340 s to the platform: 20 s give 360, and the cheaper
// feature of 15 s gives 355. A barred access or mode leaves only the walk, shown as an empty list
// of places.
TEST(TransitSearch, HeedsAccessesAndModes) {
    using Config_t = _MDB_rte_multi_config_type;
    const std::string cRide = "i1 s1 s2 o2", cWalk;
    const struct {
        const char* what;
        std::string strand, entrance;
        void (*change)(Config_t&);
        std::string places;
        int atPlatform;
        std::uint8_t mode;
    } cases[] = {
        {"a feature that costs 20 s", "", "attributes=0x60", nullptr, cRide, 360, 4},
        {"the cheaper of two", "", "attributes=0x160", nullptr, cRide, 355, 4},
        {"one that is forbidden", "", "attributes=0x60",
         [](Config_t& cfg) { cfg.feature_penalty_1a = gcForbidden; }, cWalk, 0, 0},
        {"one that does not matter", "", "attributes=0x40",
         [](Config_t& cfg) { cfg.feature_penalty_1a = gcForbidden; }, cRide, 340, 4},
        {"a mode that is not allowed", "mode=8", "", nullptr, cRide, 340, 4},
        {"one that has no substitute either", "mode=8", "",
         [](Config_t& cfg) { cfg.mode_weight[4] = 255; }, cWalk, 0, 0},
        {"another that has", "mode=9", "", [](Config_t& cfg) { cfg.mode_weight[4] = 255; }, cRide,
         340, 2},
        {"no vehicle for so short a walk", "", "",
         [](Config_t& cfg) { cfg.access_in_time = 60000; }, cWalk, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        TransitTown_t town = TwoStations("from=05:00 every=10 until=24:00 " + c.strand);
        const std::string entrance = "entrance WEST 0,5";
        // Only the entrance of WEST gets the extra attributes.
        town.recipe.replace(town.recipe.find(entrance), entrance.size(),
                            entrance + " " + c.entrance);
        TransitTrip_t trip(town);
        if (c.change != nullptr) {
            c.change(trip.cfg);
        }
        ASSERT_EQ(Status_t::Ok, trip.Find());
        ASSERT_EQ(c.places, TransitPlaces(trip));
        // A way on foot has no stops, and front() of an empty vector must not be called.
        if (c.places != cWalk) {
            EXPECT_EQ(c.atPlatform, SecondsAtStops(trip.way).front());
            EXPECT_EQ(c.mode, ModeOfRide(trip.way));
        }
    }
}

// Two lines that meet at the second of three stations, each some 5 km from the next.
TEST(TransitSearch, ChangesBetweenLines) {
    // From X one leaves at 8:10 and reaches Y after 1000 s. The 8:30 of line B is 13 whole minutes
    // after 8:17, and with 7 minutes of riding this gives 1000 + 20 * 60 = 2200 s at Z.
    const TransitTown_t town{R"(
        tile 1 id=1 format=2
        road 6 -200,0 2000,0
        road 6 2000,0 4200,0
        stop X 0,15
        stop Y 2050,15
        stop Z 4000,15
        entrance X 0,5
        entrance Y 2050,5
        entrance Z 4000,5
        transit CITY.MMR
        service A
        strand A X Y minutes=7 from=05:00 every=10 until=24:00
        service B
        strand B Y Z minutes=7 from=05:00 every=10 until=24:00)",
                             {-42, 0},
                             {4042, 0},
                             0};
    TransitTrip_t trip(town);
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_EQ("i1 s1 s2 s3 o3", TransitPlaces(trip));
    EXPECT_EQ(1U, trip.way.timed.front().transfers);
    // Off the first train at 8:17, six minutes to change, and on with that of 8:30.
    EXPECT_EQ((std::vector{340, 1000, 2200}), SecondsAtStops(trip.way));

    // Without a transfer line B is out of reach. One gets off at Y and walks the remaining 1992
    // units, about 4.8 km.
    trip.cfg.max_transfers = 0;
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_EQ(0U, trip.way.timed.front().transfers);
    EXPECT_EQ("i1 s1 s2 o2", TransitPlaces(trip));
}

// The start lies on a road with access=16, which one may leave. The second such road lies in the
// middle, and the way goes round it: 300 + 400 + 300 units instead of 400.
TEST(TransitSearch, LeavesClosedRoadsAndKeepsOffOthers) {
    const TransitTown_t town{R"(
        tile 1 id=1 format=2
        road 6 0,0 100,0 access=16
        road 6 100,0 500,0
        road 6 500,0 900,0 access=16
        road 6 500,0 500,300 900,300 900,0
        road 6 900,0 1300,0)",
                             {50, 0},
                             {1200, 0},
                             0};
    TransitTrip_t trip(town);
    trip.ExcludeTransit();
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_NEAR((50 + 400 + 1000 + 300) * 2.389, MetresOnFoot(trip.way), 10);
}

}  // namespace
}  // namespace unt::testing
