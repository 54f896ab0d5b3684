/*
 * Checks holes, bounds and rounding of regions by small shapes whose results can be worked out by
 * hand.
 */
#include "GDI/region.h"

#include <gtest/gtest.h>

#include "GDI/impl/test_support.h"

namespace gdi {
namespace {

TEST(Region, AHoleIsOutside) {
    const Region_t frame = Region_t(Rect_t(0, 0, 30, 30)) - Region_t(Rect_t(10, 10, 10, 10));
    EXPECT_TRUE(frame.Contains({5, 5}));
    EXPECT_FALSE(frame.Contains({15, 15}));
    EXPECT_FALSE(frame.RectIntersectsRegion({12, 12, 5, 5}));
    // The hole spans 10 to 20. This rectangle reaches x 27 and so touches the frame, while the one
    // before ends at 17.
    EXPECT_TRUE(frame.RectIntersectsRegion({12, 12, 15, 5}));
    EXPECT_EQ(2u, frame.CreatePointBufferList()->size());
}

TEST(Region, BoundsFollowEveryChange) {
    Region_t region(Rect_t(10, 0, -10, 10));
    EXPECT_EQ(Rect_t(10, 0, -10, 10), region.BoundingRect());
    // The bounds have been asked for already, so a stale cache would show here.
    region += Region_t(Rect_t(20, 20, 5, 5));
    EXPECT_EQ(Rect_t(0, 0, 25, 25), region.BoundingRect());
    region &= Region_t(Rect_t(50, 50, 5, 5));
    EXPECT_EQ(Rect_t(), region.BoundingRect());
    EXPECT_FALSE(region.Contains({0, 0}));

    EXPECT_EQ(Rect_t(), Region_t(PointBuffer_t(), false).BoundingRect());
    // This is 0.1 after a trip through `float`, which tells single from double precision.
    EXPECT_EQ(0.10000000149011612, Region_t({{0.1, 0.1}, {3.3, 3.3}}, false).BoundingRect().x);
}

TEST(Region, RoundsHalvesAwayFromZero) {
    const Region_t region({{0.5, 0.5}, {2.5, 0.4}, {2.5, -1.5}}, true);
    EXPECT_EQ((PointBuffer_t{{1, 1}, {3, 0}, {3, -2}}), *region.CreatePointBufferList()->front());
}

}  // namespace
}  // namespace gdi
