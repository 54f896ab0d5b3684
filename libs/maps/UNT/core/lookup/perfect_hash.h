#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/file.h"

// Minimal perfect hashes in a file: each of n known keys gives another index below n. Any other key
// gives some index too, so a caller checks the record that it finds.
namespace unt {

// How a key becomes an index. One part of its hash picks an entry of the first table, which may
// pick one of the second; the index is that entry XOR another part of the hash.
enum class HashKind_t : std::uint8_t {
    OneKey = 1,
    ChecksumTwoTables = 2,
    LookupOneTable = 3,
    LookupTwoTables = 4,
};

struct MDB_mph_table_type {
    std::uint32_t size = 0;   // in bytes
    std::uint32_t width = 0;  // of an entry
    FilePos_t ofs = 0;
};

struct mdb_mph_packed_header_type {
    HashKind_t hash_kind{};
    std::uint32_t init_val = 0;
    std::uint32_t alen = 0;  // how many values the other part of the hash has
    std::uint32_t blen = 0;  // entries of the first table, a power of two
    std::uint32_t nkeys = 0;
    MDB_mph_table_type tab2, tab;
};

// Holds nothing but the file, and needs no closing.
struct MDB_mph_wa_type : mdb_mph_packed_header_type {
    File_t file;
    std::uint32_t a_shift = 0;
};

inline void MDB_mph_init_wa(MDB_mph_wa_type& wa) {
    wa = {};
}

// Failure, and nothing changed, unless the version is 1 and the header is there and of a known
// kind.
Status_t MDB_mph_open_wa(const File_t& file, FilePos_t pos, std::uint16_t version,
                         std::uint16_t headerLength, MDB_mph_wa_type& wa);

// What a short header lacks is 0. The tables' places come out counted from the start of the file.
Status_t mdb_mph_read_packed_header(const File_t& file, FilePos_t pos, std::uint32_t headerLength,
                                    mdb_mph_packed_header_type& header);

// NotFound when the index is not below the number of keys.
Status_t MDB_mph_get_index(const MDB_mph_wa_type& wa, Bytes_t key, std::uint32_t& index);

// By how much a hash is shifted to leave `alen` values, for the kinds that do so.
Status_t MDB_mph_get_a_value(HashKind_t kind, std::uint32_t alen, std::uint32_t& shift);

// The published hash lookup2; MDB_mph_checksum() is its form with 256 bits.
std::uint32_t MDB_mph_lookup(Bytes_t key, std::uint32_t initial);
void MDB_mph_checksum(Bytes_t key, std::array<std::uint32_t, 8>& state);

}  // namespace unt
