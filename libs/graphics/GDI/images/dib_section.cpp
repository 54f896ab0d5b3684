/*
 * Composes pixels in memory and lends them out as an image. Callers write through Pixels or the
 * methods built on it, which empties the snapshot; GetImage fills it again when it finds it empty.
 * Create clears before it allocates, so after a failure there are no pixels and GetImage gives the
 * blank image.
 */
#include "GDI/images/dib_section.h"

#include <algorithm>
#include <new>

namespace gdi {

void DibSection_t::Create(std::size_t width, std::size_t height) {
    mWidth = width;
    mHeight = height;
    // resize keeps the elements that are there, so the old ones must go first for all to come out
    // new.
    Clear();
    // The division avoids a product that could wrap round to a small size.
    if (height != 0 && width > mPixels.max_size() / height) {
        throw RenderFailed_t(__FILE__, __LINE__);
    }
    try {
        mPixels.resize(width * height);
    } catch (const std::bad_alloc&) {
        throw RenderFailed_t(__FILE__, __LINE__);
    }
}

void DibSection_t::CreateFromBitmap(const CoreGraphicsImage_t& image) {
    const CGImageRef original = image.Picture();  // the image may be our own snapshot
    Create(image.Width(), image.Height());
    // An empty image has size 0, so this return also keeps its null picture from being used below.
    if (mPixels.empty()) {
        return;
    }
    // Sizes are in points: a picture 32 pixels wide at scale 2 makes a section 16 wide. It is
    // resampled to that, or the copy would run past mPixels.
    const CGImageRef picture =
        original->Resized(static_cast<int>(mWidth), static_cast<int>(mHeight));
    std::ranges::transform(picture->Pixels(), mPixels.begin(),
                           [](std::uint32_t value) { return Pixel_t{value}; });
}

unsigned short DibSection_t::Load(const std::wstring& name) {
    CoreGraphicsImage_t image;
    // Loading into a local image means that a failure throws before the section loses its pixels.
    image.Load(name, L"bmp", L"", 0);
    CreateFromBitmap(image);
    return 0;
}

void DibSection_t::Clear() {
    mPixels.clear();
    mSnapshot.SetImage(nullptr);
}

Pixel_t& DibSection_t::operator[](std::size_t index) {
    base::Assert(index < mPixels.size());
    return Pixels()[index];
}

std::span<Pixel_t> DibSection_t::Pixels() {
    // Handing out writable pixels counts as a change even if they are only read, so Blt drops the
    // snapshot of its source too.
    mSnapshot.SetImage(nullptr);
    return mPixels;
}

void DibSection_t::Fill(Pixel_t value) {
    base::Assert(!mPixels.empty());
    std::ranges::fill(Pixels(), value);
}

void DibSection_t::Replace(Pixel_t from, Pixel_t to) {
    base::Assert(!mPixels.empty());
    std::ranges::replace(Pixels(), from, to);
}

void DibSection_t::Blt(std::size_t x, std::size_t y, std::size_t width, std::size_t height,
                       DibSection_t& source, std::size_t sourceX, std::size_t sourceY) {
    base::Assert(!mPixels.empty() && !source.mPixels.empty());
    for (std::size_t column = 0; column < width; ++column) {
        for (std::size_t row = 0; row < height; ++row) {
            At(x + column, y + row) = source.At(sourceX + column, sourceY + row);
        }
    }
}

const CoreGraphicsImage_t& DibSection_t::GetImage() const {
    if (mPixels.empty()) {
        if (!mBlank) {
            mBlank = BlankImage();
        }
        return *mBlank;
    }
    if (!mSnapshot.Picture()) {
        const Raster_t raster(mWidth, mHeight);
        std::ranges::transform(mPixels, raster.Pixels().begin(), &Pixel_t::value);
        // The raster is not written again, as Adopt demands. The caller gets a reference to the
        // member, which the next change empties; a copy of the image keeps the picture.
        mSnapshot.SetImage(CGImage::Adopt(raster));
    }
    return mSnapshot;
}

Pixel_t Premultiplied(const Color_t& color) {
    constexpr unsigned cFull = Color_t::cOpaque;
    const auto scaled = [&](unsigned component) {
        // Half the divisor is added to round to the nearest. With a cOpaque of 255, component 200
        // at alpha 127 gives 25527 / 255 = 100, where plain division would give 99.
        return static_cast<unsigned char>((component * color.GetAlpha() + cFull / 2) / cFull);
    };
    return Color_t(color.GetAlpha(), scaled(color.GetRed()), scaled(color.GetGreen()),
                   scaled(color.GetBlue()));
}

void CorrectMapImageAlpha(Pixel_t* pixels, std::size_t count) {
    for (Pixel_t& pixel : std::span(pixels, count)) {
        pixel = Color_t(pixel, /*invertAlpha=*/true);
    }
}

}  // namespace gdi
