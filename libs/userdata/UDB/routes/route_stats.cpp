/*
 * Sums up lengths, times, climbs and altitudes over a route, a part of one or several together.
 * For the statistics, a surveyor takes each point for its counts and altitude and then the leg
 * that leaves it, except at the last point of the range. Several routes go through one surveyor in
 * order, and the result of each takes in the total before it. The plain sums of length and time
 * walk the route on their own and need no waypoint source.
 */
#include "UDB/routes/route_stats.h"

#include <algorithm>
#include <optional>

#include "UDB/impl/running_values.h"
#include "UDB/impl/spans.h"
#include "UDB/waypoints/waypoint.h"

namespace udb {

namespace {

// A via point counts with its layover alone; a travel time is asked of nodes only.
double TimeWithLayover(const RoutePointIntf_t& point) {
    return point.IsRouteNode() ? point.TravelTime() : LayoverTime(point.RouteWaypoint());
}

// Measures stretches of routes, and keeps the average of all altitudes that it met.
class Surveyor_t {
public:
    explicit Surveyor_t(const WaypointSourceIntf_t& waypoints) : mWaypoints(waypoints) {}

    RouteStats_t Measure(Route_t::const_iterator first, Route_t::const_iterator last) {
        RouteStats_t stats;
        std::optional<geo::Position_t> start;
        std::optional<geo::Position_t> end;
        for (auto point = first; point != last; ++point) {
            end = AddPoint(*point, stats);
            if (point == first) {
                start = end;
            }
            // The leg of the last point leads out of the range, so neither its length nor the
            // layover there is counted. A range of fewer than two points leaves distance and times
            // unknown.
            if (std::next(point) != last) {
                AddLeg(*point, stats);
            }
        }
        // Both ends must be known and apart: a single point, a round trip or a missing waypoint at
        // either end leaves this unknown.
        if (start && end && *start != *end) {
            stats.StartToEnd = geo::Vector_t(geo::Line_t(*start, *end));
        }
        // The sum runs on across calls: after altitudes of 100 and 200 in one route, a second
        // route with only 600 gets an average of 300.
        if (mAltitudeCount > 0) {
            stats.AverageAltitude = mAltitudeSum / mAltitudeCount;
        }
        return stats;
    }

private:
    // Gives its position, if that is known.
    std::optional<geo::Position_t> AddPoint(const RoutePointIntf_t& point, RouteStats_t& stats) {
        if (point.IsRouteNode()) {
            const RouteNode_t& node = point.RouteNode();
            stats.DirectionsCount += node.turnDirections.empty() ? 0 : 1;
            AddAltitude(node.altitude, stats);
            return node.position;
        }
        const Waypoint_t* waypoint = mWaypoints.FindWaypoint(point.RouteWaypoint().key);
        // Measure still adds the leg and layover of such a point, since those come from the point
        // itself.
        if (!waypoint) {
            return std::nullopt;
        }
        ++stats.DirectionsCount;
        ++stats.WaypointCount;
        AddAltitude(waypoint->Altitude(), stats);
        return waypoint->Position();
    }

    void AddAltitude(const glo::Optional_t<double>& altitude, RouteStats_t& stats) {
        if (altitude.IsKnown()) {
            mAltitudeSum += altitude.GetValue();
            ++mAltitudeCount;
            KeepLeast(stats.MinAltitude, altitude);
            KeepMost(stats.MaxAltitude, altitude);
        }
    }

    static void AddLeg(const RoutePointIntf_t& point, RouteStats_t& stats) {
        const double travelTime = point.IsRouteNode() ? point.TravelTime() : 0;
        stats.TravelTime = glo::TimeSpan_t(SecondsOf(stats.TravelTime) + travelTime);
        stats.TotalTime = glo::TimeSpan_t(SecondsOf(stats.TotalTime) + TimeWithLayover(point));
        Add(stats.Distance, glo::Optional_t<double>(point.Path().Length()));
        Add(stats.Ascent, point.Path().ascent);
        Add(stats.Descent, point.Path().descent);
    }

    const WaypointSourceIntf_t& mWaypoints;
    double mAltitudeSum = 0;
    double mAltitudeCount = 0;
};

// What the later route lacks stays unknown.
void TakeInEarlier(RouteStats_t& later, const RouteStats_t& earlier) {
    later.DirectionsCount += earlier.DirectionsCount;
    later.WaypointCount += earlier.WaypointCount;
    for (const auto sum :
         {&RouteStats_t::Distance, &RouteStats_t::Ascent, &RouteStats_t::Descent}) {
        if ((later.*sum).IsKnown()) {
            Add(later.*sum, earlier.*sum);
        }
    }
    for (const auto time : {&RouteStats_t::TravelTime, &RouteStats_t::TotalTime}) {
        if ((later.*time).IsKnown()) {
            later.*time = glo::TimeSpan_t(SecondsOf(earlier.*time) + SecondsOf(later.*time));
        }
    }
    // AddAltitude feeds both limits together, so one check serves for both. The average is left
    // alone because the surveyor has already counted the earlier routes in it.
    if (later.MinAltitude.IsKnown()) {
        KeepLeast(later.MinAltitude, earlier.MinAltitude);
        KeepMost(later.MaxAltitude, earlier.MaxAltitude);
    }
}

}  // namespace

double Length(const Route_t& route) {
    double meters = 0;
    for (const RoutePointIntf_t& point : route) {
        // The path of the last point is included here, unlike in the Distance of the statistics.
        meters += point.Path().Length();
    }
    return meters;
}

glo::Optional_t<glo::TimeSpan_t> TravelTime(const Route_t& route) {
    double seconds = 0;
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        // Only the last via point may lack nodes. With A, B and C, nodes after A but none after B
        // make the whole time unknown. An empty route gives 0 seconds.
        if (via.Nodes().empty() && std::next(via) != route.via_end()) {
            return {};
        }
        for (const RouteNode_t& node : via.Nodes()) {
            seconds += node.TravelTime();
        }
    }
    return glo::TimeSpan_t(seconds);
}

glo::Optional_t<glo::TimeSpan_t> TotalTime(const Route_t& route) {
    double seconds = 0;
    for (const RoutePointIntf_t& point : route) {
        // A layover of 60 seconds at the last point counts here, while the TotalTime of the
        // statistics leaves it out.
        seconds += TimeWithLayover(point);
    }
    return glo::TimeSpan_t(seconds);
}

double LayoverTime(const RouteWaypoint_t& via) {
    if (via.layover.IsKnown()) {
        return SecondsOf(via.layover);
    }
    // Arrival at 100 and departure at 160 give 60 seconds. A departure at 40 gives -60, which is
    // raised to 0; without a known difference the result is 0 too.
    const auto stay = SecondsBetween(via.ArrivalTimeForDisplay(), via.DepartureTimeForDisplay());
    return std::max(stay.value_or(0), 0.0);
}

RouteStats_t CalculateRouteStats(Route_t::const_iterator first, Route_t::const_iterator last,
                                 const WaypointSourceIntf_t& waypoints) {
    return Surveyor_t(waypoints).Measure(first, last);
}

RouteStats_t CalculateRouteStats(const std::vector<const Route_t*>& routes,
                                 const WaypointSourceIntf_t& waypoints) {
    Surveyor_t surveyor(waypoints);
    RouteStats_t total;
    for (const Route_t* route : routes) {
        RouteStats_t stats = surveyor.Measure(route->begin(), route->end());
        // The total flows into the newest route and not the other way round, since the average
        // found there already covers the routes before it.
        TakeInEarlier(stats, total);
        total = std::move(stats);
    }
    // Up to here it holds the vector of the last route alone, which says nothing about the whole.
    total.StartToEnd.MakeUnknown();
    return total;
}

double GetDistanceBetweenRouteWaypoints(Route_t::const_via_iterator from,
                                        Route_t::const_via_iterator to, const Route_t& route) {
    double meters = 0;
    // An iterator of another route stops at the end of that one.
    for (; from != route.via_end() && from != std::next(from); ++from) {
        // Tested before the leg is added, so equal iterators give 0. With legs of 100 and 200
        // metres, the third via point is 300 from the first. A target that lies before the start
        // is not met, and the loop runs out into the exception.
        if (from == to) {
            return meters;
        }
        // A leg of unknown length counts as 0, so the result can be shorter than the way.
        meters += from->distanceToNextVia.IsKnown() ? from->distanceToNextVia.GetValue() : 0;
    }
    throw base::except::OutOfRange_t(
        __FILE__, __LINE__,
        L"Tried to get distance between two route waypoints that do not belong to the same route");
}

}  // namespace udb
