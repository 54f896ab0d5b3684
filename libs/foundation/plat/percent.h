#pragma once

#include <optional>
#include <string>
#include <string_view>

// The escapes of addresses: "%2F" stands for the byte of a slash.
namespace plat {

std::string PercentEscape(char byte);

// The text with an escape for each byte that does not stand for itself.
template <typename StandsForItself>
std::string PercentEscaped(std::string_view text, StandsForItself standsForItself) {
    std::string escaped;
    for (const char byte : text) {
        escaped += standsForItself(byte) ? std::string(1, byte) : PercentEscape(byte);
    }
    return escaped;
}

// The byte of the escape that the text begins with. Nothing when two hexadecimal digits are missing
// behind the "%": that one stands for itself.
std::optional<char> LeadingEscape(std::string_view text);
inline constexpr std::size_t gcEscapeLength = 3;

}  // namespace plat
