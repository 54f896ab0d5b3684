#include "DSK/impl/file_buffer.h"

#include <algorithm>
#include <utility>

#include "DSK/error.h"
#include "DSK/impl/directory_impl.h"
#include "DSK/impl/priv_partition.h"
#include "FIL/error.h"

namespace dsk {

FileBuffer_t::FileBuffer_t(FileDescription_t description, DirectoryImpl_t& directory,
                           PrivPartition_t& partition)
    : mFile(std::move(description)),
      mDirectory(directory),
      mPartition(partition),
      mBlockSize(partition.BootRecord().BlockSize()) {
    for (const std::uint16_t block : mFile.blocks) {
        mPartition.AllocateBlock(block, IsDirectory());
    }
}

void FileBuffer_t::Open(AccessMode_t mode) {
    const bool writesFile = mode == AccessMode_t::Write && !IsDirectory();
    if (writesFile || mHasWriter) {
        CheckClosed();
    }
    if (writesFile && IsReadOnly()) {
        throw fil::BadFile_t(__FILE__, __LINE__, Name());
    }
    mHasWriter = writesFile;
    ++mOpenCount;
}

void FileBuffer_t::Close() {
    CheckOpen();
    --mOpenCount;
    mHasWriter = false;
    if (!IsDirectory() && TakeChanged()) {
        mDirectory.Flush();
    }
}

void FileBuffer_t::CheckClosed() const {
    if (IsOpen()) {
        throw fil::FileIsOpen_t(__FILE__, __LINE__, Name());
    }
}

void FileBuffer_t::Read(void* destination, std::uint64_t count, std::uint64_t& position) {
    CheckOpen();
    if (count == 0) {
        return;
    }
    if (position > Size() || count > Size() - position) {
        throw fil::BadFilePosition_t(__FILE__, __LINE__, Name(), position);
    }
    CheckInBlocks(position, count);
    for (std::uint64_t done = 0; done < count;) {
        const Run_t run = RunAt(position + done, count - done);
        mPartition.Cache().Read(run.start,
                                {static_cast<std::uint8_t*>(destination) + done, run.length});
        done += run.length;
    }
    position += count;
}

void FileBuffer_t::Write(const void* source, std::uint64_t count, std::uint64_t& position) {
    CheckOpen();
    if (count == 0) {
        return;
    }
    base::Assert(mHasWriter || IsDirectory());
    CheckInBlocks(position, 0);
    const std::uint64_t end = position + count;
    const std::uint64_t blocksBefore = BlockCount();
    Grow(end);
    try {
        WriteRuns(static_cast<const std::uint8_t*>(source), count, position);
    } catch (...) {
        UndoGrowth(blocksBefore);
        throw;
    }
    if (BlockCount() != blocksBefore) {  // a damaged file may gain blocks within its size
        MarkChanged();
    }
    SetSize(std::max(Size(), end));
    position = end;
}

void FileBuffer_t::Truncate(std::uint64_t size) {
    base::Assert(size <= Size());
    CheckInBlocks(size, 0);
    const std::uint64_t blocksKept = DivideRoundingUp(size, mBlockSize);
    if (size == Size() && blocksKept == BlockCount()) {
        return;
    }
    mDirectory.CheckChangeable();
    const std::vector<std::uint16_t> released(mFile.blocks.begin() + blocksKept,
                                              mFile.blocks.end());
    // First in memory, so that a storage that fails below leaves a file that is whole.
    UndoGrowth(blocksKept);
    mFile.size = size;
    MarkChanged();

    const std::vector<std::uint8_t> tail(blocksKept * mBlockSize - size, gcNoData);
    WriteRuns(tail.data(), tail.size(), size);
    for (const std::uint16_t block : released) {
        mPartition.EraseBlock(block);
    }
}

void FileBuffer_t::CheckRoomFor(std::uint64_t size) const {
    const std::uint64_t blocks = DivideRoundingUp(size, mBlockSize);
    if (size > Size() || blocks > BlockCount()) {
        mDirectory.CheckChangeable();
    }
    if (size > gcMaxFileSize || blocks > std::max(gcMaxFileBlocks, BlockCount())) {
        throw DiskFull_t(__FILE__, __LINE__, L"no file of this partition can be so large");
    }
    if (blocks > BlockCount() + mPartition.FreeBlockCount()) {
        throw DiskFull_t(__FILE__, __LINE__, L"too few free blocks");
    }
}

void FileBuffer_t::Grow(std::uint64_t size) {
    CheckRoomFor(size);
    while (BlockCount() * mBlockSize < size) {
        mFile.blocks.push_back(mPartition.AllocateBlock(IsDirectory()));
    }
}

void FileBuffer_t::UndoGrowth(std::uint64_t blockCount) {
    for (; BlockCount() > blockCount; mFile.blocks.pop_back()) {
        mPartition.FreeBlock(mFile.blocks.back());
    }
}

void FileBuffer_t::SetSize(std::uint64_t size) {
    if (std::exchange(mFile.size, size) != size) {
        MarkChanged();
    }
}

void FileBuffer_t::SetReadOnly(bool isReadOnly) {
    CheckClosed();
    if (isReadOnly != IsReadOnly()) {
        mDirectory.CheckChangeable();
        mFile.isReadOnly = isReadOnly;
        mDirectory.MarkChanged();
        mDirectory.Flush();
    }
}

bool FileBuffer_t::IsStored(std::uint64_t position) const {
    CheckInBlocks(position, 1);
    return mPartition.Cache().IsStored(RunAt(position, 1).start);
}

FileBuffer_t::Run_t FileBuffer_t::RunAt(std::uint64_t position, std::uint64_t maxLength) const {
    const std::vector<std::uint16_t>& blocks = mFile.blocks;
    const std::uint64_t offset = position % mBlockSize;
    std::uint64_t index = position / mBlockSize;
    Run_t run{blocks[index] * mBlockSize + offset, mBlockSize - offset};
    for (; run.length < maxLength && blocks[index + 1] == blocks[index] + 1; ++index) {
        run.length += mBlockSize;
    }
    run.length = std::min(run.length, maxLength);
    return run;
}

void FileBuffer_t::CheckInBlocks(std::uint64_t position, std::uint64_t count) const {
    if (position + count > BlockCount() * mBlockSize) {
        throw fil::BadFilePosition_t(__FILE__, __LINE__, Name(), position);
    }
}

void FileBuffer_t::WriteRuns(const std::uint8_t* source, std::uint64_t count,
                             std::uint64_t position) {
    for (std::uint64_t done = 0; done < count;) {
        const Run_t run = RunAt(position + done, count - done);
        mPartition.Cache().Write(run.start, {source + done, run.length});
        done += run.length;
    }
}

void FileBuffer_t::CheckOpen() const {
    if (!IsOpen()) {
        throw fil::FileNotOpen_t(__FILE__, __LINE__, Name());
    }
}

void FileBuffer_t::MarkChanged() {
    mIsChanged = true;
    mDirectory.MarkChanged();
}

}  // namespace dsk
