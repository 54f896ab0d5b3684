#pragma once

#include <cstdint>

#include "UNT/core/file.h"
#include "UNT/core/subfile_fields.h"

namespace unt {

// The checked view through which the tables of places, of the index and of transit files are read:
// one record, field by field, lowest bit first.
//
// A record outside its table or its file, a field that ends beyond the record, and one wider than
// 32 bits are a Failure. From then on every field is 0, so a getter takes all its fields and then
// asks Status() once.
class RecordReader_t {
public:
    // Records count from 1.
    RecordReader_t(const File_t& file, const Table_t& table, std::uint32_t number);
    // For a table whose record size counts bits.
    static RecordReader_t Packed(const File_t& file, const Table_t& table, std::uint32_t number);
    // For a record of `size` bits that begins `firstBit` bits behind `pos`.
    RecordReader_t(const File_t& file, FilePos_t pos, std::uint64_t firstBit, std::uint64_t size);

    std::uint32_t TakeBits(unsigned width);
    std::uint32_t Take(unsigned bytes) { return TakeBits(8 * bytes); }
    std::uint32_t TakeIf(bool isThere, unsigned bytes, std::uint32_t otherwise = 0) {
        return isThere ? Take(bytes) : otherwise;
    }
    // A number of one to four bytes, as core/bits/var_fields.h has it.
    std::uint32_t TakeVarSize();
    void Skip(std::uint64_t bytes);

    // The place in the file of the next byte that was not begun yet.
    FilePos_t Position() const { return (mBit + 7) / 8; }

    Status_t Status() const { return mHasFailed ? Status_t::Failure : Status_t::Ok; }

    // Hands out what was read, or after a failure an empty record.
    template <typename Record>
    Status_t Deliver(const Record& read, Record& record) const {
        record = mHasFailed ? Record{} : read;
        return Status();
    }

private:
    const File_t& mFile;
    std::uint64_t mBit;  // both from the start of the file
    std::uint64_t mEnd;
    bool mHasFailed;
};

}  // namespace unt
