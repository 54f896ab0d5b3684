/*
 * Compares calculated routes with the least time that a plain search finds in the same made
 * country. For each kind of traveller CountryTrips_t chooses the ends, finds the least time and
 * then takes the trip. A trip without an allowed way has to fail or to report a broken wish.
 */
#include <gtest/gtest.h>

#include "RTE/calculation/country_trips.h"
#include "support/map_writer/map_writer.h"
#include "support/test_folder.h"

namespace unt::testing {
namespace {

// Bridges that carry small roads only are what a search on higher levels misses.
using Country = TestFolder_t;

TEST_F(Country, NoTripIsMuchLongerThanTheBestOrBreaksAWishThatCouldBeKept) {
    constexpr int cTrips = 15;
    constexpr double cMostExcess = 0.2;
    map_writer::Country_t country({.side = 75, .tileSide = 25});
    for (const std::string& recipe : country.Recipes("format=2 edgelevel=2")) {
        map_writer::WriteFiles(recipe, mFolder);
    }
    FolderHost_t host{std::filesystem::path(mFolder)};
    CountryTrips_t trips(country, host);
    for (const TripKind_t& kind : gcTripKinds) {
        SCOPED_TRACE(kind.name);
        int found = 0;
        for (int i = 0; i < cTrips; ++i) {
            CountryTrips_t::Trip_t trip = trips.Choose(1, 75);
            trips.FindLeast(kind, trip);
            trips.Take(kind, trip);
            SCOPED_TRACE(std::to_string(trip.from) + " to " + std::to_string(trip.to));
            if (trip.least) {
                // Has to stop the test: a failed trip has 0 seconds and so an excess of -1, which
                // the next check would let pass.
                ASSERT_EQ(RouteCode_t::Ok, trip.code);
                EXPECT_LE(trip.Excess(), cMostExcess);
                EXPECT_FALSE(trip.hasBrokenWish);
                ++found;
            } else {
                EXPECT_TRUE(trip.code == RouteCode_t::NoRoute || trip.hasBrokenWish);
            }
        }
        // At least 8 of the 15 trips need a way, or the checks above would have shown little.
        EXPECT_GT(found, cTrips / 2);
    }
}

}  // namespace
}  // namespace unt::testing
