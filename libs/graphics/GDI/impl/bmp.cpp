/*
 * Corrects the colours of a decoded BMP in place. MasksOf finds in the raw header which bits hold
 * each component, Spread makes a table of 256 entries from each mask, and BrightenBmp looks up
 * every component of every pixel.
 */
#include "GDI/impl/bmp.h"

#include <QImage>
#include <QtEndian>
#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

namespace gdi::impl {

namespace {

// Masks tell which bits of a stored pixel are its red, green, blue and alpha.
using Masks_t = std::array<std::uint32_t, 4>;

constexpr Masks_t cWholeBytes{0xFF0000, 0xFF00, 0xFF, 0xFF000000};
constexpr Masks_t cFiveBits{0x7C00, 0x3E0, 0x1F, 0xFF000000};

Masks_t MasksOf(std::string header) {
    constexpr std::uint32_t cOldestWithMasks = 40;
    constexpr std::uint32_t cPlain = 0;
    constexpr std::uint32_t cMasked = 3;
    header.resize(gcBmpHeaderSize);  // a tiny picture may end before
    const auto number = [&](std::size_t place) {
        return qFromLittleEndian<std::uint32_t>(header.data() + place);
    };
    // A header this short has no masks and another layout, so nothing is to be changed.
    if (number(14) < cOldestWithMasks) {
        return cWholeBytes;
    }
    const auto bits = qFromLittleEndian<std::uint16_t>(header.data() + 28);
    const std::uint32_t compression = number(30);
    if (compression == cMasked) {
        return {number(54), number(58), number(62), number(66)};
    }
    return bits == 16 && compression == cPlain ? cFiveBits : cWholeBytes;
}

// The decoder moves a component's bits to the top of a byte, and leaves zeros below them.
std::array<unsigned char, 256> Spread(std::uint32_t mask) {
    // The span from the lowest to the highest bit of the mask. More than 8 can't show in a byte.
    const int bits = std::min<int>(std::bit_width(mask) - std::countr_zero(mask), 8);
    // Five bits reach 248 at most. An empty mask gets 255, which leaves values as they are.
    const int brightest = mask == 0 ? 255 : 256 - (256 >> bits);
    std::array<unsigned char, 256> spread{};
    for (int value = 0; value < 256; ++value) {
        // Half the divisor is added to round: 128 of 248 gives 132.
        spread[value] = std::min((value * 255 + brightest / 2) / brightest, 255);
    }
    return spread;
}

}  // namespace

void BrightenBmp(QImage& image, const std::string& header) {
    const Masks_t masks = MasksOf(header);
    if (masks == cWholeBytes || image.depth() != 32) {
        return;
    }
    const auto red = Spread(masks[0]);
    const auto green = Spread(masks[1]);
    const auto blue = Spread(masks[2]);
    const auto alpha = Spread(masks[3]);
    for (int y = 0; y < image.height(); ++y) {
        auto* const row = reinterpret_cast<QRgb*>(image.scanLine(y));
        std::transform(row, row + image.width(), row, [&](QRgb pixel) {
            return qRgba(red[qRed(pixel)], green[qGreen(pixel)], blue[qBlue(pixel)],
                         alpha[qAlpha(pixel)]);
        });
    }
}

}  // namespace gdi::impl
