/*
 * Builds one picture in which drawing operations, hatch styles and bubbles appear side by side, a
 * labelled cell for each sample. SampleSheet collects the samples in one list, whose order is
 * their order on the sheet, and DrawSheet calls them later, one after another. A sample finds the
 * origin at the corner of its own stage, with a pen, a brush and a clip already set, and may
 * change them without harm to the next cell. Several samples share the shapes and colours defined
 * first, so a change to one of these alters many cells.
 */
#include "probe/graphics/sample_sheet.h"

#include <cmath>
#include <numbers>
#include <vector>

#include "GDI/drawing/context.h"
#include "GDI/region.h"
#include "probe/graphics/sheet.h"

namespace probe {

namespace {

using namespace gdi;
using Context_t = CoreGraphicsContext_t;
using Horizontal_t = Context_t::HorizontalAlignment_t;
using Vertical_t = Context_t::VerticalAlignment_t;

// Makes eight columns, as 1440 / 180 = 8.
constexpr double cWidth = 1440;
constexpr Size_t cCell(180, 130);
// The sheet clips a cell to 180 - 2 * 5 = 170 by 130 - 17 - 2 * 5 = 103, so the stage takes the
// full width and all but 3 of the height. Change it together with cCell.
constexpr Rect_t cStage(0, 0, 170, 100);  // of a cell, below its title
constexpr Point_t cMiddle = cStage.CenterPoint();
// Has the same centre as the stage: 25 + 120 / 2 = 85 and 15 + 70 / 2 = 50.
constexpr Rect_t cShape(25, 15, 120, 70);
constexpr Color_t cInk = gcSheetInk;
constexpr Color_t cPaint = gcSheetPaint;

PointBuffer_t Zigzag() {
    return {{15, 80}, {55, 20}, {100, 75}, {155, 25}};
}

// The points follow one stroke of the pen, so the edges cross and the middle is wound twice.
// Whether it gets filled shows which fill rule is at work.
PointBuffer_t Star() {
    return {{85, 8}, {112, 90}, {42, 39}, {128, 39}, {58, 90}};
}

// The inner ring runs the other way round.
std::unique_ptr<PointBufferList_t> Rings() {
    auto rings = std::make_unique<PointBufferList_t>();
    rings->Append() = {{25, 15}, {145, 15}, {145, 85}, {25, 85}};
    // Opposite directions cancel out, so the triangle is a hole by the winding rule as well as by
    // the even-odd one.
    rings->Append() = {{85, 28}, {55, 72}, {115, 72}};
    return rings;
}

// The added rectangle reaches 15 beyond cShape on the right and 10 above it; the subtracted one
// lies wholly inside and leaves a hole.
Region_t Frame() {
    return Region_t(cShape) + Region_t(Rect_t(120, 5, 40, 30)) - Region_t(Rect_t(50, 35, 60, 30));
}

// Loads the image anew on each call. In `*Tree()` the owner is a temporary that lives until the
// end of the full expression: long enough for one drawing call, but not for a reference kept after
// it.
glo::AutoPtr<CoreGraphicsImage_t> Tree() {
    return ImageFromResource(L"gdi", L"sample_texture", gcPngResourceType);
}

// Leaves the brush red, so call it after whatever still needs the brush.
void MarkPoint(Context_t& c, const Point_t& point) {
    c.SetBrush(Color_t(211, 47, 47));
    c.FillCircle(point, 2);
}

void DrawDashes(Context_t& c, int kind) {
    // With its centre at 20.5, a line of width 1 covers the row from 20 to 21 exactly, instead of
    // half of two rows.
    double y = 20.5;
    for (const double width : {0.5, 1.0, 2.0, 4.0}) {
        c.SetPen({cInk, LineStyle_t{kind}, width});
        c.DrawPolyLine({{10, y}, {160, y}});
        y += 20;
    }
}

// The two calls differ only in the centre and the last flag, so what sets the arcs apart is the
// direction.
void DrawArcs(Context_t& c) {
    c.DrawArc({45, 50}, 30, 0, 90, true);
    c.DrawArc({125, 50}, 30, 0, 90, false);
}

void DrawAligned(Context_t& c) {
    // Both strings have the same anchor, and the mark drawn there at the end shows how each lies
    // relative to it.
    c.DrawString(cMiddle, L"left top", Horizontal_t::Left, Vertical_t::Top);
    c.DrawString(cMiddle, L"right bottom", Horizontal_t::Right, Vertical_t::Bottom);
    const Point_t below{85, 85};
    c.DrawString(below, L"StringFrame", Horizontal_t::Center, Vertical_t::Center);
    c.SetPen(cInk, 0.5);
    // Asks with the same anchor, text and alignment as the string just drawn; otherwise the frame
    // could not be judged against it.
    c.DrawRectangle(c.StringFrame(below, L"StringFrame", Horizontal_t::Center, Vertical_t::Center,
                                  Context_t::StringBoundsType_t::Image));
    MarkPoint(c, cMiddle);
}

void DrawHalos(Context_t& c) {
    // Uses the brush that the sheet has set, so it must come before the brush turns black for the
    // text.
    c.FillRectangle(cStage);
    c.SetBrush(gcBlack);
    c.DrawString({8, 5}, L"Plain, and\nin two lines", false);
    c.DrawString({8, 38}, L"Halo: Zürich 東京", true);
    Font_t font({BaseFontName(), 20});
    font.Underline(true);
    c.SetFont(font);
    c.DrawString({8, 60}, L"Underlined", true);
}

void DrawTurned(Context_t& c) {
    c.SetBrush(gcBlack);
    for (const double degrees : {0, 45, 135, 225}) {
        // The leading spaces keep the visible text off the anchor that the four strings share.
        // Rounding to an integer gives `45`, where to_wstring of a double would give `45.000000`.
        c.DrawRotatedString(cMiddle, L"    " + std::to_wstring(std::lround(degrees)) + L"°",
                            degrees, true);
    }
    MarkPoint(c, cMiddle);
}

void DrawImages(Context_t& c) {
    c.DrawImage(Point_t{15, 15}, *Tree());
    c.DrawImage(Rect_t(60, 15, 70, 70), *Tree());
}

void DrawBitmaps(Context_t& c) {
    const auto tree = Tree();
    const Rect_t upperHalf(0, 0, 16, 8);
    c.DrawBitmap(Point_t{10, 15}, *tree->NativeBitmap());
    c.DrawBitmap(Point_t{10, 50}, upperHalf, *tree->NativeBitmap());
    c.DrawBitmap(Rect_t(40, 15, 56, 56), *tree->NativeBitmap());
    // 56 by 28 keeps the shape of the 16 by 8 source and magnifies it 3.5 times.
    c.DrawBitmap(Rect_t(105, 15, 56, 28), upperHalf, *tree->NativeBitmap());
}

void DrawLayers(Context_t& c) {
    const auto layer = c.CreateLayer({32, 32});
    // The image is drawn into the layer once; the calls below take from the layer the whole, the
    // quarter that starts at (16, 16), and the whole stretched to 100 by 75.
    layer->GetRender().DrawImage(Rect_t(0, 0, 32, 32), *Tree());
    c.DrawLayer(*layer, {10, 10});
    c.DrawLayer({10, 55}, Rect_t(16, 16, 16, 16), *layer);
    c.DrawLayer(Rect_t(60, 10, 100, 75), *layer);
}

void DrawTransformed(Context_t& c) {
    // Each step acts within the coordinates left by the steps before it, so the image is in effect
    // sheared first and moved last. Another order gives another picture.
    c.Translate(20, 15);
    c.Rotate(10);
    c.Scale(2, 1.5);
    c.Shear(0, 0.5);
    c.DrawImage(Rect_t(0, 0, 48, 36), *Tree());
}

void DrawClipped(Context_t& c) {
    c.SetClip(Frame());
    // This rectangle ends at 150 and 80, while the region reaches 160 and 85, so the area that
    // Clear paints tells how the two clips combine.
    c.SetClip(Rect_t(0, 0, 150, 80));
    c.Clear(cPaint);
}

void DrawUnblended(Context_t& c) {
    // The band lies under both circles. The switches come after the first circle, so only the
    // second shows their effect, with the same half-transparent brush.
    c.FillRectangle({10, 35, 150, 30});
    c.SetBrush(Color_t(cInk, 128));
    c.FillCircle({45, 50}, 30);
    c.Composite(false);
    c.AntiAlias(false);
    c.FillCircle({125, 50}, 30);
}

void DrawGradients(Context_t& c) {
    // The gradient spans cShape, from 25 to 145 across, but the rectangle below starts at 5 and
    // the circle ends at 162, so the cell also shows what happens beyond its ends.
    c.SetBrush(cShape, cPaint, cInk);
    c.FillRectangle({5, 0, 30, 100});
    c.FillPolygon(Star());
    c.FillCircle({150, 70}, 12);
}

void DrawBubbleStrings(Context_t& c) {
    // Shared by the three calls, which have the same anchor, so that a later bubble can take
    // account of the places of earlier ones.
    std::vector<Rect_t> occupied;
    for (const bool shadow : {true, false, false}) {
        c.DrawBubbleString({90, 50}, shadow ? L"Shadow" : L"Next", cStage, occupied, 3, gcWhite,
                           gcWhite, cInk, gcBlack, {BaseFontName(), 11}, 5, shadow);
    }
    MarkPoint(c, {90, 50});
}

// clang-format off
Samples_t Operations() {
    return {
        {L"DrawLine, Blended…", [](auto& c) {
            c.DrawLine({15, 20}, {155, 30});
            c.DrawBlendedLine({15, 45}, {155, 55});
            c.DrawBlendedGradientLine({15, 70}, {155, 80});
        }},
        {L"DrawDashLine, DotLine", [](auto& c) {
            c.DrawDashLine({15, 30}, {155, 30});
            c.DrawDotLine({15, 70}, {155, 70});
        }},
        {L"DrawPolyLine", [](auto& c) { c.DrawPolyLine(Zigzag()); }},
        {L"DrawDashPolyLine", [](auto& c) { c.DrawDashPolyLine(Zigzag()); }},
        {L"DrawDotPolyLine", [](auto& c) { c.DrawDotPolyLine(Zigzag()); }},
        {L"SmoothLine, GradientLines", [](auto& c) {
            PointBuffer_t line = Zigzag();
            c.DrawSmoothLine(line);
            c.DrawBlendedGradientLines({{15, 95}, {55, 40}, {100, 95}});
        }},
        {L"DrawPolyPolyline", [](auto& c) { c.DrawPolyPolyline(*Rings()); }},
        {L"Pattern pen", [](auto& c) {
            // Release detaches the image from its temporary owner, which would otherwise end with
            // this statement, before the pen is used.
            c.SetPen(CoreGraphicsPattern_t(Tree().Release(), true), 16);
            c.DrawPolyLine(Zigzag());
        }},
        {L"Solid: 0.5, 1, 2, 4 wide", [](auto& c) { DrawDashes(c, LineStyle_t::Solid); }},
        {L"Dash", [](auto& c) { DrawDashes(c, LineStyle_t::Dash); }},
        {L"Dot", [](auto& c) { DrawDashes(c, LineStyle_t::Dot); }},
        {L"DashDot", [](auto& c) { DrawDashes(c, LineStyle_t::DashDot); }},
        {L"Fill-, DrawEllipse", [](auto& c) { c.FillEllipse(cShape); c.DrawEllipse(cShape); }},
        {L"DrawArc 0–90, both ways", DrawArcs},
        {L"DrawArc 0–270, dashed", [](auto& c) {
            c.SetPen({cInk, LineStyle_t{LineStyle_t::Dash}, 2});
            c.DrawArc(cMiddle, Size_t(70, 35), 0, 270, true);
        }},
        {L"Fill-, DrawCircles", [](auto& c) { c.FillCircles(Zigzag(), 12); c.DrawCircles(Zigzag(), 12); }},
        {L"Fill-, DrawPolygon", [](auto& c) { c.FillPolygon(Star()); c.DrawPolygon(Star()); }},
        {L"FillPolyPolygon", [](auto& c) { c.FillPolyPolygon(*Rings()); }},
        {L"DrawPolyPolygon", [](auto& c) { c.DrawPolyPolygon(*Rings()); }},
        {L"DrawAndFillPolyPolygon", [](auto& c) { c.DrawAndFillPolyPolygon(*Rings()); }},
        {L"Fill-, DrawRegion", [](auto& c) { c.FillRegion(Frame()); c.DrawRegion(Frame()); }},
        {L"Fill-, DrawRectangle", [](auto& c) { c.FillRectangle(cShape); c.DrawRectangle(cShape); }},
        {L"RoundedRectangle, shadow", [](auto& c) {
            c.FillRoundedRectangle({25, 10, 120, 60}, 12, true);
            c.DrawRoundedRectangle({25, 10, 120, 60}, 12);
        }},
        {L"Image brush", [](auto& c) {
            auto tree = Tree();
            c.SetBrush(CoreGraphicsBrush_t(tree));
            c.FillEllipse(cShape);
        }},
        {L"DrawString", DrawHalos},
        {L"DrawString, aligned", [](auto& c) { c.SetBrush(gcBlack); DrawAligned(c); }},
        {L"DrawRotatedString", DrawTurned},
        {L"DrawImage", DrawImages},
        {L"DrawBitmap", DrawBitmaps},
        {L"DrawLayer", DrawLayers},
        {L"Rotate, Scale, Shear", DrawTransformed},
        {L"SetClip, Clear", DrawClipped},
        {L"Composite, AntiAlias off", DrawUnblended},
        {L"Gradient", DrawGradients},
        {L"DrawBubbleString", DrawBubbleStrings},
    };
}
// clang-format on

void AddHatches(Samples_t& samples) {
    // Styles are reached by number, from 0 to 5, so a further one shows up only if this count
    // grows.
    constexpr int cStyles = 6;
    for (int style = 0; style < cStyles; ++style) {
        // Captures by value, because the sheet calls the lambda after the loop and its variable
        // are gone.
        samples.push_back({L"Hatch " + std::to_wstring(style), [=](Context_t& c) {
                               c.SetBrush(static_cast<Context_t::HatchStyle_t>(style), cInk,
                                          cPaint);
                               c.FillRectangle(cShape);
                           }});
    }
}

// The bounds leave room only at that angle from the anchor.
void DrawBubbleAt(Context_t& c, int degrees) {
    constexpr Size_t cText(30, 12);
    constexpr Size_t cOrbit(51.9, 27.3);  // of the centre of such a box
    // Leaves 5 around the text on every side: (40 - 30) / 2 and (22 - 12) / 2.
    constexpr Size_t cRoom(40, 22);
    const double angle = degrees * std::numbers::pi / 180;
    // The radius of an ellipse with the half axes of cOrbit at that angle: 51.9 at 0°, 27.3 at 90°
    // and about 34.2 at 45°.
    const double distance =
        1 / std::hypot(std::cos(angle) / cOrbit.width, std::sin(angle) / cOrbit.height);
    // Subtracting puts 0° to the left of the anchor and 90° above it, as y grows downwards. At 45°
    // the centre is about (60.8, 25.8).
    const Point_t centre = cMiddle - Size_t(distance * std::cos(angle), distance * std::sin(angle));
    const Rect_t bounds(centre - Size_t(cRoom.width / 2, cRoom.height / 2), cRoom);
    std::vector<Rect_t> occupied;
    c.DrawBubble(cMiddle, cText, bounds, occupied, 3, gcWhite, gcWhite, cInk, 5, false);
    MarkPoint(c, cMiddle);
}

// With the preferred place, which DrawBubbleString shows, these have every kind of outline.
void AddBubbles(Samples_t& samples) {
    // Each angle also stands for its opposite, so 15 draws 15 and 195, and nine cells show
    // eighteen places.
    for (const int degrees : {15, 30, 45, 60, 90, 120, 135, 150, 165}) {
        const std::wstring title = L"DrawBubble " + std::to_wstring(degrees) + L"°, " +
                                   std::to_wstring(degrees + 180) + L"°";
        samples.push_back({title, [=](Context_t& c) {
                               DrawBubbleAt(c, degrees);
                               DrawBubbleAt(c, degrees + 180);
                           }});
    }
}

}  // namespace

// The 35 operations, 6 hatches and 9 bubbles make 50 cells, thus 7 rows of 8 columns and a height
// of 7 * 130 = 910. The empty title takes no room.
CoreGraphicsImage_t SampleSheet() {
    Samples_t samples = Operations();
    AddHatches(samples);
    AddBubbles(samples);
    return DrawSheet(cWidth, {{L"", cCell, samples}});
}

}  // namespace probe
