#pragma once

#include <bit>
#include <cstdint>

#include "UNT/core/bytes.h"
#include "UNT/core/status.h"

// The two encodings of numbers whose length varies. Each reader has its own functions for them;
// these are what they share. `nextByte` is called as Status_t(std::uint8_t&).
namespace unt {

// A var_fld number is little-endian, and the low bits of its first byte tell its length:
//
//     .......1   1 byte,   7 bits of value
//     ......10   2 bytes, 14 bits
//     .....100   3 bytes, 21 bits
//     .....000   4 bytes, 29 bits
constexpr unsigned VarFldLength(std::uint8_t first) {
    return std::countr_zero(first | 0b1000u) + 1;
}

template <typename NextByte>
Status_t var_fld_extract(NextByte nextByte, std::uint32_t& value) {
    std::uint8_t byte = 0;
    UNT_TRY(nextByte(byte));
    const unsigned length = VarFldLength(byte);
    std::uint32_t word = byte;
    for (unsigned i = 1; i < length; ++i) {
        UNT_TRY(nextByte(byte));
        word |= std::uint32_t{byte} << 8 * i;
    }
    value = word >> (length < 4 ? length : 3);
    return Status_t::Ok;
}

// The header of a small field: which field it is, and how many bytes of data follow. From the
// lowest bit of its first byte upwards:
//
//     0     1 byte:   2 bits of id,  5 of size
//     1 0   2 bytes:  6 bits of id,  8 of size
//     1 1   3 bytes: 10 bits of id, 12 of size
struct sm_var_sz_type {
    std::uint32_t size = 0;
    std::uint16_t id = 0;
    std::uint8_t id_bits = 0;

    friend bool operator==(const sm_var_sz_type&, const sm_var_sz_type&) = default;
};

template <typename NextByte>
Status_t sm_var_sz_extract(NextByte nextByte, sm_var_sz_type& header) {
    std::uint8_t byte = 0;
    UNT_TRY(nextByte(byte));
    const unsigned length = !Bit(byte, 0) ? 1 : !Bit(byte, 1) ? 2 : 3;
    std::uint32_t word = byte;
    for (unsigned i = 1; i < length; ++i) {
        UNT_TRY(nextByte(byte));
        word |= std::uint32_t{byte} << 8 * i;
    }
    word >>= length == 1 ? 1 : 2;
    header.id_bits = static_cast<std::uint8_t>(4 * length - 2);
    header.id = static_cast<std::uint16_t>(Bits(word, 0, header.id_bits));
    header.size = word >> header.id_bits;
    return Status_t::Ok;
}

// How many bytes the global fields of a record take. `gbl_flds` has two bits for the size of each.
constexpr std::uint32_t mdb_get_gbl_flds(std::uint32_t gbl_flds) {
    constexpr std::uint32_t cLowBits = 0x55555555;
    return std::popcount(gbl_flds & cLowBits) + 2 * std::popcount(gbl_flds & ~cLowBits);
}

}  // namespace unt
