/*
 * Keeps the drawing state of a context: brush, pen, blending, clip, transform and orientation.
 * Setters pass each choice on to the canvas and record the tools in mTools, which lets SetBrush
 * and SetPen skip a brush or pen that is already in use. PushGraphicsState and PopGraphicsState
 * move both records together, so the tools and the canvas go back to the same moment. A gradient
 * is held apart in mGradient, because the canvas itself is given only a plain fill colour for it.
 */
#include "GDI/drawing/context.h"

#include <QGuiApplication>
#include <QScreen>
#include <utility>

#include "GDI/region.h"
#include "GDI/views/view.h"

namespace gdi {

namespace {

using HatchStyle_t = RenderIntf_t::HatchStyle_t;

constexpr double cDpiWithoutScreen = 72;

constexpr double cHatchSide = 16;
constexpr double cHatchLineWidth = 1.5;
// Lines are 4 apart and the first is 2 from the edge, so the pattern goes on evenly across tiles:
// after 14 comes 18, which is 2 in the next tile.
constexpr double cHatchLinePlaces[] = {2, 6, 10, 14};
// A line that leaves the tile at one edge comes in again at the opposite one: the one ending at
// (8, 16) goes on from (8, 0). The numbers assume a cHatchSide of 16.
constexpr Point_t cHatchDiagonals[][2] = {
    {{0, 0}, {16, 16}}, {{0, 8}, {8, 16}}, {{8, 0}, {16, 8}},
    {{0, 16}, {16, 0}}, {{0, 8}, {8, 0}},  {{8, 16}, {16, 8}},
};

void DrawHatchLines(RenderIntf_t& tile, HatchStyle_t style) {
    switch (style) {
        case HatchStyle_t::Horizontal:
            for (const double y : cHatchLinePlaces) {
                tile.DrawLine({0, y}, {cHatchSide, y});
            }
            break;
        case HatchStyle_t::Vertical:
        case HatchStyle_t::AlsoVertical:
            for (const double x : cHatchLinePlaces) {
                tile.DrawLine({x, 0}, {x, cHatchSide});
            }
            break;
        case HatchStyle_t::DiagonalCross:
        case HatchStyle_t::AlsoDiagonalCross:
            for (const auto& [from, to] : cHatchDiagonals) {
                tile.DrawLine(from, to);
            }
            break;
        case HatchStyle_t::NoLines:
            break;
    }
}

Size_t SizeOf(const CocoaView_t& view) {
    Rect_t client;
    view.GetClientRect(&client);
    return client.Size();
}

}  // namespace

CoreGraphicsContext_t::CoreGraphicsContext_t(CGContextRef canvas, const Size_t& size,
                                             bool isNormalized)
    : mCanvas(std::move(canvas)), mSize(size), mIsNormalized(isNormalized) {}

CoreGraphicsContext_t::CoreGraphicsContext_t(CocoaView_t* view)
    : CoreGraphicsContext_t(view->getContext(), SizeOf(*view), false) {}

CoreGraphicsContext_t::CoreGraphicsContext_t(Bitmap_t& bitmap)
    : CoreGraphicsContext_t(bitmap.CoreGraphicsBitmap()->BitmapContext(),
                            Size_t(bitmap.Width(), bitmap.Height()), false) {}

bool CoreGraphicsContext_t::AntiAlias() const {
    return mAntiAlias;
}

void CoreGraphicsContext_t::AntiAlias(bool smooth) {
    mAntiAlias = smooth;
    mCanvas->SetAntialias(smooth);
}

bool CoreGraphicsContext_t::Composite() const {
    return mTools.composite;
}

void CoreGraphicsContext_t::Composite(bool blend) {
    mTools.composite = blend;
    mCanvas->SetBlending(blend);
}

bool CoreGraphicsContext_t::Clip() const {
    return true;
}

void CoreGraphicsContext_t::Clip(bool) {}

void CoreGraphicsContext_t::Clear(const Color_t& color) {
    PushGraphicsState();
    const SmartClip_t pop(*this);
    // Without blending, a transparent colour erases what is there instead of leaving it as it was.
    Composite(false);
    SetBrush(color);
    mCanvas->Fill(Path_t::Rectangle({Point_t(), mSize}));  // never a gradient that is still set
}

void CoreGraphicsContext_t::PushGraphicsState() {
    mPushedTools.push_back(mTools);
    mCanvas->SaveState();
}

void CoreGraphicsContext_t::PopGraphicsState() {
    // Each pop needs an earlier push, since back() on an empty vector is undefined.
    base::Assert(!mPushedTools.empty());
    mCanvas->RestoreState();
    mTools = std::move(mPushedTools.back());
    mPushedTools.pop_back();
}

void CoreGraphicsContext_t::SetClip(const Region_t& region) {
    Path_t path;
    AddPolyPolygonToPath(path, *region.CreatePointBufferList());
    mCanvas->Clip(path);
}

void CoreGraphicsContext_t::SetClip(const Rect_t& rect) {
    // The canvas can only narrow its clip, so a second call leaves the overlap of both areas.
    // Popping the state is the way back to a wider one.
    mCanvas->Clip(Path_t::Rectangle(rect));
}

void CoreGraphicsContext_t::SetBrush(const CoreGraphicsBrush_t& brush) {
    if (mTools.brush && mTools.brush->IsEqual(brush)) {
        return;
    }
    mTools.brush = brush;
    brush.SetForContext(mCanvas.Get());
    mGradient = nullptr;
}

void CoreGraphicsContext_t::SetBrush(const Color_t& color) {
    SetBrush(CoreGraphicsBrush_t(color, true));
}

void CoreGraphicsContext_t::SetBrush(const Rect_t& rect, const Color_t& top,
                                     const Color_t& bottom) {
    // With no brush on record, a SetBrush that follows cannot take the shortcut for an equal
    // brush, and so it reaches the canvas and drops the gradient.
    mTools.brush.reset();
    // Shapes that are filled without looking at mGradient get the top colour.
    mCanvas->SetFill(top);
    mGradient = new CoreGraphicsLinearGradient_t(rect.TopLeft(), rect.BottomLeft(), top, bottom);
}

void CoreGraphicsContext_t::SetBrush(HatchStyle_t style, const Color_t& lines,
                                     const Color_t& ground) {
    Bitmap_t bitmap(cHatchSide, cHatchSide);
    CoreGraphicsContext_t tile(bitmap);
    // The ground has to come first, as clearing replaces every pixel of the tile and would wipe
    // out the lines.
    tile.Clear(ground);
    tile.SetPen(lines, cHatchLineWidth);
    DrawHatchLines(tile, style);
    SetBrush(CoreGraphicsPattern_t(new CoreGraphicsImage_t(bitmap), /*flip=*/false));
}

void CoreGraphicsContext_t::SetBrush(const CoreGraphicsPattern_t& pattern) {
    SetBrush(CoreGraphicsBrush_t(new CoreGraphicsPattern_t(pattern)));
}

void CoreGraphicsContext_t::SetPen(const CoreGraphicsPen_t& pen) {
    if (!mTools.pen.IsEqual(pen)) {
        TakePen(pen);
    }
}

void CoreGraphicsContext_t::SetPen(const Color_t& color, double width) {
    TakePen({color, width});
}

void CoreGraphicsContext_t::SetPen(const Rect_t&, const Color_t& top, const Color_t&,
                                   double width) {
    // Strokes get no gradient here: the rectangle and the bottom colour have no effect.
    SetPen(top, width);
}

void CoreGraphicsContext_t::SetPen(const CoreGraphicsPattern_t& pattern, double width) {
    TakePen({pattern, width, gcBlack});
}

void CoreGraphicsContext_t::TakePen(const CoreGraphicsPen_t& pen) {
    mTools.pen = pen;
    pen.SetForContext(mCanvas.Get());
}

void CoreGraphicsContext_t::Rotate(double degrees) {
    mCanvas->Rotate(degrees);
}

void CoreGraphicsContext_t::Scale(double sx, double sy) {
    mCanvas->Scale(sx, sy);
}

void CoreGraphicsContext_t::Shear(double yPerX, double xPerY) {
    mCanvas->Shear(yPerX, xPerY);
}

void CoreGraphicsContext_t::Translate(double dx, double dy) {
    mCanvas->Translate(dx, dy);
}

Size_t CoreGraphicsContext_t::GetDpi() {
    const QScreen* const screen = QGuiApplication::primaryScreen();
    if (screen == nullptr) {
        return {cDpiWithoutScreen, cDpiWithoutScreen};
    }
    // Logical density times the pixel ratio gives device pixels: 96 at a ratio of 2 becomes 192.
    return {screen->logicalDotsPerInchX() * screen->devicePixelRatio(),
            screen->logicalDotsPerInchY() * screen->devicePixelRatio()};
}

void CoreGraphicsContext_t::NormalizeOrientation() {
    if (!std::exchange(mIsNormalized, true)) {
        // The later call acts on coordinates first, so y becomes y - height and is then negated.
        // With a height of 100, y = 0 lands at 100 and y = 100 at 0. In the opposite order both
        // would end up at or below 0, outside the picture.
        Scale(1, -1);
        Translate(0, -Height());
    }
}

void CoreGraphicsContext_t::Flush() {}

double CoreGraphicsContext_t::Height() const {
    return mSize.height;
}

double CoreGraphicsContext_t::Width() const {
    return mSize.width;
}

glo::AutoPtr<RenderIntf_t> NativeContext(Bitmap_t& bitmap) {
    return std::make_unique<CoreGraphicsContext_t>(bitmap);
}

}  // namespace gdi
