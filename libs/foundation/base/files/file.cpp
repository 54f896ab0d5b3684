#include "base/files/file.h"

#include <utility>

#include "base/files/file_error.h"
#include "base/string.h"

namespace base::file {

namespace {

[[noreturn]] void ThrowOpenError(const std::error_code& error, const std::wstring& path) {
    if (error == std::errc::read_only_file_system) {
        throw FileWriteProtectError_t(__FILE__, __LINE__, path);
    }
    if (error == std::errc::permission_denied) {
        throw FilePermissionError_t(__FILE__, __LINE__, path);
    }
    if (error == std::errc::invalid_seek) {
        throw Exception_t(__FILE__, __LINE__, path);
    }
    throw FileNotFoundError_t(__FILE__, __LINE__, path);
}

}  // namespace

File_t::File_t(const std::wstring& path, OpenMode_t mode, ShareMode_t share) {
    Open(path, mode, share);
}

File_t& File_t::operator=(File_t&& other) {
    if (this != &other) {
        Close();
        mFile = std::move(other.mFile);
        mPath = std::move(other.mPath);
    }
    return *this;
}

void File_t::Open(const std::wstring& path, OpenMode_t mode, ShareMode_t) {
    if (mode < ModeRead || mode > ModeAppendUpdate) {
        throw except::Assert_t(__FILE__, __LINE__);
    }
    mPath = path;
    const auto error = mFile.Open(string::WStrToStr(path), static_cast<plat::fs::File::Mode>(mode));
    if (error) {
        ThrowOpenError(error, path);
    }
}

void File_t::Close() {
    const std::wstring path = std::exchange(mPath, {});
    if (mFile.Close()) {
        throw Exception_t(__FILE__, __LINE__, path);
    }
}

std::uint32_t File_t::Read(void* buffer, std::uint32_t count) {
    std::uint64_t done = 0;
    if (mFile.Read(buffer, count, done)) {
        throw Exception_t(__FILE__, __LINE__, mPath);
    }
    return static_cast<std::uint32_t>(done);
}

std::uint32_t File_t::ReadAt(std::uint64_t offset, void* buffer, std::uint32_t count) {
    AbsoluteSeek(offset);
    return Read(buffer, count);
}

void File_t::Write(const void* data, std::uint32_t count) {
    if (mFile.Write(data, count)) {
        throw Exception_t(__FILE__, __LINE__, mPath);
    }
}

std::uint64_t File_t::RelativeSeek(std::int64_t offset) {
    return AbsoluteSeek(CurrentPosition() + static_cast<std::uint64_t>(offset));
}

std::uint64_t File_t::AbsoluteSeek(std::uint64_t offset) {
    if (offset != CurrentPosition() && mFile.Seek(offset)) {
        throw BadFilePosition_t(__FILE__, __LINE__, mPath);
    }
    return offset;
}

void OpenFileStream(std::fstream& stream, const std::wstring& path, std::ios_base::openmode mode) {
    stream.open(string::WStrToStr(path), mode);
}

}  // namespace base::file
