#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "GLO/smart_ptr.h"

namespace dsk {

class DirectoryImpl_t;
class PrivPartition_t;

// What a directory stores about one of its entries.
struct FileDescription_t {
    std::wstring name;
    bool isDirectory = false;
    bool isReadOnly = false;
    std::uint64_t size = 0;
    // The blocks of the partition that hold its bytes, in order. In a damaged image they may be
    // more or fewer than the size calls for.
    std::vector<std::uint16_t> blocks;
};

// The one state in memory of a file or directory, shared by all who have it open. The directory
// that lists it owns it, learns of every change, and is flushed when a changed file is closed.
class FileBuffer_t : public glo::NonCopyable_t {
public:
    enum class AccessMode_t { Read = 0, Write = 1 };

    // Marks the blocks as allocated, with the errors of PrivPartition_t::AllocateBlock.
    FileBuffer_t(FileDescription_t description, DirectoryImpl_t& directory,
                 PrivPartition_t& partition);

    const FileDescription_t& Description() const { return mFile; }
    const std::wstring& Name() const { return mFile.name; }
    bool IsDirectory() const { return mFile.isDirectory; }
    bool IsReadOnly() const { return mFile.isReadOnly; }
    std::uint64_t Size() const { return mFile.size; }
    std::uint64_t BlockCount() const { return mFile.blocks.size(); }
    DirectoryImpl_t& Directory() const { return mDirectory; }
    PrivPartition_t& Partition() const { return mPartition; }

    // A file has several readers or one writer. A directory is written only by its own flush, which
    // neither its readers nor the read-only flag keep from opening it.
    void Open(AccessMode_t mode);
    void Close();  // is closed even if the flush throws
    bool IsOpen() const { return mOpenCount > 0; }
    void CheckClosed() const;  // throws fil::FileIsOpen_t

    // All the bytes, and the position moves behind them; or an error, and it stays.
    void Read(void* destination, std::uint64_t count, std::uint64_t& position);
    void Write(const void* source, std::uint64_t count, std::uint64_t& position);

    // Erases what lies behind the new end, which is not beyond the old one.
    void Truncate(std::uint64_t size);

    // Throws what a write up to this size would throw for want of room.
    void CheckRoomFor(std::uint64_t size) const;
    // Adds all the blocks that this size needs or none, and leaves the file's size alone.
    void Grow(std::uint64_t size);
    // Takes back blocks that Grow() added and that hold nothing yet.
    void UndoGrowth(std::uint64_t blockCount);
    void SetSize(std::uint64_t size);
    // Whether size or blocks have changed since this was last asked.
    bool TakeChanged() { return std::exchange(mIsChanged, false); }

    void SetReadOnly(bool isReadOnly);  // flushes the directory

    // Whether the storage goes as far as the byte at this position.
    bool IsStored(std::uint64_t position) const;

private:
    // A stretch of the file that lies in consecutive blocks.
    struct Run_t {
        std::uint64_t start;  // in the partition
        std::uint64_t length;
    };
    Run_t RunAt(std::uint64_t position, std::uint64_t maxLength) const;
    void CheckInBlocks(std::uint64_t position, std::uint64_t count) const;
    void WriteRuns(const std::uint8_t* source, std::uint64_t count, std::uint64_t position);
    void CheckOpen() const;
    void MarkChanged();

    FileDescription_t mFile;
    DirectoryImpl_t& mDirectory;
    PrivPartition_t& mPartition;
    std::uint64_t mBlockSize;
    std::uint64_t mOpenCount = 0;
    bool mHasWriter = false;
    bool mIsChanged = false;
};

}  // namespace dsk
