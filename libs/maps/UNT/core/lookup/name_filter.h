#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "UNT/core/bits/byte_reader.h"

// Bloom filters of the search index, which tell by a name's hash whether it is worth searching for.
namespace unt {

// Entries of four bits, the even one in the upper half of a byte.
struct NameFilter_t {
    std::uint32_t ofs = 0;
    std::uint32_t size = 0;  // in bytes
    std::uint8_t width = 0;  // its low 5 bits: the bits of an entry's number less one; 0 means 23
    SharedBytes_t bytes;     // null unless loaded
};

// One for each kind of name.
using MDB_blm_filters_type = std::array<NameFilter_t, 3>;

// Bits of an entry.
inline constexpr std::uint8_t gcNameMatchLevel = 0b011;
inline constexpr std::uint8_t gcNameMatchesCountry = 0b100;

std::uint32_t MDB_blm_get_hash_code(std::string_view text);

// Loads a filter, which spares its lookups the file. NotFound when the index lacks it.
Status_t MDB_blm_open_filter(MDB_blm_filters_type& filters, const File_t& file, unsigned kind);
void MDB_blm_close_filter(MDB_blm_filters_type& filters, unsigned kind);

// The entry, in the low four bits; the others may hold its neighbour. 0 for every failure.
std::uint8_t MDB_blm_lookup_hash_code(const MDB_blm_filters_type& filters, const File_t& file,
                                      std::uint32_t hash, unsigned kind);

}  // namespace unt
