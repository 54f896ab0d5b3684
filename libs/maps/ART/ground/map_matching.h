#pragma once

#include "GEO/position.h"
#include "MPL/map/map.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"

namespace art {

// Goes over to another map with a waypoint that stands for a map's feature: finds the feature of
// that kind close by, moves the waypoint there and takes the new ids. When there is none, the
// waypoint forgets its feature.
//
// Answers where a route to it should end: the first entrance of a point of interest, or else the
// waypoint's position.
geo::Position_t UpdateWaypointMapMatching(const mpl::Map_t& map, const udb::WaypointId_t& key,
                                          udb::Waypoint_t& waypoint);

}  // namespace art
