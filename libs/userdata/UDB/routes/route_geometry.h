#pragma once

#include "UDB/routes/route.h"

// Which part of a route is nearest to a place. All throw what `waypoints` does for a missing one.
namespace udb {

// The line from the first via point to the last.
geo::Line_t StraightLine(const RoutePointPositionIntf_t& waypoints, const Route_t& route);

// ----- These take each leg as a straight line.

// The via point before the nearest leg that passes beside the position; else the end.
Route_t::via_iterator ClosestLeg(const geo::Position_t& position,
                                 const RoutePointPositionIntf_t& waypoints, Route_t& route);
// Metres; 0 for an empty route.
double DistanceToClosestLeg(const geo::Position_t& position,
                            const RoutePointPositionIntf_t& waypoints, const Route_t& route);

// ----- These follow the shapes of the legs that come into the circle.

// The place nearest to the centre, the point whose leg holds it, and the position of that leg that
// comes after it.
bool ProjectedPosition(const geo::Circle_t& circle, const RoutePointPositionIntf_t& waypoints,
                       Route_t& route, geo::Position_t& position, Route_t::iterator& point,
                       geo::Polyline_t::const_iterator& next);
// Like ProjectedPosition(), for the legs of via points only.
bool ProjectedViaPosition(const geo::Circle_t& circle, const RoutePointPositionIntf_t& waypoints,
                          Route_t& route, geo::Position_t& position, Route_t::via_iterator& via,
                          geo::Polyline_t::const_iterator& next);

// The nearer of the two points, or via points, around the place nearest to the centre; the end when
// there is none.
Route_t::iterator ClosestPoint(const geo::Circle_t& circle,
                               const RoutePointPositionIntf_t& waypoints, Route_t& route);
Route_t::via_iterator ClosestViaPoint(const geo::Circle_t& circle,
                                      const RoutePointPositionIntf_t& waypoints, Route_t& route);

}  // namespace udb
