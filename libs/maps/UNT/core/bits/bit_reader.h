#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/bits/var_fields.h"
#include "UNT/core/file.h"

namespace unt {

// Reads fields of 0 to 32 bits from a file or from memory, in one of three orders:
//
//     mdb_fbitbuf_fetch       forwards,  each byte from its lowest bit; the first bit is the lowest
//     mdb_fbitbuf_fetch_rev   forwards,  each byte from its highest bit; the first is the highest
//     mdb_fbitbuf_rev_fetch   backwards, each byte from its highest bit; the first is the highest
//
// It keeps a place and no pointer into the file's buffer, so it needs no buffer of its own: the
// file may be read elsewhere between two fetches, and a copy reads on from the same bit.
//
// A width above 32, and data that end before a field does, are a Failure.
struct mdb_fbitbuf_tag_type {
    File_t file;
    Bytes_t memory;          // read when there is no file
    FilePos_t file_pos = 0;  // of the next byte to load; four are loaded at a time
    std::uint64_t word = 0;  // its low `bits_left` bits are loaded and not yet read
    std::uint32_t bits_left = 0;
};

inline constexpr unsigned gcMaxFieldBits = 32;

// Forwards, lowest bit first.

// Failure when there is no byte at `pos`. The memory must outlive the reader.
Status_t mdb_fbitbuf_init(const File_t& file, FilePos_t pos, std::uint32_t skipBits,
                          mdb_fbitbuf_tag_type& reader);
Status_t mdb_fbitbuf_init(Bytes_t memory, FilePos_t pos, std::uint32_t skipBits,
                          mdb_fbitbuf_tag_type& reader);

namespace impl {
void LoadLowestFirst(mdb_fbitbuf_tag_type& reader);
}

inline Status_t mdb_fbitbuf_fetch(mdb_fbitbuf_tag_type& reader, std::uint32_t& value,
                                  unsigned width) {
    if (width > gcMaxFieldBits) {
        return Status_t::Failure;
    }
    if (reader.bits_left < width) {
        impl::LoadLowestFirst(reader);
        if (reader.bits_left < width) {
            return Status_t::Failure;
        }
    }
    value = Bits(static_cast<std::uint32_t>(reader.word), 0, width);
    reader.word >>= width;
    reader.bits_left -= width;
    return Status_t::Ok;
}

// Reads at any bit, not only between bytes, as the functions for sizes below do.
Status_t mdb_fbitbuf_fetch_bytes(mdb_fbitbuf_tag_type& reader, std::span<std::uint8_t> bytes);
Status_t mdb_fbitbuf_get_var_sz(mdb_fbitbuf_tag_type& reader, std::uint32_t& value);
Status_t mdb_fbitbuf_get_sm_var_sz(mdb_fbitbuf_tag_type& reader, sm_var_sz_type& header);
inline Status_t mdb_fbitbuf_get_var_fld_size(mdb_fbitbuf_tag_type& reader, std::uint32_t& value) {
    return mdb_fbitbuf_get_var_sz(reader, value);
}

// The next reads give the low `width` bits of `value`, and then go on with the first byte that was
// not begun yet. A width that is not 1 to 32 does nothing.
void mdb_fbitbuf_prepend(mdb_fbitbuf_tag_type& reader, std::uint32_t value, unsigned width);

// Bits from the start of the file, in both forward orders.
inline std::uint64_t mdb_fbitbuf_tell_bit_pos(const mdb_fbitbuf_tag_type& reader) {
    return reader.file_pos * 8 - reader.bits_left;
}
Status_t mdb_fbitbuf_seek_bit_pos(mdb_fbitbuf_tag_type& reader, std::uint64_t bitPos);

// Failure when the byte's number needs more than 32 bits.
Status_t MDB_bit_to_byte_sub_byte_count(std::uint64_t bitPos, std::uint32_t& byte,
                                        std::uint8_t& bit);

// Forwards, highest bit first. A reader that has neither fetched nor skipped is ready for it.

// Makes any other forward reader ready: as many bits of its present byte count as read as before.
Status_t mdb_fbitbuf_turn_highest_first(mdb_fbitbuf_tag_type& reader);
Status_t mdb_fbitbuf_fetch_rev(mdb_fbitbuf_tag_type& reader, std::uint32_t& value, unsigned width);

// Backwards. A field of several bytes is stored as the mirror image of the forward one.

// The byte at `pos` is the first to be read.
Status_t mdb_fbitbuf_rev_init(const File_t& file, FilePos_t pos, std::uint32_t skipBits,
                              mdb_fbitbuf_tag_type& reader);
Status_t mdb_fbitbuf_rev_fetch(mdb_fbitbuf_tag_type& reader, std::uint32_t& value, unsigned width);
Status_t mdb_fbitbuf_rev_get_bytes(mdb_fbitbuf_tag_type& reader, std::span<std::uint8_t> bytes);
Status_t mdb_fbitbuf_rev_get_var_sz(mdb_fbitbuf_tag_type& reader, std::uint32_t& value);
Status_t mdb_fbitbuf_rev_get_sm_var_sz(mdb_fbitbuf_tag_type& reader, sm_var_sz_type& header);

// Read a size and pass over that many bytes. Failure when no byte is left before them.
Status_t mdb_fbitbuf_rev_skip_var_sz(mdb_fbitbuf_tag_type& reader);
Status_t mdb_fbitbuf_rev_skip_sm_var_sz(mdb_fbitbuf_tag_type& reader);

// The place of the first byte that was not begun yet.
inline FilePos_t mdb_fbitbuf_rev_tell(const mdb_fbitbuf_tag_type& reader) {
    return reader.file_pos + reader.bits_left / 8;
}

}  // namespace unt
