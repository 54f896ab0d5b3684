#pragma once

#include "IOL/packet.h"

namespace ioa {

// A packet with a single value.
template <unsigned short id, typename Value>
class Packet_t : public iol::Packet_t {
public:
    explicit Packet_t(Value value = {}) : iol::Packet_t(id), value(value) {}

    Value value;

protected:
    void Read(iol::FrameStream_t& in) override { in >> value; }
    void Write(iol::FrameStream_t& out) const override { out << value; }
};

// Commands to a unit. The comments name the packets that it answers with.
enum class Command_t : unsigned short {
    AbortTransfer = 0,         // no answer
    Almanac = 1,               // a transfer of packets 31
    ProximityWaypoints = 3,    // a transfer of packets 19
    Routes = 4,                // a transfer of route records
    Time = 5,                  // TimeData_t
    Tracks = 6,                // a transfer of track records
    Waypoints = 7,             // a transfer of packets 35
    UnitId = 14,               // UnitIdPacket_t
    QmapRgnInfo = 63,          // QmapRgnInfo_t
    WaypointCategories = 121,  // a transfer of packets 152
    ProductInventory = 151,    // ProductInventory_t
    InitFixData = 644,         // InitFixData_t
    KeepAlive = 684,           // no answer
    DisconnectTimeout = 685,   // DeviceDisconnectTimeout_t
};

class CommandPacket_t : public Packet_t<10, unsigned short> {
public:
    explicit CommandPacket_t(Command_t command) : Packet_t(static_cast<unsigned short>(command)) {}
};

// A transfer of records, in either direction: how many follow, the records, and the command that
// they belong to.
using RecordCount_t = Packet_t<27, unsigned short>;
using XferCmplt_t = Packet_t<12, unsigned short>;

}  // namespace ioa
