#include "UNT/core/lookup/perfect_hash.h"

#include <algorithm>
#include <bit>

namespace unt {

namespace {

template <std::size_t Words>
using State_t = std::array<std::uint32_t, Words>;

// A negative count shifts to the right.
std::uint32_t ShiftedLeft(std::uint32_t word, int count) {
    return count >= 0 ? word << count : word >> -count;
}

void Mix(State_t<3>& s) {
    constexpr int cShifts[] = {-13, 8, -13, -12, 16, -5, -3, 10, -15};
    for (std::size_t i = 0; i < std::size(cShifts); ++i) {
        const std::uint32_t previous = s[(i + 2) % 3];
        s[i % 3] = (s[i % 3] - s[(i + 1) % 3] - previous) ^ ShiftedLeft(previous, cShifts[i]);
    }
}

void Mix(State_t<8>& s) {
    constexpr int cShifts[] = {11, -2, 8, -16, 10, -4, 8, -9};
    constexpr int cRounds = 4;
    for (int round = 0; round < cRounds; ++round) {
        for (std::size_t i = 0; i < 8; ++i) {
            s[i] ^= ShiftedLeft(s[(i + 1) % 8], cShifts[i]);
            s[(i + 3) % 8] += s[i];
            s[(i + 1) % 8] += s[(i + 2) % 8];
        }
    }
}

// Adds the key to the state block by block, and answers the bytes that fill no block.
template <std::size_t Words>
Bytes_t MixInBlocks(Bytes_t key, State_t<Words>& state) {
    for (; key.size() >= sizeof state; key = key.subspan(sizeof state)) {
        for (std::size_t i = 0; i < Words; ++i) {
            state[i] += U32At(key, 4 * i);
        }
        Mix(state);
    }
    return key;
}

// The lowest byte of the last word is kept free for the length.
template <std::size_t Words>
void MixInRest(Bytes_t rest, std::size_t length, State_t<Words>& state) {
    state.back() += static_cast<std::uint32_t>(length);
    for (std::size_t i = 0; i < rest.size(); ++i) {
        const std::size_t byteInWord = i % 4 + (i / 4 == Words - 1 ? 1 : 0);
        state[i / 4] += std::uint32_t{rest[i]} << 8 * byteInWord;
    }
    Mix(state);
}

Status_t ReadEntry(const File_t& file, const MDB_mph_table_type& table, std::uint32_t index,
                   std::uint32_t& entry) {
    const FilePos_t at = FilePos_t{table.width} * index;
    return at < table.size ? mdb_fread_number(file, table.ofs + at, entry, table.width)
                           : Status_t::Failure;
}

struct HashParts_t {
    std::uint32_t picksEntry;
    std::uint32_t other;
};

HashParts_t HashOf(const MDB_mph_wa_type& wa, Bytes_t key) {
    if (wa.hash_kind == HashKind_t::ChecksumTwoTables) {
        State_t<8> state;
        state.fill(wa.init_val);
        MDB_mph_checksum(key, state);
        return {state[1], state[0] & (wa.alen - 1)};
    }
    const std::uint32_t hash = MDB_mph_lookup(key, wa.init_val);
    return {hash, wa.a_shift < 32 ? hash >> wa.a_shift : 0};
}

bool IsKnown(HashKind_t kind) {
    return HashKind_t::OneKey <= kind && kind <= HashKind_t::LookupTwoTables;
}

}  // namespace

Status_t MDB_mph_open_wa(const File_t& file, FilePos_t pos, std::uint16_t version,
                         std::uint16_t headerLength, MDB_mph_wa_type& wa) {
    if (version != 1) {
        return Status_t::Failure;
    }
    MDB_mph_wa_type opened;
    opened.file = file;
    UNT_TRY(mdb_mph_read_packed_header(file, pos, headerLength, opened));
    UNT_TRY(MDB_mph_get_a_value(opened.hash_kind, opened.alen, opened.a_shift));
    wa = opened;
    return Status_t::Ok;
}

//      0  u8   kind            9  u32  blen     17  3 × u32  second table: size, width, and place
//      1  u32  initial value  13  u32  keys                  from the start of this header
//      5  u32  alen                             29  3 × u32  first table
Status_t mdb_mph_read_packed_header(const File_t& file, FilePos_t pos, std::uint32_t headerLength,
                                    mdb_mph_packed_header_type& header) {
    std::array<std::uint8_t, 41> bytes{};
    UNT_TRY(mdb_fread(file, pos,
                      std::span(bytes).first(std::min<std::size_t>(headerLength, bytes.size()))));
    const auto table = [&](std::size_t at) {
        return MDB_mph_table_type{U32At(bytes, at), U32At(bytes, at + 4),
                                  pos + U32At(bytes, at + 8)};
    };
    header = {.hash_kind = static_cast<HashKind_t>(bytes[0]),
              .init_val = U32At(bytes, 1),
              .alen = U32At(bytes, 5),
              .blen = U32At(bytes, 9),
              .nkeys = U32At(bytes, 13),
              .tab2 = table(17),
              .tab = table(29)};
    return Status_t::Ok;
}

Status_t MDB_mph_get_index(const MDB_mph_wa_type& wa, Bytes_t key, std::uint32_t& index) {
    index = 0;
    if (!IsKnown(wa.hash_kind)) {
        return Status_t::Failure;
    }
    if (wa.hash_kind != HashKind_t::OneKey) {
        const HashParts_t hash = HashOf(wa, key);
        std::uint32_t entry = 0;
        UNT_TRY(ReadEntry(wa.file, wa.tab, hash.picksEntry & (wa.blen - 1), entry));
        if (wa.hash_kind != HashKind_t::LookupOneTable) {
            UNT_TRY(ReadEntry(wa.file, wa.tab2, entry, entry));
        }
        index = hash.other ^ entry;
    }
    return index < wa.nkeys ? Status_t::Ok : Status_t::NotFound;
}

Status_t MDB_mph_get_a_value(HashKind_t kind, std::uint32_t alen, std::uint32_t& shift) {
    const bool shifts = kind == HashKind_t::LookupOneTable || kind == HashKind_t::LookupTwoTables;
    shift = shifts ? std::countl_zero(std::max(alen, 1u) - 1) : 0;
    return IsKnown(kind) ? Status_t::Ok : Status_t::Failure;
}

std::uint32_t MDB_mph_lookup(Bytes_t key, std::uint32_t initial) {
    constexpr std::uint32_t cGoldenRatio = 0x9E3779B9;
    State_t<3> state{cGoldenRatio, cGoldenRatio, initial};
    MixInRest(MixInBlocks(key, state), key.size(), state);
    return state.back();
}

void MDB_mph_checksum(Bytes_t key, State_t<8>& state) {
    const Bytes_t rest = MixInBlocks(key, state);
    MixInRest(rest, rest.size(), state);
}

}  // namespace unt
