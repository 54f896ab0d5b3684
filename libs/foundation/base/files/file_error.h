#pragma once

#include "base/except.h"

// What can go wrong with files. Each error is built with the place of the throw and the path.
namespace base::file {

// The reason ends with a line that shows the path. The debug log does not get that line: users send
// their logs around, and paths tell much about a person.
class Exception_t : public except::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& path);
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason,
                const std::wstring& path);

    const std::wstring& Path() const { return mPath; }

private:
    std::wstring mPath;
};

// Also stands for every other cause that kept a file from being opened.
class FileNotFoundError_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

class FilePermissionError_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The volume is read-only.
class FileWriteProtectError_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

class BadFilePosition_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

}  // namespace base::file
