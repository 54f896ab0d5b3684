#include "UNT/transit/search/search.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "UNT/transit/search/testing.h"

namespace unt::testing {
namespace {

void ExcludeTransit(_MDB_rte_multi_config_type& cfg) {
    std::fill(cfg.mode_weight.begin() + 2, cfg.mode_weight.end(), 255);
}

int MetresOnFoot(const FoundWay_t& way) {
    return way.timed.front().walk_distance + way.walking.front().walk_distance;
}

TEST(TransitSearch, WalksThroughSixTiles) {
    const TransitTown_t town = SixTilesInARow();
    TransitTrip_t trip(town);
    ExcludeTransit(trip.cfg);
    ASSERT_EQ(Status_t::Ok, trip.Find());
    EXPECT_NEAR(town.metres, MetresOnFoot(trip.way), town.metres / 100);
}

}  // namespace
}  // namespace unt::testing
