#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "GDI/geometry.h"
#include "GDI/images/raster.h"
#include "GLO/smart_ptr.h"

namespace gdi {

class CGImage;
using CGImageRef = glo::SmartPtr_t<const CGImage>;

// A picture: at least one pixel, and none that ever changes. Any threads may share it.
class CGImage : public glo::ThreadSafeRefCounter_t {
public:
    // Nobody may write to the raster afterwards.
    static CGImageRef Adopt(Raster_t raster) { return new CGImage(std::move(raster)); }
    static CGImageRef Snapshot(const Raster_t& raster) { return Adopt(raster.DeepCopy()); }

    int Width() const { return mRaster.Width(); }
    int Height() const { return mRaster.Height(); }
    std::span<const std::uint32_t> Pixels() const { return mRaster.Pixels(); }
    std::span<const std::uint32_t> Row(int y) const { return mRaster.Row(y); }

    // Every pixel that the rectangle covers some of, with y counted from the top row; null when
    // there is none.
    CGImageRef Cropped(Rect_t rect) const;
    // The picture stretched or shrunk smoothly. No side becomes less than 1.
    CGImageRef Resized(int width, int height) const;

private:
    explicit CGImage(Raster_t raster) : mRaster(std::move(raster)) {}

    Raster_t mRaster;
};

}  // namespace gdi
