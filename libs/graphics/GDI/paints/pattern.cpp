/*
 * Wraps an image as a pattern that strokes and fills can use, and derives turned copies of it
 * without changing the original.
 */
#include "GDI/paints/pattern.h"

#include <cmath>
#include <utility>

namespace gdi {

CoreGraphicsPattern_t::CoreGraphicsPattern_t(glo::AutoPtr<CoreGraphicsImage_t>& image, bool flip)
    : CoreGraphicsPattern_t(image.Release(), flip) {}

CoreGraphicsPattern_t::CoreGraphicsPattern_t(glo::SmartPtr_t<CoreGraphicsImage_t> image, bool flip)
    : mImage(std::move(image)) {
    mPattern.flip = flip;
    CreateCGPattern();
}

void CoreGraphicsPattern_t::CreateCGPattern() {
    mPattern.tile = mImage->Picture();
    mPattern.tileSize = mImage->Size();
}

CGPattern CoreGraphicsPattern_t::GetRotatedPattern(double angle, const Point_t& origin) const {
    const double halfHeight = mPattern.tileSize.height / 2;
    CGPattern rotated = mPattern;
    rotated.angle = angle;
    // Moves the tile back by half its height across the line. At angle 0 and a height of 8 the
    // shift is (0, -4), so the line runs through the tile's middle.
    rotated.origin = origin + Size_t(halfHeight * std::sin(angle), -halfHeight * std::cos(angle));
    return rotated;
}

}  // namespace gdi
