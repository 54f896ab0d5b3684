/*
 * Hands out raw bytes, drawing contexts and single pixels of one raster. Bitmap_t finds its words
 * in the raster of the CoreGraphicsBitmap_t it holds, so what a context draws there is what At
 * reads.
 */
#include "GDI/images/bitmap.h"

#include <new>

#include "GDI/canvas/cg_context.h"
#include "GLO/blackbox.h"
#include "WIN/system_info.h"
#include "plat/utf8.h"

namespace gdi {

// Few callers survive a lack of memory, so the crash report is told who asked for the bitmap.
CoreGraphicsBitmap_t::CoreGraphicsBitmap_t(std::size_t width, std::size_t height) try
    : mRaster(width, height) {
} catch (const std::bad_alloc&) {
    // Construction has failed by now, so no member may be touched here.
    const std::wstring report =
        L"gdi::CoreGraphicsBitmap_t failed to construct a valid bitmap context:\n" +
        win::StackTrace();
    win::Log(report);
    glo::Blackbox().Snapshot(plat::ReadableUtf8(report));
    throw;
}

unsigned char* CoreGraphicsBitmap_t::RasterData() {
    return reinterpret_cast<unsigned char*>(mRaster.Pixels().data());
}

const unsigned char* CoreGraphicsBitmap_t::RasterData() const {
    return reinterpret_cast<const unsigned char*>(mRaster.Pixels().data());
}

CGContextRef CoreGraphicsBitmap_t::BitmapContext() {
    return new CGContext(mRaster);
}

std::uint32_t* Bitmap_t::Address(std::size_t x, std::size_t y) const {
    if (x >= Width() || y >= Height()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"Requested pixel outside of bitmap.");
    }
    // Both coordinates are checked above, as an x past the width would land in the next row. In a
    // bitmap 10 wide, (3, 2) is word 23.
    return &mBitmap->Raster().Pixels()[y * Width() + x];
}

}  // namespace gdi
