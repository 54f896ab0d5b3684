#pragma once

#include "GLO/exception.h"

// The errors of the USB transport. Unlike a time-out, they mean that the session is gone, as it is
// while the unit restarts.
namespace iou {

class Exception_t : public glo::CommunicationsError_t {
public:
    Exception_t(const char* sourceFile, unsigned short line)
        : CommunicationsError_t(sourceFile, line, std::wstring()) {}
};

// The unit can't be opened, is gone, or its transfers fail. Its link is of no more use.
class BadUsbDevice_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The unit needs a newer program. For finders of devices; links don't throw it.
class FutureApi_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

}  // namespace iou
