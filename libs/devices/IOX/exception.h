#pragma once

#include <string>

#include "GLO/exception.h"

// The errors of the transfers of user data. Those of the link are in IOL and IOA.
namespace iox {

// A record was read, but can't become user data: its latitude lies beyond a pole.
class InvalidUserData_t : public glo::Exception_t {
public:
    enum class DataType_t : int { Waypoint = 0, Route = 1, Track = 2, TrackLog = 3 };

    InvalidUserData_t(const char* sourceFile, unsigned short line, DataType_t type,
                      const std::string& name = {})
        : Exception_t(sourceFile, line, std::wstring()), mType(type), mName(name) {}

    DataType_t DataType() const { return mType; }
    const std::string& Name() const { return mName; }  // as the unit sent it; may be empty

private:
    DataType_t mType;
    std::string mName;
};

// The unit does not give this waypoint away.
class WaypointLocked_t : public glo::Exception_t {
public:
    WaypointLocked_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
};

// A trackpoint was recorded without a position, as fitness units do indoors.
class TrackPositionUnknown_t : public glo::Exception_t {
public:
    TrackPositionUnknown_t(const char* sourceFile, unsigned short line, bool isNewSegment)
        : Exception_t(sourceFile, line, std::wstring()), mIsNewSegment(isNewSegment) {}

    bool IsNewSegment() const { return mIsNewSegment; }

private:
    bool mIsNewSegment;
};

// There are more records than a transfer can announce, or more routes than their headers can
// number. None of them has been sent.
class SendLimitExceeded_t : public glo::Exception_t {
public:
    SendLimitExceeded_t(const char* sourceFile, unsigned short line, const std::wstring& message)
        : Exception_t(sourceFile, line, message), mMessage(message) {}

    const std::wstring& Message() const { return mMessage; }  // for the user

private:
    std::wstring mMessage;
};

}  // namespace iox
