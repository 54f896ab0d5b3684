#pragma once

#include <memory>

#include "GDI/canvas/path.h"
#include "GDI/color.h"
#include "GDI/geometry.h"
#include "GDI/images/cg_image.h"
#include "GDI/images/raster.h"
#include "GDI/paints/line_dash.h"
#include "GLO/smart_ptr.h"

namespace gdi {

enum class LineCap_t { Butt, Round, Square };
enum class LineJoin_t { Miter, Round, Bevel };
enum class FillRule_t { NonZero, EvenOdd };

// A picture that repeats without end in the user space of whoever paints with it.
struct CGPattern {
    CGImageRef tile;  // without one, nothing is painted
    Size_t tileSize;
    bool flip = false;  // the tile's top row has the smallest y, not the largest
    Point_t origin{};   // a corner of one tile
    double angle = 0;   // of the rows, in radians
};

// Paints paths and pictures into pixel memory: the few operations that all drawing comes down to.
//
// A new one has its origin at the bottom left and y growing UPWARDS. It fills and strokes in black,
// 1 wide, with butt caps and mitred joins, smooths edges, and blends with what is there. Points
// that are not finite are left out. For one thread at a time.
class CGContext : public glo::ThreadSafeRefCounter_t, public glo::NonCopyable_t {
public:
    explicit CGContext(Raster_t raster, double pixelsPerUnit = 1);
    ~CGContext() override;

    const Raster_t& Raster() const;
    double PixelsPerUnit() const;

    // Saves everything that can be set, with the transform and the clip.
    void SaveState();
    void RestoreState();

    void Translate(double dx, double dy);
    void Scale(double sx, double sy);
    void Rotate(double degrees);  // from the x axis towards the y axis
    void Shear(double yPerX, double xPerY);
    void Clip(const Path_t& path);  // narrows the clip, by the non-zero rule

    void SetAntialias(bool smooth);
    void SetBlending(bool blend);  // false replaces pixels, alpha and all
    // Puts a shadow under paths. Its offset has y growing upwards, whatever the transform.
    void SetShadow(const Size_t& offset, double blur);

    void SetFill(const Color_t& color);
    void SetFill(const CGPattern& pattern);
    void SetStroke(const Color_t& color);
    void SetStroke(const CGPattern& pattern);
    void SetLineWidth(double width);  // 0 draws nothing
    void SetLineCap(LineCap_t cap);
    void SetLineJoin(LineJoin_t join);
    void SetLineDash(CoreGraphicsLineDash_t dash);  // in user units, whatever the width

    void Stroke(const Path_t& path);
    void Fill(const Path_t& path, FillRule_t rule = FillRule_t::NonZero);
    void FillAndStroke(const Path_t& path);
    // Fills the whole clip, but not before the start nor beyond the end.
    void DrawLinearGradient(const Point_t& start, const Point_t& end, const Color_t& first,
                            const Color_t& second);
    // The picture's top row comes at the rectangle's largest y. Null draws nothing.
    void DrawImage(Rect_t rect, const CGImageRef& picture);

private:
    class Painter_t;
    const std::unique_ptr<Painter_t> mPainter;
};

using CGContextRef = glo::SmartPtr_t<CGContext>;

// Undoes at its end whatever was set on the context meanwhile.
class SavedState_t : public glo::NonCopyable_t {
public:
    explicit SavedState_t(CGContext& context) : mContext(context) { mContext.SaveState(); }
    ~SavedState_t() { mContext.RestoreState(); }

private:
    CGContext& mContext;
};

}  // namespace gdi
