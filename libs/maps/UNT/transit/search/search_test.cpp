#include "UNT/transit/search/search.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "UNT/transit/search/testing.h"

namespace unt::testing {
namespace {

int MetresOnFoot(const FoundWay_t& way) {
    return way.timed.front().walk_distance + way.walking.front().walk_distance;
}

// The stops and accesses on the way, in the order of the timed side: `i1 s1 s2 o2`.
std::string TransitPlaces(const TransitTrip_t& trip) {
    std::string text;
    for (auto entry = trip.way.timed.rbegin(); entry != trip.way.timed.rend(); ++entry) {
        if (entry->Kind() != TransitPlace_t::Road) {
            text += std::string(text.empty() ? "" : " ") + "ios"[entry->kind_bits] +
                    std::to_string(NodeIndexOf(entry->node_key, NodeBitsOf(trip.cfg)));
        }
    }
    return text;
}

std::vector<int> SecondsAtStops(const FoundWay_t& way) {
    std::vector<int> seconds;
    for (const _rte_multi_entry_type& entry : way.timed) {
        if (entry.Kind() == TransitPlace_t::Stop) {
            seconds.insert(seconds.begin(), entry.elapsed);
        }
    }
    return seconds;
}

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
    trip.ArriveBy({8, 30, 0});
    EXPECT_EQ(Status_t::NotFound, trip.Find());
}

// It is 112 m to the platform, and the way in takes four minutes more: one is there after 340 s.
TEST(TransitSearch, WaitsForTheNextRide) {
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
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.departures) + " at " + std::to_string(c.leave.minutes));
        TransitTrip_t trip(TwoStations(c.departures));
        trip.cfg.depart_time = c.leave;
        ASSERT_EQ(Status_t::Ok, trip.Find());
        EXPECT_EQ("i1 s1 s2 o2", TransitPlaces(trip));
        EXPECT_EQ((std::vector{cAtPlatform, cAtPlatform + c.wait + cRide}),
                  SecondsAtStops(trip.way));
        EXPECT_EQ(0U, trip.way.timed.front().transfers);
    }
}

}  // namespace
}  // namespace unt::testing
