/*
 * Checks where callout bubbles land and what their outlines cover. The first three tests ask
 * PlaceBubble for the geometry alone, and one of them also fills the outline into a bitmap to
 * count pixels. The last goes through DrawBubble, which paints and appends to the caller's list of
 * occupied rectangles, so its two calls share that list and the fixture's bitmap.
 */
#include "GDI/impl/bubble.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "GDI/impl/test_support.h"

namespace gdi::test {
namespace {

using Bubble = Drawing_t;

constexpr Rect_t cBounds(0, 0, 500, 500);

// Where the outline's straight lines end.
std::vector<Point_t> LineEnds(const Path_t& outline) {
    std::vector<Point_t> points;
    for (const auto& [step, point] : outline.Elements()) {
        // Ends of curves and starting points are left out, so a rounded corner adds no point of
        // its own.
        if (step == Path_t::Step_t::Line) {
            points.push_back(point);
        }
    }
    return points;
}

TEST_F(Bubble, PrefersThePlaceAboveRight) {
    const auto bubble = impl::PlaceBubble({{100, 200}, {50, 10}, 10, 5}, cBounds, {});
    // The box is the text with 4 added on each side: 50 + 8 by 10 + 8. Its bottom, at 180, is 20
    // above the anchor.
    EXPECT_EQ(Rect_t(100, 162, 58, 18), bubble->box);
    EXPECT_THAT(LineEnds(bubble->outline),
                testing::IsSupersetOf({Point_t{125, 180}, Point_t{115, 180},
                                       Point_t{100 + 7.070000171661377, 200 - 7.070000171661377}}));
}

TEST_F(Bubble, NearTheTopItGoesToTheRight) {
    // Above the anchor, an 18 high box would begin at 10 - 20 - 18 = -28, outside the bounds.
    const auto bubble = impl::PlaceBubble({{250, 10}, {50, 10}, 0, 5}, cBounds, {});
    EXPECT_NEAR(10, bubble->box.CenterPoint().y, 1e-9);
    EXPECT_GT(bubble->box.x, 250);
}

// Each box found is blocked at its corner furthest from the anchor, which brings up another one.
TEST_F(Bubble, EveryOutlineIsItsBoxAndAThinTail) {
    constexpr Point_t anchor{50, 50};
    for (const Size_t text : {Size_t(4, 4), Size_t(14, 4), Size_t(4, 14)}) {
        std::vector<Rect_t> blocked;
        int count = 0;
        // The loop ends only because an empty rectangle on a box's edge counts as occupying it.
        while (const auto bubble =
                   impl::PlaceBubble({anchor, text, 3, 2}, {-50, -50, 200, 200}, blocked)) {
            SCOPED_TRACE(testing::PrintToString(bubble->box));
            const Rect_t& box = bubble->box;
            const Point_t centre = box.CenterPoint();
            blocked.emplace_back(Point_t{centre.x < anchor.x ? box.x : box.GetRight(),
                                         centre.y < anchor.y ? box.y : box.GetBottom()},
                                 Size_t());
            ++count;
            EXPECT_TRUE(std::ranges::any_of(LineEnds(bubble->outline), [&](const Point_t& point) {
                return std::abs(std::hypot(point.x - anchor.x, point.y - anchor.y) - 3) < 0.01;
            }));

            Bitmap_t bitmap(200, 200);
            CoreGraphicsContext_t context(bitmap);
            context.Translate(50, 50);
            context.Canvas().Fill(bubble->outline);
            // Counts pixels at least half opaque, by the top bit of alpha.
            const auto covered = [&] {
                return std::ranges::count_if(WordsOf(CoreGraphicsImage_t(bitmap)),
                                             [](std::uint32_t pixel) { return pixel >> 31; });
            };
            const auto withTail = covered();
            Rect_t inner = box;
            inner.Inflate(-1, -1);
            // Filling the shrunken box again adds pixels only where the outline left a hole.
            context.FillRectangle(inner);
            EXPECT_LE(covered() - withTail, 4);  // no more than its corners were missing
            EXPECT_THAT(withTail - box.width * box.height,
                        testing::AllOf(testing::Gt(5), testing::Lt(160)));
        }
        EXPECT_GE(count, 12);
    }
}

TEST_F(Bubble, IsPaintedAndRememberedOnlyWhereItFits) {
    std::vector<Rect_t> occupied;
    const auto draw = [&](const Rect_t& bounds) {
        return mContext.DrawBubble({20.5, 80.5}, {30, 10}, bounds, occupied, 0, Color_t(cRed),
                                   Color_t(cGreen), Color_t(cBlue), 5, true);
    };
    // With its margins the box is 38 wide, too wide for 30. This call comes first, while the
    // bitmap is still blank.
    EXPECT_EQ(Rect_t(), draw({0, 0, 30, 100}));
    EXPECT_THAT(WordsOf(CoreGraphicsImage_t(mBitmap)), testing::Each(0u));
    EXPECT_EQ(Rect_t(24.5, 46.5, 30, 10), draw(cBounds));
    // One entry after two calls: the failed one added nothing.
    EXPECT_EQ(1u, occupied.size());
    // The box's top edge is at 42.5, the middle of this pixel row.
    EXPECT_EQ(cBlue, At(40, 42));
    EXPECT_EQ(cRed, At(40, 55));
    EXPECT_GT(AlphaAt(50, 65), 30);  // the shadow
}

}  // namespace
}  // namespace gdi::test
