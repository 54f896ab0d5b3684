/*
 * Turns a product's colour values into an image for GDI. The alpha is corrected over the whole
 * picture first, because premultiplying then scales each colour by it.
 */
#include "MAP/paints/product_picture.h"

#include <algorithm>

#include "GDI/images/dib_section.h"

namespace map {

glo::AutoPtr<gdi::CoreGraphicsImage_t> ProductPicture(std::span<const std::uint32_t> colors,
                                                      std::size_t width) {
    gdi::DibSection_t section;
    // 64 colours at width 8 make 8 rows. The width must not be 0 and must divide the number of
    // colours.
    section.Create(width, colors.size() / width);
    const std::span<gdi::Pixel_t> pixels = section.Pixels();
    std::ranges::transform(colors, pixels.begin(),
                           [](std::uint32_t color) { return gdi::Pixel_t{color}; });
    gdi::CorrectMapImageAlpha(pixels.data(), pixels.size());
    for (gdi::Pixel_t& pixel : pixels) {
        pixel = gdi::Premultiplied(gdi::Color_t(pixel, /*invertAlpha=*/false));
    }
    return std::make_unique<gdi::CoreGraphicsImage_t>(section.GetImage());
}

}  // namespace map
