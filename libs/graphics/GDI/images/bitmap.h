#pragma once

#include <cstddef>
#include <cstdint>

#include "GDI/images/raster.h"
#include "GLO/smart_ptr.h"

namespace gdi {

class CGContext;

// The memory of a bitmap, which contexts draw straight into. It begins transparent.
class CoreGraphicsBitmap_t : public glo::RefCounter_t, public glo::NonCopyable_t {
public:
    // A side of 0 is a mistake of the caller; a size that can't be had throws std::bad_alloc.
    CoreGraphicsBitmap_t(std::size_t width, std::size_t height);

    const Raster_t& Raster() const { return mRaster; }
    // Four bytes a pixel: blue, green, red, alpha.
    unsigned char* RasterData();
    const unsigned char* RasterData() const;
    // A new context each time, so that nobody inherits another's transform, clip or colours.
    glo::SmartPtr_t<CGContext> BitmapContext();

private:
    Raster_t mRaster;
};

// Pixels of a fixed size to draw into, and to read and write one by one. Row 0 is the top row.
class Bitmap_t : public glo::NonCopyable_t, public glo::RefCounter_t {
public:
    Bitmap_t(std::size_t width, std::size_t height)
        : mBitmap(new CoreGraphicsBitmap_t(width, height)) {}

    std::size_t Width() const { return mBitmap->Raster().Width(); }
    std::size_t Height() const { return mBitmap->Raster().Height(); }
    std::size_t BytesPerRow() const { return Width() * sizeof(std::uint32_t); }

    // A word as gdi::Pixel_t describes it. Throws base::except::OutOfRange_t outside the bitmap.
    std::uint32_t* At(std::size_t x, std::size_t y) { return Address(x, y); }
    const std::uint32_t* At(std::size_t x, std::size_t y) const { return Address(x, y); }

    glo::SmartPtr_t<CoreGraphicsBitmap_t> CoreGraphicsBitmap() const { return mBitmap; }

private:
    std::uint32_t* Address(std::size_t x, std::size_t y) const;

    glo::SmartPtr_t<CoreGraphicsBitmap_t> mBitmap;
};

}  // namespace gdi
