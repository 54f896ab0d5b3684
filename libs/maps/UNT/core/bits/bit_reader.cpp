#include "UNT/core/bits/bit_reader.h"

#include <limits>

namespace unt {

namespace {

using Reader_t = mdb_fbitbuf_tag_type;
using Fetch_t = Status_t (*)(Reader_t&, std::uint32_t&, unsigned);

constexpr unsigned cBytesPerLoad = 4;

// A backward reader that has passed the first byte stands at a place that has wrapped round, and
// so far beyond the end.
Bytes_t ReadyBytes(const Reader_t& reader) {
    if (reader.file) {
        return mdb_get_fbuf(reader.file, reader.file_pos);
    }
    return reader.file_pos < reader.memory.size() ? reader.memory.subspan(reader.file_pos)
                                                  : Bytes_t();
}

Status_t MoveTo(Reader_t& reader, FilePos_t pos) {
    reader.file_pos = pos;
    reader.word = 0;
    reader.bits_left = 0;
    return ReadyBytes(reader).empty() ? Status_t::Failure : Status_t::Ok;
}

Status_t StartAt(Reader_t& reader, FilePos_t pos, std::uint32_t skipBits, Fetch_t fetch) {
    UNT_TRY(MoveTo(reader, pos));
    std::uint32_t skipped = 0;
    return fetch(reader, skipped, skipBits);
}

// `step` is 1 forwards and -1 backwards.
Status_t FetchHighestFirst(Reader_t& reader, std::uint32_t& value, unsigned width, int step) {
    if (width > gcMaxFieldBits) {
        return Status_t::Failure;
    }
    if (reader.bits_left < width) {
        for (unsigned i = 0; i < cBytesPerLoad; ++i) {
            const Bytes_t ready = ReadyBytes(reader);
            if (ready.empty()) {
                break;
            }
            reader.word = reader.word << 8 | ready.front();
            reader.bits_left += 8;
            reader.file_pos += step;
        }
        if (reader.bits_left < width) {
            return Status_t::Failure;
        }
    }
    reader.bits_left -= width;
    value = Bits(static_cast<std::uint32_t>(reader.word >> reader.bits_left), 0, width);
    return Status_t::Ok;
}

auto BytesFrom(Reader_t& reader, Fetch_t fetch) {
    return [&reader, fetch](std::uint8_t& byte) {
        std::uint32_t value = 0;
        UNT_TRY(fetch(reader, value, 8));
        byte = static_cast<std::uint8_t>(value);
        return Status_t::Ok;
    };
}

Status_t FetchBytes(Reader_t& reader, Fetch_t fetch, std::span<std::uint8_t> bytes) {
    const auto nextByte = BytesFrom(reader, fetch);
    for (std::uint8_t& byte : bytes) {
        UNT_TRY(nextByte(byte));
    }
    return Status_t::Ok;
}

}  // namespace

void impl::LoadLowestFirst(Reader_t& reader) {
    if (const Bytes_t ready = ReadyBytes(reader); ready.size() >= cBytesPerLoad) {
        reader.word |= std::uint64_t{U32At(ready, 0)} << reader.bits_left;
        reader.bits_left += 8 * cBytesPerLoad;
        reader.file_pos += cBytesPerLoad;
        return;
    }
    for (unsigned i = 0; i < cBytesPerLoad; ++i) {
        const Bytes_t ready = ReadyBytes(reader);
        if (ready.empty()) {
            return;
        }
        reader.word |= std::uint64_t{ready.front()} << reader.bits_left;
        reader.bits_left += 8;
        ++reader.file_pos;
    }
}

Status_t mdb_fbitbuf_init(const File_t& file, FilePos_t pos, std::uint32_t skipBits,
                          Reader_t& reader) {
    reader.file = file;
    reader.memory = {};
    return StartAt(reader, pos, skipBits, mdb_fbitbuf_fetch);
}

Status_t mdb_fbitbuf_init(Bytes_t memory, FilePos_t pos, std::uint32_t skipBits, Reader_t& reader) {
    reader.file = {};
    reader.memory = memory;
    return StartAt(reader, pos, skipBits, mdb_fbitbuf_fetch);
}

Status_t mdb_fbitbuf_fetch_bytes(Reader_t& reader, std::span<std::uint8_t> bytes) {
    return FetchBytes(reader, mdb_fbitbuf_fetch, bytes);
}

Status_t mdb_fbitbuf_get_var_sz(Reader_t& reader, std::uint32_t& value) {
    return var_fld_extract(BytesFrom(reader, mdb_fbitbuf_fetch), value);
}

Status_t mdb_fbitbuf_get_sm_var_sz(Reader_t& reader, sm_var_sz_type& header) {
    return sm_var_sz_extract(BytesFrom(reader, mdb_fbitbuf_fetch), header);
}

void mdb_fbitbuf_prepend(Reader_t& reader, std::uint32_t value, unsigned width) {
    if (width == 0 || width > gcMaxFieldBits) {
        return;
    }
    reader.file_pos -= reader.bits_left / 8;
    reader.word = Bits(value, 0, width);
    reader.bits_left = width;
}

Status_t mdb_fbitbuf_seek_bit_pos(Reader_t& reader, std::uint64_t bitPos) {
    return StartAt(reader, bitPos / 8, bitPos % 8, mdb_fbitbuf_fetch);
}

Status_t MDB_bit_to_byte_sub_byte_count(std::uint64_t bitPos, std::uint32_t& byte,
                                        std::uint8_t& bit) {
    if (bitPos / 8 > std::numeric_limits<std::uint32_t>::max()) {
        return Status_t::Failure;
    }
    byte = static_cast<std::uint32_t>(bitPos / 8);
    bit = bitPos % 8;
    return Status_t::Ok;
}

Status_t mdb_fbitbuf_turn_highest_first(Reader_t& reader) {
    const std::uint64_t bitPos = mdb_fbitbuf_tell_bit_pos(reader);
    return StartAt(reader, bitPos / 8, bitPos % 8, mdb_fbitbuf_fetch_rev);
}

Status_t mdb_fbitbuf_fetch_rev(Reader_t& reader, std::uint32_t& value, unsigned width) {
    return FetchHighestFirst(reader, value, width, 1);
}

Status_t mdb_fbitbuf_rev_init(const File_t& file, FilePos_t pos, std::uint32_t skipBits,
                              Reader_t& reader) {
    reader.file = file;
    reader.memory = {};
    return StartAt(reader, pos, skipBits, mdb_fbitbuf_rev_fetch);
}

Status_t mdb_fbitbuf_rev_fetch(Reader_t& reader, std::uint32_t& value, unsigned width) {
    return FetchHighestFirst(reader, value, width, -1);
}

Status_t mdb_fbitbuf_rev_get_bytes(Reader_t& reader, std::span<std::uint8_t> bytes) {
    return FetchBytes(reader, mdb_fbitbuf_rev_fetch, bytes);
}

Status_t mdb_fbitbuf_rev_get_var_sz(Reader_t& reader, std::uint32_t& value) {
    return var_fld_extract(BytesFrom(reader, mdb_fbitbuf_rev_fetch), value);
}

Status_t mdb_fbitbuf_rev_get_sm_var_sz(Reader_t& reader, sm_var_sz_type& header) {
    return sm_var_sz_extract(BytesFrom(reader, mdb_fbitbuf_rev_fetch), header);
}

Status_t mdb_fbitbuf_rev_skip_var_sz(Reader_t& reader) {
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbitbuf_rev_get_var_sz(reader, size));
    return MoveTo(reader, mdb_fbitbuf_rev_tell(reader) - size);
}

Status_t mdb_fbitbuf_rev_skip_sm_var_sz(Reader_t& reader) {
    sm_var_sz_type header;
    UNT_TRY(mdb_fbitbuf_rev_get_sm_var_sz(reader, header));
    return MoveTo(reader, mdb_fbitbuf_rev_tell(reader) - header.size);
}

}  // namespace unt
