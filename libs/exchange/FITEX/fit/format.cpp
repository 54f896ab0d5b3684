/*
 * Converts between numbers and their bytes, and computes the CRC over a run of bytes with a table
 * made at compile time, which replaces eight shifts for each byte by one lookup.
 */
#include "FITEX/fit/format.h"

#include <array>
#include <climits>

namespace fit {

namespace {

constexpr std::uint16_t cPolynomial = 0xA001;

constexpr auto cChecksumsOfBytes = [] {
    std::array<std::uint16_t, UCHAR_MAX + 1> table{};
    for (std::size_t byte = 0; byte < table.size(); ++byte) {
        auto sum = static_cast<std::uint16_t>(byte);
        for (int bit = 0; bit < CHAR_BIT; ++bit) {
            sum = (sum >> 1) ^ (sum & 1 ? cPolynomial : 0);
        }
        table[byte] = sum;
    }
    return table;
}();

}  // namespace

std::uint16_t Checksum(std::string_view bytes) {
    std::uint16_t sum = 0;
    for (const char byte : bytes) {
        // The cast keeps the low byte of the sum combined with the new one, and stops a negative
        // char from giving an index outside the table.
        sum = (sum >> CHAR_BIT) ^ cChecksumsOfBytes[static_cast<std::uint8_t>(sum ^ byte)];
    }
    return sum;
}

std::uint64_t NumberIn(std::string_view bytes, bool isBigEndian) {
    std::uint64_t number = 0;
    for (std::size_t index = 0; index < bytes.size(); ++index) {
        // The highest byte is taken first: 0x34 0x12 in little-endian gives 0x12, then 0x1234. No
        // bytes at all give 0.
        const char byte = bytes[isBigEndian ? index : bytes.size() - 1 - index];
        number = number << CHAR_BIT | static_cast<std::uint8_t>(byte);
    }
    return number;
}

void AppendNumber(std::string& bytes, std::uint64_t number, std::size_t size) {
    for (std::size_t index = 0; index < size; ++index) {
        // Low byte first, so 0x1234 in two bytes is 0x34 0x12; whatever lies above the size is
        // dropped.
        bytes += static_cast<char>(number >> index * CHAR_BIT);
    }
}

}  // namespace fit
