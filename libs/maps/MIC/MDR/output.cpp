/*
 * Writes a file from front to back through a buffer, and can still change bytes that were appended
 * earlier. mStored counts what has gone to the file and mBuffer holds what follows, so their sum
 * is where the next bytes go. A full buffer is flushed before progress is reported, and that
 * report may end the work with an exception.
 */
#include "MIC/MDR/output.h"

#include <array>
#include <limits>

#include "FIL/error.h"
#include "MIC/MDR/exception.h"

namespace mdr {
namespace {

constexpr std::size_t cBufferSize = 1 << 16;
constexpr std::size_t cCopiedAtOnce = 4096;
constexpr std::uint64_t cLargestFile = std::numeric_limits<std::uint32_t>::max();

template <typename Work>
auto OnDisk(Work work) {
    try {
        return work();
    } catch (const base::file::Exception_t& error) {
        throw Exception_t(__FILE__, __LINE__, error.Reason());
    }
}

}  // namespace

Output_t::Output_t(const std::wstring& path, Progress_t& progress)
    : mPath(path), mProgress(progress) {
    OnDisk([&] { mFile.Open(path, fil::FileIntf_t::OpenForWrite); });
}

void Output_t::Append(std::span<const std::uint8_t> bytes) {
    // Positions are handed out as 32-bit numbers, so the file must not outgrow them.
    Check(mStored + mBuffer.size() + bytes.size() <= cLargestFile, L"the new index is too large");
    mBuffer.insert(mBuffer.end(), bytes.begin(), bytes.end());
    if (mBuffer.size() >= cBufferSize) {
        Flush();
        mProgress.UpdateCallback(mStored);
    }
}

unt::Table_t Output_t::copy_tbl(const unt::File_t& source, const unt::Table_t& table) {
    Check(source.Holds(table.ofs, table.sz), L"a table ends beyond the index");
    unt::Table_t copy = table;
    copy.ofs = Position();
    std::array<std::uint8_t, cCopiedAtOnce> bytes;
    for (std::uint32_t done = 0; done < table.sz;) {
        const auto part =
            std::span(bytes).first(std::min<std::size_t>(table.sz - done, bytes.size()));
        Check(mdb_fread(source, unt::FilePos_t{table.ofs} + done, part));
        Append(part);
        done += static_cast<std::uint32_t>(part.size());
    }
    return copy;
}

void Output_t::Overwrite(std::uint32_t position, std::span<const std::uint8_t> bytes) {
    base::Assert(bytes.size() <= Position() - position);
    // A range across the border goes to the file as a whole: with 100 bytes stored, changing 90 to
    // 109 flushes first.
    if (position < mStored && position + bytes.size() > mStored) {
        Flush();
    }
    if (position >= mStored) {
        std::ranges::copy(bytes, mBuffer.begin() + (position - mStored));
        return;
    }
    OnDisk([&] {
        mFile.AbsoluteSeek(position);
        mFile.Write(bytes.data(), bytes.size());
        // Flush() writes wherever the file stands, so without this return to the end the next
        // buffer would land on earlier bytes.
        mFile.AbsoluteSeek(mStored);
    });
}

void Output_t::Close() {
    Flush();
    OnDisk([&] { mFile.Close(); });
}

void Output_t::Flush() {
    OnDisk([&] { mFile.Write(mBuffer.data(), mBuffer.size()); });
    mStored += mBuffer.size();
    mBuffer.clear();
}

}  // namespace mdr
