/*
 * Checks conversions between lines and vectors, bearings, projections and stepwise ways, with
 * tables of cases and a run over many random lines. Lengths from Vector_t and Distance() allow for
 * the flattened earth, those from Project() and the steps of GreatCircle() belong to a sphere, and
 * the tolerances leave room for the difference.
 */
#include "GEO/line.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "GEO/polyline.h"
#include "GEO/testing.h"

namespace {

using geo::Line_t;
using geo::Vector_t;
using geo::testing::At;

// Distances and bearings on the WGS 84 ellipsoid, as GeographicLib gives them.
TEST(Line, IsAVectorToo) {
    const struct {
        geo::Position_t start;
        geo::Position_t end;
        double distance;
        double bearing;
    } cases[] = {
        {At(0, 0), At(0, 1), 111319.49, 90},
        {At(0, 179), At(0, -179), 222638.98, 90},
        {At(48.8583, 2.2945), At(40.6892, -74.0445), 5853107.81, 291.79},
        {At(10, 20), At(-10, 20), 2211709.67, 180},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.distance);
        const Vector_t vector(Line_t(c.start, c.end));
        EXPECT_NEAR(c.distance, vector.distance, c.distance * 2e-5);
        EXPECT_NEAR(c.bearing, vector.bearing, 0.2);
        const geo::Position_t end = Line_t(vector).end;
        // The way back may miss by 585 m on the longest line, five times the tolerance of the
        // distance, since Line_t estimates its correction only once.
        EXPECT_NEAR(0, geo::Distance(c.end, end), c.distance * 1e-4);
    }
    // Without a direction the bearing keeps its default of 0, and with a distance of 0 the bearing
    // 123 must not move the place.
    const Vector_t nowhere(Line_t(At(47, 8), At(47, 8)));
    EXPECT_EQ(0, nowhere.distance);
    EXPECT_EQ(0, nowhere.bearing);
    EXPECT_EQ(At(47, 8), Line_t(Vector_t(At(47, 8), 0, 123)).end);
}

TEST(Line, BringsBearingsIntoOneTurn) {
    const struct {
        double degrees;
        double normalized;
    } cases[] = {{-0.00005, 0}, {359.99995, 0}, {-90, 270}, {725, 5}, {-725, 355}, {0.001, 0.001}};
    for (const auto& c : cases) {
        EXPECT_NEAR(c.normalized, geo::NormalizeBearing(c.degrees), 1e-9);
    }
    // Exactly 0, which the tolerance above would not tell from a tiny rest.
    EXPECT_EQ(0, geo::NormalizeBearing(359.99995));
}

TEST(Line, FindsTheNearestPlaceOnIt) {
    const Line_t equator(At(0, 0), At(0, 1));
    const Line_t point(At(60, 10), At(60, 10));
    const struct {
        const char* what;
        Line_t line;
        geo::Position_t position;
        double distance;
        geo::Position_t foot;
        Line_t::Relation_t relation;
    } cases[] = {
        {"left of it", equator, At(1, 0.5), 111319.5, At(0, 0.5), Line_t::OnSegment},
        {"right of it", equator, At(-1, 0.5), -111319.5, At(0, 0.5), Line_t::OnSegment},
        {"beyond", equator, At(0, 2), 0, At(0, 2), Line_t::BeyondEnd},
        {"before", equator, At(0, -1), 0, At(0, -1), Line_t::BeforeStart},
        {"across 180°",
         {At(0, 179), At(0, -179)},
         At(1, 180),
         111319.5,
         At(0, 180),
         Line_t::OnSegment},
        {"the meridian of a single place", point, At(61, 10), 0, At(61, 10), Line_t::BeyondEnd},
    };
    // A degree on the sphere is 111319.5 m. The line of a single place runs north, so a place one
    // degree further north lies on it, beyond its end.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        double distance = 0;
        geo::Position_t foot;
        Line_t::Relation_t relation;
        c.line.Project(c.position, distance, foot, relation);
        EXPECT_NEAR(c.distance, distance, 1);
        EXPECT_LT(geo::Distance(c.foot, foot), 0.1);
        EXPECT_EQ(c.relation, relation);
    }
}

TEST(Line, CanBeFollowedInSteps) {
    const Line_t line(Vector_t(At(0, 0), 100000, 90));
    const geo::Polyline_t way = line.GreatCircle();
    // The start, five whole steps up to 90 km, and the end after the last 10 km.
    ASSERT_EQ(7u, way.size());
    EXPECT_EQ(line.start, way.front());
    EXPECT_EQ(line.end, way.back());
    for (std::size_t i = 1; i < 6; ++i) {
        EXPECT_NEAR(18000, geo::Distance(way[i - 1], way[i]), 0.1);
    }
    EXPECT_EQ(1u, Line_t(At(1, 1), At(1, 1)).GreatCircle().size());
    // The end is 0.1 degrees or 11 km from the opposite place, less than a step, so no step is
    // taken.
    EXPECT_EQ(2u, Line_t(At(0, 0), At(0, 179.9)).GreatCircle().size());
    EXPECT_NEAR(5853107.81,
                Line_t(At(48.8583, 2.2945), At(40.6892, -74.0445)).GreatCircle().length(),
                5853107.81 * 2e-3);
}

TEST(Line, AWayAlwaysEndsInEvenSteps) {
    // From 80.945 degrees the north pole is 9.055 degrees or 1008 km away. That is 56 steps to
    // within a few metres, so one of them lands right beside the pole.
    std::vector<Line_t> lines = {{At(80.945, 0), At(70, 180)}, {At(90, 0), At(-89, 7)}};
    std::mt19937 random(1);
    std::uniform_real_distribution<double> latitude(-80, 90);
    std::uniform_real_distribution<double> longitude(-180, 0);
    for (int i = 0; i < 300; ++i) {
        const double west = longitude(random);
        const double east =
            i % 2 == 0 ? west + 180 : -longitude(random);  // half of them over a pole
        lines.push_back({At(latitude(random), west), At(latitude(random), east)});
    }
    for (const Line_t& line : lines) {
        const geo::Polyline_t way = line.GreatCircle();
        const double steps = geo::Distance(line.start, line.end) / 18000;
        if (steps > 1100 && way.size() == 2) {
            continue;  // the ends are opposite each other
        }
        // A way of 5.56 steps has 7 points: the start, 5 whole steps and the end. So the size lies
        // between steps + 1 and steps + 2, and the hundredth leaves room for the flattening in
        // Distance().
        ASSERT_NEAR(steps + 1.5, way.size(), 1 + steps / 100);
        for (std::size_t i = 1; i < way.size(); ++i) {
            ASSERT_LT(geo::Distance(way[i - 1], way[i]), 18100);
        }
    }
}

}  // namespace
