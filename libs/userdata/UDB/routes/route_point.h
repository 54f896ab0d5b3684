#pragma once

#include <string>

#include "GEO/position.h"
#include "UDB/maps/maneuver.h"
#include "UDB/routes/path.h"

namespace udb {

class RouteNode_t;
class RouteWaypoint_t;
class WaypointId_t;

// Via points hold only the keys of their waypoints. This tells where those are.
class RoutePointPositionIntf_t {
public:
    virtual ~RoutePointPositionIntf_t() = default;
    virtual geo::Position_t Position(const WaypointId_t& key) const = 0;
};

// A point of a route: a via point that the user chose, or a node that was calculated. Asking one
// kind for what only the other has ends the process.
class RoutePointIntf_t {
public:
    virtual ~RoutePointIntf_t() = default;

    virtual bool IsRouteNode() const = 0;
    virtual const RouteNode_t& RouteNode() const = 0;
    virtual const RouteWaypoint_t& RouteWaypoint() const = 0;
    virtual Maneuver_t Maneuver() const = 0;  // only nodes have one

    virtual const Path_t& Path() const = 0;  // the leg to the next point
    virtual void Path(const Path_t& path) = 0;
    virtual geo::Position_t Position(const RoutePointPositionIntf_t& waypoints) const = 0;
    virtual double TravelTime() const = 0;  // seconds
    virtual std::wstring TurnDirections() const = 0;
    virtual void DebugPrint() const = 0;

protected:
    RoutePointIntf_t() = default;
    RoutePointIntf_t(const RoutePointIntf_t&) = default;
    RoutePointIntf_t& operator=(const RoutePointIntf_t&) = default;
};

}  // namespace udb
