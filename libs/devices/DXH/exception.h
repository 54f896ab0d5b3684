#pragma once

#include "GLO/exception.h"

// The errors of the device layer.
namespace dxh {

class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : glo::Exception_t(sourceFile, line, reason) {}
};

// A device did not do what it was asked.
class DeviceException_t : public glo::CommunicationsError_t {
public:
    using glo::CommunicationsError_t::CommunicationsError_t;
};

// A file on a device could not be read, written, renamed or removed.
class CommunicationsError_t : public DeviceException_t {
public:
    // The code of a file that does not fit. The reason is then the message for the user.
    static constexpr unsigned int gcDeviceFull = 1;
    // The code of a file that may not be written. The reason is then the message for the user.
    static constexpr unsigned int gcWriteProtected = 2;
    // The code of a file which the device has, but can't give to anybody: it is too large.
    static constexpr unsigned int gcTooLarge = 3;

    CommunicationsError_t(const char* sourceFile, unsigned short line, const std::wstring& reason,
                          unsigned int code = 0)
        : DeviceException_t(sourceFile, line, reason), mCode(code) {}
    unsigned int Code() const { return mCode; }

private:
    unsigned int mCode;
};

class FileNotFound_t : public DeviceException_t {
public:
    FileNotFound_t(const char* sourceFile, unsigned short line)
        : DeviceException_t(sourceFile, line, std::wstring()) {}
};

// A device did not take a part of an update.
class RegionTranferFailure_t : public glo::CommunicationsError_t {
public:
    RegionTranferFailure_t(const char* sourceFile, unsigned short line)
        : CommunicationsError_t(sourceFile, line, std::wstring()) {}
};

// A map image on a device is damaged.
class BadStream_t : public DeviceException_t {
public:
    BadStream_t(const char* sourceFile, unsigned short line)
        : DeviceException_t(sourceFile, line, std::wstring()) {}
};

}  // namespace dxh
