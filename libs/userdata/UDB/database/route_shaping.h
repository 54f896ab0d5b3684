#pragma once

// What shapes a route without being a stop on it: shaping points, and the polyline that a via point
// suggests for the leg that leaves it.
namespace udb {

class Database_t;
class Route_t;
class WaypointId_t;

// A polyline conflicts when it does not end exactly at the next via point, or there is none. If the
// database lacks that point's waypoint, it is given the benefit of the doubt.
bool RouteHasPolylineConflicts(const Route_t& route, const Database_t& database);
void CleanUpPolylineConflicts(Route_t& route, const Database_t& database);  // removes those

// Before a route is reversed: each polyline moves to the other end of its leg, reversed. Also one
// that doesn't fit its leg now, since a waypoint may move back. Doing it again undoes it.
void InvertSuggestedPolylines(Route_t& route);

// True for a place that was picked on a road or in an area, rather than for its own sake.
bool ShouldBeShapingPoint(const WaypointId_t& key);
void SetShapingStatusOfLastVia(Route_t& route);  // by that rule; the start is never one

}  // namespace udb
