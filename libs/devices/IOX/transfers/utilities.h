#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "IOA/protocols.h"
#include "UDB/database/database.h"
#include "UDB/database/numbering.h"

// How what was received is stored when its name is taken.
namespace iox {

class Waypoint_t;

udb::Name_t NameFromUnit(const std::string& ident);

// ----- Alarms.

// Whether the layout has a field for the radius of an alarm.
bool HasAlarmField(Waypoint_t& layout);
// Drops a radius that is not above 0, and any that comes from where the unit tells of no alarms.
void DropFalseAlarm(bool tellsAlarms, udb::Waypoint_t& waypoint);

// ----- The waypoints of routes.

// Leaves in `key` what the via point is to name. When the database has another waypoint of that
// name, which differs in more than its alarm, the received one
//   - gets a number, if its name may not be unique or it comes from a map;
//   - else takes the name from a feature of a map. That gets a number, which is the result;
//   - else is dropped, and the route runs through the stored one.
std::optional<udb::WaypointId_t> SaveRouteWaypoint(udb::Database_t& database,
                                                   udb::WaypointId_t& key,
                                                   const udb::Waypoint_t& waypoint,
                                                   bool isNameUnique,
                                                   udb::Numbering_t<udb::WaypointId_t>& numbering);

// ----- The segments of one header's track. The counter starts at 0 for each header.

// The first free one of "Walk", "Walk 001", "Walk 002" and so on, from the counter on.
udb::TrackId_t A301UniqueId(const udb::Database_t& database, const udb::TrackId_t& key,
                            std::uint32_t& counter);

// Stores the track under the key that A301UniqueId gives. Other transfers than A301 and A302 throw
// ioa::Exception_t.
void SaveTrack3XX(const ioa::Protocol_t& transfer, const udb::TrackId_t& key,
                  std::uint32_t& counter, const udb::Track_t& track, udb::Database_t& database);

// A track that the system failed to store. It gets a second try when all have come.
struct BadTrack_t {
    std::string ident;
    udb::TrackId_t key;
    udb::Track_t track;
};

// Stores the track after naming its key.
void SaveTrack3XX(const ioa::Protocol_t& transfer, const std::string& ident, udb::TrackId_t& key,
                  std::uint32_t& counter, const udb::Track_t& track, udb::Database_t& database,
                  std::vector<BadTrack_t>& bad);

}  // namespace iox
