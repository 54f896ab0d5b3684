#pragma once

#include <string>

#include "GLO/time.h"
#include "GLO/time_span.h"
#include "UDB/routes/route_point.h"
#include "UDB/waypoints/waypoint_id.h"

namespace udb {

struct RouteWaypoint100to143_t;

// A via point: a waypoint that a route is to pass, with the leg that leaves it and its times.
class RouteWaypoint_t : public RoutePointIntf_t {
public:
    enum class Type_t : int { Via = 0, Shaping = 1 };  // a shaping point is not announced

    using Time_t = glo::Optional_t<glo::Time_t>;
    using Span_t = glo::Optional_t<glo::TimeSpan_t>;

    RouteWaypoint_t() = default;
    RouteWaypoint_t(const WaypointId_t& key, const Path_t& path) : key(key), path(path) {}
    RouteWaypoint_t(const RouteWaypoint100to143_t& old, const WaypointId100to143_t& oldKey,
                    const Waypoint100to143_t& oldWaypoint);

    bool IsRouteNode() const override { return false; }
    const RouteNode_t& RouteNode() const override;
    const RouteWaypoint_t& RouteWaypoint() const override { return *this; }
    Maneuver_t Maneuver() const override;
    const Path_t& Path() const override { return path; }
    void Path(const Path_t& leg) override { path = leg; }
    geo::Position_t Position(const RoutePointPositionIntf_t& waypoints) const override;
    double TravelTime() const override;  // from the via point before; 0 when unknown
    std::wstring TurnDirections() const override { return {}; }
    void DebugPrint() const override;

    bool HasFixedTime() const { return arrivalTime.IsKnown() || departureTime.IsKnown(); }
    // The fixed time, else the calculated one.
    const Time_t& ArrivalTimeForDisplay() const;
    const Time_t& DepartureTimeForDisplay() const;
    // The layover, else the stop duration unless a time is fixed.
    Span_t PlannedStay() const;
    // Seconds: the planned stay, else from arrival to departure, else 0.
    double LayoverTimeForDisplay() const;

    // Of the key only the name counts. The path and what is calculated don't.
    bool Equal(const RouteWaypoint_t& other) const;

    // For documents from gcOldestRecordVersion on. A profile that no longer exists is read as none.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    WaypointId_t key;
    Path_t path;
    Type_t type = Type_t::Via;
    glo::Optional_t<int> profileId;                      // for its leg, in place of the route's
    glo::Optional_t<geo::Polyline_t> suggestedPolyline;  // for its leg

    // Fixed by the user.
    Time_t arrivalTime;
    Span_t layover;
    Time_t departureTime;
    // Proposed by the trip planner.
    Span_t stopDuration;

    // Calculated by its route, and not stored.
    Span_t travelTime;
    Time_t calculatedArrival;
    Time_t calculatedDeparture;
    glo::Optional_t<double> distanceToNextVia;  // metres

    // Only carried along. The two times are not stored.
    glo::Optional_t<double> firstNumber;
    glo::Optional_t<double> secondNumber;
    glo::Optional_t<bool> flag;
    Time_t firstAuxTime;
    Time_t secondAuxTime;
};

}  // namespace udb
