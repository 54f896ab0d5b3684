#pragma once

#include <map>

#include "UDB/routes/route_point.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"

namespace art {

// Copies of the waypoints that a job's via points name. The calculation may move them onto roads.
class RouteWaypoints_t : public udb::RoutePointPositionIntf_t {
public:
    // Throws udb::KeyNotFound_t, as Waypoint() does.
    geo::Position_t Position(const udb::WaypointId_t& key) const override;
    udb::Waypoint_t& Waypoint(const udb::WaypointId_t& key);

    std::map<udb::WaypointId_t, udb::Waypoint_t> waypoints;
};

}  // namespace art
