/*
 * Moves waypoints between the database and the records of aviation units, including the facility
 * that such a record describes. Accept functions fill the fields from a database waypoint, Write()
 * sends them, Read() fills them from a frame, and Produce functions hand them back to the
 * database. The waypoint's class decides which facility fields count, and ApplyClassRules() blanks
 * the others.
 */
#include "IOX/records/aviation_waypoints.h"

namespace iox {

namespace {

// An airport keeps everything, any other class loses its altitude, and a user waypoint loses the
// four texts too.
void ApplyClassRules(udb::WaypointType_t type, Facility_t& facility) {
    if (type != udb::WaypointType_t::Airport) {
        facility.altitude = 0;
    }
    if (type.IsUser()) {
        facility.name.text = facility.city.text = facility.state.text = facility.country.text = {};
    }
}

}  // namespace

void Facility_t::Accept(const udb::Waypoint_t& waypoint) {
    name.text = waypoint.Address();
    city.text = waypoint.City();
    state.text = waypoint.State();
    country.text = waypoint.Country();
    // The field can't express an unknown altitude, so that is sent as 0.
    altitude =
        waypoint.Altitude().IsKnown() ? LowBits<std::int16_t>(waypoint.Altitude().GetValue()) : 0;
}

void Facility_t::Produce(udb::Waypoint_t& waypoint) const {
    waypoint.Address(name.text);
    waypoint.City(city.text);
    waypoint.State(state.text);
    waypoint.Country(country.text);
    waypoint.Altitude(static_cast<double>(altitude));
}

// ----- D150.

void D150Wpt_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    Waypoint_t::AcceptUdbWaypoint(key, waypoint);
    mIdent.text = key.Name().Str();
    mClass.Accept(key, waypoint);
    mFacility.Accept(waypoint);
    mComment.text = waypoint.Description();
}

void D150Wpt_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                   udb::Waypoint_t& waypoint) const {
    Waypoint_t::ProduceUdbWaypoint(ident, key, waypoint);
    ident = TextForUnit(mIdent.text);
    // The facility goes first because it always sets an altitude, which the class then clears for
    // anything but an airport. In the reverse order, a non-airport would end up with a known
    // altitude of 0.
    mFacility.Produce(waypoint);
    mClass.Produce(key, waypoint);
    waypoint.Description(mComment.text);
}

std::wstring D150Wpt_t::NameOnUnit(const std::wstring& name, std::size_t freeBytes) const {
    // A temporary field of the same width as mIdent does the cutting, so the record itself stays
    // unchanged.
    return IdentFixedIoString_t(gcIdentWidth, name).Cut(freeBytes);
}

void D150Wpt_t::Read(iol::FrameStream_t& in) {
    // The arguments stand in the order of the frame and must match those in Write().
    ReadFields(in, mIdent, mFacility.country, mClass, mPosition, mFacility.altitude, mFacility.city,
               mFacility.state, mFacility.name, mComment);
    if (in.good()) {
        ApplyClassRules(mClass.Value(), mFacility);
    }
}

void D150Wpt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mIdent, mFacility.country, mClass, mPosition, mFacility.altitude,
                mFacility.city, mFacility.state, mFacility.name, mComment);
}

// ----- D151 to D155.

void D151Base_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    D101Base_t::AcceptUdbWaypoint(key, waypoint);
    mFacility.Accept(waypoint);
}

void D151Base_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                    udb::Waypoint_t& waypoint) const {
    D101Base_t::ProduceUdbWaypoint(ident, key, waypoint);
    mFacility.Produce(waypoint);
    // The facility's name only fills a gap; a description that is already there stays.
    if (waypoint.Description().empty()) {
        waypoint.Description(mFacility.name.text);
    }
}

void D151Base_t::Read(iol::FrameStream_t& in) {
    // Read only to step over its byte, so that the fields a derived layout reads next start at the
    // right place.
    std::uint8_t unused = 0;
    D101Base_t::Read(in);
    ReadFields(in, mFacility.name, mFacility.city, mFacility.state, mFacility.altitude,
               mFacility.country, unused);
}

void D151Base_t::Write(iol::FrameStream_t& out) const {
    constexpr std::uint8_t cUnused = 0;
    D101Base_t::Write(out);
    WriteFields(out, mFacility.name, mFacility.city, mFacility.state, mFacility.altitude,
                mFacility.country, cUnused);
}

void D151Base_t::Type(udb::WaypointType_t type) {
    ApplyClassRules(type, mFacility);
}

}  // namespace iox
