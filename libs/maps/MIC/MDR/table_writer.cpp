/*
 * Gathers fields of any number of bits into bytes and appends them to the output as one table.
 * Put() and Copy() fill a buffer that Flush() empties of whole bytes now and then; Finish() or
 * FinishPacked() writes the rest and describes the table.
 */
#include "MIC/MDR/table_writer.h"

#include <limits>

#include "MIC/MDR/exception.h"

namespace mdr {
namespace {

constexpr std::size_t cKeptBytes = 4096;

}  // namespace

void TableWriter_t::Put(std::uint32_t value, unsigned bits) {
    // Widened to 64 bits because a field may have 32, and shifting a 32-bit value that far is
    // undefined. The value 5 in 2 bits fails, as 5 >> 2 is 1.
    Check(std::uint64_t{value} >> bits == 0, L"a value of the new index is wider than its field");
    mBuffer.append_value(value, bits);
    if (mBuffer.whole_bytes() >= cKeptBytes) {
        Flush();
    }
}

void TableWriter_t::Put(std::span<const std::uint8_t> bytes) {
    for (const std::uint8_t byte : bytes) {
        Put(byte, 8);
    }
}

void TableWriter_t::Copy(unt::RecordReader_t& in, std::uint64_t bits) {
    while (bits != 0) {
        // A value holds 32 bits at most, so 39 bits go as 32 and 7.
        const auto part = static_cast<unsigned>(std::min<std::uint64_t>(bits, 32));
        const std::uint32_t value = in.TakeBits(part);
        Check(in.Status());
        Put(value, part);
        bits -= part;
    }
}

unt::Table_t TableWriter_t::Finish(unsigned recordBytes, std::uint32_t flags) {
    // Rounds up to whole bytes: two records of 46 bits are 92 bits, so 12 bytes.
    return Finished((BitCount() + 7) / 8, recordBytes, flags);
}

unt::Table_t TableWriter_t::FinishPacked(unsigned recordBits, std::uint32_t flags) {
    return Finished(BitCount(), recordBits, flags);
}

void TableWriter_t::Flush() {
    const std::size_t whole = mBuffer.whole_bytes();
    mOut.Append(std::span(mBuffer.bytes()).first(whole));
    mBuffer.clear_lead_bytes(whole);
    // Makes up for the bytes just cleared, so that BitCount() is the same before and after.
    mStoredBits += std::uint64_t{8} * whole;
}

unt::Table_t TableWriter_t::Finished(std::uint64_t size, unsigned recordSize, std::uint32_t flags) {
    Check(size <= std::numeric_limits<std::uint32_t>::max(),
          L"a table of the new index is too large");
    // The callers took the size before this, so a packed table does not count the padding. The
    // next table can then begin at a whole byte.
    mBuffer.pad();
    Flush();
    return {.ofs = mStart,
            .sz = static_cast<std::uint32_t>(size),
            .rec_sz = recordSize,
            .cnt = recordSize == 0 ? 0 : static_cast<std::uint32_t>(size / recordSize),
            .flags = flags};
}

}  // namespace mdr
