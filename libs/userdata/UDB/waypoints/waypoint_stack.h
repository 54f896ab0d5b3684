#pragma once

#include <map>

#include "GEO/box.h"
#include "UDB/values/filing_box.h"
#include "UDB/waypoints/waypoint_id.h"

namespace udb {

class Waypoint_t;

// Waypoints that lie so close together that the map shows them as one.
struct WaypointStack_t {
    explicit WaypointStack_t(geo::Semicircle_t distance) : StackDistance(distance) {}

    // Rebuilds the box, as RemoveWaypoint() does. A key that is there already keeps its position.
    void AddWaypoint(const WaypointId_t& key, const Waypoint_t& waypoint);
    void RemoveWaypoint(WaypointId_t key);  // by value, since it may be one of Members
    void RebuildBoundingBox();

    geo::Semicircle_t StackDistance;  // that it was formed with
    geo::Box_t Box;                   // around the members
    std::map<WaypointId_t, geo::Position_t> Members;
    bool Combined = false;  // the database has merged it with its neighbours
};

template <>
struct BoundingBoxAccessorFunctor_t<WaypointStack_t> {
    geo::BoundingBox_t operator()(const WaypointStack_t& stack) const {
        return FilingBox(stack.Box);
    }
};

}  // namespace udb
