/*
 * Checks chains built from boxes and circles, their boxes, lengths and areas, the two searches for
 * a nearest place and the thinning of points. Results of the searches are compared as indexes
 * counted from begin(), where the number of points stands for end().
 */
#include "GEO/polyline.h"

#include <gtest/gtest.h>

#include "GEO/testing.h"

namespace {

using geo::Polyline_t;
using geo::testing::At;
using geo::testing::Degrees;
using geo::testing::Of;

Polyline_t Through(std::initializer_list<geo::Position_t> points) {
    return {points.begin(), points.end()};
}

// Cuts off the fraction of a semicircle, which is less than 9.4 mm.
geo::Semidiff_t Meters(double meters) {
    return static_cast<std::uint32_t>(meters / geo::gcMetersPerSemicircle);
}

TEST(Polyline, GoesRoundABox) {
    const Polyline_t ring(Of(1, 1, 0, 0));
    EXPECT_TRUE(ring.Equal(Through({At(1, 0), At(0, 0), At(0, 1), At(1, 1), At(1, 0)})));
    // One degree is 111319.49 m, and its square times the cosine of the middle latitude, 0.5
    // degrees, is 1.239e10.
    EXPECT_NEAR(1.239e10, ring.Area(), 1e7);
    EXPECT_NEAR(4 * 111.1e3, ring.length(), 1e3);
    EXPECT_EQ("1,1,0,0", Degrees(geo::Box_t(ring)));
    EXPECT_THROW(Polyline_t{geo::Box_t()}, base::except::OutOfRange_t);
    EXPECT_EQ(0, Polyline_t().Area());
}

TEST(Polyline, HasABoxThatCrossesTheDateLineAsItDoes) {
    // From 175 the chain goes 15 degrees east to -170, then 20 degrees west to 170, so the box
    // spans 20 degrees across the date line.
    EXPECT_EQ("10,-170,0,170",
              Degrees(geo::Box_t(Through({At(0, 175), At(10, -170), At(5, 170)}))));
    EXPECT_TRUE(geo::Box_t(Polyline_t()).empty());
}

TEST(Polyline, GoesRoundACircle) {
    const geo::Circle_t circle{At(0, 0), Meters(10000)};
    const struct {
        unsigned int count;
        double start;
        double end;
        std::vector<double> bearings;
    } cases[] = {
        {4, 0, 0, {0, 120, 240, 0}},
        {3, 90, 45, {90, 247.5, 45}},
        {2, -90, 360, {270, 0}},
    };
    for (const auto& c : cases) {
        const Polyline_t line(circle, c.count, c.start, c.end);
        ASSERT_EQ(c.bearings.size(), line.size());
        for (std::size_t i = 0; i < line.size(); ++i) {
            const geo::Vector_t spoke(geo::Line_t(circle.centre, line[i]));
            // An error of 9 mm turns a spoke of 10 km by 0.00005 degrees. NormalizeBearing() makes
            // 0 of anything less than 0.0001 below north, so no 359.9999 comes out.
            EXPECT_NEAR(c.bearings[i], spoke.bearing, 1e-3);
            EXPECT_NEAR(10000, spoke.distance, 0.02);
        }
    }
    EXPECT_TRUE(Polyline_t({At(1, 1), 0}, 5, 0, 0).empty());
    EXPECT_DEATH(Polyline_t(circle, 1, 0, 0), "");
}

TEST(Polyline, FindsThePointThatACircleReaches) {
    const Polyline_t line = Through({At(0, 0), At(0, 1), At(0, 3)});
    const struct {
        const char* what;
        geo::Circle_t circle;
        int index;  // 3: none
    } cases[] = {
        {"the nearest of two within", {At(0, 0.6), Meters(111e3)}, 1},
        {"nearer end of the piece that passes", {At(0.1, 1.8), Meters(20e3)}, 1},
        {"nearer end of the piece that passes", {At(0.1, 2.2), Meters(20e3)}, 2},
        {"out of reach", {At(0.3, 2), Meters(20e3)}, 3},
        {"beyond the end", {At(0, 4), Meters(20e3)}, 3},
    };
    // With the centre at 1.8 degrees east, the piece from 1 to 3 passes 11 km away. Its ends are
    // about 0.8 and 1.2 degrees off, so the point at 1 is found although it lies outside the
    // circle.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(c.index, line.ClosestPoint(c.circle) - line.begin());
    }
    // A single point, 90 km or 1.6 degrees of longitude away. The radius of 100 km is only 0.9
    // degrees of latitude, so the box must be wider than high to let the point through.
    const Polyline_t east = Through({geo::Line_t(geo::Vector_t(At(60, 0), 90e3, 90)).end});
    EXPECT_EQ(east.begin(), east.ClosestPoint({At(60, 0), Meters(100e3)}));
}

TEST(Polyline, FindsItsNearestPlace) {
    const Polyline_t line = Through({At(0, 0), At(0, 1), At(1, 1)});
    const struct {
        geo::Position_t position;
        geo::Position_t foot;
        int next;
        double distance;
    } cases[] = {
        {At(0.1, 0.5), At(0, 0.5), 1, 11131.9},
        {At(0.6, 1.1), At(0.6, 1), 2, 11131.3},
        {At(-1, -1), At(0, 0), 1, 156.9e3},
        {At(2, 1), At(1, 1), 3, 110.6e3},
        {At(0, 1), At(0, 1), 1, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.distance);
        geo::Position_t foot;
        Polyline_t::const_iterator next;
        double distance = 0;
        ASSERT_TRUE(line.ProjectedPosition(c.position, foot, next, distance));
        EXPECT_LT(geo::Distance(c.foot, foot), 20);
        EXPECT_EQ(c.next, next - line.begin());
        EXPECT_NEAR(c.distance, distance, 100);
    }
    geo::Position_t foot;
    Polyline_t::const_iterator next;
    // The 7 shows that a chain without points leaves the distance alone.
    double distance = 7;
    EXPECT_FALSE(Polyline_t().ProjectedPosition(At(0, 0), foot, next, distance));
    EXPECT_EQ(7, distance);
}

TEST(FilteredPolyline, KeepsItsDistanceAndTheNewestPoint) {
    const auto metersEast = [](double meters) { return At(0, meters / 111319.49); };
    geo::FilteredPolyline_t line(9.5);
    for (int meters = 0; meters <= 100; ++meters) {
        line.push_back(metersEast(meters));
        EXPECT_EQ(metersEast(meters), line.back());
        // Points stay at 0, 10, 20 and so on. When 11 arrives, the last point, 10, is far enough
        // from 0 to be kept, which makes 2 + 10 / 10 = 3 points.
        EXPECT_EQ(meters == 0    ? 1u
                  : meters <= 10 ? 2u
                                 : 2u + (meters - 1) / 10,
                  line.size())
            << meters;
    }
    Polyline_t all;
    for (int meters = 0; meters <= 100; ++meters) {
        all.push_back(metersEast(meters));
    }
    geo::FilteredPolyline_t thinned(9.5);
    thinned += all;
    EXPECT_TRUE(thinned.Equal(line));
    // The piece that leads to the newest point is left out, as it may be shorter.
    for (std::size_t i = 2; i < thinned.size(); ++i) {
        EXPECT_GE(geo::Distance(thinned[i - 2], thinned[i - 1]), 9.5);
    }
}

}  // namespace
