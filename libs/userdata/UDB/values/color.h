#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "DOC/fwd.h"

namespace udb {

// The colour of a route or track: its place in the palette.
enum class Color_t : int {
    None = 0,  // not in the palette; stored and read back as DarkGrey
    Black = 1,
    DarkRed = 2,
    DarkGreen = 3,
    DarkYellow = 4,
    DarkBlue = 5,
    DarkMagenta = 6,
    DarkCyan = 7,
    LightGrey = 8,
    DarkGrey = 9,
    Red = 10,
    Green = 11,
    Yellow = 12,
    Blue = 13,
    Magenta = 14,
    Cyan = 15,
    White = 16,
    Transparent = 17
};

struct ColorInfo_t {
    ColorInfo_t(const char* textKey, std::uint32_t value);

    std::wstring name;    // in the user's language
    std::uint32_t value;  // 0xRRGGBB
};

const std::map<Color_t, ColorInfo_t>& Colors();

// Throws base::except::OutOfRange_t for a colour that is not in the palette.
std::uint32_t ColorValue(const Color_t& color);

// Stored in 32 bits. A number that is no colour fails the stream.
doc::Output_t& operator<<(doc::Output_t& out, const Color_t& color);
doc::Input_t& operator>>(doc::Input_t& in, Color_t& color);

}  // namespace udb
