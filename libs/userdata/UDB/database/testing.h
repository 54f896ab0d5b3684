/*
 * Gives tests of the database short ways to make keys, places, routes and tracks, and to turn
 * tables into text that can be compared. The fixture holds a database that records into the undo
 * journal from the start and reports to an observer. Undo() and Redo() play one journal while
 * recording into the other, so they can be alternated. The observer collects the names of
 * notifications, and can be told to throw at one of them.
 */
#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <stdexcept>
#include <string>
#include <vector>

#include "UDB/database/database.h"
#include "UDB/testing.h"
#include "support/notification_log.h"
#include "support/test_folder.h"

// For the tests of the database.
namespace udb::testing {

using Type_t = WaypointType_t::Type_t;

inline WaypointId_t Wpt(const std::wstring& name, Type_t type = WaypointType_t::User) {
    return {Name_t(name), type};
}
inline RouteId_t Rte(const std::wstring& name) {  // an empty name asks for the automatic one
    return {Name_t(name), name.empty()};
}
inline TrackId_t Trk(const std::wstring& name) {
    return {Name_t(name), TrackType_t::User};
}

inline geo::Position_t At(double latitude, double longitude) {
    return geo::Position_t::FromDegrees(latitude, longitude);
}
// The margin is in degrees and applies to each side: Around(10, 20) reaches from 9.99 to 10.01 and
// from 19.99 to 20.01.
inline geo::Box_t Around(double latitude, double longitude, double margin = 0.01) {
    return {At(latitude + margin, longitude + margin), At(latitude - margin, longitude - margin)};
}
inline geo::Circle_t Circle(const geo::Position_t& centre, double meters) {
    // The radius is converted to semicircles and loses its fraction. `meters` must not be
    // negative, as the target type is unsigned.
    return {centre, static_cast<std::uint32_t>(meters / geo::gcMetersPerSemicircle)};
}

// A route with direct legs between waypoints of the database.
inline Route_t RouteThrough(const Database_t& database, const std::vector<std::wstring>& names) {
    Route_t route;
    for (const std::wstring& name : names) {
        // Each name must be that of a User waypoint in the database, since the result of the
        // search is dereferenced unchecked.
        const WaypointId_t& key = database.wpt_find(Wpt(name))->first;
        // The first via has an empty path, and each later one a path from the via before it. For
        // A, B and C these are none, A to B and B to C.
        route.push_back(
            {key, {}},
            route.empty() ? Path_t() : Path_t(std::prev(route.via_end())->key, key, database),
            true);
    }
    return route;
}

inline Track_t TrackThrough(const std::vector<geo::Position_t>& positions) {
    Track_t track;
    for (const geo::Position_t& position : positions) {
        track.push_back(Trackpoint_t(position));
    }
    return track;
}

// The names in a table, a set of keys or a route's Vias(): "Camp,Lake".
template <typename Range>
std::string NamesIn(const Range& range) {
    std::string names;
    for (const auto& element : range) {
        // Entries of a table hold the key as `first`, vias as `key`, and the elements of a set are
        // keys themselves. The branches are chosen at compile time, so those that don't fit the
        // type are not compiled.
        const Key_t* key = nullptr;
        if constexpr (requires { element.first; }) {
            key = &element.first;
        } else if constexpr (requires { element.key; }) {
            key = &element.key;
        } else {
            key = &element;
        }
        names += (names.empty() ? "" : ",") + plat::ReadableUtf8(key->Name().Str());
    }
    return names;
}

// The bytes of all records. Each has a line, so that a failure shows those that differ.
inline std::string BytesOf(const Database_t& database) {
    std::string lines;
    // Joins the bytes of all its arguments into one line. It appends by reference, so the copy
    // that for_each() takes adds to the same text.
    const auto add = [&](const auto&... parts) { lines += (Written(parts) + ...) + "\n"; };
    const auto addAll = [&](const auto& table) {
        for (const auto& [key, record] : table) {
            add(key, record);
        }
    };
    addAll(database.Waypoints());
    addAll(database.Routes());
    addAll(database.Tracks());
    addAll(database.KmlOverlays());
    addAll(database.GroundOverlays());
    addAll(database.RasterOverlays());
    addAll(database.Visits());
    for (const auto& [key, vehicle] : database.Vehicles()) {
        // Vehicles are held by pointer, so the object itself is written.
        add(key, *vehicle);
    }
    std::ranges::for_each(database.Maps(), add);
    // Route 0 may be absent and then adds no line.
    if (database.Route0()) {
        add(*database.Route0());
    }
    add(database.Volume());
    return lines;
}

// Throws when it hears one notification.
class RudeObserver_t : public NotificationLog_t {
public:
    std::string mRefused;

private:
    void Heard(const std::string& name) override {
        // Logged before the throw, so the refused notification shows up in the log as well.
        NotificationLog_t::Heard(name);
        if (name == mRefused) {
            throw std::runtime_error(name);
        }
    }
};

// An observed database with an undo and a redo journal.
class DatabaseFixture_t : public TestFolder_t {
protected:
    DatabaseFixture_t() {
        mDb.record_to(&mUndo);
        mDb.Broadcaster().Attach(&mObserver);
    }

    // What was told since the last call or Complete(), without the starts of transactions:
    // "wpt_erase rte_update".
    std::string Heard() {
        std::string names;
        for (const std::string& name : mObserver.Take()) {
            // The blank goes only between names that are kept, so a skipped start of a transaction
            // leaves no gap.
            names += name == "start_transaction" ? "" : (names.empty() ? "" : " ") + name;
        }
        return names;
    }

    void Complete() {
        mDb.transaction_complete();
        // Drops what was heard up to and including the completion, so the next Heard() starts
        // afresh.
        mObserver.Take();
    }
    void Undo() { Play(mUndo, mRedo); }
    void Redo() { Play(mRedo, mUndo); }

    void AddWaypoint(const std::wstring& name, const geo::Position_t& position = {},
                     Type_t type = WaypointType_t::User) {
        mDb.wpt_insert(Wpt(name, type), Waypoint_t(position));
    }
    void AddRoute(const std::wstring& name, const std::vector<std::wstring>& vias) {
        RouteId_t key = Rte(name);
        mDb.rte_insert(key, RouteThrough(mDb, vias));
    }

    const Waypoint_t& WaypointOf(const std::wstring& name) const {
        // The waypoint must exist. The result refers to the stored record, not to a copy.
        return mDb.wpt_find(Wpt(name))->second;
    }
    std::string ViasOf(const std::wstring& route) const {
        const rte_iterator entry = mDb.rte_find(Rte(route));
        // A missing route gives a text of its own, so a comparison fails readably and the end is
        // not dereferenced.
        return entry == mDb.rte_end() ? "(no route)" : NamesIn(entry->second.Vias());
    }

    Database_t mDb{Name_t(L"WPT"), 8};
    jnl::Journal_t mUndo;
    jnl::Journal_t mRedo;
    RudeObserver_t mObserver;

private:
    void Play(jnl::Journal_t& from, jnl::Journal_t& into) {
        const Database_t::Saver_t saver(mDb);
        // Recording is redirected before the playback, so that the changes it makes land in `into`
        // and can be played back in turn.
        mDb.record_to(&into);
        mDb.playback_from(from);
    }
};

}  // namespace udb::testing
