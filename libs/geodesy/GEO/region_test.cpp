/*
 * Checks that regions stay whole across the 180° meridian, combine as sets and give back their
 * contours. They are built from boxes and rings, and the results are judged by points, bounding
 * boxes and equality, so the tests do not depend on the order of vertices or contours.
 */
#include "GEO/region.h"

#include <gtest/gtest.h>

#include "GEO/testing.h"

namespace {

using geo::Box_t;
using geo::Polyline_t;
using geo::Region_t;
using geo::testing::At;
using geo::testing::Degrees;
using geo::testing::Of;

Region_t RingThrough(std::initializer_list<geo::Position_t> points) {
    return Region_t(Polyline_t(points.begin(), points.end()));
}

TEST(Region, IsCutAtTheDateLine) {
    const Box_t box = Of(10, -170, 0, 170);
    const struct {
        const char* what;
        Region_t region;
    } cases[] = {
        {"box", Region_t(box)},
        {"ring", RingThrough({At(0, 170), At(0, -170), At(10, -170), At(10, 170)})},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_TRUE(c.region.Contains(At(5, 175)));
        EXPECT_TRUE(c.region.Contains(At(5, -175)));
        // Would be inside if the ring ran from -170° to 170° the long way round.
        EXPECT_FALSE(c.region.Contains(At(5, 0)));
        EXPECT_TRUE(c.region.CalculateBoundingBox().Equals(box));
        EXPECT_TRUE(c.region.IsEqual(Region_t(box)));
        EXPECT_TRUE(c.region.BoxIntersectsRegion(Of(20, -160, 9, -171)));
        // East is 160° and west -160°, so this box goes the long way round through 0° and stops
        // 10° short of the region on both sides.
        EXPECT_FALSE(c.region.BoxIntersectsRegion(Of(20, 160, 9, -160)));
    }
}

TEST(Region, CanBeJoinedAndCut) {
    const Region_t a(Of(10, 10, 0, 0));
    const Region_t b(Of(15, 20, 5, 5));
    EXPECT_EQ("15,20,0,0", Degrees((a + b).CalculateBoundingBox()));
    EXPECT_EQ("10,10,5,5", Degrees((a & b).CalculateBoundingBox()));
    EXPECT_FALSE((a - b).Contains(At(7, 7)));
    // Latitude 2° lies south of b, whose south edge is at 5°.
    EXPECT_TRUE((a - b).Contains(At(2, 7)));
    EXPECT_TRUE(a.Contains(Of(9, 9, 1, 1)));
    EXPECT_FALSE(a.Contains(Of(11, 9, 1, 1)));

    Region_t nothing = a;
    nothing -= a;
    EXPECT_FALSE(nothing.Contains(At(5, 5)));
    EXPECT_TRUE(nothing.CalculateBoundingBox().empty());
    EXPECT_TRUE(Region_t(Box_t()).IsNull());
}

TEST(Region, GivesItsContoursAsClosedRings) {
    const Region_t frame = Region_t(Of(10, 10, 0, 0)) - Region_t(Of(6, 6, 4, 4));
    const auto list = frame.CreatePolylineList();
    ASSERT_EQ(2u, list.size());
    // One of them is the hole; which comes first is left open.
    EXPECT_NE(list[0].second, list[1].second);
    for (const auto& [ring, isOuter] : list) {
        // Four corners and the first one again.
        EXPECT_EQ(5u, ring.size());
        EXPECT_EQ(ring.front(), ring.back());
        EXPECT_EQ(isOuter ? "10,10,0,0" : "6,6,4,4", Degrees(Box_t(ring)));
    }

    const auto rings = Region_t(Of(10, 10, 0, 0)).CreateMdbPolylineList();
    ASSERT_EQ(1u, rings.size());
    // rings[0] is closed already and the constructor closes it again; the doubled vertex adds no
    // area.
    EXPECT_TRUE(Region_t(rings[0]).IsEqual(Region_t(Of(10, 10, 0, 0))));
}

}  // namespace
