/*
 * Checks the plane types by worked numbers: colours, sizes on a stack, rectangles and point
 * buffers. The larger tests run through tables of cases, where most rows carry a name that shows
 * up in a failure. Expected values are compared exactly, so the inputs are chosen to come out
 * without rounding.
 */
#include "GDI/geometry.h"

#include <gtest/gtest.h>

#include <cmath>

#include "GDI/color.h"
#include "GDI/impl/test_support.h"
#include "GDI/point_buffer.h"
#include "THR/stack.h"

namespace gdi {
namespace {

TEST(Color, ConstructorsPutAlphaInTheTopByte) {
    constexpr Color_t color(10, 20, 30, 40);
    EXPECT_EQ(0x0A141E28u, color.GetValue());
    EXPECT_EQ(0xFF141E28u, Color_t(20, 30, 40).GetValue());
    // The second argument replaces the alpha that is already there: 0x77 gives way to 128, which
    // is 0x80.
    EXPECT_EQ(0x80123456u, Color_t(0x77123456, 128).GetValue());
    EXPECT_EQ(0x80141E28u, Color_t(color, 128).GetValue());
    // The flag turns the alpha round: 0xFF - 0x80 is 0x7F. Without it, the pixel is taken as it
    // is.
    EXPECT_EQ(0x7F112233u, Color_t(Pixel_t{0x80112233}, true).GetValue());
    EXPECT_EQ(0x80112233u, Color_t(Pixel_t{0x80112233}, false).GetValue());
    EXPECT_EQ(0xFF000000u, Color_t().GetValue());

    Color_t changed = color;
    changed.SetFromCOLORREF(0x123456);
    // Red comes from the highest of the three bytes, and the way back gives the same number.
    EXPECT_EQ(Color_t(0x12, 0x34, 0x56), changed);
    EXPECT_EQ(0x123456u, changed.GetCOLORREF());
}

TEST(Size, TravelsOnAStack) {
    thr::Stack_t stack;
    Size_t size;
    stack << Size_t(1.5, -2);
    stack >> size;
    EXPECT_EQ(Size_t(1.5, -2), size);
    // The first reading took both numbers, so nothing is left for a second.
    EXPECT_THROW(stack >> size, thr::BadStackException_t);
}

TEST(Rect, NegativeSidesLastUntilNormalised) {
    // From (10, 10) back to (4, 6) the width is -6 and the height -4.
    Rect_t rect(Point_t{10, 10}, Point_t{4, 6});
    EXPECT_FALSE(rect.Contains(Point_t{5, 7}));
    rect.NormalizeRect();
    EXPECT_EQ(Rect_t(4, 6, 6, 4), rect);
    EXPECT_TRUE(rect.Contains(Point_t{10, 10}));
    EXPECT_FALSE(rect.Contains(Point_t{NAN, 7}));

    rect = {0, 0, -10, 10};
    rect.Inflate(2, 3);
    // Normalising gives (-10, 0, 10, 10) first; then each side gains 2 or 3 at both ends.
    EXPECT_EQ(Rect_t(-12, -3, 14, 16), rect);

    Point_t point{100, NAN};
    rect.Clip(point);
    // The right edge is at -12 + 14.
    EXPECT_EQ(2, point.x);
    EXPECT_TRUE(std::isnan(point.y));
}

TEST(Rect, IntersectionsAndUnions) {
    const Rect_t square(10, 10, 10, 10);
    // The square ends at x = 20. A neighbour that starts there shares a line of no width; one that
    // starts at 21 shares nothing. All zeros count as the origin, so that union reaches from 0 to
    // 20.
    const struct {
        const char* what;
        Rect_t other;
        bool meets;
        Rect_t common;
        Rect_t around;
    } cases[] = {
        {"overlapping", {15, 5, 10, 10}, true, {15, 10, 5, 5}, {10, 5, 15, 15}},
        {"with negative sides", {25, 15, -10, -10}, true, {15, 10, 5, 5}, {10, 5, 15, 15}},
        {"touching", {20, 12, 5, 5}, true, {20, 12, 0, 5}, {10, 10, 15, 10}},
        {"apart", {21, 10, 5, 5}, false, {}, {10, 10, 16, 10}},
        {"all zeros", {}, false, {}, {0, 0, 20, 20}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Rect_t common = square;
        common.Intersect(c.other);
        Rect_t around = square;
        around.Union(c.other);
        // The first rectangle in the list lies apart from the square, so the search has to look
        // beyond it.
        EXPECT_EQ(c.meets, square.IntersectsAny({Rect_t(-5, -5, 1, 1), c.other}));
        EXPECT_EQ(c.common, common);
        EXPECT_EQ(c.around, around);
    }
}

TEST(Rect, ClipsAPolylineIntoPieces) {
    // The line right through rises 1 for every 2 across, so it enters at (0, 5) and leaves at the
    // corner (10, 10). The one past a corner would reach y = 0 only at x = 13, outside.
    const struct {
        const char* what;
        PointBuffer_t line;
        std::vector<PointBuffer_t> pieces;
    } cases[] = {
        {"nothing", {}, {}},
        {"a point on the edge", {{10, 5}}, {{{10, 5}}}},
        {"a point outside", {{11, 5}}, {}},
        {"past a corner", {{8, -5}, {15, 2}, {15, 20}}, {}},
        {"right through", {{-10, 0}, {30, 20}}, {{{0, 5}, {10, 10}}}},
        {"out and straight back",
         {{2, 2}, {5, 2}, {15, 2}, {5, 8}},
         {{{2, 2}, {5, 2}, {10, 2}}, {{10, 5}, {5, 8}}}},
        {"round the outside, back by the same door",
         {{5, 5}, {15, 5}, {15, 8}, {15, 5}, {5, 5}},
         {{{5, 5}, {10, 5}}, {{10, 5}, {5, 5}}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        PointBufferList_t list;
        list.Append().push_back({2, 2});  // from before: neither continued nor dropped
        Rect_t(0, 0, 10, 10).ClipPolyline(c.line, list);
        ASSERT_EQ(1 + c.pieces.size(), list.size());
        for (std::size_t i = 0; i < c.pieces.size(); ++i) {
            EXPECT_EQ(c.pieces[i], *list[i + 1]);
        }
    }
}

TEST(PointBuffer, SimplifyDropsWhatAddsLittleArea) {
    // The area is that of the triangle a point forms with its neighbours: (5, 1) between (0, 0)
    // and (10, 0) gives 5. It stays at a tolerance of 5 and goes at 5.5, so only less than the
    // tolerance is dropped. An end point stays even where the line doubles back.
    const struct {
        PointBuffer_t line;
        double tolerance;
        PointBuffer_t left;
    } cases[] = {
        {{{0, 0}, {5, 0}, {10, 0}}, 1, {{0, 0}, {10, 0}}},
        {{{0, 0}, {5, 0}, {10, 0}}, 0, {{0, 0}, {5, 0}, {10, 0}}},
        {{{0, 0}, {10, 0}, {5, 0}}, 1, {{0, 0}, {10, 0}, {5, 0}}},
        {{{0, 0}, {5, 1}, {10, 0}}, 5, {{0, 0}, {5, 1}, {10, 0}}},
        {{{0, 0}, {5, 1}, {10, 0}, {10, 5}, {10, 10}}, 5.5, {{0, 0}, {10, 0}, {10, 10}}},
    };
    // A copy, since Simplify changes the line in place and the table is const.
    for (auto c : cases) {
        c.line.Simplify(c.tolerance);
        EXPECT_EQ(c.left, c.line);
    }
}

TEST(PointBuffer, ClipLimitsBothAxes) {
    PointBuffer_t line{{-9, 9}, {1, -2}};
    line.Clip(-3, 4);
    // The outer parentheses keep the macro from splitting its arguments at the commas within the
    // braces.
    EXPECT_EQ((PointBuffer_t{{-3, 4}, {1, -2}}), line);
}

}  // namespace
}  // namespace gdi
