#include "base/crc.h"

#include <array>

namespace base::math {

namespace {

// What a byte does to the sum, by the polynomial with its bits in reversed order.
template <typename Crc>
constexpr std::array<Crc, 256> MakeTable(Crc polynomial) {
    std::array<Crc, 256> table{};
    for (std::size_t byte = 0; byte < table.size(); ++byte) {
        Crc crc = static_cast<Crc>(byte);
        for (int bit = 0; bit < 8; ++bit) {
            crc = static_cast<Crc>((crc >> 1) ^ (crc & 1 ? polynomial : 0));
        }
        table[byte] = crc;
    }
    return table;
}

constexpr auto CRC_TBL_8408 = MakeTable<std::uint16_t>(0x8408);      // CCITT
constexpr auto CRC_CCITT_32 = MakeTable<std::uint32_t>(0xEDB88320);  // IEEE 802.3

}  // namespace

std::uint16_t Crc_t::UpdateCrc16(std::uint16_t crc, const void* bytes, std::uint32_t length,
                                 std::uint32_t step) {
    for (std::uint64_t position = 0; position < length; position += step) {
        crc = UpdateCrc16Byte(crc, static_cast<const std::uint8_t*>(bytes)[position]);
    }
    return crc;
}

std::uint16_t Crc_t::UpdateCrc16Byte(std::uint16_t crc, std::uint8_t byte) {
    return static_cast<std::uint16_t>((crc >> 8) ^ CRC_TBL_8408[(crc ^ byte) & 0xFF]);
}

std::uint32_t Crc_t::UpdateCrc32Byte(std::uint32_t crc, std::uint8_t byte) {
    return (crc >> 8) ^ CRC_CCITT_32[(crc ^ byte) & 0xFF];
}

}  // namespace base::math
