#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

namespace gdi {

// A block of pixels, each a word as gdi::Pixel_t describes it. The rows follow one another without
// a gap, the top row first. Copies of a raster share its memory.
class Raster_t {
public:
    // New pixels, all transparent. A side of 0 is a mistake of the caller; a size that can't be had
    // throws std::bad_alloc.
    Raster_t(std::size_t width, std::size_t height);
    // Takes memory over that holds such pixels already.
    Raster_t(int width, int height, std::shared_ptr<std::uint32_t[]> pixels);

    int Width() const { return mWidth; }
    int Height() const { return mHeight; }
    std::span<std::uint32_t> Pixels() const;
    std::span<std::uint32_t> Row(int y) const;

    Raster_t DeepCopy() const;

private:
    int mWidth;
    int mHeight;
    std::shared_ptr<std::uint32_t[]> mPixels;
};

}  // namespace gdi
