#include "JNX/file_access.h"

#include <utility>
#include <vector>

#include "WIN/encoding.h"
#include "base/files/file_error.h"

namespace jnx {

namespace {

constexpr std::uint64_t cBlockSize = 64 * 1024;

// Turns what files throw into one of our errors.
template <typename Error, typename Function>
auto Reporting(const std::wstring& path, Function function) {
    try {
        return function();
    } catch (const base::file::Exception_t&) {
        throw Error(__FILE__, __LINE__, path);
    }
}

}  // namespace

FileReader_t::FileReader_t(const std::wstring& path) : mPath(path), mStream(path) {
    if (mStream.fail()) {
        throw FileOpenException_t(__FILE__, __LINE__, path);
    }
    mStream.encodingg(win::Utf8Encoding());
}

void FileReader_t::Require(bool holds, const std::wstring& reason) const {
    if (!holds || mStream.fail()) {
        throw InvalidFileException_t(__FILE__, __LINE__, mPath, reason);
    }
}

FileWriter_t::FileWriter_t(const std::wstring& path, Mode_t mode) : mPath(path) {
    Reporting<FileOpenException_t>(path, [&] {
        mFile.Open(path,
                   mode == Mode_t::New ? fil::File_t::OpenForWrite : fil::File_t::OpenForReadWrite);
        mFile.WriteUnbuffered();
    });
}

void FileWriter_t::WriteAt(std::uint64_t position, std::span<const char> bytes) {
    Reporting<FileWriteException_t>(mPath, [&] {
        mFile.AbsoluteSeek(position);
        mFile.Write(bytes.data(), bytes.size());
    });
}

void FileWriter_t::AppendFile(const std::wstring& path, std::uint64_t from) {
    Reporting<FileOpenException_t>(path, [&] {
        fil::File_t source(path);
        source.AbsoluteSeek(from);
        std::vector<char> block(std::min(source.Size(), cBlockSize));
        while (const std::uint64_t count = source.Read(block.data(), block.size())) {
            Append({block.data(), count});
        }
    });
}

void FileWriter_t::Close() {
    Reporting<FileWriteException_t>(mPath, [&] { mFile.Close(); });
}

std::uint32_t Stored(std::uint64_t number) {
    if (!std::in_range<std::uint32_t>(number)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return static_cast<std::uint32_t>(number);
}

}  // namespace jnx
