/*
 * Looks up a job's waypoint copies by key and throws for a key that isn't among them.
 */
#include "ART/job/route_waypoints.h"

#include "UDB/exception.h"

namespace art {

namespace {

// The deduced type is const for Position() and not for Waypoint(), so one lookup serves both.
auto& Find(auto& waypoints, const udb::WaypointId_t& key) {
    const auto found = waypoints.find(key);
    if (found == waypoints.end()) {
        throw udb::KeyNotFound_t(key.String(), __FILE__, __LINE__);
    }
    return found->second;
}

}  // namespace

geo::Position_t RouteWaypoints_t::Position(const udb::WaypointId_t& key) const {
    return Find(waypoints, key).Position();
}

udb::Waypoint_t& RouteWaypoints_t::Waypoint(const udb::WaypointId_t& key) {
    return Find(waypoints, key);
}

}  // namespace art
