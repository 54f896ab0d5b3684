#pragma once

#include <cstdint>
#include <string>

#include "GLO/exception.h"

namespace udb {

class Key_t;

// A file of the user's data is cut short or damaged.
class BadStream_t : public glo::Exception_t {
public:
    BadStream_t(const char* sourceFile, unsigned short line);
};

// A key that must be new is taken.
class KeyExists_t : public glo::Exception_t {
public:
    KeyExists_t(const Key_t& key, const char* sourceFile, unsigned short line);
    // For the numbers that visits and vehicles are filed under.
    KeyExists_t(std::int64_t key, const char* sourceFile, unsigned short line);
};

// Nothing is filed under a key. The text names it, as Key_t::String() does.
class KeyNotFound_t : public glo::Exception_t {
public:
    KeyNotFound_t(const std::wstring& key, const char* sourceFile, unsigned short line);
};

// A route without via points was to be stored.
class InvalidRoute_t : public glo::Exception_t {
public:
    InvalidRoute_t(const Key_t& key, const char* sourceFile, unsigned short line);
};

// A file that belongs to a record could not be copied.
class FileCopyFailed_t : public glo::Exception_t {
public:
    FileCopyFailed_t(const std::wstring& path, const char* sourceFile, unsigned short line);
};

// A ground overlay does not say where its picture is.
class InvalidOverlay_t : public glo::Exception_t {
public:
    InvalidOverlay_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : Exception_t(sourceFile, line, reason) {}
};

}  // namespace udb
