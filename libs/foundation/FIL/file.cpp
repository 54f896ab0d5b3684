/*
 * Gives a disk file the interface of FileIntf_t and turns the error codes of plat::fs::File into
 * exceptions. Reads, writes and seeks share one position in mFile. GetBuffer offers the bytes at
 * that position from a window in memory, without moving it; Write and Close empty the window, so
 * that it does not show outdated bytes. Except for GetBuffer, which returns 0, operations on a
 * closed file that call CheckOpen throw.
 */
#include "FIL/file.h"

#include <utility>

#include "FIL/error.h"
#include "GLO/text.h"
#include "WIN/encoding.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace fil {

namespace {

[[noreturn]] void ThrowOpenError(const std::error_code& error, const std::wstring& path) {
    const std::wstring reason = L"Reason: " + std::to_wstring(error.value()) + L" ";
    if (error == std::errc::read_only_file_system) {
        throw FileWriteProtectError_t(__FILE__, __LINE__, reason, path);
    }
    if (error == std::errc::permission_denied) {
        throw FilePermissionError_t(__FILE__, __LINE__, reason, path);
    }
    if (error == std::errc::invalid_seek) {
        throw base::file::Exception_t(__FILE__, __LINE__, path);
    }
    // Must precede the general case: OutOfResources_t is a FileNotFound_t too, and only this test
    // lets callers tell a shortage from a missing file.
    if (plat::fs::IsShortage(error)) {
        throw OutOfResources_t(__FILE__, __LINE__, reason, path);
    }
    throw FileNotFound_t(__FILE__, __LINE__, reason, path);
}

}  // namespace

std::wstring JoinedPath(const std::wstring& name, const std::wstring& folder) {
    // Either kind of slash at the end is accepted: "a" in "dir" gives "dir/a", in "dir/" the same,
    // and in an empty folder just "a".
    const bool needsSlash = !folder.empty() && folder.back() != L'/' && folder.back() != L'\\';
    return folder + (needsSlash ? L"/" : L"") + name;
}

File_t::File_t(const std::wstring& path, OpenFor_t mode, ShareMode_t share) {
    Open(path, mode, share);
}

File_t::File_t(const std::wstring& name, const std::wstring& folder, OpenFor_t mode,
               ShareMode_t share)
    : File_t(JoinedPath(name, folder), mode, share) {}

File_t::File_t(const File_t& other) : FileIntf_t() {
    if (other.IsOpen()) {
        // The copy is for reading, whatever the mode of the original, and has its own handle,
        // position and window. A closed original gives a closed copy.
        Open(other.mPath, OpenForRead);
    }
}

void File_t::Open(const std::wstring& path, OpenFor_t mode, ShareMode_t) {
    // Checked before Close(), so a wrong mode leaves the file that was open untouched. The cast
    // below needs both enumerations to have the same values.
    if (mode < OpenForRead || mode > OpenForReadAppend) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    Close();
    const auto error =
        mFile.Open(base::file::SystemPath(path), static_cast<plat::fs::File::Mode>(mode));
    if (error) {
        ThrowOpenError(error, path);
    }
    // Set only on success; after a failed open the path stays empty, as Close() left it.
    mPath = path;
}

void File_t::Close() {
    // Path and window are reset before closing can fail, and the local copy still names the file
    // in the exception.
    const std::wstring path = std::exchange(mPath, {});
    mWindowSize = 0;
    if (mFile.Close()) {
        throw base::file::Exception_t(__FILE__, __LINE__, path);
    }
}

void File_t::Sync() {
    if (mFile.Sync()) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
}

std::uint64_t File_t::Size() const {
    CheckOpen();
    return mFile.Size();
}

std::uint64_t File_t::Read(void* destination, std::uint64_t count) {
    CheckOpen();
    std::uint64_t done = 0;
    if (mFile.Read(destination, count, done)) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
    return done;
}

std::uint64_t File_t::ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) {
    AbsoluteSeek(offset);
    return Read(destination, count);
}

void File_t::Write(const void* source, std::uint64_t count) {
    CheckOpen();
    // Emptied before the write, because even one that fails may have changed bytes that the window
    // holds.
    mWindowSize = 0;
    if (mFile.Write(source, count)) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
}

std::uint64_t File_t::CurrentPosition() const {
    CheckOpen();
    return mFile.Position();
}

std::uint64_t File_t::RelativeSeek(std::int64_t distance) {
    CheckOpen();
    // A negative distance works by unsigned wraparound: from position 10, a distance of -3 adds
    // 2^64 - 3 and gives 7.
    if (mFile.Seek(mFile.Position() + static_cast<std::uint64_t>(distance))) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
    return mFile.Position();
}

std::uint64_t File_t::AbsoluteSeek(std::uint64_t position) {
    CheckOpen();
    // No seek is made when the position is right already, so consecutive calls of ReadAt read
    // straight on.
    if (position != mFile.Position() && mFile.Seek(position)) {
        throw BadFilePosition_t(__FILE__, __LINE__, mPath, position);
    }
    return position;
}

unsigned int File_t::GetBuffer(const unsigned char*& bytes, unsigned int* back) {
    bytes = nullptr;
    try {
        const std::uint64_t position = CurrentPosition();
        // Windows start at multiples of cWindowSize. If that were 4096, position 5000 would give
        // offset 904 in the window that starts at 4096.
        const auto offset = static_cast<unsigned int>(position % cWindowSize);
        if (mWindowSize == 0 || mWindowStart != position - offset) {
            FillWindow(position - offset);
            // Filling the window moved the position to the end of what was read; the caller must
            // find it unchanged.
            AbsoluteSeek(position);
        }
        // The window is short at the end of the file, and the position is at or behind its last
        // byte.
        if (offset >= mWindowSize) {
            return 0;
        }
        // The pointer leads into mWindow, so its bytes hold only until the window is filled again.
        bytes = mWindow + offset;
        if (back != nullptr) {
            *back = offset + 1;
        }
        // Counts from the current byte to the end of the window, so a caller gets at most one
        // window per call.
        return mWindowSize - offset;
    } catch (const base::except::Exception_t&) {
        // An error looks the same as the end of the file here: no bytes and a null pointer.
        return 0;
    }
}

glo::AutoPtr<FileIntf_t> File_t::CloneForRead() const {
    return glo::AutoPtr<FileIntf_t>(new File_t(*this));
}

void File_t::FillWindow(std::uint64_t start) {
    // If the read throws, the window stays empty; otherwise half-replaced bytes would still count
    // as those of the old start.
    mWindowSize = 0;
    mWindowSize = static_cast<unsigned int>(ReadAt(start, mWindow, cWindowSize));
    mWindowStart = start;
}

void File_t::CheckOpen() const {
    if (!IsOpen()) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
}

}  // namespace fil
