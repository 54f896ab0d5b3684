/*
 * Builds small routes for tests from a string of letters, with the waypoints in a database of
 * their own, and makes jobs from them.
 */
#pragma once

#include <string>

#include "ART/job/route_job.h"
#include "UDB/database/database.h"

namespace art::testing {

inline udb::WaypointId_t KeyOf(wchar_t letter) {
    return {udb::Name_t(std::wstring(1, letter)), udb::WaypointType_t::User};
}

// A route through new waypoints, each named by its letter.
struct LetteredTrip_t {
    explicit LetteredTrip_t(const std::wstring& letters) {
        for (const wchar_t letter : letters) {
            const udb::WaypointId_t key = KeyOf(letter);
            // A letter that comes again adds a via point but no second waypoint. The positions
            // follow from the letters: A, which is 65, lies at 65000, 0.
            if (database.wpt_find(key) == database.wpt_end()) {
                database.wpt_insert(key, udb::Waypoint_t({letter * 1000, 0}));
            }
            route.push_back(udb::RouteWaypoint_t(key, {}), {}, false);
        }
    }

    art::RouteJob_t Job(std::size_t first, std::size_t last) const {
        return {route, database, route.Via(first), route.Via(last), 7};
    }

    udb::Database_t database;
    udb::Route_t route;
};

}  // namespace art::testing
