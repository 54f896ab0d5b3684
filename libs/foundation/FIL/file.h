#pragma once

#include <cstdint>
#include <string>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"
#include "plat/file.h"

namespace fil {

// A file on the disk, in a disk image or on a device. Failures are the errors of FIL/error.h. One
// thread at a time uses a file object; two readers of one file use two objects.
class FileIntf_t : public glo::RefCounter_t, public glo::NonCopyable_t {
public:
    enum OpenFor_t {
        OpenForRead = 0,
        OpenForWrite = 1,      // makes a new file or empties an old one
        OpenForAppend = 2,     // writes go to the end
        OpenForReadWrite = 3,  // an existing file
        OpenForReadWriteNew = 4,
        OpenForReadAppend = 5,
    };
    // What others may do with the file meanwhile. This system does not enforce it.
    enum ShareMode_t { ShareNone = 0, ShareRead = 1, ShareReadWrite = 2 };

    virtual std::uint64_t Size() const = 0;

    // The number of bytes read: fewer than `count` only at the end of the file.
    virtual std::uint64_t Read(void* destination, std::uint64_t count) = 0;
    virtual std::uint64_t ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) = 0;

    virtual void Write(const void* source, std::uint64_t count) = 0;

    // Seeking gives the new position.
    virtual std::uint64_t CurrentPosition() const = 0;
    virtual std::uint64_t RelativeSeek(std::int64_t distance) = 0;
    virtual std::uint64_t AbsoluteSeek(std::uint64_t position) = 0;

    // Reads without copying and without moving the position. `bytes` is set to the byte at the
    // position. The result is the number of bytes available from there on, or 0 at the end and on
    // errors. `back` is set to the number available backwards. Both counts include the byte at the
    // position. The pointer is valid until the next read or Close().
    virtual unsigned int GetBuffer(const unsigned char*& bytes, unsigned int* back = nullptr) = 0;

    // A new reader of the same file, at its start.
    virtual glo::AutoPtr<FileIntf_t> CloneForRead() const = 0;

    virtual bool IsOpen() const { return true; }
    virtual void Close() {}
};

// The path of a name in a folder.
std::wstring JoinedPath(const std::wstring& name, const std::wstring& folder);

// A file on the disk.
class File_t : public FileIntf_t {
public:
    File_t() = default;
    explicit File_t(const std::wstring& path, OpenFor_t mode = OpenForRead,
                    ShareMode_t share = ShareRead);
    File_t(const std::wstring& name, const std::wstring& folder, OpenFor_t mode,
           ShareMode_t share = ShareRead);
    File_t(const File_t& other);  // reads the same file

    // Closes what was open.
    void Open(const std::wstring& path, OpenFor_t mode, ShareMode_t share = ShareRead);

    // Throws when the last bytes could not be written; the file is closed all the same. Call it
    // after writing: the destructor closes too, but can't report errors.
    void Close() override;
    bool IsOpen() const override { return mFile.IsOpen(); }
    // From now on the system gets each write at once. For a file that was just opened.
    void WriteUnbuffered() { mFile.WriteUnbuffered(); }
    // From now on the system gets each write at once, and each waits until the one before it is on
    // the medium. For slow media.
    void WriteThrough() { mFile.WriteThrough(); }
    // Returns when all that was ever written through this object is on the medium, or throws.
    void Sync();

    const std::wstring& Name() const { return mPath; }  // the full path; empty when closed

    std::uint64_t Size() const override;
    std::uint64_t Read(void* destination, std::uint64_t count) override;
    std::uint64_t ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) override;
    void Write(const void* source, std::uint64_t count) override;
    std::uint64_t CurrentPosition() const override;
    std::uint64_t RelativeSeek(std::int64_t distance) override;
    std::uint64_t AbsoluteSeek(std::uint64_t position) override;  // may lie beyond the end
    unsigned int GetBuffer(const unsigned char*& bytes, unsigned int* back = nullptr) override;
    glo::AutoPtr<FileIntf_t> CloneForRead() const override;

private:
    static constexpr unsigned int cWindowSize = 512;

    void CheckOpen() const;
    void FillWindow(std::uint64_t start);

    plat::fs::File mFile;
    std::wstring mPath;
    unsigned char mWindow[cWindowSize];  // the memory that GetBuffer() points into
    unsigned int mWindowSize = 0;
    std::uint64_t mWindowStart = 0;
};

}  // namespace fil
