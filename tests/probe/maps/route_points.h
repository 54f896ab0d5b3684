#pragma once

#include "UDB/database/database.h"
#include "UDB/routes/route.h"
#include "probe/commands.h"

// The user's routes, as the verbs about calculating them make and show them.
namespace probe {

// A new waypoint, named by its number in the database.
udb::RouteWaypoint_t NewVia(const geo::Position_t& position, udb::Database_t& database);

// A line a point: position, `via` or the maneuver, text, altitude; and of the way to the next its
// metres, ascent and descent.
void ListRoutePoints(const udb::Route_t& route, const udb::RoutePointPositionIntf_t& waypoints,
                     Answer_t& answer);

}  // namespace probe
