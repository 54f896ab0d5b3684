#pragma once

#include <set>

#include "UDB/database/database.h"
#include "UDB/routes/route_geometry.h"
#include "UDB/routes/route_stats.h"

// Routes whose waypoints are in a database. See routes/route_stats.h and routes/route_geometry.h
// for what the functions of those names do.
namespace udb {

// Looks waypoints up in a database, which must outlive this.
class DatabaseWaypointPosition_t : public WaypointSourceIntf_t {
public:
    explicit DatabaseWaypointPosition_t(const Database_t& database) : mDatabase(database) {}

    const Waypoint_t* FindWaypoint(const WaypointId_t& key) const override;

private:
    const Database_t& mDatabase;
};

RouteStats_t CalculateRouteStats(Route_t::const_iterator first, Route_t::const_iterator last,
                                 const Database_t& database);
RouteStats_t CalculateRouteStats(rte_iterator first, rte_iterator last, const Database_t& database);
// Keys that the database lacks are skipped.
RouteStats_t CalculateRouteStats(const std::set<RouteId_t>& keys, const Database_t& database);

geo::Line_t StraightLine(const Database_t& database, const Route_t& route);
Route_t::via_iterator ClosestLeg(const geo::Position_t& position, const Database_t& database,
                                 Route_t& route);
double DistanceToClosestLeg(const geo::Position_t& position, const Database_t& database,
                            const Route_t& route);
bool ProjectedPosition(const geo::Circle_t& circle, const Database_t& database, Route_t& route,
                       geo::Position_t& position, Route_t::iterator& point,
                       geo::Polyline_t::const_iterator& next);
bool ProjectedViaPosition(const geo::Circle_t& circle, const Database_t& database, Route_t& route,
                          geo::Position_t& position, Route_t::via_iterator& via,
                          geo::Polyline_t::const_iterator& next);
Route_t::iterator ClosestPoint(const geo::Circle_t& circle, const Database_t& database,
                               Route_t& route);
Route_t::via_iterator ClosestViaPoint(const geo::Circle_t& circle, const Database_t& database,
                                      Route_t& route);

// Reorders the via points of a stored route so that, from the first on, each is the nearest that is
// left, and joins them by direct legs. Further visits of the first are dropped, but for a last one
// that is kept. Does nothing when there is no such route.
void OptimizeRoute(RouteId_t key, Database_t& database, bool keepsLast);

}  // namespace udb
