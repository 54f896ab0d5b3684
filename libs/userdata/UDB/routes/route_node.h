#pragma once

#include <cstdint>
#include <string>

#include "GLO/time_span.h"
#include "UDB/routes/route_point.h"
#include "UDB/waypoints/waypoint_type.h"

namespace udb {

struct Waypoint100to143_t;
struct WaypointId100to143_t;

// A point that the calculation put between two via points. It refers to no waypoint.
class RouteNode_t : public RoutePointIntf_t {
public:
    RouteNode_t() = default;
    RouteNode_t(const geo::Position_t& position, const glo::Optional_t<double>& altitude,
                WaypointType_t type, std::uint32_t mapId, std::uint32_t linkId,
                std::uint32_t nodeId, const ExtFeatureId_t& extFeatureId,
                std::uint16_t featureClass, const glo::TimeSpan_t& travelTime,
                const std::wstring& turnDirections, Maneuver_t maneuver);
    RouteNode_t(const WaypointId100to143_t& oldKey, const Waypoint100to143_t& old,
                const Path_t& path);

    bool IsRouteNode() const override { return true; }
    const RouteNode_t& RouteNode() const override { return *this; }
    const RouteWaypoint_t& RouteWaypoint() const override;
    Maneuver_t Maneuver() const override { return maneuver; }
    const Path_t& Path() const override { return path; }
    void Path(const Path_t& leg) override { path = leg; }
    geo::Position_t Position(const RoutePointPositionIntf_t&) const override { return position; }
    double TravelTime() const override { return travelTime.Seconds(); }
    std::wstring TurnDirections() const override { return turnDirections; }
    void DebugPrint() const override;

    // Whether both are the same feature of the same map, at the same place.
    bool Equal(const RouteNode_t& other) const;

    // For documents from gcOldestRecordVersion on.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    geo::Position_t position;
    WaypointType_t type = WaypointType_t::MapPoint;
    std::uint32_t mapId = 0;
    std::uint32_t linkId = MapIds_t::gcNoId;
    ExtFeatureId_t extFeatureId;
    std::uint16_t featureClass = 0;
    glo::TimeSpan_t travelTime;  // its share of the route's; stored in whole seconds
    std::wstring turnDirections;
    Maneuver_t maneuver;
    Path_t path;
    std::uint32_t nodeId = MapIds_t::gcNoId;  // in the network of roads; not stored
    glo::Optional_t<double> altitude;         // metres
};

}  // namespace udb
