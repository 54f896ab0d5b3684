#pragma once

#include <cstdint>
#include <vector>

#include "UDB/routes/route.h"
#include "UDB/routes/waypoint_source.h"

// Measuring routes, in metres and seconds.
namespace udb {

struct RouteStats_t {
    std::int64_t DirectionsCount = 0;  // waypoints, and nodes that have directions
    std::int64_t WaypointCount = 0;
    glo::Optional_t<double> Distance;
    glo::Optional_t<glo::TimeSpan_t> TravelTime;
    glo::Optional_t<glo::TimeSpan_t> TotalTime;  // with the layovers
    glo::Optional_t<double> AverageAltitude;
    glo::Optional_t<double> MinAltitude;
    glo::Optional_t<double> MaxAltitude;
    glo::Optional_t<geo::Vector_t> StartToEnd;
    glo::Optional_t<double> Ascent;
    glo::Optional_t<double> Descent;
};

double Length(const Route_t& route);
// Unknown when the way between two via points was not calculated.
glo::Optional_t<glo::TimeSpan_t> TravelTime(const Route_t& route);
glo::Optional_t<glo::TimeSpan_t> TotalTime(const Route_t& route);  // with layovers; always known
// The layover that was set, else the time from arrival to a later departure, else 0.
double LayoverTime(const RouteWaypoint_t& via);

// Measures the points from `first` to before `last`, and the legs between them. A via point whose
// waypoint is missing is not counted.
RouteStats_t CalculateRouteStats(Route_t::const_iterator first, Route_t::const_iterator last,
                                 const WaypointSourceIntf_t& waypoints);
// Measures whole routes together. A value that one of them lacks starts afresh with the next.
RouteStats_t CalculateRouteStats(const std::vector<const Route_t*>& routes,
                                 const WaypointSourceIntf_t& waypoints);

// Throws base::except::OutOfRange_t unless `to` is `from` or a later via point of the route.
double GetDistanceBetweenRouteWaypoints(Route_t::const_via_iterator from,
                                        Route_t::const_via_iterator to, const Route_t& route);

}  // namespace udb
