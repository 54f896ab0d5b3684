#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "BIN/fstream.h"
#include "FIL/file.h"
#include "JNX/exception.h"

// A JNX file while it is open. Constructors throw FileOpenException_t.
namespace jnx {

class FileReader_t {
public:
    explicit FileReader_t(const std::wstring& path);

    bin::ifstream& Stream() { return mStream; }
    const std::wstring& Path() const { return mPath; }
    std::uint32_t Version() const { return mVersion; }  // known once the header is read
    void Version(std::uint32_t version) { mVersion = version; }

    // Throws InvalidFileException_t unless this holds and all reading so far went well.
    void Require(bool holds = true, const std::wstring& reason = {}) const;

private:
    std::wstring mPath;
    bin::ifstream mStream;
    std::uint32_t mVersion = 0;
};

// Holds nothing back: when a call returns, the system has the bytes, so they reach the file in the
// order of the calls. A failure is FileWriteException_t.
class FileWriter_t {
public:
    enum class Mode_t { New, Update };

    FileWriter_t(const std::wstring& path, Mode_t mode);

    std::uint64_t Size() const { return mFile.Size(); }
    void WriteAt(std::uint64_t position, std::span<const char> bytes);  // may lie beyond the end
    void Append(std::span<const char> bytes) { WriteAt(Size(), bytes); }
    // Appends a file from that position on. Throws FileOpenException_t when it can't be read.
    void AppendFile(const std::wstring& path, std::uint64_t from = 0);
    void Close();

private:
    std::wstring mPath;
    fil::File_t mFile;
};

// An offset, size or count as it is stored. Throws base::except::OutOfRange_t from 4 GB on.
std::uint32_t Stored(std::uint64_t number);

}  // namespace jnx
