#pragma once

#include "GDI/canvas/cg_context.h"
#include "GDI/images/image.h"
#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

namespace gdi {

// An image as a tile, repeated from the origin of the user space. With `flip` it stands upright in
// a top-down space, without it in a bottom-up one.
class CoreGraphicsPattern_t : public glo::RefCounter_t {
public:
    CoreGraphicsPattern_t(glo::AutoPtr<CoreGraphicsImage_t>& image, bool flip);  // takes it over
    CoreGraphicsPattern_t(glo::SmartPtr_t<CoreGraphicsImage_t> image, bool flip);

    const CGPattern& Pattern() const { return mPattern; }
    void CreateCGPattern();  // anew, from the image as it is now

    // The tiles along a line that leaves the origin at an angle in radians, centred on it.
    CGPattern GetRotatedPattern(double angle, const Point_t& origin) const;

private:
    glo::SmartPtr_t<CoreGraphicsImage_t> mImage;
    CGPattern mPattern;
};

}  // namespace gdi
