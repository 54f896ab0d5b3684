#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>

// Numbers out of stored bytes, and fields out of numbers. Map files are little-endian.
namespace unt {

using Bytes_t = std::span<const std::uint8_t>;

// All ones stands for "none" in references, offsets and indexes.
inline constexpr std::uint32_t gcNone = 0xFFFFFFFF;
// Stands for "none" in elevations, which are metres.
inline constexpr std::int16_t gcUnknownElevation = -0x8000;

// The number that the bytes hold. Of more than four bytes the first four count.
constexpr std::uint32_t LittleEndian(Bytes_t bytes) {
    std::uint32_t value = 0;
    for (std::size_t i = bytes.size(); i-- > 0;) {
        value = value << 8 | bytes[i];
    }
    return value;
}

// The number at a place in a record, which must be long enough to hold it.
constexpr std::uint16_t U16At(Bytes_t record, std::size_t at) {
    return static_cast<std::uint16_t>(record[at] | record[at + 1] << 8);
}
constexpr std::uint32_t U24At(Bytes_t record, std::size_t at) {
    return U16At(record, at) | std::uint32_t{record[at + 2]} << 16;
}
constexpr std::uint32_t U32At(Bytes_t record, std::size_t at) {
    return U16At(record, at) | std::uint32_t{U16At(record, at + 2)} << 16;
}
constexpr std::int16_t S16At(Bytes_t record, std::size_t at) {
    return static_cast<std::int16_t>(U16At(record, at));
}

// A coordinate that is stored as its upper 24 bits, in semicircles.
constexpr std::int32_t Coordinate24At(Bytes_t record, std::size_t at) {
    return static_cast<std::int32_t>(U24At(record, at) << 8);
}

// How many bytes hold the numbers up to `highest`; one at least.
constexpr unsigned BytesFor(std::uint32_t highest) {
    return highest <= 0xFF ? 1 : highest <= 0xFFFF ? 2 : highest <= 0xFFFFFF ? 3 : 4;
}

// Bit `number`, 0 to 31.
constexpr bool Bit(std::uint32_t word, unsigned number) {
    return (word >> number & 1) != 0;
}

// `count` bits, 0 to 32, from bit `first` upwards.
constexpr std::uint32_t Bits(std::uint32_t word, unsigned first, unsigned count) {
    return static_cast<std::uint32_t>(word >> first & ((std::uint64_t{1} << count) - 1));
}

// The word with `count` bits from `first` upwards replaced by the low bits of `value`.
constexpr std::uint32_t WithBits(std::uint32_t word, unsigned first, unsigned count,
                                 std::uint32_t value) {
    return word ^ Bits(word >> first ^ value, 0, count) << first;
}

// The low `count` bits, 1 to 32, as a two's-complement number.
constexpr std::int32_t SignExtended(std::uint32_t word, unsigned count) {
    return static_cast<std::int32_t>(word << (32 - count)) >> (32 - count);
}

}  // namespace unt
