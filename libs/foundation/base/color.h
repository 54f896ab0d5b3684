#pragma once

#include <cstdint>

namespace base::graphics {

struct Color_t {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    std::uint8_t alpha = 255;  // opaque

    constexpr std::uint32_t ARGB() const {
        return std::uint32_t{alpha} << 24 | std::uint32_t{red} << 16 | std::uint32_t{green} << 8 |
               blue;
    }

    // From 0 to 1.
    constexpr float Red() const { return red / 255.0f; }
    constexpr float Green() const { return green / 255.0f; }
    constexpr float Blue() const { return blue / 255.0f; }
    constexpr float Alpha() const { return alpha / 255.0f; }
};

}  // namespace base::graphics
