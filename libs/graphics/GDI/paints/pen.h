#pragma once

#include <optional>
#include <string>

#include "GDI/color.h"
#include "GDI/paints/brush.h"
#include "GDI/paints/line_dash.h"
#include "GDI/paints/pattern.h"

namespace gdi {

struct LineStyle_t {
    enum Kind_t : int { Solid = 0, Dash = 1, Dot = 2, DashDot = 3 };  // any other is solid too

    int kind = Solid;
};

// How lines are stroked. Joins are round; so are the ends of a solid line, while dashes end flat.
// Dashes grow with a width above 1. For one thread at a time, together with its copies, which share
// the pattern.
class CoreGraphicsPen_t : public glo::RefCounter_t {
public:
    CoreGraphicsPen_t() = default;  // solid, black, 1 wide
    CoreGraphicsPen_t(const Color_t& color, double width) : mWidth(width), mColor(color) {}
    CoreGraphicsPen_t(const Color_t& color, const LineStyle_t& style, double width);
    CoreGraphicsPen_t(const CoreGraphicsLineDash_t& dash, double width, Color_t color);
    CoreGraphicsPen_t(const CoreGraphicsLineDash_t& dash, double width, unsigned int rgb);
    CoreGraphicsPen_t(const CoreGraphicsPattern_t& pattern, double width, Color_t color);
    CoreGraphicsPen_t(glo::AutoPtr<CoreGraphicsPattern_t>& pattern, double width);  // takes it over
    // A pen with a PNG resource as its pattern. When that is missing, the pen strokes in its
    // colour.
    CoreGraphicsPen_t(const std::wstring& imageName, const Color_t& color);
    explicit CoreGraphicsPen_t(const CoreGraphicsBrush_t& brush);

    const CoreGraphicsLineDash_t& LineDash() const { return mDash; }
    double Width() const { return mWidth; }
    const Color_t& Color() const { return mColor; }
    const glo::SmartPtr_t<CoreGraphicsPattern_t>& Pattern() const { return mPattern; }
    bool IsEqual(const CoreGraphicsPen_t& other) const;  // patterns must be the same object

    void SetLineStyle(const LineStyle_t& style);
    std::optional<CGPattern> GetRotatedPattern(double angle, const Point_t& origin) const;
    void SetForContext(CGContext* context) const;

private:
    CoreGraphicsLineDash_t mDash;
    double mWidth = 1;
    Color_t mColor;
    glo::SmartPtr_t<CoreGraphicsPattern_t> mPattern;
};

}  // namespace gdi
