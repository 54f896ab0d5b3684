/*
 * Declares the context that carries out drawing calls on a CGContext. Callers choose a brush, pen,
 * font and clip first, and the drawing methods then work with whatever is set at that moment. The
 * choices live twice, in the canvas and in mTools, and the two have to agree, because setters
 * compare against mTools to decide whether the canvas needs telling. Pushing and popping saves and
 * restores both. Coordinates are those of the canvas until NormalizeOrientation turns them
 * top-down.
 */
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "GDI/canvas/cg_context.h"
#include "GDI/drawing/render_intf.h"
#include "GDI/images/bitmap.h"
#include "GDI/paints/brush.h"
#include "GDI/paints/gradient.h"
#include "GDI/paints/pen.h"
#include "GDI/point_buffer.h"
#include "GDI/text/font.h"

namespace gdi {

// Declarations are enough for pointers, references and return types, so users of this header need
// not include the view or the label. Sources that call LabelOf need the full Label_t.
class CocoaView_t;
class Label_t;

// The implementation of RenderIntf_t, where its operations are described. Only text needs Qt's
// application object.
//
// Its sources go by topic: context.cpp has the state, context_shapes.cpp lines and shapes,
// context_text.cpp text and bubbles, context_images.cpp images, bitmaps and layers.
class CoreGraphicsContext_t : public RenderIntf_t, public glo::NonCopyable_t {
public:
    // `isNormalized` says that the canvas is top-down already.
    CoreGraphicsContext_t(CGContextRef canvas, const Size_t& size, bool isNormalized);
    // The view is used at once and must not be null. Its size is read only here, so a context kept
    // through a resize goes on reporting the old Width and Height.
    explicit CoreGraphicsContext_t(CocoaView_t* view);
    // Draws straight into the bitmap's memory, and keeps that alive.
    explicit CoreGraphicsContext_t(Bitmap_t& bitmap);

    // Settings changed directly on the canvas are not recorded in mTools. After a direct SetFill,
    // for example, SetBrush with the brush on record would return early and leave the foreign
    // colour in place. Wrap such changes in a SavedState_t.
    CGContext& Canvas() const { return *mCanvas; }

    bool AntiAlias() const override;
    void AntiAlias(bool smooth) override;
    // Part of the pushed state, so PopGraphicsState brings back the earlier value.
    bool Composite() const override;
    void Composite(bool blend) override;
    // Clipping is always on: this returns true, and the setter below ignores its argument.
    bool Clip() const override;
    void Clip(bool clip) override;
    void Clear(const Color_t& color) override;

    void DrawLine(const Point_t& from, const Point_t& to) override;
    void DrawBlendedLine(const Point_t& from, const Point_t& to) override;
    void DrawBlendedGradientLine(const Point_t& from, const Point_t& to) override;
    void DrawBlendedGradientLines(const PointBuffer_t& line) override;
    void DrawDashLine(const Point_t& from, const Point_t& to) override;
    void DrawDashPolyLine(const PointBuffer_t& line) override;
    void DrawDotLine(const Point_t& from, const Point_t& to) override;
    void DrawDotPolyLine(const PointBuffer_t& line) override;
    void DrawPolyLine(const PointBuffer_t& line) override;
    void DrawPolyPolyline(const PointBufferList_t& lines) override;
    // Unlike the other line methods this one takes a buffer that is not const, so do not count on
    // its points staying as they were.
    void DrawSmoothLine(PointBuffer_t& line) override;

    void DrawEllipse(const Rect_t& rect) override;
    void FillEllipse(const Rect_t& rect) override;
    void DrawArc(const Point_t& centre, double radius, double start, double end,
                 bool forward) override;
    void DrawArc(const Point_t& centre, const Size_t& radii, double start, double end,
                 bool forward) override;
    void DrawCircle(const Point_t& centre, int radius) override;
    void DrawCircles(const PointBuffer_t& centres, int radius) override;
    void FillCircle(const Point_t& centre, int radius) override;
    void FillCircles(const PointBuffer_t& centres, int radius) override;

    void DrawPolygon(const PointBuffer_t& ring) override;
    void DrawPolyPolygon(const PointBufferList_t& rings) override;
    void FillPolygon(const PointBuffer_t& ring) override;
    void FillPolyPolygon(const PointBufferList_t& rings) override;
    void DrawAndFillPolyPolygon(const PointBufferList_t& rings) override;
    void DrawRegion(const Region_t& region) override;
    void FillRegion(const Region_t& region) override;
    void DrawRectangle(const Rect_t& rect) override;
    void FillRectangle(const Rect_t& rect) override;
    void DrawRoundedRectangle(const Rect_t& rect, int radius) override;
    void FillRoundedRectangle(const Rect_t& rect, int radius, bool shadow) override;

    void DrawString(const Point_t& topLeft, const std::wstring& text, bool halo) override;
    void DrawString(const Point_t& point, const std::wstring& text,
                    HorizontalAlignment_t horizontal, VerticalAlignment_t vertical) override;
    void DrawRotatedString(const Point_t& topLeft, const std::wstring& text, double degrees,
                           bool halo) override;
    Rect_t StringFrame(const Point_t& point, const std::wstring& text,
                       HorizontalAlignment_t horizontal, VerticalAlignment_t vertical,
                       StringBoundsType_t type) override;

    // `occupied` is passed by non-const reference here and in DrawBubble, so pass the same vector
    // on only if changes to it are welcome.
    bool DrawBubbleString(const Point_t& anchor, const std::wstring& text, const Rect_t& bounds,
                          std::vector<Rect_t>& occupied, long tailGap, const Color_t& fill,
                          const Color_t& secondFill, const Color_t& border,
                          const Color_t& textColor, const FontDescription_t& font, double radius,
                          bool shadow) override;
    Rect_t DrawBubble(const Point_t& anchor, const Size_t& textSize, const Rect_t& bounds,
                      std::vector<Rect_t>& occupied, long tailGap, const Color_t& fill,
                      const Color_t& secondFill, const Color_t& border, double radius,
                      bool shadow) override;

    void DrawImage(const Point_t& topLeft, const CoreGraphicsImage_t& image) override;
    void DrawImage(const Rect_t& rect, const CoreGraphicsImage_t& image) override;
    void DrawBitmap(const Point_t& point, const Bitmap_t& bitmap) override;
    void DrawBitmap(const Rect_t& rect, const Bitmap_t& bitmap) override;
    void DrawBitmap(const Point_t& point, const Rect_t& part, const Bitmap_t& bitmap) override;

    // Calls nest, and each push needs its own pop. Besides the tools, this saves the transform and
    // the clip, so it is also the way to undo a Rotate or a SetClip.
    void PushGraphicsState() override;
    void PopGraphicsState() override;
    void SetClip(const Region_t& region) override;
    void SetClip(const Rect_t& rect) override;

    void SetBrush(const CoreGraphicsBrush_t& brush) override;
    void SetBrush(const Color_t& color) override;
    // The gradient runs down the left edge of `rect`, from its top to its bottom. The rectangle
    // only places the colours; it does not limit what is filled later.
    void SetBrush(const Rect_t& rect, const Color_t& top, const Color_t& bottom) override;
    void SetBrush(HatchStyle_t style, const Color_t& lines, const Color_t& ground) override;
    void SetBrush(const CoreGraphicsPattern_t& pattern) override;
    // A pen equal to the current one is skipped, while the overloads with a colour or a pattern
    // pass theirs to the canvas on every call.
    void SetPen(const CoreGraphicsPen_t& pen) override;
    void SetPen(const Color_t& color, double width) override;
    void SetPen(const Rect_t& rect, const Color_t& top, const Color_t& bottom,
                double width) override;
    void SetPen(const CoreGraphicsPattern_t& pattern, double width) override;

    void SetFont(const FontDescription_t& description) override;
    void SetFont(const Font_t& font) override;
    long GetFontHeight() override;
    Size_t MeasureString(const std::wstring& text, StringBoundsType_t type) override;

    void DrawLayer(const Rect_t& rect, const LayerIntf_t& layer) override;
    void DrawLayer(const Point_t& point, const Rect_t& part, const LayerIntf_t& layer) override;
    void DrawLayer(const LayerIntf_t& layer, const Point_t& point) override;

    void Rotate(double degrees) override;
    void Scale(double sx, double sy) override;
    void Shear(double yPerX, double xPerY) override;
    void Translate(double dx, double dy) override;
    // Describes the primary screen, not the canvas: a bitmap's context gives the same answer as a
    // view's.
    Size_t GetDpi() override;
    // Takes effect once; further calls do nothing. Pixels already drawn stay where they are, so
    // call it before drawing.
    void NormalizeOrientation() override;
    void Flush() override;
    glo::AutoPtr<LayerIntf_t> CreateLayer(const Size_t& size) override;
    // The size given at construction, which Scale and Rotate do not change.
    double Height() const override;
    double Width() const override;

    virtual void DrawBitmap(const Rect_t& rect, const Rect_t& part, const Bitmap_t& bitmap);
    virtual Size_t MeasureString(const std::wstring& text, const Rect_t& unused);  // typographic

private:
    // What is pushed and popped beside the state of the canvas.
    struct Tools_t {
        // Has to match a new canvas, which blends, as the constructors do not set it there.
        bool composite = true;
        std::optional<CoreGraphicsBrush_t> brush;  // none at first, and with a gradient
        CoreGraphicsPen_t pen;
        glo::SmartPtr_t<Font_t> font;  // none until one is set or needed
    };

    // Records the pen and applies it without comparing. Pen changes should go through here, or the
    // comparison in SetPen would work with an outdated pen.
    void TakePen(const CoreGraphicsPen_t& pen);
    void UseDash(const CoreGraphicsLineDash_t& dash);
    void DrawPatternLine(const PointBuffer_t& line);
    void FillWithGradientOrBrush(const Path_t& path);
    Label_t LabelOf(const std::wstring& text, bool halo = false);
    void DrawLabel(const Label_t& label, const Point_t& topLeft, double degrees = 0);

    // A counted reference, so the canvas lives at least as long as this context.
    CGContextRef mCanvas;
    // Also the area that Clear fills and the height about which NormalizeOrientation flips.
    Size_t mSize;
    bool mAntiAlias = true;
    // Has no default: the other constructors delegate to the first one, which sets it.
    bool mIsNormalized;
    Tools_t mTools;
    // The innermost push is last. It stays in step with the canvas's own stack as long as direct
    // SaveState calls are matched by RestoreState before the next pop.
    std::vector<Tools_t> mPushedTools;
    // Null while a plain brush or a pattern is in use.
    glo::SmartPtr_t<CoreGraphicsGradientIntf_t> mGradient;
};

// The new context does not count as normalized, so call NormalizeOrientation on it to draw
// top-down.
glo::AutoPtr<RenderIntf_t> NativeContext(Bitmap_t& bitmap);

}  // namespace gdi
