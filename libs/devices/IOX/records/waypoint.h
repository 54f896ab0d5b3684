#pragma once

#include <cstddef>
#include <string>
#include <tuple>

#include "IOA/protocols.h"
#include "IOL/packet.h"
#include "IOX/records/fields.h"
#include "UDB/routes/route_node.h"
#include "UDB/values/color.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"

namespace iox {

// A waypoint or a point of a route, as a unit has it. One object serves a whole transfer: it holds
// what it last accepted, from the user's data or from a frame.
//
// Both ways of producing throw InvalidUserData_t for a latitude beyond a pole.
class WaypointInterface_t {
public:
    virtual ~WaypointInterface_t() = default;

    virtual void AcceptUdbWaypoint(const udb::WaypointId_t& key,
                                   const udb::Waypoint_t& waypoint) = 0;
    // The key gets only its type. The name comes as `ident`, for TextFromUnit().
    virtual void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                    udb::Waypoint_t& waypoint) const = 0;

    // What comes back of a name when so many bytes behind it are to stay free. Layouts cut names,
    // and some also take their blanks and small letters.
    virtual std::wstring NameOnUnit(const std::wstring& name, std::size_t freeBytes) const = 0;

    // Whether it is a layout of units with maps. Only those have records for nodes, and can tell
    // that a waypoint has no alarm. The others take only a node's position, and keep all else from
    // the waypoint before.
    virtual bool IsMapLayout() const = 0;
    virtual void AcceptUdbRouteNode(const udb::RouteNode_t& node) = 0;
    virtual void ProduceUdbRouteNode(udb::RouteNode_t& node) const = 0;
    virtual bool IsRouteNode() const = 0;

    // Whether no other waypoint of the unit can have this one's name.
    virtual bool IsUniquenessGuaranteed() const = 0;
};

// What all layouts have: a position. They call its conversions before their own.
class Waypoint_t : public WaypointInterface_t, public iol::Packet_t {
public:
    // A100, A200, A201 or A400. Any other ends the process.
    explicit Waypoint_t(const ioa::Protocol_t& transfer) : Packet_t(GetPacketId(transfer)) {}
    static unsigned short GetPacketId(const ioa::Protocol_t& transfer);

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override;
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override;
    bool IsMapLayout() const override { return false; }
    void AcceptUdbRouteNode(const udb::RouteNode_t& node) override { mPosition = node.position; }
    void ProduceUdbRouteNode(udb::RouteNode_t& node) const override;
    bool IsRouteNode() const override { return false; }
    bool IsUniquenessGuaranteed() const override { return true; }

protected:
    WirePosition_t mPosition;

private:
    geo::Position_t CheckedPosition() const;
};

// The colour that waypoints are sent with. They have none of their own.
inline constexpr udb::Color_t gcWaypointColor = udb::Color_t::DarkGrey;

// A layout that is another one with more fields at its end. Beside reading and writing itself, each
// of them has Accept(key, waypoint) and Produce(key, waypoint).
template <typename Layout, typename... Fields>
class Extended_t : public Layout {
public:
    using Layout::Layout;

    void AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) override {
        Layout::AcceptUdbWaypoint(key, waypoint);
        (std::get<Fields>(mFields).Accept(key, waypoint), ...);
    }
    void ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                            udb::Waypoint_t& waypoint) const override {
        Layout::ProduceUdbWaypoint(ident, key, waypoint);
        (std::get<Fields>(mFields).Produce(key, waypoint), ...);
    }

protected:
    void Read(iol::FrameStream_t& in) override {
        Layout::Read(in);
        ReadFields(in, std::get<Fields>(mFields)...);
    }
    void Write(iol::FrameStream_t& out) const override {
        Layout::Write(out);
        WriteFields(out, std::get<Fields>(mFields)...);
    }

    std::tuple<Fields...> mFields;
};

}  // namespace iox
