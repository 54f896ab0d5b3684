/*
 * Appends numbers and texts to a growing buffer and reads them back at an offset. Texts go through
 * the number functions unit by unit, so the byte order is settled there.
 */
#include "mtp_device/encoding.h"

#include <filesystem>

namespace mtp_device {

void PutNumber(Bytes_t& bytes, std::uint64_t number, int width) {
    for (int i = 0; i < width; ++i, number >>= 8) {
        bytes.push_back(number & 0xFF);
    }
}

// Paths are the standard library's one way between UTF-8 and UTF-16.
void PutUnits(Bytes_t& bytes, const std::string& utf8) {
    for (const char16_t unit : std::filesystem::path(utf8).u16string()) {
        PutNumber(bytes, unit, 2);
    }
}

void PutText(Bytes_t& bytes, const std::string& utf8) {
    const std::size_t start = bytes.size();
    bytes.push_back(0);
    if (!utf8.empty()) {
        PutUnits(bytes, utf8);
        PutNumber(bytes, 0, 2);
        // The halving drops the count's own byte: "ab" takes 1 + 4 + 2 = 7 bytes, and 7 / 2 gives
        // 3 units, the closing zero included.
        bytes[start] = static_cast<std::uint8_t>((bytes.size() - start) / 2);
    }
}

std::uint32_t NumberAt(const Bytes_t& bytes, std::size_t offset, int width) {
    std::uint32_t number = 0;
    for (int i = width - 1; i >= 0; --i) {
        number = number << 8 | bytes.at(offset + i);
    }
    return number;
}

std::string TextAt(const Bytes_t& bytes, std::size_t& offset) {
    std::u16string units;
    for (int count = bytes.at(offset++); count > 0; --count, offset += 2) {
        units += static_cast<char16_t>(NumberAt(bytes, offset, 2));
    }
    // c_str() ends the text at its first zero, so the closing one falls away.
    return std::filesystem::path(units.c_str()).string();
}

}  // namespace mtp_device
