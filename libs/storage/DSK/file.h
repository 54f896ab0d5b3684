#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "FIL/file.h"
#include "GLO/smart_ptr.h"

namespace dsk {

class Directory_t;
class Disk_t;
class FileBuffer_t;
using DirectoryPtr_t = Directory_t;

// A file in a disk image. Failures are the errors of FIL/error.h and DSK/error.h, and whatever the
// storage throws.
//
// The object is bound to an entry of a directory from construction or Open() until Close(). A file
// has several readers or one writer; whoever comes too many gets fil::FileIsOpen_t. Unlike
// fil::File_t:
// - A read that would pass the end takes nothing and throws fil::BadFilePosition_t. So does a seek.
// - Opening for writing does not cut the file, and neither does copying into it. To replace a file,
//   write and then call Truncate().
// - A file that stays empty is gone when the image is opened again.
class File_t : public fil::FileIntf_t {
public:
    enum OpenMode_t { ReadMode = 0, WriteMode = 1, AppendMode = 2 };

    File_t();
    // Like Open(). The file keeps `disk` alive; without one, the caller sees to that.
    File_t(const std::wstring& name, const DirectoryPtr_t& directory, OpenMode_t mode);
    File_t(const std::wstring& name, const DirectoryPtr_t& directory, OpenMode_t mode,
           const glo::SmartPtr_t<Disk_t>& disk);
    File_t(const File_t& reader);  // another reader, at the start
    ~File_t() override;            // closes; an error comes up again in Disk_t::Commit()

    // The name as a directory keeps it: up to 8 characters, and up to 3 behind the first ".", which
    // goes if nothing follows it. Letter case stays and matters. Throws fil::BadFileName_t.
    static std::wstring Make8Dot3(const std::wstring& name);

    // A missing file is created, or else fil::FileNotFound_t in ReadMode. A new name must be ASCII
    // without blanks and control characters. A read-only file and a directory can only be read:
    // fil::BadFile_t.
    void Open(const std::wstring& name, const DirectoryPtr_t& directory, OpenMode_t mode);
    void Open(OpenMode_t mode);  // the entry that it is bound to

    // Stores a new size in the directory, which may be full: DiskFull_t, RootDirFull_t. The file is
    // closed all the same.
    void Close() override;
    bool IsOpen() const override { return mIsOpen; }

    // Throws fil::FileNotOpen_t for a file that is not bound.
    const std::wstring& Name() const;
    std::uint64_t Size() const override;
    bool IsReadOnly() const;
    bool IsDirectory() const;
    bool IsStored() const;  // false when the image was cut short before the file's end

    // Throws fil::FileNotOpen_t for a file that is not open.
    OpenMode_t OpenMode() const;
    std::uint64_t CurrentPosition() const override;
    bool EndOfFile() const;
    std::uint64_t RelativeSeek(std::int64_t distance) override;
    std::uint64_t AbsoluteSeek(std::uint64_t position) override;
    std::uint64_t Read(void* destination, std::uint64_t count) override;
    std::uint64_t ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) override;

    // The file must be open for writing or appending; one that is only bound or a reader throws
    // fil::BadFile_t. What does not fit (DiskFull_t) leaves the file as it was.
    void Write(const void* source, std::uint64_t count) override;
    void Truncate();  // at the position
    // Copies from start to start; the position is then behind the copy. A source that is only bound
    // is opened meanwhile.
    void CopyFrom(File_t& source);

    // Shows the 512 aligned bytes around the position; nothing to a writer. Of the errors on the
    // way only fil::MediaUnavailable_t and a failed write of the storage are thrown.
    unsigned int GetBuffer(const unsigned char*& bytes, unsigned int* back = nullptr) override;
    glo::AutoPtr<fil::FileIntf_t> CloneForRead() const override;  // of a reader

private:
    friend class DirIterator_t;
    friend void CopyDskFile(const std::wstring& from, File_t& to);

    static constexpr unsigned int cWindowSize = 512;

    FileBuffer_t& BoundBuffer() const;
    FileBuffer_t& OpenBuffer() const;
    FileBuffer_t& WritableBuffer() const;
    void PrepareToReceive(std::uint64_t size);
    bool LoadWindow(std::uint64_t start, std::uint64_t length);

    glo::SmartPtr_t<Disk_t> mDisk;
    FileBuffer_t* mBuffer = nullptr;
    bool mIsOpen = false;
    OpenMode_t mMode = ReadMode;
    std::uint64_t mPosition = 0;
    std::optional<std::uint64_t> mWindowStart;
    std::array<unsigned char, cWindowSize> mWindow;  // what GetBuffer() shows
};

// Copies a whole host file into an open file of an image, which keeps a longer tail, or the other
// way. Trouble with the host file is a base::file::Exception_t.
void CopyDskFile(const std::wstring& from, File_t& to);
void CopyDskFile(File_t& from, const std::wstring& to);

}  // namespace dsk
