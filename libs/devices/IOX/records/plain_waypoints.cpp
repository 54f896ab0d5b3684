/*
 * Converts waypoints between the user's data and the records D100, D105 and D106, and does the
 * same for a proximity distance. AcceptUdbWaypoint fills members that Write sends, and Read fills
 * those that ProduceUdbWaypoint hands on. D106 wraps the record of D105, with a class and subclass
 * before it and a link ident after it. A received class is looked up in a table, but sending uses
 * just two codes, one for map features and one for other waypoints.
 */
#include "IOX/records/plain_waypoints.h"

#include <algorithm>

#include "IOX/waypoint_types.h"

namespace iox {

namespace {

using Type_t = udb::WaypointType_t;

constexpr std::uint8_t cUserClass = 0;
constexpr std::uint8_t cAnyFeatureClass = 0xFF;

struct Class106_t {
    std::uint8_t code;
    Type_t::Type_t type;
    std::uint16_t featureClass = 0;
};

// Several codes share a type, such as 0x81, 0x82 and 0x91 for MapPoint, so the table is searched
// by code only. A row without a third number has feature class 0.
constexpr Class106_t cClasses106[] = {
    {cUserClass, Type_t::User}, {0x81, Type_t::MapPoint},   {0x82, Type_t::MapPoint, 41},
    {0x83, Type_t::MapArea},    {0x90, Type_t::MapAddress}, {0x91, Type_t::MapPoint, 32},
    {0x92, Type_t::MapAddress}, {0x93, Type_t::MapLine},    {0x94, Type_t::MapIntersection},
};

const Class106_t* FindClass106(std::uint8_t code) {
    const auto* const row = std::ranges::find(cClasses106, code, &Class106_t::code);
    return row == std::end(cClasses106) ? nullptr : row;
}

}  // namespace

void ProximityField_t::Accept(const udb::WaypointId_t&, const udb::Waypoint_t& waypoint) {
    const auto& proximity = waypoint.Proximity();
    // An unknown distance is sent as 0.
    mDistance = proximity.IsKnown() ? static_cast<float>(proximity.GetValue()) : 0;
}

void ProximityField_t::Produce(udb::WaypointId_t&, udb::Waypoint_t& waypoint) const {
    if (!std::isnan(mDistance)) {
        waypoint.Proximity(static_cast<double>(mDistance));
    }
}

// ----- D100.

void D100Wpt_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    Waypoint_t::AcceptUdbWaypoint(key, waypoint);
    mIdent = Ident(key.Name().Str());
    mComment.text = waypoint.Description();
}

void D100Wpt_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                   udb::Waypoint_t& waypoint) const {
    Waypoint_t::ProduceUdbWaypoint(ident, key, waypoint);
    ident = TextForUnit(mIdent.text);
    waypoint.Description(mComment.text);
}

std::wstring D100Wpt_t::NameOnUnit(const std::wstring& name, std::size_t freeBytes) const {
    // Starts from the same ident that AcceptUdbWaypoint stores, so spaces that have to go are
    // removed before the cut to freeBytes.
    return Ident(name).Cut(freeBytes);
}

IdentFixedIoString_t D100Wpt_t::Ident(const std::wstring& name) const {
    IdentFixedIoString_t ident(gcIdentWidth, name);
    if (!KeepsSpaces()) {
        ident.RemoveSpaces();
    }
    return ident;
}

void D100Wpt_t::Read(iol::FrameStream_t& in) {
    // ReadFields needs a variable for these four bytes although their value is dropped. Write puts
    // 0 in their place.
    std::uint32_t unused = 0;
    ReadFields(in, mIdent, mPosition, unused, mComment);
    // Gives a received ident the form that Ident gives to one that is sent.
    if (!KeepsSpaces()) {
        mIdent.RemoveSpaces();
    }
}

void D100Wpt_t::Write(iol::FrameStream_t& out) const {
    constexpr std::uint32_t cUnused = 0;
    WriteFields(out, mIdent, mPosition, cUnused, mComment);
}

// ----- D105 and D106.

void D105Wpt_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    Waypoint_t::AcceptUdbWaypoint(key, waypoint);
    mSymbol = Smbl102_t(waypoint.Symbol());
    mIdent.text = key.Name().Str();
}

void D105Wpt_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                   udb::Waypoint_t& waypoint) const {
    Waypoint_t::ProduceUdbWaypoint(ident, key, waypoint);
    waypoint.Symbol(mSymbol.Value());
    ident = TextForUnit(mIdent.text);
}

void D106Wpt_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    D105Wpt_t::AcceptUdbWaypoint(key, waypoint);
    mClass = IsMapFeature(key.Type()) ? cAnyFeatureClass : cUserClass;
}

void D106Wpt_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                   udb::Waypoint_t& waypoint) const {
    D105Wpt_t::ProduceUdbWaypoint(ident, key, waypoint);
    // A code without a row leaves the type and the feature class untouched. 0x82 gives MapPoint
    // with feature class 41.
    if (const Class106_t* const row = FindClass106(mClass)) {
        key.Type(row->type);
        waypoint.FeatureClass(row->featureClass);
    }
}

void D106Wpt_t::Read(iol::FrameStream_t& in) {
    ReadFields(in, mClass, mSubclass);
    if (!FindClass106(mClass)) {
        in.setstate(bin::ios::failbit);
    }
    D105Wpt_t::Read(in);
    in >> mLinkIdent;
}

void D106Wpt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mClass, mSubclass);
    D105Wpt_t::Write(out);
    out << mLinkIdent;
}

// Accepts mcNoKind and 0xA0 to 0xA7, so 0xA8 fails the stream. The bytes are stored even then, so
// the caller has to go by the stream's state.
void D106Wpt_t::Subclass_t::Read(bin::istream& in) {
    constexpr std::uint8_t cFirstKind = 0xA0;
    constexpr std::uint8_t cLastKind = 0xA7;
    ReadFields(in, first, second, kind, fourth, fifth);
    if (kind != mcNoKind && (kind < cFirstKind || kind > cLastKind)) {
        in.setstate(bin::ios::failbit);
    }
}

}  // namespace iox
