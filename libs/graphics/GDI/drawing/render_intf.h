#pragma once

#include <string>
#include <vector>

#include "GDI/color.h"
#include "GDI/geometry.h"
#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

namespace gdi {

class Bitmap_t;
class CoreGraphicsBrush_t;
class CoreGraphicsImage_t;
class CoreGraphicsPattern_t;
class CoreGraphicsPen_t;
class Font_t;
class Region_t;
class RenderIntf_t;
struct FontDescription_t;

// Something to draw into once, and to draw elsewhere many times.
class LayerIntf_t {
public:
    virtual ~LayerIntf_t() = default;
    virtual RenderIntf_t& GetRender() = 0;
    virtual Size_t Size() const = 0;
};

// What everything draws through, into memory or a view. "Draw" strokes with the pen, "Fill" fills
// with the brush; both begin black. For one thread at a time.
//
// At first y grows UPWARDS from the bottom left. Call `NormalizeOrientation` before drawing text,
// bubbles or images: they are made for a top-down space.
class RenderIntf_t {
public:
    // Which place of the text the given point is.
    enum class HorizontalAlignment_t : int { Left = 0, Center = 1, Right = 2 };
    enum class VerticalAlignment_t : int { Top = 0, Center = 1, Bottom = 2 };
    // The room that the lines take, or their ink alone.
    enum class StringBoundsType_t : int { Typographic = 0, Image = 1 };
    // Two looks have a second number.
    enum class HatchStyle_t : int {
        Horizontal = 0,
        Vertical = 1,
        DiagonalCross = 2,
        NoLines = 3,
        AlsoVertical = 4,
        AlsoDiagonalCross = 5,
    };

    virtual ~RenderIntf_t() = default;

    // Whether edges are smooth. `PopGraphicsState` brings the setting back, but not the answer to
    // this.
    virtual bool AntiAlias() const = 0;
    virtual void AntiAlias(bool smooth) = 0;
    // Whether to blend with what is there; without it, pixels are replaced, alpha and all.
    virtual bool Composite() const = 0;
    virtual void Composite(bool blend) = 0;
    // Clipping is always on.
    virtual bool Clip() const = 0;
    virtual void Clip(bool clip) = 0;
    // Replaces the rectangle (0, 0, width, height) of the user space.
    virtual void Clear(const Color_t& color) = 0;

    // Draws with round ends, also for a dashed pen, which keeps them until another pen is set.
    virtual void DrawLine(const Point_t& from, const Point_t& to) = 0;
    // Blended and smooth lines are drawn like plain ones.
    virtual void DrawBlendedLine(const Point_t& from, const Point_t& to) = 0;
    virtual void DrawBlendedGradientLine(const Point_t& from, const Point_t& to) = 0;
    virtual void DrawBlendedGradientLines(const PointBuffer_t& line) = 0;
    // Dashes and dots have the pen's width and colour, whatever its own dash.
    virtual void DrawDashLine(const Point_t& from, const Point_t& to) = 0;
    virtual void DrawDashPolyLine(const PointBuffer_t& line) = 0;
    virtual void DrawDotLine(const Point_t& from, const Point_t& to) = 0;
    virtual void DrawDotPolyLine(const PointBuffer_t& line) = 0;
    // A pen's pattern is turned along each segment, and shows only if the pen's colour is opaque.
    // A segment with a NaN in it is logged and left out.
    virtual void DrawPolyLine(const PointBuffer_t& line) = 0;
    virtual void DrawPolyPolyline(const PointBufferList_t& lines) = 0;
    virtual void DrawSmoothLine(PointBuffer_t& line) = 0;

    virtual void DrawEllipse(const Rect_t& rect) = 0;
    virtual void FillEllipse(const Rect_t& rect) = 0;
    // Angles are in degrees. In a top-down space 0 is straight up, and forward is clockwise.
    virtual void DrawArc(const Point_t& centre, double radius, double start, double end,
                         bool forward) = 0;
    virtual void DrawArc(const Point_t& centre, const Size_t& radii, double start, double end,
                         bool forward) = 0;
    virtual void DrawCircle(const Point_t& centre, int radius) = 0;
    virtual void DrawCircles(const PointBuffer_t& centres, int radius) = 0;
    virtual void FillCircle(const Point_t& centre, int radius) = 0;
    virtual void FillCircles(const PointBuffer_t& centres, int radius) = 0;

    // Polygons fill by the non-zero rule: a hole must run the other way round. Regions need not.
    virtual void DrawPolygon(const PointBuffer_t& ring) = 0;
    virtual void DrawPolyPolygon(const PointBufferList_t& rings) = 0;
    virtual void FillPolygon(const PointBuffer_t& ring) = 0;
    virtual void FillPolyPolygon(const PointBufferList_t& rings) = 0;
    virtual void DrawAndFillPolyPolygon(const PointBufferList_t& rings) = 0;
    virtual void DrawRegion(const Region_t& region) = 0;
    virtual void FillRegion(const Region_t& region) = 0;
    virtual void DrawRectangle(const Rect_t& rect) = 0;
    virtual void FillRectangle(const Rect_t& rect) = 0;
    virtual void DrawRoundedRectangle(const Rect_t& rect, int radius) = 0;
    virtual void FillRoundedRectangle(const Rect_t& rect, int radius, bool shadow) = 0;

    // Text is filled with the brush; a halo is white. All that needs a font may throw
    // FontCreationException_t (GDI/text/font.h).
    virtual void DrawString(const Point_t& topLeft, const std::wstring& text, bool halo) = 0;
    virtual void DrawString(const Point_t& point, const std::wstring& text,
                            HorizontalAlignment_t horizontal, VerticalAlignment_t vertical) = 0;
    // Draws the text turned counter-clockwise about its top left corner.
    virtual void DrawRotatedString(const Point_t& topLeft, const std::wstring& text, double degrees,
                                   bool halo) = 0;
    // Where the ink of the aligned `DrawString` would be, whatever the type.
    virtual Rect_t StringFrame(const Point_t& point, const std::wstring& text,
                               HorizontalAlignment_t horizontal, VerticalAlignment_t vertical,
                               StringBoundsType_t type) = 0;

    // Draws a bubble with a text in it, and tells whether the text was written. Its font and colour
    // stay set.
    virtual bool DrawBubbleString(const Point_t& anchor, const std::wstring& text,
                                  const Rect_t& bounds, std::vector<Rect_t>& occupied, long tailGap,
                                  const Color_t& fill, const Color_t& secondFill,
                                  const Color_t& border, const Color_t& textColor,
                                  const FontDescription_t& font, double radius, bool shadow) = 0;
    // A rounded box near the anchor, whose tail ends `tailGap` short of it. The box lies within the
    // bounds and clear of the occupied ones, which it then joins. Gives the place for the text, or
    // all zeros when there is no room. It leaves the gradient from `fill` to `secondFill` set, and
    // without a shadow its pen too.
    virtual Rect_t DrawBubble(const Point_t& anchor, const Size_t& textSize, const Rect_t& bounds,
                              std::vector<Rect_t>& occupied, long tailGap, const Color_t& fill,
                              const Color_t& secondFill, const Color_t& border, double radius,
                              bool shadow) = 0;

    virtual void DrawImage(const Point_t& topLeft, const CoreGraphicsImage_t& image) = 0;
    virtual void DrawImage(const Rect_t& rect, const CoreGraphicsImage_t& image) = 0;
    // Unlike an image, a bitmap has its LAST row at the smallest y. A part of it is measured from
    // that row too.
    virtual void DrawBitmap(const Point_t& point, const Bitmap_t& bitmap) = 0;
    virtual void DrawBitmap(const Rect_t& rect, const Bitmap_t& bitmap) = 0;
    virtual void DrawBitmap(const Point_t& point, const Rect_t& part, const Bitmap_t& bitmap) = 0;

    // Saves everything that can be set, with the transform and the clip, but not the gradient.
    virtual void PushGraphicsState() = 0;
    virtual void PopGraphicsState() = 0;
    // Narrows the clip; only `PopGraphicsState` widens it again.
    virtual void SetClip(const Region_t& region) = 0;
    virtual void SetClip(const Rect_t& rect) = 0;

    virtual void SetBrush(const CoreGraphicsBrush_t& brush) = 0;
    virtual void SetBrush(const Color_t& color) = 0;
    // Sets a gradient between two edges of the rectangle, until the brush changes. Only
    // `FillRectangle` and `FillPolygon` paint it, and nothing above or below; all else fills with
    // the top colour.
    virtual void SetBrush(const Rect_t& rect, const Color_t& top, const Color_t& bottom) = 0;
    virtual void SetBrush(HatchStyle_t style, const Color_t& lines, const Color_t& ground) = 0;
    virtual void SetBrush(const CoreGraphicsPattern_t& pattern) = 0;
    virtual void SetPen(const CoreGraphicsPen_t& pen) = 0;
    virtual void SetPen(const Color_t& color, double width) = 0;
    // Pens have no gradients: this one gets the top colour.
    virtual void SetPen(const Rect_t& rect, const Color_t& top, const Color_t& bottom,
                        double width) = 0;
    virtual void SetPen(const CoreGraphicsPattern_t& pattern, double width) = 0;

    // Until a font is set, it is the base font at 12 points.
    virtual void SetFont(const FontDescription_t& description) = 0;
    virtual void SetFont(const Font_t& font) = 0;
    virtual long GetFontHeight() = 0;
    virtual Size_t MeasureString(const std::wstring& text, StringBoundsType_t type) = 0;

    // The layer's axes run as ours do, and it always blends. It must come from `CreateLayer`.
    virtual void DrawLayer(const Rect_t& rect, const LayerIntf_t& layer) = 0;
    virtual void DrawLayer(const Point_t& point, const Rect_t& part, const LayerIntf_t& layer) = 0;
    virtual void DrawLayer(const LayerIntf_t& layer, const Point_t& point) = 0;

    virtual void Rotate(double degrees) = 0;
    virtual void Scale(double sx, double sy) = 0;
    virtual void Shear(double yPerX, double xPerY) = 0;
    virtual void Translate(double dx, double dy) = 0;
    // The resolution of the main screen; 72 by 72 without one.
    virtual Size_t GetDpi() = 0;
    // Puts the origin at the top left, with y growing downwards. Acts once.
    virtual void NormalizeOrientation() = 0;
    virtual void Flush() = 0;
    // Throws LayerFactoryException_t for a size without area, or too large.
    virtual glo::AutoPtr<LayerIntf_t> CreateLayer(const Size_t& size) = 0;
    // The size of the drawing area, whatever the transform.
    virtual double Height() const = 0;
    virtual double Width() const = 0;
};

// Calls `PopGraphicsState` at its end. The push is the caller's.
class SmartClip_t : public glo::NonCopyable_t {
public:
    explicit SmartClip_t(RenderIntf_t& render) : mRender(render) {}
    ~SmartClip_t() {
        try {
            mRender.PopGraphicsState();
        } catch (...) {  // another exception may be on its way
        }
    }

private:
    RenderIntf_t& mRender;
};

}  // namespace gdi
