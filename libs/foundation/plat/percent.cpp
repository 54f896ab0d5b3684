/*
 * Writes a byte as an escape with capital digits, and reads the escape at the start of a text in
 * either case of letters.
 */
#include "plat/percent.h"

#include <charconv>

namespace plat {

std::string PercentEscape(char byte) {
    constexpr char cDigits[] = "0123456789ABCDEF";
    // A signed char would give negative indexes from 0x80 on. The byte 0xE9 gives 14 and 9, so
    // "%E9".
    const auto value = static_cast<unsigned char>(byte);
    return {'%', cDigits[value / 16], cDigits[value % 16]};
}

std::optional<char> LeadingEscape(std::string_view text) {
    if (text.size() < gcEscapeLength || text[0] != '%') {
        return std::nullopt;
    }
    const std::string_view digits = text.substr(1, gcEscapeLength - 1);
    unsigned char value = 0;
    const auto read = std::from_chars(digits.begin(), digits.end(), value, 16);
    // For "%2G" the reading stops at the "G", before the end, so it is no escape.
    return read.ptr == digits.end() ? std::optional(static_cast<char>(value)) : std::nullopt;
}

}  // namespace plat
