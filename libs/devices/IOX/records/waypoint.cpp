/*
 * Holds what the waypoint layouts share: the choice of packet id from the transfer, and the
 * conversion of the position to and from the database.
 */
#include "IOX/records/waypoint.h"

#include "IOX/exception.h"
#include "IOX/protocols.h"

namespace iox {

namespace {

constexpr unsigned short cProximityWaypointPacket = 19;
constexpr unsigned short cRoutePointPacket = 30;
constexpr unsigned short cWaypointPacket = 35;

}  // namespace

// Static because the constructor calls it for the argument of Packet_t, before that base exists.
unsigned short Waypoint_t::GetPacketId(const ioa::Protocol_t& transfer) {
    if (transfer == gcA200 || transfer == gcA201) {
        return cRoutePointPacket;
    }
    base::Assert(transfer == gcA100 || transfer == gcA400);
    // After the assertion, what is not A100 can only be A400.
    return transfer == gcA100 ? cWaypointPacket : cProximityWaypointPacket;
}

void Waypoint_t::AcceptUdbWaypoint(const udb::WaypointId_t&, const udb::Waypoint_t& waypoint) {
    mPosition = waypoint.Position();
}

void Waypoint_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                    udb::Waypoint_t& waypoint) const {
    ident.clear();
    key = {};
    waypoint = {};
    // May throw, and by then the name, key and waypoint have already been emptied.
    waypoint.Position(CheckedPosition());
    waypoint.UpdateTimeStamp();
}

void Waypoint_t::ProduceUdbRouteNode(udb::RouteNode_t& node) const {
    node = {};
    node.position = CheckedPosition();
}

geo::Position_t Waypoint_t::CheckedPosition() const {
    const auto position = mPosition.Value();
    if (!position) {
        throw InvalidUserData_t(__FILE__, __LINE__, InvalidUserData_t::DataType_t::Waypoint);
    }
    return *position;
}

}  // namespace iox
