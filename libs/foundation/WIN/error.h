#pragma once

#include <cstdint>
#include <string>

#include "GLO/exception.h"

namespace win {

// A system call failed that should always succeed.
class Error_t : public glo::Exception_t {
public:
    Error_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
    // The system's status code is not kept; the place tells which call failed.
    Error_t(const char* sourceFile, unsigned short line, int /*status*/)
        : Error_t(sourceFile, line) {}
};

// A fault of the processor, where the system turns one into an exception. This one does not: it
// ends the process with a crash report.
class StructuredException_t : public glo::Exception_t {
public:
    using Exception_t::Exception_t;
};

// A volume lacks the room for what is to be written.
class InsufficientDiskSpace_t : public glo::Exception_t {
public:
    InsufficientDiskSpace_t(const char* sourceFile, unsigned short line, std::uint64_t bytesNeeded)
        : Exception_t(sourceFile, line, std::wstring()), mBytesNeeded(bytesNeeded) {}
    std::uint64_t BytesNeeded() const { return mBytesNeeded; }

private:
    std::uint64_t mBytesNeeded;
};

}  // namespace win
