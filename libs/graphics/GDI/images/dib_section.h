#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "GDI/color.h"
#include "GDI/images/image.h"
#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"

namespace gdi {

// Pixels to compose a picture in, one by one or in blocks; the top row comes first.
//
// Reaching beyond the last pixel is a mistake of the caller, and so are `Fill`, `Replace` and `Blt`
// on a section without pixels. An x beyond the width runs on into the next rows.
class DibSection_t : public glo::NonCopyable_t {
public:
    using Pixel_t = gdi::Pixel_t;

    DibSection_t() = default;
    virtual ~DibSection_t() = default;

    // Makes new pixels, all transparent. Throws RenderFailed_t when there is not that much memory.
    void Create(std::size_t width, std::size_t height);
    void CreateFromBitmap(const CoreGraphicsImage_t& image);
    // Loads a resource of the type "bmp". Returns 0, or throws InvalidImage_t and changes nothing.
    unsigned short Load(const std::wstring& name);
    void Clear();  // drops the pixels; width and height stay

    std::size_t Width() const { return mWidth; }
    std::size_t Height() const { return mHeight; }

    // Whoever keeps the reference, and writes there after a `GetImage`, must ask for it again:
    // asking is how the section learns that its image is out of date.
    Pixel_t& At(std::size_t x, std::size_t y) { return (*this)[x + y * mWidth]; }
    Pixel_t& operator[](std::size_t index);
    std::span<Pixel_t> Pixels();

    void Fill(Pixel_t value);
    void Replace(Pixel_t from, Pixel_t to);
    void Blt(std::size_t x, std::size_t y, std::size_t width, std::size_t height,
             DibSection_t& source, std::size_t sourceX, std::size_t sourceY);

    // A snapshot of the pixels, kept until they are touched. Without pixels, the blank image.
    const CoreGraphicsImage_t& GetImage() const;

private:
    mutable CoreGraphicsImage_t mSnapshot;
    mutable glo::AutoPtr<CoreGraphicsImage_t> mBlank;
    std::vector<Pixel_t> mPixels;
    std::size_t mWidth = 0;
    std::size_t mHeight = 0;
};

// The pixel that shows the colour.
Pixel_t Premultiplied(const Color_t& color);

// Turns the alpha of each pixel round, for those of the map engine, where 0 is opaque.
void CorrectMapImageAlpha(Pixel_t* pixels, std::size_t count);

}  // namespace gdi
