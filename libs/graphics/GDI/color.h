#pragma once

#include <cstdint>

namespace gdi {

// A pixel in memory: 0xAARRGGBB, with red, green and blue already multiplied by alpha.
struct Pixel_t {
    std::uint32_t value = 0;

    friend constexpr bool operator==(Pixel_t, Pixel_t) = default;
};

// A colour as 0xAARRGGBB; alpha 255 is opaque. Its components are not multiplied by alpha, and the
// conversions from and to a pixel only copy the bits.
class Color_t {
public:
    static constexpr unsigned char cOpaque = 255;

    constexpr Color_t() = default;  // opaque black
    // Mind the alpha: 0x00RRGGBB is invisible.
    explicit constexpr Color_t(unsigned int argb) : mValue(argb) {}
    constexpr Color_t(unsigned char red, unsigned char green, unsigned char blue)
        : Color_t(cOpaque, red, green, blue) {}
    // Alpha comes first, unlike in base::graphics::Color_t.
    constexpr Color_t(unsigned char alpha, unsigned char red, unsigned char green,
                      unsigned char blue)
        : mValue(MakeARGB(alpha, red, green, blue)) {}
    constexpr Color_t(unsigned int rgb, unsigned char alpha)
        : mValue((rgb & cRgbBits) | MakeARGB(alpha, 0, 0, 0)) {}
    constexpr Color_t(const Color_t& color, unsigned char alpha) : Color_t(color.mValue, alpha) {}
    // The map engine counts alpha the other way round: 0 is opaque.
    constexpr Color_t(Pixel_t pixel, bool invertAlpha)
        : mValue(invertAlpha ? pixel.value ^ ~cRgbBits : pixel.value) {}

    static constexpr unsigned int MakeARGB(unsigned char alpha, unsigned char red,
                                           unsigned char green, unsigned char blue) {
        return unsigned{alpha} << 24 | unsigned{red} << 16 | unsigned{green} << 8 | blue;
    }

    // As 0xRRGGBB. Setting makes the colour opaque.
    constexpr void SetFromCOLORREF(unsigned int rgb) { *this = Color_t(rgb, cOpaque); }
    constexpr unsigned int GetCOLORREF() const { return mValue & cRgbBits; }

    constexpr unsigned char GetAlpha() const { return static_cast<unsigned char>(mValue >> 24); }
    constexpr unsigned char GetRed() const { return static_cast<unsigned char>(mValue >> 16); }
    constexpr unsigned char GetGreen() const { return static_cast<unsigned char>(mValue >> 8); }
    constexpr unsigned char GetBlue() const { return static_cast<unsigned char>(mValue); }
    constexpr unsigned char GetA() const { return GetAlpha(); }
    constexpr unsigned char GetR() const { return GetRed(); }
    constexpr unsigned char GetG() const { return GetGreen(); }
    constexpr unsigned char GetB() const { return GetBlue(); }

    // From 0 to 1.
    constexpr float Alpha() const { return GetAlpha() / 255.0f; }
    constexpr float Red() const { return GetRed() / 255.0f; }
    constexpr float Green() const { return GetGreen() / 255.0f; }
    constexpr float Blue() const { return GetBlue() / 255.0f; }

    constexpr const unsigned int& GetValue() const { return mValue; }
    constexpr operator Pixel_t() const { return {mValue}; }

    constexpr bool Equals(const Color_t& other) const { return mValue == other.mValue; }
    friend constexpr bool operator==(const Color_t&, const Color_t&) = default;

private:
    static constexpr unsigned int cRgbBits = 0x00FFFFFF;

    unsigned int mValue = ~cRgbBits;
};

inline constexpr Color_t gcBlack(0, 0, 0);
inline constexpr Color_t gcWhite(255, 255, 255);
inline constexpr Color_t gcTransparent(0, 0, 0, 0);

}  // namespace gdi
