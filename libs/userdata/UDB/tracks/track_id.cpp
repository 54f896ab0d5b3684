/*
 * Stores the type and key of a track and makes numbered keys. Reading builds a separate value
 * first and hands it to Deliver() with its target. A key's type is in the stream only from
 * cFirstVersionWithType on, so reader and writer test the version alike.
 */
#include "UDB/tracks/track_id.h"

#include "UDB/impl/stored_form.h"
#include "UDB/waypoints/waypoint_type.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithType = 165;

}  // namespace

// The two types share the texts of the first two types of waypoints.
const std::wstring& TrackType_t::String() const {
    if (mType != User && mType != Other) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return WaypointType_t(IsUser() ? WaypointType_t::User : WaypointType_t::Airport).String();
}

void TrackType_t::Read(doc::Input_t& in) {
    in.Deliver(ReadEnumeration(in, Other), mType);
}

void TrackType_t::Write(doc::Output_t& out) const {
    out << static_cast<int>(mType);
}

void TrackId_t::Read(doc::Input_t& in) {
    // An older stream holds no type, so the key becomes User; the read-only flag is carried over
    // from this key.
    TrackId_t read(Name_t(), TrackType_t::User, mIsReadOnly);
    in >> read.mName;
    if (in.DataVersion() >= cFirstVersionWithType) {
        in >> read.mType;
    }
    in.Deliver(std::move(read), *this);
}

void TrackId_t::Write(doc::Output_t& out) const {
    out << mName;
    if (out.DataVersion() >= cFirstVersionWithType) {
        out << mType;
    }
}

TrackId_t NumberedTrkKey(const TrackId_t& key, int number) {
    constexpr std::size_t cLeastDigits = 3;
    std::wstring digits = std::to_wstring(number);
    // 7 becomes "007", while 1234 keeps its four digits.
    if (digits.size() < cLeastDigits) {
        digits.insert(0, cLeastDigits - digits.size(), L'0');
    }
    return {Name_t(key.Name().Str() + L" " + digits), key.Type(), key.IsReadOnly()};
}

}  // namespace udb
