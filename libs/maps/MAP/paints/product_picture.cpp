#include "MAP/paints/product_picture.h"

#include <algorithm>

#include "GDI/images/dib_section.h"

namespace map {

namespace {

// A pixel has its colours already multiplied by alpha; those of maps have not.
gdi::Pixel_t Premultiplied(gdi::Color_t color) {
    constexpr unsigned cFull = gdi::Color_t::cOpaque;
    const auto scaled = [&](unsigned component) {
        return static_cast<unsigned char>((component * color.GetAlpha() + cFull / 2) / cFull);
    };
    return gdi::Color_t(color.GetAlpha(), scaled(color.GetRed()), scaled(color.GetGreen()),
                        scaled(color.GetBlue()));
}

}  // namespace

glo::AutoPtr<gdi::CoreGraphicsImage_t> ProductPicture(std::span<const std::uint32_t> colors,
                                                      std::size_t width) {
    gdi::DibSection_t section;
    section.Create(width, colors.size() / width);
    const std::span<gdi::Pixel_t> pixels = section.Pixels();
    std::ranges::transform(colors, pixels.begin(),
                           [](std::uint32_t color) { return gdi::Pixel_t{color}; });
    gdi::CorrectMapImageAlpha(pixels.data(), pixels.size());
    for (gdi::Pixel_t& pixel : pixels) {
        pixel = Premultiplied(gdi::Color_t(pixel, false));
    }
    return std::make_unique<gdi::CoreGraphicsImage_t>(section.GetImage());
}

}  // namespace map
