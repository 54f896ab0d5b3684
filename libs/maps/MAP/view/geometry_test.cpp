/*
 * Checks conversions, rotation, crossings and boxes with small whole numbers, for which doubles
 * are exact, so that results can be compared without a tolerance. Two cases go further out:
 * segments that touch at large coordinates, and boxes and segments across the 180° meridian.
 * Points are written with x, the longitude, first, but positions with the latitude first.
 */
#include "MAP/view/geometry.h"

#include <gtest/gtest.h>

#include <cmath>

#include "GEO/region.h"

namespace {

using map::Point_t;

TEST(Geometry, PointsAndPositions) {
    // The latitude is 76 beyond the pole at 1 << 30 and is held there.
    EXPECT_EQ(1 << 30, geo::Position_t(Point_t(0, 1073741900.0)).Lat());
    EXPECT_EQ(-(1 << 30), geo::Position_t(Point_t(0, -1073741900.0)).Lat());
    for (const auto& [number, whole] : {std::pair{2.5, 3},
                                        {-2.5, -3},
                                        {-2.4, -2},
                                        {3e9, 0x7FFFFFFF},
                                        {-1e300, -0x7FFFFFFF - 1},
                                        {std::nan(""), 0}}) {
        EXPECT_EQ((scposn_type{whole, whole}), scposn_type(Point_t(number, number)));
    }
    EXPECT_FALSE(Point_t(1, 2).Equals({1, 2.0000000001}));

    Point_t point(1, 0);
    // A sine of 1 and a cosine of 0 make a quarter turn, which is clockwise and so ends below the
    // centre.
    point.Rotate({0, 0}, 1, 0);
    EXPECT_TRUE(point.Equals({0, -1}));
    point.Translate(2, 3);
    EXPECT_TRUE(point.Equals({2, 2}));
}

TEST(Geometry, SegmentsMeet) {
    const struct {
        Point_t a1, a2, b1, b2;
        bool meet;
    } cases[] = {
        {{0, 0}, {2, 2}, {0, 2}, {2, 0}, true},
        {{0, 0}, {1, 0}, {1, -1}, {1, 1}, true},  // one ends inside the other
        {{0, 0}, {1, 1}, {1, 1}, {2, 0}, false},  // end to end
        {{0, 0}, {1, 0}, {1, 0}, {2, 0}, false},
        {{0, 0}, {2, 0}, {1, 0}, {3, 0}, true},
        {{0, 0}, {0, 2}, {0, 1}, {0, 3}, true},
        {{0, 0}, {1, 0}, {2, -1}, {2, 1}, false},
        {{0, 0}, {2, 0}, {0, 1}, {2, 1}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        EXPECT_EQ(c.meet, map::SegmentIntersect(c.a1, c.a2, c.b1, c.b2));
        // Neither swapping the segments nor turning one round may change the answer.
        EXPECT_EQ(c.meet, map::SegmentIntersect(c.b1, c.b2, c.a1, c.a2));
        EXPECT_EQ(c.meet, map::SegmentIntersect(c.a2, c.a1, c.b1, c.b2));
    }
}

TEST(Geometry, WhereSegmentsCross) {
    const auto crossing = map::IntersectionPoint({0, 0}, {4, 4}, {0, 2}, {4, 2});
    ASSERT_TRUE(crossing.IsKnown());
    EXPECT_TRUE(crossing.GetValue().Equals({2, 2}));
    // The lines would meet at 9,9, beyond the end of the first segment. The next pair is parallel.
    EXPECT_FALSE(map::IntersectionPoint({0, 0}, {4, 4}, {0, 9}, {4, 9}).IsKnown());
    EXPECT_FALSE(map::IntersectionPoint({0, 0}, {4, 4}, {1, 0}, {5, 4}).IsKnown());

    // Two that touch, far from 0,0.
    const Point_t end(1200000001, 540000003);
    const auto touch =
        map::IntersectionPoint(end, {1200000078, 540000034}, {1199999958, 540000092}, end);
    ASSERT_TRUE(touch.IsKnown());
    // The place is exactly 0 along the first segment and 8186 / 8186 along the second. Had
    // rounding put it a trace above 1, the touch would be lost.
    EXPECT_TRUE(touch.GetValue().Equals(end));

    const geo::Box_t box({100, 100}, {0, 0});
    const auto edges = map::IntersectionPoints({-50, 50}, {150, 50}, geo::Region_t(box));
    ASSERT_EQ(2, edges.size());
    // The box has sides at x 0 and 100. The sum holds in whichever order the outline meets them.
    EXPECT_EQ(100, edges[0].X() + edges[1].X());

    EXPECT_TRUE(map::SegmentInBox(box, {50, 50}, {500, 500}));
    // Both ends lie outside, so only the tests against the sides can find this one.
    EXPECT_TRUE(map::SegmentInBox(box, geo::Line_t({50, -50}, {50, 150})));
    EXPECT_FALSE(map::SegmentInBox(box, {-50, 50}, {50, 250}));
    EXPECT_FALSE(map::SegmentInBox({}, {0, 0}, {1, 1}));
}

TEST(Geometry, BoxesAndSegmentsMayCrossThe180thMeridian) {
    const geo::Box_t across({100, geo::gcMinLon + 100}, {0, geo::gcMaxLon - 100});
    // Longitude gcMinLon lies inside this box, which starts 100 before the meridian and ends 100
    // after it.
    EXPECT_TRUE(map::SegmentInBox(across, geo::Line_t({-50, geo::gcMinLon}, {150, geo::gcMinLon})));
    EXPECT_FALSE(map::SegmentInBox(across, geo::Line_t({-50, 0}, {150, 0})));

    const geo::Line_t step({50, geo::gcMaxLon - 500}, {50, geo::gcMinLon + 500});
    // The plain difference in longitude is nearly a whole turn westward; wrapped, it is a step of
    // about 1000 to the east.
    EXPECT_TRUE(map::SegmentInBox(across, step));
    // The long way round would pass through this box near longitude 0.
    EXPECT_FALSE(map::SegmentInBox({{100, 100}, {0, 0}}, step));
}

}  // namespace
