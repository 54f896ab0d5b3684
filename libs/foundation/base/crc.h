#pragma once

#include <cstdint>

namespace base::math {

// Checksums over bytes, continued from call to call. Where a CRC-16 begins is up to its format. A
// CRC-32 begins at gcStartCrc32 and is completed at the end:
//
//     std::uint32_t crc = Crc_t::gcStartCrc32;
//     for (const std::uint8_t byte : bytes) {
//         crc = Crc_t::UpdateCrc32Byte(crc, byte);
//     }
//     crc = Crc_t::CompleteCrc32Byte(crc);
class Crc_t {
public:
    static constexpr std::uint32_t gcStartCrc32 = 0xFFFFFFFF;

    // With a step of n, takes the first of every n bytes.
    static std::uint16_t UpdateCrc16(std::uint16_t crc, const void* bytes, std::uint32_t length,
                                     std::uint32_t step = 1);
    static std::uint16_t UpdateCrc16Byte(std::uint16_t crc, std::uint8_t byte);

    static std::uint32_t UpdateCrc32Byte(std::uint32_t crc, std::uint8_t byte);
    static std::uint32_t CompleteCrc32Byte(std::uint32_t crc) { return ~crc; }
};

}  // namespace base::math
