/*
 * Allocates and addresses blocks of 32-bit pixels. Both sides are checked before the memory is
 * requested, and all access goes through Pixels, from which Row cuts its part and DeepCopy reads.
 */
#include "GDI/images/raster.h"

#include <algorithm>
#include <limits>
#include <new>
#include <utility>

#include "base/except.h"

namespace gdi {

namespace {

// The bytes of a row fit an `int` then, and those of all rows a `ptrdiff_t`.
constexpr std::size_t cLongestSide = std::numeric_limits<int>::max() / sizeof(std::uint32_t);

int CheckedSide(std::size_t side) {
    base::Assert(side != 0);
    if (side > cLongestSide) {
        throw std::bad_alloc();
    }
    return static_cast<int>(side);
}

}  // namespace

// The members are initialised in the order of their declaration, so both checks precede the
// product. A side is at most 536870911, and the product fits 64 bits.
Raster_t::Raster_t(std::size_t width, std::size_t height)
    : mWidth(CheckedSide(width)),
      mHeight(CheckedSide(height)),
      mPixels(new std::uint32_t[width * height]()) {}

Raster_t::Raster_t(int width, int height, std::shared_ptr<std::uint32_t[]> pixels)
    : mWidth(width), mHeight(height), mPixels(std::move(pixels)) {}

std::span<std::uint32_t> Raster_t::Pixels() const {
    return {mPixels.get(), static_cast<std::size_t>(mWidth) * mHeight};
}

std::span<std::uint32_t> Raster_t::Row(int y) const {
    return Pixels().subspan(static_cast<std::size_t>(mWidth) * y, mWidth);
}

Raster_t Raster_t::DeepCopy() const {
    Raster_t copy(mWidth, mHeight);
    std::ranges::copy(Pixels(), copy.Pixels().begin());
    return copy;
}

}  // namespace gdi
