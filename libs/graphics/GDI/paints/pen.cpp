/*
 * Holds the settings for stroking a line and hands them to a drawing context. The constructors
 * gather a dash, a width, a colour and perhaps a pattern, and SetForContext() applies them
 * together. A pattern takes the place of the colour.
 */
#include "GDI/paints/pen.h"

#include <algorithm>

namespace gdi {

namespace {

// Out-of-range kinds are expected, as the kind is a plain `int`; they end in the default branch.
const CoreGraphicsLineDash_t& DashOf(const LineStyle_t& style) {
    switch (style.kind) {
        case LineStyle_t::Dash:
            return CoreGraphicsLineDash_t::Dash();
        case LineStyle_t::Dot:
            return CoreGraphicsLineDash_t::Dot();
        case LineStyle_t::DashDot:
            return CoreGraphicsLineDash_t::DashDot();
        default:
            return CoreGraphicsLineDash_t::Solid();
    }
}

}  // namespace

CoreGraphicsPen_t::CoreGraphicsPen_t(const Color_t& color, const LineStyle_t& style, double width)
    : CoreGraphicsPen_t(DashOf(style), width, color) {}

CoreGraphicsPen_t::CoreGraphicsPen_t(const CoreGraphicsLineDash_t& dash, double width,
                                     Color_t color)
    : mDash(dash), mWidth(width), mColor(color) {}

CoreGraphicsPen_t::CoreGraphicsPen_t(const CoreGraphicsLineDash_t& dash, double width,
                                     unsigned int rgb)
    : CoreGraphicsPen_t(dash, width, Color_t(rgb, Color_t::cOpaque)) {}

// Copies the pattern, so two pens built here from one pattern are not equal under IsEqual(), while
// a copy of a pen is equal to it.
CoreGraphicsPen_t::CoreGraphicsPen_t(const CoreGraphicsPattern_t& pattern, double width,
                                     Color_t color)
    : mWidth(width), mColor(color), mPattern(new CoreGraphicsPattern_t(pattern)) {}

CoreGraphicsPen_t::CoreGraphicsPen_t(glo::AutoPtr<CoreGraphicsPattern_t>& pattern, double width)
    : mWidth(width), mPattern(pattern.Release()) {}

CoreGraphicsPen_t::CoreGraphicsPen_t(const std::wstring& imageName, const Color_t& color)
    : mColor(color) {
    // A null image leaves `mPattern` empty, and that is what makes the pen fall back to its
    // colour.
    if (auto image = FindResourceImage(imageName, gcPngResourceType)) {
        mPattern = new CoreGraphicsPattern_t(image, /*flip=*/false);
    }
}

// The width stays at 1 and the dash at its default, since a brush supplies neither.
CoreGraphicsPen_t::CoreGraphicsPen_t(const CoreGraphicsBrush_t& brush)
    : mColor(brush.Color()), mPattern(brush.Pattern()) {}

bool CoreGraphicsPen_t::IsEqual(const CoreGraphicsPen_t& other) const {
    return mDash.IsEqual(other.mDash) && mWidth == other.mWidth && mColor == other.mColor &&
           mPattern == other.mPattern;
}

void CoreGraphicsPen_t::SetLineStyle(const LineStyle_t& style) {
    mDash = DashOf(style);
}

std::optional<CGPattern> CoreGraphicsPen_t::GetRotatedPattern(double angle,
                                                              const Point_t& origin) const {
    // A pen without a pattern has nothing to turn; the caller gets no value and must stroke in the
    // colour itself.
    if (!mPattern) {
        return std::nullopt;
    }
    return mPattern->GetRotatedPattern(angle, origin);
}

void CoreGraphicsPen_t::SetForContext(CGContext* context) const {
    if (mPattern) {
        context->SetStroke(mPattern->Pattern());
    } else {
        context->SetStroke(mColor);
    }
    context->SetLineWidth(mWidth);
    // The width also scales the dashes, but never shrinks them: a width of 3 makes them three
    // times as long, a width of 0.5 leaves them as they are.
    context->SetLineDash(mDash.Scaled(std::max(1.0, mWidth)));
    // Round ends would reach into the gaps between dashes by half the width at either side.
    context->SetLineCap(mDash.IsSolid() ? LineCap_t::Round : LineCap_t::Butt);
    context->SetLineJoin(LineJoin_t::Round);
}

}  // namespace gdi
