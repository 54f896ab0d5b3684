#pragma once

#include "GLO/exception.h"

namespace thr {

// A call to an object of another thread that could not be made or answered.
class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason = {})
        : glo::Exception_t(sourceFile, line, reason) {}
};

// More was popped from a stack than it holds.
class BadStackException_t : public Exception_t {
public:
    BadStackException_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line) {}
};

// Thrown on the thread of an object, it ends the object's run loop.
class AbortThread_t : public Exception_t {
public:
    AbortThread_t(const char* sourceFile, unsigned short line) : Exception_t(sourceFile, line) {}
};

// Writes the current exception to the console. For a `catch (...)` with no caller to report to.
void LogCaughtException(const char* sourceFile, unsigned short line);

}  // namespace thr
