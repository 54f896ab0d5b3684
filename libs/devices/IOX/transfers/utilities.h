#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "IOA/protocols.h"
#include "UDB/database/database.h"

// How what was received is stored when its name is taken.
namespace iox {

udb::Name_t NameFromUnit(const std::string& ident);

// Outside the transfer of alarms, units leave any number in that field.
void DropProximity(udb::Waypoint_t& waypoint);

// For each name, the last number that was put behind it. A unit may have thousands of routes of one
// name, and a long route passes one road thousands of times. The database alone would count from 1
// each time.
template <typename Key>
using LastNumbers_t = std::map<Key, int>;

// The key itself if the table lacks it, else the first such of numbered(n) behind the last number.
template <typename Key, typename Table, typename Numbered>
Key NextFreeKey(Key key, const Table& table, LastNumbers_t<Key>& lastNumbers, Numbered numbered) {
    for (int& number = lastNumbers[key]; table.contains(key);) {
        key = numbered(++number);
    }
    return key;
}

// ----- The waypoints of routes.

// Leaves in `key` what the via point is to name. When the database has another waypoint of that
// name, the received one
//   - gets a number, if its name may not be unique or it comes from a map;
//   - else takes the name from a feature of a map. That gets a number, which is the result;
//   - else is dropped, and the route runs through the stored one.
std::optional<udb::WaypointId_t> SaveRouteWaypoint(udb::Database_t& database,
                                                   udb::WaypointId_t& key,
                                                   const udb::Waypoint_t& waypoint,
                                                   bool isNameUnique,
                                                   LastNumbers_t<udb::WaypointId_t>& lastNumbers);

// ----- The segments of one header's track. The counter starts at 0 for each header.

// The first free one of "Walk", "Walk 001", "Walk 002" and so on, from the counter on.
udb::TrackId_t A301UniqueId(const udb::Database_t& database, const udb::TrackId_t& key,
                            std::uint32_t& counter);

// Under A302 the first segment must have the key as it is, or udb::KeyExists_t is thrown. Other
// transfers than A301 and A302 throw ioa::Exception_t.
void SaveTrack3XX(const ioa::Protocol_t& transfer, const udb::TrackId_t& key,
                  std::uint32_t& counter, const udb::Track_t& track, udb::Database_t& database);

// One that the system failed to store. It gets a second try when all have come.
struct BadTrack_t {
    std::string ident;
    udb::TrackId_t key;
    udb::Track_t track;
};

// Names the key first.
void SaveTrack3XX(const ioa::Protocol_t& transfer, const std::string& ident, udb::TrackId_t& key,
                  std::uint32_t& counter, const udb::Track_t& track, udb::Database_t& database,
                  std::vector<BadTrack_t>& bad);

}  // namespace iox
