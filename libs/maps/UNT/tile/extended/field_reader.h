#pragma once

#include <cstdint>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/subfile_fields.h"

namespace unt {

// Reads the bytes of a local field that begins with its length.
class FieldReader_t {
public:
    FieldReader_t(const RgnFields_t& rgn, FilePos_t pos) : mFile(rgn.rgn_file), mPos(pos) {}

    // Reads the length.
    Status_t OpenMaybeEmpty() {
        UNT_TRY(mdb_get_var_fld_size(mFile, mPos, mLength));
        mEnd = mPos + mLength;
        return Status_t::Ok;
    }
    // Reads the length. An empty field is a Failure.
    Status_t Open() {
        UNT_TRY(OpenMaybeEmpty());
        return mLength > 0 ? Status_t::Ok : Status_t::Failure;
    }

    // A size of 0 gives 0.
    template <typename Number>
    Status_t Take(Number& value, std::size_t size = sizeof(Number)) {
        UNT_TRY(mdb_fread_number(mFile, mPos, value, size));
        mPos += size;
        return Status_t::Ok;
    }

    std::uint32_t Length() const { return mLength; }
    FilePos_t Pos() const { return mPos; }
    FilePos_t End() const { return mEnd; }

private:
    const File_t& mFile;
    FilePos_t mPos;
    FilePos_t mEnd = 0;
    std::uint32_t mLength = 0;
};

}  // namespace unt
