/*
 * Backs a layer with its own canvas, at the density of the context it will be drawn into. Sizes
 * are in units here; only the canvas counts pixels, rounded up to whole ones.
 */
#include "GDI/drawing/layer.h"

#include <cmath>
#include <new>

#include "GDI/exception.h"

namespace gdi {

namespace {

constexpr double cLongestSide = 32767;  // Qt paints no further

std::size_t PixelsFor(double length) {
    // Written as a negation so that NaN is refused too, before the cast.
    if (!(length > 0 && length <= cLongestSide)) {
        throw LayerFactoryException_t(__FILE__, __LINE__);
    }
    return static_cast<std::size_t>(std::ceil(length));
}

CGContextRef NewCanvas(const Size_t& size, const CGContext* like) {
    if (like == nullptr) {
        throw LayerFactoryException_t(__FILE__, __LINE__);
    }
    const double density = like->PixelsPerUnit();
    try {
        const Raster_t raster(PixelsFor(size.width * density), PixelsFor(size.height * density));
        return new CGContext(raster, density);
    } catch (const std::bad_alloc&) {
        throw LayerFactoryException_t(__FILE__, __LINE__);
    }
}

}  // namespace

Layer_t::Layer_t(const Size_t& size, const CGContext* like)
    : mRender(NewCanvas(size, like), size, false) {}

void Layer_t::DrawInto(CGContext& canvas, Rect_t rect) const {
    // The pixels reach beyond a size that is not whole, and must not be squeezed into it.
    const CGContext& own = mRender.Canvas();
    // Must come first: a negative side would otherwise be stretched towards the wrong edge.
    rect.NormalizeRect();
    // A width of 10.2 at density 2 needs 20.4 pixels and has 21, so the target grows by 21 / 20.4.
    rect.width *= own.Raster().Width() / (Size().width * own.PixelsPerUnit());
    rect.height *= own.Raster().Height() / (Size().height * own.PixelsPerUnit());
    canvas.DrawImage(rect, CGImage::Snapshot(own.Raster()));
}

}  // namespace gdi
