/*
 * Stores the key of a waypoint as its name and type, and derives numbered keys.
 */
#include "UDB/waypoints/waypoint_id.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/doc_info.h"

namespace udb {

void WaypointId_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcOldestRecordVersion);
    // Takes over the flag, which is not stored, as the delivered key replaces this one whole.
    WaypointId_t read(Name_t(), WaypointType_t(), mIsReadOnly);
    in >> read.mName >> read.mType;
    in.Deliver(std::move(read), *this);
}

void WaypointId_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcOldestRecordVersion);
    out << mName << mType;
}

WaypointId_t NumberedWptKey(const WaypointId_t& key, int number, unsigned int maxLength) {
    const std::wstring digits = std::to_wstring(number);
    // Guards the unsigned subtraction: with "12" and a maxLength of 1, no room is left for the
    // name.
    const std::size_t room = maxLength > digits.size() ? maxLength - digits.size() : 0;
    return {Name_t(key.Name().Str().substr(0, room) + digits), key.Type(), key.IsReadOnly()};
}

}  // namespace udb
