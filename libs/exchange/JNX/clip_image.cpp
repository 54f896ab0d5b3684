/*
 * Cuts a clip box out of a map image. The box is turned into offsets from the image's north and
 * west edges, scaled to pixels and checked, then the image is cropped and encoded.
 */
#include "JNX/clip_image.h"

#include <algorithm>

#include "GDI/images/image.h"
#include "JNX/exception.h"

namespace jnx {

namespace {

constexpr double cTolerance = 0.001;  // pixels; for crops that are flush with an edge

struct Stretch_t {
    double start;
    double length;
};

// Along one axis: from semicircles, of which the image has `whole`, to its pixels.
Stretch_t InPixels(Stretch_t piece, double whole, double pixels) {
    const double start = piece.start / whole * pixels;
    const double length = piece.length / whole * pixels;
    // Written as a negation so that NaN, as from an image box without extent, is refused too.
    if (!(start >= -cTolerance && start + length <= pixels + cTolerance)) {
        throw Exception_t(__FILE__, __LINE__);
    }
    // A piece of 0.3 pixels at 255.6 of 256 is widened to 1 and moved back to 255, so that it
    // stays inside.
    const double kept = std::clamp(length, 1.0, pixels);
    return {std::clamp(start, 0.0, pixels - kept), kept};
}

// Negative for a clip box that begins west of the image.
double FromWestEdge(const geo::Box_t& image, const geo::Box_t& clip) {
    // A distance beyond the image's width is taken as lying to the west and measured the other way
    // round.
    const std::uint32_t eastward = geo::EastwardDistance(image.West(), clip.West());
    return eastward <= image.Width()
               ? eastward
               : -static_cast<double>(geo::EastwardDistance(clip.West(), image.West()));
}

}  // namespace

void ClipImage(const std::wstring& imagePath, bin::ostream& out, const geo::Box_t& imageBox,
               const geo::Box_t& clipBox, std::uint16_t& width, std::uint16_t& height) {
    try {
        gdi::CoreGraphicsImage_t image(imagePath, 0);
        // Subtracted as doubles, so that the difference can't overflow an integer.
        const double fromNorthEdge = static_cast<double>(imageBox.North()) - clipBox.North();
        const Stretch_t x = InPixels({FromWestEdge(imageBox, clipBox), 1.0 * clipBox.Width()},
                                     imageBox.Width(), image.Size().width);
        const Stretch_t y = InPixels({fromNorthEdge, 1.0 * clipBox.Height()}, imageBox.Height(),
                                     image.Size().height);
        image.Crop({x.start, y.start, x.length, y.length});
        image.ImageToJpgStream(out, false);
        // Taken after the crop, so these are the sizes of the piece.
        width = static_cast<std::uint16_t>(image.Width());
        height = static_cast<std::uint16_t>(image.Height());
    } catch (const gdi::Exception_t&) {
        throw Exception_t(__FILE__, __LINE__);
    }
}

}  // namespace jnx
