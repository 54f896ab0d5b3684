/*
 * Draws through the context into a small bitmap and checks single pixels or whole rows of the
 * result. Stretches gives a row as the runs that are covered, so "10-34 48-72 " means two runs
 * whose second number is the first pixel past the run. Colours are read back premultiplied:
 * half-transparent red is 0x80800000, not 0x80FF0000. Several tests walk through a table of cases
 * and clear the bitmap before each, since drawing adds to what is there. The random tests use
 * fixed seeds, so that a failure can be repeated.
 */
#include "GDI/drawing/context.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "GDI/images/image_list.h"
#include "GDI/impl/test_support.h"
#include "GDI/region.h"

namespace gdi::test {
namespace {

using Context = Drawing_t;
using Hatch_t = RenderIntf_t::HatchStyle_t;

// Four pixels by two: red and green above, blue and white below.
glo::AutoPtr<CoreGraphicsImage_t> Quarters() {
    return ImageOf(4, {cRed, cRed, cGreen, cGreen, cBlue, cBlue, cWhite, cWhite});
}

TEST_F(Context, AFreshOneIsBottomUpBlackAndFlatEnded) {
    mContext.SetPen(Color_t(cRed), 9);  // another context on the same bitmap
    const auto fresh = NativeContext(mBitmap);
    // Ten units up from the bottom of the picture, which is why row 95 is black. After the scaling
    // by 4, the line at y 5 lies 20 above the bottom, in row 80, and runs from 20 to 40 with
    // nothing added at its ends.
    fresh->FillRectangle({0, 0, 10, 10});
    fresh->Scale(4, 4);
    fresh->DrawPolyLine({{5, 5}, {10, 5}});
    EXPECT_EQ(cBlack, At(5, 95));
    EXPECT_EQ("20-40 ", Stretches(80));

    // Repeating the call must not flip the picture back: the square still lands at the top.
    mContext.NormalizeOrientation();  // a second time
    mContext.FillRectangle({0, 0, 10, 10});
    EXPECT_EQ(cBlack, At(5, 5));
}

TEST_F(Context, PopBringsBackAllButTheGradient) {
    mContext.SetBrush(Color_t(0x80FF0000));
    mContext.Composite(false);
    mContext.PushGraphicsState();
    mContext.Composite(true);
    mContext.Translate(50, 50);
    mContext.SetClip(Rect_t(0, 0, 1, 1));
    // The gradient is set after the push and yet survives the pop. It covers only y 20 to 80, so
    // rows 19 and 80 stay empty although the rectangle below is larger.
    mContext.SetBrush({0, 20, 100, 60}, Color_t(cGreen), Color_t(cBlue));
    mContext.PopGraphicsState();

    mContext.FillRectangle({0, 0, 100, 100});
    // A circle takes the brush's plain colour, which the pop has brought back. Composite(false) is
    // back as well: the half-transparent red replaces the gradient under it, where blending would
    // have left an opaque pixel.
    mContext.FillCircle({80, 50}, 5);
    EXPECT_EQ(0u, At(10, 19));
    EXPECT_NEAR(128, Color_t(At(10, 50)).GetGreen(), 4);
    EXPECT_NEAR(255, Color_t(At(10, 79)).GetBlue(), 4);
    EXPECT_EQ(0u, At(10, 80));
    EXPECT_EQ(0x80800000, At(80, 50));

    mContext.Clear(Color_t(0x80FF0000));  // the brush's own colour
    EXPECT_THAT(WordsOf(CoreGraphicsImage_t(mBitmap)), testing::Each(0x80800000));
}

TEST_F(Context, AGradientBlendsColoursAndAlphaApart) {
    mContext.SetBrush({0, 0, 100, 100}, Color_t(cRed), Color_t(0x000000FF));
    mContext.FillRectangle({0, 0, 100, 100});
    const Color_t middle(At(50, 50));  // half red and half blue, half of it transparent
    // Alpha and colour are each halved on their own, to 128, and the premultiplied pixel then
    // holds 128 * 128 / 255, about 64, of red and of blue.
    EXPECT_NEAR(128, middle.GetAlpha(), 2);
    EXPECT_NEAR(64, middle.GetRed(), 2);
    EXPECT_NEAR(64, middle.GetBlue(), 2);
}

TEST_F(Context, TransformsApplyLastFirst) {
    mContext.Translate(50, 20);
    mContext.Rotate(90);
    mContext.Shear(1, 0);
    // The shear adds x to y, so y runs from 20 to 32; the turn takes (x, y) to (-y, x); the shift
    // then puts the shape within x 18 to 30 and y 40 to 44, around the pixel tested.
    mContext.FillRectangle({20, 0, 4, 8});  // sheared to y 20 and more, turned to x -20 and less
    EXPECT_EQ(cBlack, At(24, 42));
}

// A dash is 6 widths long with a gap of 3.5 widths, so width 4 gives 24 and 14. In the dash-dot
// style width 2 gives 12, 6, 4, 6, while width 0.5 gives 6, 3, 2, 3, the lengths of width 1. An
// unknown style draws a solid line with round ends.
TEST_F(Context, DashesGrowOnlyWithWidePens) {
    const struct {
        int style;
        double width;
        double end;
        const char* stretches;
    } cases[] = {
        {LineStyle_t::Dash, 4, 90, "10-34 48-72 86-90 "},
        {LineStyle_t::DashDot, 2, 50, "10-22 28-32 38-50 "},
        {LineStyle_t::Dot, 1, 20, "10-12 14-16 18-20 "},
        {LineStyle_t::DashDot, 0.5, 30, "10-16 19-21 24-30 "},
        {7, 4, 90, "8-92 "},
    };
    for (const auto& c : cases) {
        mContext.Clear(gcTransparent);
        mContext.SetPen({gcBlack, LineStyle_t{c.style}, c.width});
        // The point in the middle shows that the rhythm runs on across a vertex.
        mContext.DrawPolyLine({{10, 50.5}, {c.end / 2 + 5, 50.5}, {c.end, 50.5}});
        EXPECT_EQ(c.stretches, Stretches(50)) << c.width;
    }

    mContext.SetPen(gcBlack, 4);
    mContext.DrawDashLine({10, 20.5}, {90, 20.5});
    mContext.DrawPolyLine({{10, 30.5}, {90, 30.5}});
    // Dots of 8 with gaps of 8 repeat every 16, and 1600 is a hundred repeats, so a dot starts
    // exactly at 0.
    mContext.DrawDotPolyLine({{-1600, 40.5}, {30, 40.5}});  // keeps its rhythm outside the picture
    EXPECT_EQ("8-36 46-74 84-92 ", Stretches(20));
    EXPECT_EQ("8-92 ", Stretches(30));
    EXPECT_EQ("0-8 16-24 ", Stretches(40));
}

// As a short track is on a map of the whole country.
TEST_F(Context, ALineWithoutLengthIsItsRoundEnds) {
    mContext.SetPen(gcBlack, 8);
    mContext.DrawLine({10, 50}, {10, 50});
    mContext.DrawPolyLine({{30, 50}, {30, 50}, {30, 50}});
    mContext.DrawPolyLine({{50, 50}});
    mContext.DrawDashPolyLine({{70, 50}, {70, 50}});  // has flat ends
    mContext.SetPen(gcBlack, 1);
    mContext.DrawLine({90.5, 50.5}, {90.5, 50.5});
    // The single point at 50 and the dashed one at 70 leave nothing, while the round ends of the
    // pen of width 8 reach 4 to each side of 10 and 30.
    EXPECT_EQ("6-14 26-34 90-91 ", Stretches(50));
}

TEST_F(Context, ANanCostsOnlyItsOwnSegments) {
    const struct {
        std::size_t nanAt;
        const char* stretches;
    } cases[] = {{0, "1-75 "}, {5, "0-75 "}, {100, "0-50 51-75 "}, {150, "0-74 "}};
    for (const auto& c : cases) {
        PointBuffer_t line;
        for (int i = 0; i <= 150; ++i) {
            // The x values are 0, 1, 1, 2, 2 and so on up to 75. With the NaN at 100, the first
            // batch ends at point 99, x 50, and the second starts at point 101, x 51, hence the
            // gap. At 5 the gap falls inside a batch and is bridged.
            line.push_back({std::floor(i / 2.0 + (i < 149 ? 0.5 : 0)), 50});
        }
        line[c.nanAt].x = NAN;
        mContext.Clear(gcTransparent);
        mContext.SetPen({CoreGraphicsLineDash_t(0, {1000, 1}), 4, gcBlack});  // for its flat ends
        mContext.DrawPolyLine(line);
        EXPECT_EQ(c.stretches, Stretches(50)) << c.nanAt;
    }
}

// The 300 rounds check no pixels; what counts is that each call returns. The one fixed point keeps
// part of the shapes within the picture.
TEST_F(Context, WildCoordinatesNeverHang) {
    const double values[] = {0,     50,   -3,    1e-9,   1e6,      -1e9,      3e15,
                             -1e30, 1e99, 1e300, -1e300, INFINITY, -INFINITY, NAN};
    const CoreGraphicsPen_t pens[] = {
        {gcBlack, 3},
        {gcBlack, LineStyle_t{LineStyle_t::Dot}, 0.5},
        {gcBlack, LineStyle_t{LineStyle_t::Dash}, 3},
        {CoreGraphicsLineDash_t(-1, {0, 1e-12, 0}), 1, gcBlack},
        {CoreGraphicsPattern_t(Quarters().Release(), false), 3, gcBlack},
    };
    std::mt19937 random(20);
    const auto any = [&] { return values[random() % std::size(values)]; };
    for (int round = 0; round < 300; ++round) {
        mContext.SetPen(pens[round % std::size(pens)]);
        const PointBuffer_t points{{any(), any()}, {50, 50}, {any(), any()}, {any(), any()}};
        const Rect_t rect{any(), any(), any(), any()};
        mContext.DrawLine(points[0], points[2]);
        mContext.DrawPolygon(points);
        mContext.FillPolygon(points);
        mContext.DrawEllipse(rect);
        mContext.DrawArc(points[0], rect.Size(), rect.x, rect.y, true);
        mContext.DrawImage(rect, *Quarters());
        if (round % 8 == 0) {  // these log, or take long
            mContext.DrawPolyLine(points);
            mContext.FillRoundedRectangle(rect, 5, true);
        }
    }
    mContext.Clear(gcTransparent);
    mContext.SetPen(pens[2]);
    mContext.DrawPolyLine({{10, 50}, {1e12, 50}});
    // At width 3 a dash is 18 long and a gap 10.5, so the second dash runs from 38.5 to 56.5 and
    // touches pixels 38 to 56. The far end must not disturb the dashes near the start.
    EXPECT_THAT(Stretches(50), testing::StartsWith("10-28 38-57 "));
}

// On the larger picture, nothing lies outside.
TEST_F(Context, WhatIsSeenDoesNotDependOnTheSizeOfThePicture) {
    // Must stay larger than the reach of 350 below plus half the widest pen, 7.5, so that all
    // points lie well inside the larger picture.
    constexpr int cMargin = 400;
    std::mt19937 random(7);
    const auto any = [&](int from, int to) { return from + int(random() % (to - from)); };
    for (int round = 0; round < 100; ++round) {
        PointBuffer_t points;
        for (int i = any(3, 12); i > 0; --i) {
            // About one point in four is kept within the small picture, so that shapes cross its
            // edges instead of mostly missing it.
            const int reach = random() % 4 == 0 ? 0 : 350;
            const int x = any(-reach, cSide + reach);
            points.push_back({double(x), double(any(-reach, cSide + reach))});
        }
        // Ends the line where it began, so closed outlines are covered too.
        if (round % 5 == 0) {
            points.push_back(points.front());
        }
        Bitmap_t large(cSide + 2 * cMargin, cSide + 2 * cMargin);
        CoreGraphicsContext_t whole(large);
        whole.NormalizeOrientation();
        whole.Translate(cMargin, cMargin);
        mContext.Clear(gcTransparent);
        for (CoreGraphicsContext_t* context : {&mContext, &whole}) {
            context->SetPen(gcBlack, 1 + round % 15);
            round % 2 == 0 ? context->DrawPolyLine(points) : context->FillPolygon(points);
        }
        for (int y = 0; y < cSide; ++y) {
            for (int x = 0; x < cSide; ++x) {
                const int expected = Color_t(*large.At(x + cMargin, y + cMargin)).GetAlpha();
                ASSERT_NEAR(expected, AlphaAt(x, y), 8) << round << ": " << x << "," << y;
            }
        }
    }
}

TEST_F(Context, OnlyRegionsFillByEvenOdd) {
    // The middle of the star is enclosed twice: even-odd leaves it empty, and the polygon's rule
    // fills it.
    const PointBuffer_t star{{50, 5}, {77, 87}, {7, 36}, {93, 36}, {23, 87}};
    mContext.FillRegion(Region_t(star, false));
    EXPECT_EQ(0u, At(50, 50));
    mContext.FillPolygon(star);
    EXPECT_EQ(cBlack, At(50, 50));
}

TEST_F(Context, ClipsToARegionWithAHoleAndToNothing) {
    const Region_t frame = Region_t(Rect_t(10, 10, 80, 80)) - Region_t(Rect_t(30, 30, 40, 40));
    mContext.SetClip(frame);
    mContext.Clear(gcBlack);
    EXPECT_EQ("10-30 70-90 ", Stretches(50));
    // An empty region must shut out everything rather than lift the clip, so the white Clear
    // changes nothing.
    mContext.SetClip(frame - frame);
    mContext.Clear(gcWhite);
    EXPECT_EQ(cBlack, At(20, 50));
}

TEST_F(Context, ArcsCountClockwiseFromTheTop) {
    mContext.SetPen(gcBlack, 4);
    mContext.DrawArc({50, 50}, 20, 0, 90, true);
    // The middle of the quarter lies at 45 degrees, 20 * 0.707 or about 14 right of the centre and
    // 14 above it.
    EXPECT_EQ(cBlack, At(64, 35));
    EXPECT_EQ(0u, At(35, 35) | At(35, 64) | At(64, 64));

    mContext.Clear(gcTransparent);
    mContext.DrawArc({50, 50}, Size_t(40, 20), 0, 90, false);
    EXPECT_EQ("8-12 88-92 ", Stretches(50));
    EXPECT_EQ(cBlack, At(50, 70));
    EXPECT_EQ(0u, At(78, 35));
}

TEST_F(Context, AShadowFallsDownWhateverTheTransform) {
    // The shape ends at 50 in the picture and its shadow at 60: the offset of 10 is not doubled by
    // the scale.
    mContext.Scale(2, 2);
    mContext.SetBrush(gcWhite);
    mContext.FillRoundedRectangle({5, 5, 40, 20}, 2, true);
    EXPECT_EQ(cWhite, At(50, 49));
    EXPECT_NEAR(0.54 * 85, AlphaAt(50, 59), 1.5);  // its edge lies at 60
    EXPECT_NEAR(0.18 * 85, AlphaAt(50, 64), 1.5);
    EXPECT_EQ(0u, At(50, 64) & 0xFFFFFF);

    mContext.Clear(gcTransparent);
    // The same area without a shadow shows that the earlier one was not left on the canvas.
    mContext.FillRectangle({5, 5, 40, 20});
    EXPECT_EQ(0u, At(50, 55));
}

TEST_F(Context, HatchesHaveTheirLines) {
    const struct {
        int style;
        bool hasRows, hasColumns, hasDiagonals;
    } cases[] = {{0, true, false, false},  {1, false, true, false}, {2, false, false, true},
                 {3, false, false, false}, {4, false, true, false}, {5, false, false, true}};
    for (const auto& c : cases) {
        // The hatch's background is transparent, so lines of the previous style would otherwise
        // show through and be counted.
        mContext.Clear(gcTransparent);
        mContext.SetBrush(static_cast<Hatch_t>(c.style), gcBlack, gcTransparent);
        mContext.FillRectangle({0, 0, 100, 100});
        EXPECT_EQ(c.hasRows, AlphaAt(16, 18) > 128) << c.style;
        EXPECT_EQ(c.hasColumns, AlphaAt(18, 16) > 128) << c.style;
        EXPECT_EQ(c.hasDiagonals, AlphaAt(16, 16) > 128) << c.style;
    }
}

TEST_F(Context, AnImageBrushStandsUprightFromTheOrigin) {
    auto image = Quarters();
    mContext.SetBrush(CoreGraphicsBrush_t(image));
    // The rectangle starts at 7, off the tile grid, yet the tiles are counted from 0: x 8 is a
    // tile's first column and x 11 its last, and y 8 and 9 are its upper and lower rows.
    mContext.FillRectangle({7, 7, 20, 20});
    EXPECT_EQ((Words_t{cRed, cGreen, cBlue}), (Words_t{At(8, 8), At(11, 8), At(8, 9)}));
}

TEST_F(Context, APatternPenTurnsItsTilesAlongTheLine) {
    const CoreGraphicsPattern_t pattern(Quarters().Release(), false);
    mContext.SetPen(pattern, 2);
    mContext.DrawPolyLine({{11, 20}, {50, 20}, {50, 60}});
    // The first tile starts at x 11, so x 15 is 4 along, the start of the second tile, and x 17 is
    // its third column. After the turn downwards, what lay above the line lies to its right.
    EXPECT_EQ((Words_t{cBlue, cRed, cGreen}), (Words_t{At(15, 19), At(15, 20), At(17, 20)}));
    EXPECT_EQ((Words_t{cBlue, cRed, cGreen}), (Words_t{At(50, 24), At(49, 24), At(49, 26)}));

    mContext.SetPen({pattern, 2, Color_t(gcBlack, 254)});
    mContext.DrawPolyLine({{10, 80}, {90, 80}});
    EXPECT_EQ("", Stretches(80));

    // A pen whose picture cannot be found falls back to a plain line in its colour.
    mContext.SetPen({L"no such picture", Color_t(cRed)});
    mContext.DrawPolyLine({{10, 80.5}, {90, 80.5}});
    EXPECT_EQ(cRed, At(50, 80));
}

TEST_F(Context, ImagesStandUprightAndBitmapsUpsideDown) {
    const auto image = Quarters();
    Bitmap_t bitmap(4, 2);
    std::ranges::copy(image->Picture()->Pixels(), bitmap.At(0, 0));
    mContext.DrawImage(Point_t{10, 20}, *image);
    mContext.DrawBitmap(Point_t{20, 20}, bitmap);
    // The image's native bitmap comes out upright although drawn as a bitmap, so its rows must be
    // stored the other way round from those copied above.
    mContext.DrawBitmap(Point_t{30, 20}, *image->NativeBitmap());
    mContext.DrawBitmap(Point_t{40, 20}, {2, 0, 2, 1}, bitmap);
    EXPECT_EQ("10-14 20-24 30-34 40-42 ", Stretches(20));
    EXPECT_EQ((Words_t{cRed, cBlue, cRed, cWhite}),
              (Words_t{At(11, 20), At(21, 20), At(31, 20), At(40, 20)}));

    ImageList_t trees(L"tree_", L"", 1, L"png");
    Resources_t::Put("tree_0.png", FileOf(*image));
    trees.Draw(mContext, 0, {50, 50}, 40);
    EXPECT_EQ((Words_t{cRed, cWhite, 0}), (Words_t{At(50, 50), At(89, 89), At(90, 89)}));
}

TEST_F(Context, AShrunkImageKeepsItsThinLines) {
    Words_t stripes(80, cWhite);
    for (std::size_t x = 0; x < stripes.size(); x += 8) {
        stripes[x] = cBlack;
    }
    mContext.DrawImage(Rect_t(0, 0, 10, 1), *ImageOf(80, stripes));
    // Each target pixel covers 8 source pixels, one of them black, so averaging gives 223; picking
    // single pixels would give 0 or 255.
    EXPECT_NEAR(255 * 7 / 8, Color_t(At(5, 0)).GetRed(), 2);
}

TEST_F(Context, ALayerIsDrawnWholeStretchedOrInPart) {
    const auto layer = mContext.CreateLayer({20.5, 10.5});
    layer->GetRender().FillRectangle({4, 0, 6, 2});
    mContext.Clear(Color_t(0x10000000));
    mContext.Composite(false);
    mContext.DrawLayer(*layer, {10, 10});
    mContext.DrawLayer(Rect_t(10, 30, 41, 21), *layer);
    // Puts the layer at {4, 59}, so its filled area covers x 8 to 14 and y 59 to 61. The clip
    // leaves x 10 to 12 from y 60 on, which is why row 61 is empty.
    mContext.DrawLayer({10, 60}, {6, 1, 2, 5}, *layer);
    EXPECT_EQ("14-20 ", Stretches(11));
    EXPECT_EQ("18-30 ", Stretches(31));
    EXPECT_EQ("10-12 ", Stretches(60));
    EXPECT_EQ("", Stretches(61));
    // The layer is transparent here, and the background survives although compositing was turned
    // off before: DrawLayer turns blending on by itself.
    EXPECT_EQ(0x10000000u, At(12, 12));

    // An empty, a NaN and an unreasonably large size must all throw rather than return an unusable
    // layer.
    for (const Size_t size : {Size_t(0, 5), Size_t(5, NAN), Size_t(1e12, 1e12)}) {
        EXPECT_THROW(mContext.CreateLayer(size), LayerFactoryException_t);
    }
}

}  // namespace
}  // namespace gdi::test
