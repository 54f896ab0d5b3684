#pragma once

#include "GDI/canvas/cg_context.h"
#include "GDI/color.h"
#include "GDI/geometry.h"
#include "GLO/smart_ptr.h"

namespace gdi {

class CoreGraphicsGradientIntf_t : public glo::RefCounter_t {
public:
    virtual void Draw(CGContext* context) const = 0;  // over its whole clip
};

// Blends two colours between two points. Before the start and beyond the end it paints nothing.
class CoreGraphicsLinearGradient_t : public CoreGraphicsGradientIntf_t, public glo::NonCopyable_t {
public:
    CoreGraphicsLinearGradient_t(const Point_t& start, const Point_t& end, const Color_t& first,
                                 const Color_t& second)
        : mStart(start), mEnd(end), mFirst(first), mSecond(second) {}

    void Draw(CGContext* context) const override {
        context->DrawLinearGradient(mStart, mEnd, mFirst, mSecond);
    }

private:
    Point_t mStart;
    Point_t mEnd;
    Color_t mFirst;
    Color_t mSecond;
};

}  // namespace gdi
