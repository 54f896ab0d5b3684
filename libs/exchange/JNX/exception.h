#pragma once

#include <string>

#include "GLO/exception.h"

namespace jnx {

class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason = {})
        : glo::Exception_t(sourceFile, line, reason) {}
};

class FileException_t : public Exception_t {
public:
    FileException_t(const char* sourceFile, unsigned short line, const std::wstring& path,
                    const std::wstring& reason = {})
        : Exception_t(sourceFile, line, reason), mPath(path) {}

    const std::wstring& Path() const { return mPath; }
    void Path(const std::wstring& path) { mPath = path; }

private:
    std::wstring mPath;
};

class FileOpenException_t : public FileException_t {
public:
    using FileException_t::FileException_t;
};

class FileWriteException_t : public FileException_t {
public:
    using FileException_t::FileException_t;
};

class InvalidFileException_t : public FileException_t {
public:
    using FileException_t::FileException_t;
};

// The file is of a version that is newer than this program.
class FutureFileException_t : public InvalidFileException_t {
public:
    using InvalidFileException_t::InvalidFileException_t;
};

}  // namespace jnx
