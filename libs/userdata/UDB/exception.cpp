/*
 * Builds the texts of the exceptions, which the base class receives together with the place in the
 * source. Where there is a key or a path, the text begins with it.
 */
#include "UDB/exception.h"

#include "UDB/values/key.h"

namespace udb {

// There is no text here: the type and the place in the source are all that a handler gets.
BadStream_t::BadStream_t(const char* sourceFile, unsigned short line)
    : Exception_t(sourceFile, line, std::wstring()) {}

KeyExists_t::KeyExists_t(const Key_t& key, const char* sourceFile, unsigned short line)
    : Exception_t(sourceFile, line, key.String() + L" already exists.") {}

// The number stays out of the text.
KeyExists_t::KeyExists_t(std::int64_t /*key*/, const char* sourceFile, unsigned short line)
    : Exception_t(sourceFile, line, L"key already exists.") {}

KeyNotFound_t::KeyNotFound_t(const std::wstring& key, const char* sourceFile, unsigned short line)
    : Exception_t(sourceFile, line, key + L" does not exist.") {}

InvalidRoute_t::InvalidRoute_t(const Key_t& key, const char* sourceFile, unsigned short line)
    : Exception_t(sourceFile, line, key.String() + L" is invalid") {}

FileCopyFailed_t::FileCopyFailed_t(const std::wstring& path, const char* sourceFile,
                                   unsigned short line)
    : Exception_t(sourceFile, line, path + L" could not be copied.") {}

}  // namespace udb
