/*
 * Builds brushes and hands their fill to a context. The pattern decides: where there is one it is
 * used, otherwise the colour.
 */
#include "GDI/paints/brush.h"

#include <utility>

namespace gdi {

// Both other pattern constructors end here. With a null pattern, the brush fills with this
// transparent colour.
CoreGraphicsBrush_t::CoreGraphicsBrush_t(glo::SmartPtr_t<CoreGraphicsPattern_t> pattern)
    : mColor(gcTransparent), mPattern(std::move(pattern)) {}

CoreGraphicsBrush_t::CoreGraphicsBrush_t(glo::AutoPtr<CoreGraphicsPattern_t>& pattern)
    : CoreGraphicsBrush_t(pattern.Release()) {}

CoreGraphicsBrush_t::CoreGraphicsBrush_t(glo::AutoPtr<CoreGraphicsImage_t>& image)
    : CoreGraphicsBrush_t(new CoreGraphicsPattern_t(image, /*flip=*/true)) {}

bool CoreGraphicsBrush_t::IsEqual(const CoreGraphicsBrush_t& other) const {
    return mColor == other.mColor && mFlag == other.mFlag && mPattern == other.mPattern;
}

void CoreGraphicsBrush_t::SetForContext(CGContext* context) const {
    if (mPattern) {
        context->SetFill(mPattern->Pattern());
    } else {
        context->SetFill(mColor);
    }
}

}  // namespace gdi
