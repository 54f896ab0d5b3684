#pragma once

#include "GLO/exception.h"

// The errors of a conversation with a device. A time that ran out is glo::Timeout_t.
namespace iol {

class Frame_t;

class Exception_t : public glo::CommunicationsError_t {
public:
    Exception_t(const char* sourceFile, unsigned short line)
        : CommunicationsError_t(sourceFile, line, std::wstring()) {}

protected:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : CommunicationsError_t(sourceFile, line, reason) {}
};

// The bytes of a frame do not make the packet that it is said to be. The reason shows them.
class BadFrame_t : public Exception_t {
public:
    BadFrame_t(const Frame_t& frame, const char* sourceFile, unsigned short line);
};

// A transfer ended before its time.
class Abort_t : public Exception_t {
public:
    enum class Cause_t : int {
        NoData = 0,    // what was to be sent could not be read
        ByDevice = 1,  // the device stopped it on the way
        Refused = 2,   // the device did not want it
    };

    Abort_t(const char* sourceFile, unsigned short line, Cause_t cause)
        : Exception_t(sourceFile, line), mCause(cause) {}

    Cause_t Cause() const { return mCause; }

private:
    Cause_t mCause;
};

}  // namespace iol
