#pragma once

#include <cstdint>
#include <fstream>
#include <string>

#include "plat/file.h"

namespace base::file {

enum OpenMode_t {
    ModeRead = 0,
    ModeWrite = 1,   // makes a new file or empties an old one
    ModeAppend = 2,  // writes go to the end
    ModeReadUpdate = 3,
    ModeWriteUpdate = 4,
    ModeAppendUpdate = 5,
};

// What others may do with the file meanwhile. This system does not enforce it.
enum ShareMode_t { ShareNone = 0, ShareRead = 1, ShareReadWrite = 2 };

class FileIntf_t {
public:
    virtual ~FileIntf_t() = default;
    virtual std::uint64_t Size() const = 0;

    // The number of bytes read: fewer than `count` only at the end of the file.
    virtual std::uint32_t Read(void* buffer, std::uint32_t count) = 0;
    virtual std::uint32_t ReadAt(std::uint64_t offset, void* buffer, std::uint32_t count) = 0;

    virtual void Write(const void* data, std::uint32_t count) = 0;

    // Seeking gives the new position, which may lie beyond the end.
    virtual std::uint64_t CurrentPosition() const = 0;
    virtual std::uint64_t RelativeSeek(std::int64_t offset) = 0;
    virtual std::uint64_t AbsoluteSeek(std::uint64_t offset) = 0;
};

// A file on the disk. Failures are the errors of base/files/file_error.h.
class File_t : public FileIntf_t {
public:
    File_t() = default;
    explicit File_t(const std::wstring& path, OpenMode_t mode = ModeRead,
                    ShareMode_t share = ShareRead);
    File_t(File_t&&) = default;
    File_t& operator=(File_t&& other);  // closes what was open

    void Open(const std::wstring& path, OpenMode_t mode, ShareMode_t share = ShareRead);

    // Throws when the last bytes could not be written; the file is closed all the same. Call it
    // after writing: the destructor closes too, but can't report errors.
    void Close();

    std::uint64_t Size() const override { return mFile.Size(); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override;
    std::uint32_t ReadAt(std::uint64_t offset, void* buffer, std::uint32_t count) override;
    void Write(const void* data, std::uint32_t count) override;
    std::uint64_t CurrentPosition() const override { return mFile.Position(); }
    std::uint64_t RelativeSeek(std::int64_t offset) override;
    std::uint64_t AbsoluteSeek(std::uint64_t offset) override;

private:
    plat::fs::File mFile;
    std::wstring mPath;
};

// Opens a standard stream on a path. It stays closed when that fails.
void OpenFileStream(std::fstream& stream, const std::wstring& path, std::ios_base::openmode mode);

}  // namespace base::file
