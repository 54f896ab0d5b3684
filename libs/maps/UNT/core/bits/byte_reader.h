#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "UNT/core/bits/var_fields.h"
#include "UNT/core/file.h"

namespace unt {

// Reads on through a file from a place of its own, whatever else is read from the file meanwhile.
// A read for which the file has too few bytes is a Failure.
struct mdb_fbuf_type {
    File_t file;
    FilePos_t fbuf_pos = 0;  // of the next byte
};

// Failure without a file.
Status_t mdb_fbuf_init(mdb_fbuf_type& reader, const File_t& file, FilePos_t pos);

inline void mdb_fbuf_seek(mdb_fbuf_type& reader, FilePos_t pos) {
    reader.fbuf_pos = pos;
}

Status_t mdb_fbuf_fetch(mdb_fbuf_type& reader, std::span<std::uint8_t> bytes);

// A little-endian number of `size` bytes, at most four.
template <std::unsigned_integral Number>
Status_t mdb_fbuf_fetch(mdb_fbuf_type& reader, Number& value, std::size_t size = sizeof(Number)) {
    UNT_TRY(mdb_fread_number(reader.file, reader.fbuf_pos, value, size));
    reader.fbuf_pos += size;
    return Status_t::Ok;
}

// A number of `size` bytes that is there only under a condition. Otherwise `value` stays.
template <typename Number>
Status_t FetchIf(bool isThere, mdb_fbuf_type& in, Number& value,
                 std::size_t size = sizeof(Number)) {
    return isThere ? mdb_fbuf_fetch(in, value, size) : Status_t::Ok;
}

Status_t mdb_fbuf_get_var_fld_size(mdb_fbuf_type& reader, std::uint32_t& value);
// Reads a number of varying length, and tells how many bytes it took.
Status_t mdb_fbuf_get_var_sz_fld(mdb_fbuf_type& reader, std::uint32_t& value, std::uint8_t& length);
Status_t mdb_fbuf_get_sm_var_sz_fld(mdb_fbuf_type& reader, sm_var_sz_type& header);

// Reads a number of varying length at `pos`, and moves `pos` behind it.
Status_t mdb_get_var_fld_size(const File_t& file, FilePos_t& pos, std::uint32_t& value);
Status_t mdb_get_sm_var_sz_fld(const File_t& file, FilePos_t& pos, sm_var_sz_type& header);

// Bytes that never change, so that copies of a work area can share them.
using SharedBytes_t = std::shared_ptr<const std::vector<std::uint8_t>>;

// Takes no memory for a size that the file does not hold. A failure leaves `bytes` as they were.
Status_t LoadShared(const File_t& file, FilePos_t pos, std::uint32_t size, SharedBytes_t& bytes);

// Where a reference leads that counts in units of 2^shift bytes from the start of a section.
// NotFound beyond the section, and so for gcNone.
Status_t PlaceInSection(std::uint32_t sectionPos, std::uint32_t sectionSize,
                        std::uint32_t reference, std::uint8_t shift, FilePos_t& pos);

}  // namespace unt
