/*
 * Runs whole route calculations on a small made map whose ground rises evenly to the east, so that
 * the expected climbs follow from the distance covered eastwards. Straight legs are tried with the
 * direct and the walking profile, and legs along roads with the default one. Two tests take the
 * data away, before or during the calculation, and expect a route whose climbs are unknown.
 */
#include "ART/ground/elevation.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <utility>

#include "ART/testing.h"
#include "FIL/error.h"

namespace art::testing {
namespace {

using mpl::testing::At;
using mpl::testing::MadeFamily_t;

// Rises by 100 metres over 1000 units to the east. A unit is 2.4 metres.
std::string SlopeWith(const std::string& feature) {
    // Both rows of samples are alike, so the height depends on the easting alone: 100 units east
    // are 10 metres high.
    return "leaf 1\ntile HILL id=101 kind=20 format=2\nlevel 0\nregion\n" + feature +
           "\nelevation 0 0,1000 step=1000\nsamples 0 100\nsamples 0 100\n";
}
const std::string gcSlope = SlopeWith("road 6 0,500 400,500 1000,500 label=\"HILL RD\"");

TEST(Elevation, StraightLegsAreSampledOnTheWay) {
    const MadeFamily_t family(gcProduct + SlopeWith("area 0x4B 0,0 1000,0 1000,1000 0,1000"));
    // 900 units are 2160 metres and get 100 steps, of which the last sample is the 99th: 0.99 * 90
    // = 89.1. One unit is 2.4 metres, so both ends are sampled and differ by 0.1. Three units are
    // 7.2 metres and make a single step, which leaves the start alone and nothing to sum up.
    const struct {
        const char* what;
        int from, to;
        double ascent, descent;  // below 0: unknown
    } cases[] = {
        {"a hundred steps, without the last", 0, 900, 89.1, 0},
        {"downhill", 900, 0, 0, 89.1},
        {"only its ends", 100, 101, 0.1, 0},
        {"too short for a step", 100, 103, -1, -1},
        {"beyond the map", 2000, 2100, -1, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        for (const int profile : {udb::gcDirectProfile, udb::gcWalkingProfile}) {
            Trip_t trip({At(c.from, 500), At(c.to, 500)}, profile);
            trip.route.Via(0)->path = {At(c.from, 500), At(c.to, 500)};
            const RouteJob_t job = trip.Calculate(family.ProductId());
            const udb::Path_t& leg = job.route->Via(0)->path;
            ASSERT_EQ(c.ascent >= 0, leg.ascent.IsKnown());
            if (leg.ascent.IsKnown()) {
                EXPECT_NEAR(c.ascent, leg.ascent.GetValue(), 0.3);
                EXPECT_NEAR(c.descent, leg.descent.GetValue(), 0.3);
            }
            // Progress is complete even for a leg that could not be sampled.
            EXPECT_EQ(100, trip.listener.percentages.back());
        }
    }
}

TEST(Elevation, IsUnknownWhereTheMapIsDamaged) {
    const MadeFamily_t family(gcProduct + gcSlope);
    // Removed once the family is made. The calculation must still finish, with the climb unknown.
    std::filesystem::remove_all(family.bundle / "Product1" / "00000001");
    for (const int profile : {udb::gcDirectProfile, udb::gcWalkingProfile}) {
        Trip_t trip({At(100, 500), At(900, 500)}, profile);
        trip.route.Via(0)->path = {At(100, 500), At(900, 500)};
        EXPECT_FALSE(trip.Calculate(family.ProductId()).route->Via(0)->path.ascent.IsKnown());
    }
}

// From the road the route climbs to a place beside it. Then it is led on to where no roads are.
TEST(Elevation, LegsAlongRoadsKeepTheirClimbs) {
    const MadeFamily_t family(gcProduct + SlopeWith("road 6 400,0 400,1000 900,1000"));
    Trip_t trip({At(400, 100), At(450, 500)});
    trip.route = *trip.Calculate(family.ProductId()).route;
    trip.Add(At(2000, 500), udb::WaypointType_t::User);
    // Covers only the new leg, from the second place to the third, so the first leg's climb has to
    // come from the calculation before.
    RouteJob_t job(trip.route, trip.database, trip.route.Via(1), trip.route.Via(2),
                   family.ProductId());
    BuildRoute(job, trip.listener, trip.buffer, trip.cancelled);
    const auto& nodes = job.route->Via(0).Nodes();
    ASSERT_EQ(2, nodes.size());
    // From 400 to 450 units east the ground rises by 5 metres.
    EXPECT_NEAR(5, nodes.back().path.ascent.GetValue(), 0.05);
}

TEST(Elevation, PointsOnRoadsHaveTheirAltitude) {
    const MadeFamily_t family(gcProduct + gcSlope);
    const RouteJob_t job = Trip_t({At(100, 500), At(900, 500)}).Calculate(family.ProductId());
    const auto& nodes = job.route->Via(0).Nodes();
    ASSERT_EQ(2, nodes.size());
    // 100 and 900 units east are 10 and 90 metres high, and the road between them climbs the
    // difference of 80.
    EXPECT_NEAR(10, nodes.front().altitude.GetValue(), 0.3);
    EXPECT_NEAR(90, nodes.back().altitude.GetValue(), 0.3);
    EXPECT_NEAR(80, nodes.front().path.ascent.GetValue(), 0.3);
    EXPECT_EQ(3, nodes.front().path.Polyline().size()) << "the road's bend";
}

TEST(Elevation, IsNotAskedForOnceTheMediumIsGone) {
    const MadeFamily_t family(gcProduct + gcSlope);
    Trip_t trip({At(100, 500), At(900, 500)});
    bool isGone = false;
    trip.listener.atProgress = [&] {
        // Only the first report of progress throws. Later ones pass, so the calculation can come
        // to its end.
        if (!std::exchange(isGone, true)) {
            throw fil::MediaUnavailable_t(__FILE__, __LINE__, L"card");
        }
    };
    const RouteJob_t job = trip.Calculate(family.ProductId());
    EXPECT_EQ(2, job.route->total_size());
    EXPECT_EQ(2, job.route->Via(0)->path.Polyline().size());
    // The map's files are still in place, so the ascent would be known if heights had been asked
    // for.
    EXPECT_FALSE(job.route->Via(0)->path.ascent.IsKnown());
}

}  // namespace
}  // namespace art::testing
