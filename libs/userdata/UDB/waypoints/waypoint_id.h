#pragma once

#include <compare>
#include <string>

#include "DOC/fwd.h"
#include "UDB/values/key.h"
#include "UDB/waypoints/waypoint_type.h"

namespace udb {

struct Waypoint100to143_t;
struct WaypointId100to143_t;

// The key of a waypoint. Keys are ordered and equal by their names alone, whatever the case, so a
// database never holds two waypoints of one name.
class WaypointId_t : public Key_t {
public:
    WaypointId_t() = default;
    WaypointId_t(const Name_t& name, WaypointType_t type, bool isReadOnly = false)
        : mName(name), mType(type), mIsReadOnly(isReadOnly) {}
    WaypointId_t(const WaypointId100to143_t& oldKey, const Waypoint100to143_t& old);

    const Name_t& Name() const override { return mName; }
    void Name(const Name_t& name) { mName = name; }
    std::wstring String() const override { return L"Waypoint: " + mName.Str(); }

    WaypointType_t Type() const { return mType; }
    void Type(WaypointType_t type) { mType = type; }

    // The database does not erase such a waypoint. Not stored: reading leaves it as it is.
    bool IsReadOnly() const { return mIsReadOnly; }
    void IsReadOnly(bool isReadOnly) { mIsReadOnly = isReadOnly; }

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    friend std::weak_ordering operator<=>(const WaypointId_t& a, const WaypointId_t& b) {
        return a.mName.Compare(b.mName);
    }
    friend bool operator==(const WaypointId_t& a, const WaypointId_t& b) { return (a <=> b) == 0; }

private:
    Name_t mName;
    WaypointType_t mType;
    bool mIsReadOnly = false;
};

// Another key for a waypoint whose own is taken: "Campsite" with 12 in 8 characters is "Campsi12".
// The number is never cut.
WaypointId_t NumberedWptKey(const WaypointId_t& key, int number, unsigned int maxLength);

}  // namespace udb
