#pragma once

#include "UDB/routes/route_point.h"

namespace udb {

class Waypoint_t;

// Where the waypoints of a route are looked up.
class WaypointSourceIntf_t : public RoutePointPositionIntf_t {
public:
    virtual const Waypoint_t* FindWaypoint(const WaypointId_t& key) const = 0;  // or null

    geo::Position_t Position(const WaypointId_t& key) const override;  // throws KeyNotFound_t
};

}  // namespace udb
