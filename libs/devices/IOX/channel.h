#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "IOA/channel.h"

namespace udb {
class Database_t;
class RouteId_t;
class Track_t;
}  // namespace udb

namespace iox {

class TrackPoint_t;
class Waypoint_t;
struct BadWaypoint_t;

using ioa::TransferProgress_t;

// From a waypoint's name as the unit sent it to the one that it was stored under. It holds only
// those that could not be stored at the first attempt.
using WaypointNames_t = std::map<std::string, std::wstring>;

// A channel that moves the user's data between a database and a unit, in whichever layouts the
// unit lists. What the unit has no transfer for, or only one with layouts that we don't know, is
// silently left out: ask Protocols() for it.
//
// A transfer is a count, so many records, and a packet that closes it. Each has a phase of the
// progress, and a step for each record. What arrived before an error stays where it is; nothing
// here completes the database's transaction.
//
// Besides the errors of the link it throws ioa::Exception_t for a unit that takes no commands or
// whose list lacks a data type, and those of IOX/exception.h. When a glo::Terminate_t ends a
// transfer, the unit is told to abort it. After other errors it is not.
class Channel_t : public ioa::Channel_t {
public:
    using ioa::Channel_t::Channel_t;

    // ----- Receiving.

    // Receives the waypoints with a proximity alarm, all others, and the names of the categories. A
    // waypoint whose name the database has is dropped.
    void GetAllWaypoints(udb::Database_t& database, TransferProgress_t& progress);
    // Gives the user's categories the names that came with the waypoints. A name that the unit had
    // from the start replaces none.
    void SaveWaypointCategoryNames() const;
    void GetWaypointCategoryNames(TransferProgress_t& progress);  // asks for them, and saves them
    // Receives routes with their waypoints. One whose name is taken gets a number. The one that the
    // unit is following becomes the database's route 0.
    void GetRoutes(udb::Database_t& database, TransferProgress_t& progress);
    // Each segment becomes a track. One whose name is taken gets a number.
    void GetTracks(udb::Database_t& database, TransferProgress_t& progress);
    // Copies the unit's list of its maps. The file is empty when it has none.
    void GetMaps(const std::wstring& path, TransferProgress_t& progress);
    // The names, as the unit sent them, of the waypoints that it does not give away. They were left
    // out, also of routes.
    const std::set<std::string>& LockedWaypoints() const { return mLockedWaypoints; }

    // ----- Sending. A transfer without records is not begun. Names that the unit would cut to the
    // same letters get numbers (transfers/names_on_unit.h).

    void SendAllWaypoints(const udb::Database_t& database, TransferProgress_t& progress);
    // Throws udb::KeyNotFound_t on the way when the database lacks the waypoint of a via point.
    void SendRoutes(const udb::Database_t& database, TransferProgress_t& progress);
    void SendTracks(const udb::Database_t& database, TransferProgress_t& progress);
    // Whether the radius of a waypoint's alarm gets there, and back.
    bool KeepsAlarms() const;

private:
    using Command_t = ioa::Command_t;
    using BadWaypoints_t = std::vector<BadWaypoint_t>;
    using Packets_t = iol::Link_t::Packets_t;

    class RouteNames_t;
    struct RouteTypes_t;
    struct TrackTypes_t;

    // ----- What all transfers share (channel.cpp).

    bool Has(const ioa::Protocol_t& transfer) const {
        return Protocols().SupportsTransfer(transfer);
    }
    ioa::Protocol_t DataType(const ioa::Protocol_t& transfer, std::size_t index) const;
    std::unique_ptr<Waypoint_t> MakeWaypointType(const ioa::Protocol_t& transfer,
                                                 std::size_t index) const;

    // Whether a radius in a record of this layout is that of an alarm. Units leave any number there
    // if they have a transfer for alarms, or a layout that can't tell that there is none.
    bool TellsAlarms(const Waypoint_t& record) const;

    // Receives records until the unit closes the transfer: as many as it announced, or more. `take`
    // gets each of them, and may change which kinds are expected next; others are passed over.
    // `finish` follows the last one, also if the unit then falls silent in place of closing.
    void Receive(
        Command_t command, TransferProgress_t& progress, Packets_t expected,
        const std::function<void(const iol::Packet_t* record, Packets_t& expected)>& take,
        const std::function<void()>& finish = [] {});
    // Frames the records, which `send` sends and counts as steps of the progress.
    void Send(Command_t command, std::size_t count, TransferProgress_t& progress,
              const std::function<void()>& send);
    void SendRecordCount(std::size_t count, const char* limitTextKey);
    void AbortingOnCancel(const std::function<void()>& transfer);

    // Waits for any of the packets, and gives the one that came.
    const iol::Packet_t* GetAnyOf(const Packets_t& packets);
    bool HasSentWholeList(const std::wstring& path);

    // ----- waypoint_transfers.cpp

    void ReceiveWaypoints(const ioa::Protocol_t& transfer, udb::Database_t& database,
                          TransferProgress_t& progress, BadWaypoints_t& bad);
    void ReceiveA101(TransferProgress_t& progress);
    void SendWaypoints(const ioa::Protocol_t& transfer, const udb::Database_t& database,
                       TransferProgress_t& progress);
    void SendA101(TransferProgress_t& progress);

    // ----- route_transfers.cpp

    RouteTypes_t MakeRouteTypes(const ioa::Protocol_t& transfer) const;
    void ReceiveA200(udb::Database_t& database, TransferProgress_t& progress);
    void ReceiveA201(udb::Database_t& database, TransferProgress_t& progress);
    void SendRoute(const udb::Database_t& database, const udb::RouteId_t& key, std::uint32_t number,
                   RouteTypes_t& records, const RouteNames_t& names, TransferProgress_t& progress);

    // ----- track_transfers.cpp

    TrackTypes_t MakeTrackTypes(const ioa::Protocol_t& transfer) const;
    void ReceiveA300(udb::Database_t& database, TransferProgress_t& progress);
    void ReceiveA301Or302(const ioa::Protocol_t& transfer, udb::Database_t& database,
                          TransferProgress_t& progress);
    void SendTrackPoints(const udb::Track_t& track, TrackPoint_t& record,
                         TransferProgress_t& progress);

    WaypointNames_t mWaypointNames;
    std::vector<std::wstring> mCategoryNames;
    std::set<std::string> mLockedWaypoints;
};

}  // namespace iox
