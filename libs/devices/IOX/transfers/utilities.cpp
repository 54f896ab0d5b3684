/*
 * Finds keys for received tracks and route waypoints and stores them without overwriting what the
 * database has. Track segments go through SaveTrack3XX, which takes the first free name from a
 * counter that the caller keeps between calls. Route waypoints go through SaveRouteWaypoint, which
 * compares the stored waypoint with the received one before it numbers, moves or drops anything.
 * The remaining functions convert names and decide whether a proximity radius means an alarm.
 */
#include "IOX/transfers/utilities.h"

#include "IOA/exception.h"
#include "IOX/protocols.h"
#include "IOX/records/texts.h"
#include "IOX/records/waypoint.h"
#include "IOX/waypoint_types.h"
#include "WIN/error.h"

namespace iox {

namespace {

udb::WaypointId_t FreeKey(const udb::Database_t& database, const udb::WaypointId_t& taken,
                          udb::Numbering_t<udb::WaypointId_t>& numbering) {
    udb::WaypointId_t key = taken;
    if (!taken.Name().Str().empty()) {  // for those without a name it has a counter
        key.Name(udb::Name_t(taken.Name().Str().substr(0, database.MaxNameLength())));
        // The candidates are numbered from the full name in `taken`, not from the shortened key,
        // and NumberedWptKey is given the length limit as well.
        key = numbering.FreeKey(key, database.Waypoints(), [&](int number) {
            return udb::NumberedWptKey(taken, number, database.MaxNameLength());
        });
    }
    database.wpt_unique_key(key);
    return key;
}

// Routes may tell nothing of an alarm that the waypoint itself came with.
bool EqualsButForAlarm(const udb::Waypoint_t& stored, udb::Waypoint_t received) {
    // `received` is a copy, so giving it the stored radius takes the alarm out of the comparison
    // without changing the caller's waypoint.
    received.Proximity(stored.Proximity());
    return stored.Equals(received);
}

bool ComesFromMap(udb::WaypointType_t type) {
    return IsMapFeature(type) || type == udb::WaypointType_t::DeviceClass13;
}

}  // namespace

udb::Name_t NameFromUnit(const std::string& ident) {
    return udb::Name_t(TextFromUnit(ident));
}

bool HasAlarmField(Waypoint_t& layout) {
    udb::Waypoint_t waypoint;
    waypoint.Proximity(1.0);
    // Tries the layout out: a radius of 1 goes into the record and is read back, and counts as
    // supported if it is still known. The record is left holding this trial waypoint, so it must
    // be filled again before use.
    layout.AcceptUdbWaypoint({}, waypoint);
    std::string ident;
    udb::WaypointId_t key;
    layout.ProduceUdbWaypoint(ident, key, waypoint);
    return waypoint.Proximity().IsKnown();
}

void DropFalseAlarm(bool tellsAlarms, udb::Waypoint_t& waypoint) {
    const auto& radius = waypoint.Proximity();
    // IsKnown must be asked before GetValue. A radius of 0 is dropped, while one of 50 stays if
    // the unit tells of alarms.
    if (!tellsAlarms || !radius.IsKnown() || radius.GetValue() <= 0) {
        waypoint.Proximity({});
    }
}

std::optional<udb::WaypointId_t> SaveRouteWaypoint(udb::Database_t& database,
                                                   udb::WaypointId_t& key,
                                                   const udb::Waypoint_t& waypoint,
                                                   bool isNameUnique,
                                                   udb::Numbering_t<udb::WaypointId_t>& numbering) {
    std::optional<udb::WaypointId_t> movedTo;
    if (const udb::wpt_iterator stored = database.wpt_find(key); stored != database.wpt_end()) {
        if (EqualsButForAlarm(stored->second, waypoint)) {
            return std::nullopt;
        }
        if (!isNameUnique || ComesFromMap(key.Type())) {
            key = FreeKey(database, key, numbering);
        } else if (IsMapFeature(stored->first.Type()) && !stored->first.IsReadOnly()) {
            // The stored feature moves away first, which frees `key` for the insertion below. The
            // caller needs the new key to correct whatever still names the old one.
            movedTo = FreeKey(database, stored->first, numbering);
            database.wpt_change_key(stored->first, *movedTo);
        } else {
            return std::nullopt;
        }
    }
    database.wpt_insert(key, waypoint);
    return movedTo;
}

udb::TrackId_t A301UniqueId(const udb::Database_t& database, const udb::TrackId_t& key,
                            std::uint32_t& counter) {
    udb::TrackId_t candidate;
    do {
        // The counter moves on before the test, so it ends one past the number returned. With
        // "Walk" and "Walk 001" taken and the counter at 0, the result is "Walk 002" and the
        // counter is 3.
        candidate = counter == 0 ? key : udb::NumberedTrkKey(key, static_cast<int>(counter));
        ++counter;
    } while (database.Tracks().contains(candidate));
    return candidate;
}

void SaveTrack3XX(const ioa::Protocol_t& transfer, const udb::TrackId_t& key,
                  std::uint32_t& counter, const udb::Track_t& track, udb::Database_t& database) {
    base::Assert(transfer.tag == 'A');
    if (transfer != gcA301 && transfer != gcA302) {
        throw ioa::Exception_t(__FILE__, __LINE__);
    }
    // The counter has already advanced when the insertion fails, so the number tried is not used
    // again with that counter.
    database.trk_insert(A301UniqueId(database, key, counter), track);
}

void SaveTrack3XX(const ioa::Protocol_t& transfer, const std::string& ident, udb::TrackId_t& key,
                  std::uint32_t& counter, const udb::Track_t& track, udb::Database_t& database,
                  std::vector<BadTrack_t>& bad) {
    key.Name(NameFromUnit(ident));
    try {
        SaveTrack3XX(transfer, key, counter, track, database);
    } catch (const win::Error_t&) {
        // Keeps copies, because the caller clears its track and goes on to the next one.
        bad.push_back({ident, key, track});
    }
}

}  // namespace iox
