/*
 * Turns a record number into a range of bits in the file and hands out fields from it, moving
 * `mBit` towards `mEnd`. Each constructor ends in the one that checks the range against the file.
 * A failure sticks in `mHasFailed`, which each read tests before it touches the file.
 */
#include "UNT/index/record_reader.h"

#include <array>

#include "UNT/core/bits/bit_reader.h"

namespace unt {
namespace {

// That a field can touch.
constexpr std::size_t cMostBytes = 5;

// Reads 40 bits, since a field of 32 bits that starts at bit 7 of a byte reaches into a fifth;
// `bytes` must hold all five.
std::uint64_t WordAt(Bytes_t bytes) {
    return U32At(bytes, 0) | std::uint64_t{bytes[4]} << 32;
}

// A bad number becomes a position no file holds, so the constructor marks the failure. The limit
// on `recordBits` keeps the product within 64 bits.
RecordReader_t RecordOf(const File_t& file, const Table_t& table, std::uint32_t number,
                        std::uint64_t recordBits) {
    const bool isInTable = number >= 1 && number <= table.cnt && recordBits <= gcNone;
    return isInTable ? RecordReader_t(file, table.ofs, (number - 1) * recordBits, recordBits)
                     : RecordReader_t(file, gcFilePosLimit, 0, 1);
}

}  // namespace

RecordReader_t::RecordReader_t(const File_t& file, const Table_t& table, std::uint32_t number)
    : RecordReader_t(RecordOf(file, table, number, std::uint64_t{8} * table.rec_sz)) {}

RecordReader_t RecordReader_t::Packed(const File_t& file, const Table_t& table,
                                      std::uint32_t number) {
    return RecordOf(file, table, number, table.rec_sz);
}

// The initializers build on each other in the order the members are declared. The file is kept by
// reference and must outlive the reader.
RecordReader_t::RecordReader_t(const File_t& file, FilePos_t pos, std::uint64_t firstBit,
                               std::uint64_t size)
    : mFile(file),
      mBit(8 * pos + firstBit),
      mEnd(mBit + size),
      mHasFailed(!file.Holds(pos, firstBit / 8) || mEnd > 8 * file.Size()) {}

std::uint32_t RecordReader_t::TakeBits(unsigned width) {
    // `mBit` never passes `mEnd` in a reader that has not failed, so the difference can't wrap.
    mHasFailed = mHasFailed || width > gcMaxFieldBits || width > mEnd - mBit;
    if (mHasFailed || width == 0) {
        return 0;
    }
    const FilePos_t pos = mBit / 8;
    const unsigned shift = mBit % 8;
    std::uint64_t word = 0;
    if (const Bytes_t ready = mdb_get_fbuf(mFile, pos); ready.size() >= cMostBytes) {
        word = WordAt(ready);
    } else {
        // Near the end of the file five bytes may not exist, so only those touched are read: 3
        // bits from bit 6 on need (6 + 3 + 7) / 8 = 2.
        std::array<std::uint8_t, cMostBytes> bytes{};
        const auto touched = std::span(bytes).first((shift + width + 7) / 8);
        mHasFailed = mdb_fread(mFile, pos, touched) != Status_t::Ok;
        word = WordAt(bytes);
    }
    mBit += width;
    return mHasFailed ? 0 : Bits(static_cast<std::uint32_t>(word >> shift), 0, width);
}

// Each byte goes through `Take`, so a failure is kept in the reader and the result of the
// extraction can be dropped.
std::uint32_t RecordReader_t::TakeVarSize() {
    std::uint32_t value = 0;
    (void)var_fld_extract(
        [this](std::uint8_t& byte) {
            byte = Take(1);
            return Status();
        },
        value);
    return value;
}

void RecordReader_t::Skip(std::uint64_t bytes) {
    // Dividing the room, instead of multiplying `bytes`, keeps a huge count from overflowing.
    mHasFailed = mHasFailed || bytes > (mEnd - mBit) / 8;
    mBit += mHasFailed ? 0 : 8 * bytes;
}

}  // namespace unt
