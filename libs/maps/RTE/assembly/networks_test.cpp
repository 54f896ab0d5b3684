/*
 * Builds road networks from fixed seeds, lets the search find routes across them and holds the
 * answers against the network's own arithmetic. Two tests compare costs, one with the least cost
 * and one with the price of the way that was found. The other two shrink the buffer step by step
 * and accept either a drivable route or Full. Trips are drawn from the network's own generator, so
 * the seed and trip in a failure message lead back to the same case.
 */
#include <gtest/gtest.h>

#include <optional>
#include <string>

#include "RTE/assembly/random_network.h"
#include "RTE/assembly/testing.h"

// The search against a plain model, on networks that are too large to think through.
namespace unt {
namespace {

using enum Status_t;
using testing::Network_t;

TEST(RandomNetworks, TheExactSearchCostsWhatDijkstraFinds) {
    int found = 0, unreachable = 0;
    for (unsigned seed = 0; seed < 24; ++seed) {
        // The side runs from 4 to 14 junctions: seed 3 gives 21 % 11 = 10, hence 14. Odd seeds are
        // cut into tiles, and the graph form goes by seed % 3, so the 24 seeds pair both kinds of
        // network with the forms 0 to 2.
        Network_t network(
            seed,
            {.side = 4 + static_cast<int>(seed * 7 % 11), .isTidy = false, .isCut = seed % 2 != 0});
        testing::Country_t country(network.Recipe(testing::gcGraphForms[seed % 3]));
        for (int trip = 0; trip < 12; ++trip) {
            const int from = network.AnyJunction(), to = network.AnyJunction();
            const CostType_t type = trip % 2 != 0 ? CostType_t::Time : CostType_t::Distance;
            SCOPED_TRACE(::testing::Message() << "seed " << seed << ", trip " << trip);
            country.cfg = testing::ExactConfig(type);
            country.cfg.list_flag_b = trip == 0;
            const auto route = country.Route(
                country.Attempt(country.At(network.Name(from)), country.At(network.Name(to))));

            const std::optional<std::uint32_t> least = network.LeastCost(from, to, type);
            ASSERT_EQ(least ? Ok : NotFound, country.status);
            ++(least ? found : unreachable);
            if (least) {
                EXPECT_EQ(*least, country.stats.solution_cost);
                // A length that is stored relative to the air line may come back a unit off.
                EXPECT_NEAR(*least, network.CostOf(route, type).value_or(gcForbidden), 1);
            }
        }
    }
    // Of the 24 * 12 = 288 trips, more than 200 must have a way and at least one must have none,
    // or one side of the comparison would go untested.
    EXPECT_GT(found, 200);
    EXPECT_GT(unreachable, 0);
}

// A way that is found to be cheaper after the directions have met changes what the meeting costs.
TEST(RandomNetworks, ACurvyTripCostsNoLessThanItsWay) {
    constexpr int cRoundedOff = 10;  // for each road: a metre of its length, at the full price
    for (unsigned seed = 10; seed < 20; ++seed) {
        Network_t network(seed, {.side = 5, .isTidy = false, .isCut = false, .curvyRoads = 50});
        testing::Country_t country(network.Recipe("format=2"));
        country.cfg = testing::ExactConfig(CostType_t::Distance);
        country.cfg.curvy_roads = true;
        country.cfg.activity_extra = 0;
        country.cfg.curvy_ramp = 1000;
        for (int trip = 0; trip < 20; ++trip) {
            const int from = network.AnyJunction(), to = network.AnyJunction();
            SCOPED_TRACE(::testing::Message() << "seed " << seed << ", trip " << trip);
            const auto route = country.Route(
                country.Attempt(country.At(network.Name(from)), country.At(network.Name(to))));
            if (country.status == Ok) {
                // Checked from one side: the search may charge more than the way costs, but less
                // only within the rounding. The size counts junctions, one more than the roads, so
                // a way of five roads is allowed 60 m.
                EXPECT_GE(country.stats.solution_cost + cRoundedOff * route.size(),
                          network.CostOfCurvyWay(route, country.cfg));
            }
        }
    }
}

// Answers how many of the routes needed gap searches.
int SearchInEverLessMemory(Network_t& network, testing::Country_t& country, int last,
                           std::initializer_list<std::size_t> sizes) {
    int withGaps = 0;
    for (const std::size_t size : sizes) {
        SCOPED_TRACE(size);
        const RouteAttempt_t attempt =
            country.Attempt(country.At(network.Name(0)), country.At(network.Name(last)), size);
        const auto route = country.Route(attempt);
        if (country.status != Ok) {
            // Both callers have first made sure that a way exists, so a lack of memory is the one
            // accepted reason for finding none.
            EXPECT_EQ(Full, country.status);
            continue;
        }
        EXPECT_EQ(network.Name(0), route.front());
        EXPECT_EQ(network.Name(last), route.back());
        // Asks that neighbours in the route are joined and that no ban is broken. The cost is not
        // compared, since a search that prunes may miss the cheapest way.
        EXPECT_TRUE(network.CostOf(route, country.cfg.cost_type));
        withGaps += country.stats.gap_searches != 0;
    }
    return withGaps;
}

TEST(RandomNetworks, ALargeGridIsCrossedInEverLessMemory) {
    Network_t network(1, {.side = 100, .isTidy = true, .isCut = false});
    testing::Country_t country(network.Recipe("format=1"));
    ASSERT_TRUE(network.LeastCost(0, 9999, CostType_t::Time));
    EXPECT_GT(SearchInEverLessMemory(network, country, 9999, {1170000, 400000, 100000, 30000}), 0);
}

TEST(RandomNetworks, BansHoldAcrossRebuiltGaps) {
    Network_t network(3, {.side = 50, .isTidy = false, .isCut = true});
    testing::Country_t country(network.Recipe("format=1"));
    ASSERT_TRUE(network.LeastCost(0, 2499, CostType_t::Time));
    // At least one size has to give a route that needed gap searches, or no ban would have been
    // tried across a rebuilt gap.
    EXPECT_GT(SearchInEverLessMemory(network, country, 2499,
                                     {340000, 320000, 300000, 280000, 260000, 150000, 60000}),
              0);
}

}  // namespace
}  // namespace unt
