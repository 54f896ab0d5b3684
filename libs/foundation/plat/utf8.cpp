/*
 * Converts between UTF-8 and wide strings that hold one code point in each wchar_t.
 * CharacterLength judges all incoming UTF-8, and Decoded relies on its answer without checking
 * again; IsCharacter does the same for wide input before Append encodes it. The strict conversions
 * stop at the first invalid part, while the readable ones put a replacement character there and go
 * on.
 */
#include "plat/utf8.h"

#include <algorithm>

namespace plat {

namespace {

constexpr char32_t cReplacement = 0xFFFD;

// The character that the first `length` bytes hold.
char32_t Decoded(std::string_view utf8, std::size_t length) {
    const auto first = static_cast<unsigned char>(utf8[0]);
    // The mask strips the length marker from the first byte: 0x1F for two bytes, 0x0F for three,
    // 0x07 for four. E2 82 AC gives 2, then 0x82, then 0x20AC.
    char32_t character = length == 1 ? first : first & (0x7Fu >> length);
    for (std::size_t i = 1; i < length; ++i) {
        character = (character << 6) | (static_cast<unsigned char>(utf8[i]) & 0x3Fu);
    }
    return character;
}

bool IsCharacter(wchar_t unit) {
    // Unsigned, so that a negative wchar_t becomes a huge number and fails the range check.
    const auto character = static_cast<char32_t>(unit);
    return character < 0xD800 || (character >= 0xE000 && character <= 0x10FFFF);
}

// Expects a valid code point. U+20AC takes the three-byte branch: 0xE0 | 2, then 0x80 | 2, then
// 0x80 | 0x2C, which is E2 82 AC.
void Append(std::string& utf8, char32_t character) {
    const auto follow = [&](int shift) {
        utf8 += static_cast<char>(0x80 | ((character >> shift) & 0x3F));
    };
    if (character < 0x80) {
        utf8 += static_cast<char>(character);
    } else if (character < 0x800) {
        utf8 += static_cast<char>(0xC0 | (character >> 6));
        follow(0);
    } else if (character < 0x10000) {
        utf8 += static_cast<char>(0xE0 | (character >> 12));
        follow(6);
        follow(0);
    } else {
        utf8 += static_cast<char>(0xF0 | (character >> 18));
        follow(12);
        follow(6);
        follow(0);
    }
}

}  // namespace

std::size_t CharacterLength(std::string_view text) {
    const auto byte = [&](std::size_t i) -> unsigned {
        // Past the end this gives 0, which is no continuation byte, so a character that is cut off
        // fails in `follows` without a check of its own.
        return i < text.size() ? static_cast<unsigned char>(text[i]) : 0;
    };
    const auto follows = [&](std::size_t count) {
        for (std::size_t i = 1; i <= count; ++i) {
            if ((byte(i) & 0xC0) != 0x80) {
                return false;
            }
        }
        return true;
    };
    const unsigned first = byte(0);
    if (first < 0x80) {
        // A zero byte is a character of length 1; only the empty text gives 0 here.
        return text.empty() ? 0 : 1;
    }
    // C0 and C1 could only start overlong forms of characters below 0x80, and 80 to BF are
    // continuation bytes.
    if (first >= 0xC2 && first < 0xE0) {
        return follows(1) ? 2 : 0;
    }
    if (first >= 0xE0 && first < 0xF0) {
        // E0 A0 starts at U+0800 and ED A0 at U+D800, so the second byte alone settles both cases.
        const bool overlong = first == 0xE0 && byte(1) < 0xA0;
        const bool surrogate = first == 0xED && byte(1) >= 0xA0;
        return follows(2) && !overlong && !surrogate ? 3 : 0;
    }
    if (first >= 0xF0 && first < 0xF5) {
        // F0 90 starts at U+10000 and F4 90 at U+110000, just past the last code point.
        const bool overlong = first == 0xF0 && byte(1) < 0x90;
        const bool tooHigh = first == 0xF4 && byte(1) >= 0x90;
        return follows(3) && !overlong && !tooHigh ? 4 : 0;
    }
    return 0;
}

bool IsText(std::wstring_view wide) {
    return std::all_of(wide.begin(), wide.end(), IsCharacter);
}

bool WideFromUtf8(std::string_view utf8, std::wstring& wide) {
    wide.clear();
    wide.reserve(utf8.size());
    while (!utf8.empty()) {
        const std::size_t length = CharacterLength(utf8);
        if (length == 0) {
            return false;
        }
        wide += static_cast<wchar_t>(Decoded(utf8, length));
        utf8.remove_prefix(length);
    }
    return true;
}

bool Utf8FromWide(std::wstring_view wide, std::string& utf8) {
    utf8.clear();
    utf8.reserve(wide.size());
    for (const wchar_t character : wide) {
        if (!IsCharacter(character)) {
            return false;
        }
        Append(utf8, static_cast<char32_t>(character));
    }
    return true;
}

std::string ReadableUtf8(std::wstring_view wide) {
    std::string utf8;
    for (const wchar_t character : wide) {
        Append(utf8, IsCharacter(character) ? static_cast<char32_t>(character) : cReplacement);
    }
    return utf8;
}

std::wstring ReadableWide(std::string_view utf8) {
    std::wstring wide;
    while (!utf8.empty()) {
        const std::size_t length = CharacterLength(utf8);
        wide += static_cast<wchar_t>(length == 0 ? cReplacement : Decoded(utf8, length));
        // Skips a single byte after an error, so the loop always advances and a valid character
        // right behind is kept: E2 82 41 becomes two replacements and "A".
        utf8.remove_prefix(length == 0 ? 1 : length);
    }
    return wide;
}

}  // namespace plat
