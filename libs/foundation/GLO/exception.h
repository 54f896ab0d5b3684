#pragma once

#include "base/except.h"

namespace win {
class DebugServer_t;
}

// The errors that all libraries share. A library that needs one of its own derives it from
// glo::Exception_t or, better, from the closest of these.
namespace glo {

class Exception_t : public base::except::Exception_t {
public:
    using base::except::Exception_t::Exception_t;
    // Writes itself to the given log too.
    Exception_t(win::DebugServer_t& log, const char* sourceFile, unsigned short line,
                const std::wstring& reason, const std::string& subId = {},
                bool recordStack = false);
};

// Ends an operation that the user cancelled. Not a failure.
class Terminate_t : public Exception_t {
public:
    Terminate_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
};

// A failed exchange with a device or another computer.
class CommunicationsError_t : public Exception_t {
public:
    CommunicationsError_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : Exception_t(sourceFile, line, reason) {}
    CommunicationsError_t(win::DebugServer_t& log, const char* sourceFile, unsigned short line,
                          const std::wstring& reason)
        : Exception_t(log, sourceFile, line, reason) {}
};

class Timeout_t : public CommunicationsError_t {
public:
    Timeout_t(const char* sourceFile, unsigned short line)
        : CommunicationsError_t(sourceFile, line, std::wstring()) {}
    Timeout_t(win::DebugServer_t& log, const char* sourceFile, unsigned short line)
        : CommunicationsError_t(log, sourceFile, line, std::wstring()) {}
};

class WindowDoesNotExist_t : public Exception_t {
public:
    WindowDoesNotExist_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
};

// A singleton was used after it was destroyed.
class DefunctSingleton_t : public Exception_t {
public:
    DefunctSingleton_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
};

class LocaleDoesNotExist_t : public Exception_t {
public:
    LocaleDoesNotExist_t(const char* sourceFile, unsigned short line, const std::string& locale)
        : Exception_t(sourceFile, line, locale) {}
};

// Leaves a worker thread whose failure the user has already seen. A `catch (...)` must rethrow it.
class ExitThread_t {
public:
    virtual ~ExitThread_t() = default;
};

}  // namespace glo
