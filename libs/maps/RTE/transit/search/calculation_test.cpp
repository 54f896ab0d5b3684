/*
 * Checks whole trips through the public entry point, on small towns written as recipes. The
 * expected ways are compared as strings of station codes, where an empty string means a walk. The
 * tests cover the choice between train and walk, repeated attempts with more walking or little
 * memory, starts at a stop, interruption by the caller and damaged files. Several of them also
 * check that no file stays open, whatever the outcome.
 */
#include "RTE/transit/search/calculation.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <optional>
#include <string>

#include "RTE/transit/search/testing.h"
#include "RTE/transit/solutions/solution.h"
#include "support/damaged_input.h"

namespace unt::testing {
namespace {

using Node_t = _MDB_rte_multi_sol_node_type;

// What is to be done at the stations, by the values of transit_code::Maneuver_t.
std::string CodesOf(const TransitTrip_t& trip) {
    std::string codes;
    // Only the first solution is looked at. Road nodes add nothing, so a trip without a station
    // gives an empty string.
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
    // The trip is used again, so the arrival has to be cleared to make it one by departure. The
    // weight then keeps the search off the train, and the way is walked.
    trip.cfg.arrive_date = {};
    trip.cfg.mode_weight[cMode] = 255;
    ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
    EXPECT_EQ("", CodesOf(trip));
    EXPECT_NEAR(town.metres, trip.request.solutions->total_walk, town.metres / 100);
    // The time is that of walking 1.34 metres a second, so 1340 metres take 1000 seconds, give or
    // take 13.
    EXPECT_NEAR(town.metres / 1.34, trip.request.solutions->total_time, town.metres / 100);
    EXPECT_EQ(0, trip.host.OpenFiles());
}

TEST(TransitCalculation, NeedsTheRightFile) {
    const std::string cShortHeader = "header=150";  // such a file has no rides to a stop
    // With the short header a trip by departure still works, but one by arrival is searched
    // backwards and needs the rides to a stop. Without the file there is no ride at all. On foot
    // neither matters, so those cases succeed.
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
        const TransitTown_t town = TwoStations("from=05:00 every=10 until=24:00", c.options);
        FolderHost_t::Files_t files = map_writer::MakeFiles(town.recipe);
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
    // A unit of the recipe is 2.389 metres long, so 25 kilometres are 10464 units, with links that
    // end at 2616, 5232, 7848 and 10464. Multiplying before the division makes the last link end
    // exactly at the destination.
    constexpr double cUnitsPerKilometre = 1000 / 2.389;
    const int length = kilometres * cUnitsPerKilometre;
    std::string recipe = "tile 1 id=1 format=2\n";
    for (int link = 0; link < 4; ++link) {
        recipe += "road 6 " + std::to_string(length * link / 4) + ",0 " +
                  std::to_string(length * (link + 1) / 4) + ",0\n";
    }
    return {recipe, {0, 0}, {length, 0}, 1000 * kilometres};
}

TEST(TransitCalculation, WalksFartherWhenItMust) {
    // Each side may walk 13000 metres at first. Half of 25 kilometres fits, but half of 27 is
    // 13500 and needs one doubling. Half of 106 is 53000, which 26000 and 52000 both miss, so only
    // the fourth attempt with its 96560 succeeds.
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
        // The doubling happens in a copy, and the caller's value must be untouched.
        EXPECT_EQ(13000U, trip.cfg.max_walk_distance);
    }
}

// Streets around two stations at opposite corners.
TransitTown_t SmallCity() {
    // The length is zero, as the tests with this town compare no distances.
    return {R"(
        tile 1 id=1 format=2
        city 12 12 roads
        stop SOUTH 100,13
        stop NORTH 900,913
        entrance SOUTH 100,3
        entrance NORTH 900,903
        transit CITY.MMR
        service 1
        strand 1 SOUTH NORTH both-ways minutes=5 from=05:00 every=10 until=24:00)",
            {0, 0},
            {990, 990},
            0};
}

TEST(TransitCalculation, LivesWithLittleMemory) {
    enum Kind_t { Departs, Arrives, Walks };
    for (const Kind_t kind : {Departs, Arrives, Walks}) {
        TransitTrip_t trip(SmallCity());
        if (kind == Arrives) {
            trip.ArriveBy({9, 0, 0});
        } else if (kind == Walks) {
            trip.ExcludeTransit();
        }
        ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
        // The result with the usual buffer is the measure for those with less memory.
        const std::uint32_t best = trip.request.solutions->total_time;
        int found = 0, failed = 0;
        // Goes down to a buffer of only 70 bytes, in 91 steps.
        for (int size = 70'000; size > 0; size -= 777) {
            SCOPED_TRACE(std::to_string(kind) + " in " + std::to_string(size));
            trip.request.SetBufferSize(size);
            const RouteCode_t code = trip.Calculate();
            // Relies on the order of the codes: any that comes after NotFound would be an
            // unexpected kind of failure.
            EXPECT_LE(code, RouteCode_t::NotFound);
            EXPECT_EQ(0, trip.host.OpenFiles());
            ++(code == RouteCode_t::Ok ? found : failed);
            if (code == RouteCode_t::Ok) {
                EXPECT_EQ(kind == Walks ? "" : "2453", CodesOf(trip));
                // Less memory may lead to a slower way, but a faster one would mean that the first
                // result wasn't the best.
                EXPECT_LE(best, trip.request.solutions->total_time);
            }
        }
        // Both outcomes must occur, or the sizes would miss the border that the test is about.
        EXPECT_GT(found, 0);
        EXPECT_GT(failed, 0);
    }
}

TEST(TransitCalculation, StartsAtAStop) {
    TransitTrip_t trip(TwoStations("from=00:10 every=10 until=24:00"));
    trip.request.start_at_stop = true;
    // First without a stop, so that the nearest one is looked up, and then with that same stop
    // given by number.
    for (const std::optional<std::uint32_t> stop : {std::optional<std::uint32_t>(), {1}}) {
        trip.request.start_stop = stop;
        ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
        // One code fewer than the "2453" of a trip from the road, because this one begins inside
        // the station.
        EXPECT_EQ("453", CodesOf(trip));
        EXPECT_EQ(1U, trip.request.solutions->nodes->transit_place);
    }
    // Two minutes before midnight, the next ride leaves at 24:00 or later, so the wait crosses
    // into the new day.
    trip.cfg.depart_time = {23, 58, 0};
    ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
    EXPECT_EQ("453", CodesOf(trip));
    // The town has two stops, so none of these numbers exists. Even gcNone counts as a given stop
    // and must not fall back to the nearest.
    for (const std::uint32_t unknown : {0U, 3U, gcNone}) {
        trip.request.start_stop = unknown;
        EXPECT_EQ(RouteCode_t::Failure, trip.Calculate());
    }
}

// The search then goes backwards from the destination, and must not take the line the wrong way.
TEST(TransitCalculation, StartsAtAStopToArriveByATime) {
    for (const auto& [strand, codes] : {std::pair{"WEST EAST", "453"}, {"EAST WEST", "83"}}) {
        TransitTown_t town = TwoStations();
        const std::string usual = "WEST EAST both-ways";
        // Leaves a line in one direction only. If the recipe no longer held the usual text,
        // `replace` would throw instead of testing the wrong town.
        town.recipe.replace(town.recipe.find(usual), usual.size(), strand);
        TransitTrip_t trip(town);
        trip.request.start_at_stop = true;
        trip.ArriveBy({11, 0, 0});
        ASSERT_EQ(RouteCode_t::Ok, trip.Calculate());
        EXPECT_EQ(codes, CodesOf(trip)) << strand;
    }
}

TEST(TransitCalculation, EndsWhenTheCallerWants) {
    struct Watcher_t {
        int left = 0;
        static bool Call(std::uint8_t, const MDB_rte_node_id_type*, const MDB_rte_node_id_type*,
                         std::uint8_t, void* user) {
            // Agrees to as many calls as `left` says and refuses the next, which ends the search.
            return static_cast<Watcher_t*>(user)->left-- > 0;
        }
    };
    Watcher_t watcher;
    TransitTrip_t trip(TwoStations());
    // Without a detour search the expanded nodes are reported as well, which gives more points to
    // stop at.
    trip.request.config.detour_search = false;
    trip.request.notify_cb = Watcher_t::Call;
    trip.request.notify_user = &watcher;
    int calls = 0;
    // Each round allows one call more than the last, so the search is broken off at every report
    // in turn until it gets through. An interrupted one must answer Failure and close its files.
    for (RouteCode_t code = RouteCode_t::Failure; code != RouteCode_t::Ok; ++calls) {
        watcher.left = calls;
        code = trip.Calculate();
        ASSERT_TRUE(code == RouteCode_t::Ok || code == RouteCode_t::Failure);
        EXPECT_EQ(0, trip.host.OpenFiles());
    }
    EXPECT_GT(calls, 10);
    trip.request.goal_posn = trip.request.start_info.posn;
    EXPECT_EQ(RouteCode_t::Failure, trip.Calculate());
}

TEST(TransitCalculation, TakesDamagedFiles) {
    const TransitTown_t town = SmallCity();
    const NamedFiles_t sound = map_writer::MakeFiles(town.recipe);
    TransitTrip_t soundTrip(sound, town);
    ASSERT_EQ(Status_t::Ok, soundTrip.Find());
    const MDB_nod_wa_type& nod = soundTrip.request.start_nod_wa.nod_wa;
    // The place of the access records in the sound node file, for damage that is aimed at them.
    const DamageRun_t::Range_t accesses{nod.access_ofs, nod.access_ofs + nod.access_len};

    const auto damage = [&](const std::string& name, const DamageRun_t& run) {
        SCOPED_TRACE(name);
        const auto calculate = [&](const std::string& damaged) {
            // Only one file is damaged at a time, and the others stay sound.
            NamedFiles_t files = sound;
            files[name] = damaged;
            TransitTrip_t trip(files, town);
            // Damage may change the result, so any of these codes will do. What counts is that the
            // calculation returns and leaves no file open.
            EXPECT_LE(trip.Calculate(), RouteCode_t::NoRoadAtVia);
            trip.ArriveBy({9, 0, 0});
            EXPECT_LE(trip.Calculate(), RouteCode_t::NoRoadAtVia);
            EXPECT_EQ(0, trip.host.OpenFiles());
        };
        ForEachDamaged(sound.at(name), calculate, run);
    };
    damage("CITY.MMR", {.cuts = 10, .mutations = 100, .places = {}});
    damage("1.NOD", {.cuts = 10, .mutations = 50, .places = {}});
    // Changes spread over the whole file may seldom hit the accesses, so this run puts all of them
    // there.
    damage("1.NOD", {.cuts = 0, .mutations = 50, .places = {accesses}});
}

}  // namespace
}  // namespace unt::testing
