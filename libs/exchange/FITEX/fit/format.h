#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// The bytes of a FIT file. Its own numbers are little-endian.
//
//     0   u8   length of the header, 12 or 14
//     1   u8   protocol version: the major number in the upper four bits
//     2   u16  profile version
//     4   u32  length of the records
//     8        ".FIT"
//     12  u16  checksum of the first 12 bytes, or 0; only in the longer header
//              the records
//         u16  checksum of all before it
//
// Another whole file may follow. A record is a definition, or a message in the layout that the last
// definition of its local number gave. A definition, after the byte that begins each record:
//
//     0   u8   0
//     1   u8   byte order of the message number and the messages: 0 little-endian, 1 big-endian
//     2   u16  message number
//     4   u8   count of fields; for each its number, size and base type
//         u8   count of added fields, if the first byte says so; for each three bytes, the second
//              its size
namespace fit {

inline constexpr std::size_t gcShortHeaderSize = 12;
inline constexpr std::size_t gcLongHeaderSize = 14;
inline constexpr std::size_t gcChecksumSize = 2;
inline constexpr std::string_view gcSignature = ".FIT";

enum class ProtocolVersion : std::uint8_t { V10 = 0x10, V20 = 0x20 };

// The first byte of a record.
inline constexpr std::uint8_t gcHasShortTime = 0x80;  // then the others mean something else
inline constexpr std::uint8_t gcIsDefinition = 0x40;
inline constexpr std::uint8_t gcHasAddedFields = 0x20;
inline constexpr std::uint8_t gcLocalNumberMask = 0x0F;

// CRC-16, lowest bit first, with the polynomial 0xA001; begins with 0 and is not inverted.
std::uint16_t Checksum(std::string_view bytes);

// Numbers have up to 8 bytes.
std::uint64_t NumberIn(std::string_view bytes, bool isBigEndian = false);
void AppendNumber(std::string& bytes, std::uint64_t number, std::size_t size);

}  // namespace fit
