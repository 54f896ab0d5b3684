#pragma once

#include "GDI/color.h"
#include "GDI/paints/pattern.h"

namespace gdi {

// How areas are filled: with a colour, or with a pattern. For one thread at a time, together with
// its copies, which share the pattern.
class CoreGraphicsBrush_t : public glo::RefCounter_t {
public:
    CoreGraphicsBrush_t() = default;  // black
    // The flag changes nothing in the picture; it only tells brushes apart.
    CoreGraphicsBrush_t(const Color_t& color, bool flag) : mColor(color), mFlag(flag) {}
    explicit CoreGraphicsBrush_t(glo::SmartPtr_t<CoreGraphicsPattern_t> pattern);
    // Takes its argument over. An image stands upright in a top-down space.
    explicit CoreGraphicsBrush_t(glo::AutoPtr<CoreGraphicsPattern_t>& pattern);
    explicit CoreGraphicsBrush_t(glo::AutoPtr<CoreGraphicsImage_t>& image);

    const Color_t& Color() const { return mColor; }  // transparent with a pattern
    const glo::SmartPtr_t<CoreGraphicsPattern_t>& Pattern() const { return mPattern; }
    bool IsEqual(const CoreGraphicsBrush_t& other) const;  // patterns must be the same object

    void SetForContext(CGContext* context) const;

private:
    Color_t mColor;
    bool mFlag = true;
    glo::SmartPtr_t<CoreGraphicsPattern_t> mPattern;
};

}  // namespace gdi
