#include "base/files/file_error.h"

namespace base::file {

Exception_t::Exception_t(const char* sourceFile, unsigned short line, const std::wstring& path)
    : Exception_t(sourceFile, line, std::wstring(), path) {}

// The base class writes itself to the debug log, so the path comes only afterwards.
Exception_t::Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason,
                         const std::wstring& path)
    : except::Exception_t(sourceFile, line, reason), mPath(path) {
    AppendToWhat(L"Path: " + path + L"\n");
}

}  // namespace base::file
