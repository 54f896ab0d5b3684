#pragma once

#include "UDB/routes/route.h"

namespace udb {
class Database_t;
}

namespace art {

// Edits the via points of a route and keeps its legs up to date: here, by straight lines between
// their waypoints, which must be in the database (udb::KeyNotFound_t).
//
// Each operation changes the route first, and then has the legs rebuilt that the change touched. So
// what that throws leaves the edit done.
class DirectRouter_t {
public:
    using Via_t = udb::Route_t::via_iterator;

    // `route` and `database` must outlive the router.
    DirectRouter_t(udb::Route_t& route, udb::Database_t& database)
        : mRoute(route), mDatabase(database) {}
    virtual ~DirectRouter_t() = default;
    DirectRouter_t(const DirectRouter_t&) = delete;
    DirectRouter_t& operator=(const DirectRouter_t&) = delete;

    void push_front(const udb::WaypointId_t& waypoint);
    void push_front(const udb::RouteWaypoint_t& via);
    // A via point that is made here travels on by the profile of the one before it.
    void push_back(const udb::WaypointId_t& waypoint);
    void push_back(const udb::RouteWaypoint_t& via);

    // Gives the new via point.
    Via_t insert(Via_t where, const udb::WaypointId_t& waypoint);
    Via_t replace(Via_t via, const udb::WaypointId_t& waypoint);
    // Gives the via point behind the erased ones.
    Via_t erase(Via_t via);
    Via_t erase(Via_t first, Via_t last);

    void reverse();
    virtual void regenerate();  // all legs

    // The legs from `first` up to `last`. A last via point that begins none loses its nodes.
    virtual void BuildRoute(Via_t first, Via_t last);

protected:
    udb::Route_t& mRoute;
    udb::Database_t& mDatabase;
};

}  // namespace art
