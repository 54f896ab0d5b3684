#pragma once

#include <compare>
#include <string>

#include "DOC/fwd.h"

namespace udb {

// Where a waypoint comes from: the user made it, or it is a place of a device's or a map's own.
class WaypointType_t {
public:
    enum Type_t : int {
        User = 0,
        // 1 to 13 are the waypoint classes of devices.
        Airport = 1,
        DeviceClass2 = 2,
        DeviceClass3 = 3,
        DeviceClass4 = 4,
        DeviceClass5 = 5,
        DeviceClass6 = 6,
        DeviceClass7 = 7,
        MapPoint = 8,
        MapArea = 9,
        MapIntersection = 10,
        MapAddress = 11,
        MapLine = 12,
        DeviceClass13 = 13,
        Photo = 14,
        Annotation = 15,
        Video = 16,
        Geocache = 17,
        Other = 18,      // only carried along
        OtherUser = 19,  // likewise
        Adventure = 20,  // its start or its end
        Last = Adventure
    };

    WaypointType_t(Type_t type = User) : mType(type) {}

    Type_t Type() const { return mType; }
    bool IsUser() const;
    // A database keeps such a waypoint only for the routes that pass it.
    bool IsRouteOnly() const { return mType >= Airport && mType <= DeviceClass13; }
    // The type's name in the user's language. Throws base::except::OutOfRange_t from Photo on:
    // those have no text.
    const std::wstring& String() const;

    bool Equals(const WaypointType_t& other) const { return *this == other; }
    bool LessThan(const WaypointType_t& other) const { return *this < other; }
    friend auto operator<=>(const WaypointType_t&, const WaypointType_t&) = default;

    // Stored in 32 bits. A number that is no type fails the stream. A type that is newer than the
    // document's version is written as User.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    Type_t mType;
};

}  // namespace udb
