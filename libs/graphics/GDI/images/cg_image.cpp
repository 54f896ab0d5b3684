/*
 * Cuts and scales pictures without writing to the source; the result is a new picture, the same
 * one, or null.
 */
#include "GDI/images/cg_image.h"

#include <algorithm>
#include <cmath>

#include "GDI/impl/codec.h"

namespace gdi {

CGImageRef CGImage::Cropped(Rect_t rect) const {
    rect.Intersect(Rect_t(0, 0, Width(), Height()));
    if (rect.IsEmptyArea()) {
        return nullptr;
    }
    const int left = static_cast<int>(rect.GetLeft());
    const int top = static_cast<int>(rect.GetTop());
    // Edges are rounded outwards: 1.2 to 3.5 gives columns 1 to 3. The lower bound keeps at least
    // one column.
    const int right = std::clamp(static_cast<int>(std::ceil(rect.GetRight())), left + 1, Width());
    const int bottom = std::clamp(static_cast<int>(std::ceil(rect.GetBottom())), top + 1, Height());

    Raster_t part(right - left, bottom - top);
    for (int y = 0; y < part.Height(); ++y) {
        std::ranges::copy(Row(top + y).subspan(left, part.Width()), part.Row(y).begin());
    }
    return Adopt(part);
}

CGImageRef CGImage::Resized(int width, int height) const {
    // Pixels never change, so a picture that already has the size is shared, not copied.
    if (width == Width() && height == Height()) {
        return this;
    }
    return impl::Resample(*this, std::max(width, 1), std::max(height, 1));
}

}  // namespace gdi
