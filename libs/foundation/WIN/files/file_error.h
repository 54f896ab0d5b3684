#pragma once

#include "base/files/file_error.h"

namespace win {

// A file or folder could not be made, changed or removed.
class FileError_t : public base::file::Exception_t {
public:
    FileError_t(const char* sourceFile, unsigned short line, const std::wstring& path)
        : Exception_t(sourceFile, line, path) {}
};

}  // namespace win
