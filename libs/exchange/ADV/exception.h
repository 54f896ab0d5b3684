/*
 * Defines the errors of adventure files and of the manager's ids, all of them glo::Exception_t
 * with the source file and line of the throw.
 */
#pragma once

#include <string>

#include "GLO/exception.h"

namespace adv {

// After the file and line come what the error is about and then the reason, the order in which
// Reporting in files.cpp passes them.
class FailedRead_t : public glo::Exception_t {
public:
    FailedRead_t(const char* sourceFile, unsigned short line, const std::wstring& path,
                 const std::wstring& reason = {});
};

class FailedWrite_t : public glo::Exception_t {
public:
    FailedWrite_t(const char* sourceFile, unsigned short line, const std::string& id,
                  const std::wstring& path, const std::wstring& reason = {});
};

class CannotRemoveMainTrack_t : public glo::Exception_t {
public:
    CannotRemoveMainTrack_t(const char* sourceFile, unsigned short line,
                            const std::wstring& reason = {})
        : Exception_t(sourceFile, line, reason) {}
};

// The manager has an adventure of that id already.
class KeyExists_t : public glo::Exception_t {
public:
    KeyExists_t(const char* sourceFile, unsigned short line, const std::string& id)
        : Exception_t(sourceFile, line, id + " already exists.") {}
};

// Not related to udb::KeyNotFound_t, so a handler for a missing database record does not catch it.
class KeyNotFound_t : public glo::Exception_t {
public:
    KeyNotFound_t(const char* sourceFile, unsigned short line, const std::string& id)
        : Exception_t(sourceFile, line, id + " does not exist.") {}
};

}  // namespace adv
