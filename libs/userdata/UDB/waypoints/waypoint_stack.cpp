/*
 * Keeps the box of a stack in step with its members.
 */
#include "UDB/waypoints/waypoint_stack.h"

#include "UDB/waypoints/waypoint.h"

namespace udb {

void WaypointStack_t::AddWaypoint(const WaypointId_t& key, const Waypoint_t& waypoint) {
    Members.emplace(key, waypoint.Position());
    RebuildBoundingBox();
}

void WaypointStack_t::RemoveWaypoint(WaypointId_t key) {
    Members.erase(key);
    RebuildBoundingBox();
}

void WaypointStack_t::RebuildBoundingBox() {
    // Starts afresh, since a union only grows and could not shrink after a removal.
    Box = {};
    for (const auto& [key, position] : Members) {
        Box = Box.Union(geo::Box_t(position, position));
    }
}

}  // namespace udb
