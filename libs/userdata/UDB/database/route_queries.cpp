/*
 * Lets the functions for route geometry and statistics work with waypoints that are stored in a
 * database. Most overloads here only wrap the database in a waypoint source and pass the call on
 * to the overload that takes such a source. OptimizeRoute() does more: it computes a new order of
 * the via points, rebuilds a copy of the route from it and stores that copy with a single update.
 */
#include "UDB/database/route_queries.h"

#include <algorithm>
#include <vector>

namespace udb {

namespace {

using Vias_t = std::vector<RouteWaypoint_t>;

// Moves all of the pool to the end of the order, always the nearest next.
void AppendNearestFirst(Vias_t& order, Vias_t pool, const RoutePointPositionIntf_t& waypoints) {
    // The order must not be empty, since its last point is where the search starts. Every round
    // scans the whole pool, so the effort grows with the square of the number of points. From
    // latitude 1, a pool of 4, 2, 3 is appended as 2, 3, 4.
    while (!pool.empty()) {
        const geo::Position_t here = order.back().Position(waypoints);
        // Of points that are equally near, the one that comes first in the route is taken.
        const auto nearest = std::ranges::min_element(pool, {}, [&](const RouteWaypoint_t& via) {
            return geo::Distance(here, via.Position(waypoints));
        });
        // Copied before it is erased, because `nearest` points into the pool.
        order.push_back(*nearest);
        pool.erase(nearest);
    }
}

Vias_t OptimizedOrder(const Route_t& route, const Database_t& database, bool keepsLast) {
    // The route must have a via point. OptimizeRoute() sees to that.
    Vias_t order{*route.via_begin()};
    Vias_t pool(std::next(route.via_begin()), route.via_end());
    Vias_t last;
    // The last point is set aside before further visits of the start are erased. So the round trip
    // A B C A keeps its final A if keepsLast is set, and otherwise ends at B or C. A route with
    // only a start has nothing to set aside.
    if (keepsLast && !pool.empty()) {
        last.push_back(pool.back());
        pool.pop_back();
    }
    std::erase_if(pool, [&](const RouteWaypoint_t& via) { return via.key == order.front().key; });
    AppendNearestFirst(order, std::move(pool), DatabaseWaypointPosition_t(database));
    order.insert(order.end(), last.begin(), last.end());
    return order;
}

}  // namespace

const Waypoint_t* DatabaseWaypointPosition_t::FindWaypoint(const WaypointId_t& key) const {
    // A null pointer means that the database lacks the key. Otherwise the result is the stored
    // waypoint itself and not a copy.
    const wpt_iterator entry = mDatabase.wpt_find(key);
    return entry == mDatabase.wpt_end() ? nullptr : &entry->second;
}

Path_t::Path_t(const WaypointId_t& from, const WaypointId_t& to, const Database_t& database) {
    const DatabaseWaypointPosition_t waypoints(database);
    const geo::Position_t start = waypoints.Position(from);
    BuildFromDirect(start, waypoints.Position(to));
}

RouteStats_t CalculateRouteStats(Route_t::const_iterator first, Route_t::const_iterator last,
                                 const Database_t& database) {
    return CalculateRouteStats(first, last, DatabaseWaypointPosition_t(database));
}

RouteStats_t CalculateRouteStats(rte_iterator first, rte_iterator last,
                                 const Database_t& database) {
    // Pointers spare copies of the routes. They are needed only until the call below returns, and
    // the database is not changed meanwhile.
    std::vector<const Route_t*> routes;
    for (; first != last; ++first) {
        routes.push_back(&first->second);
    }
    return CalculateRouteStats(routes, DatabaseWaypointPosition_t(database));
}

RouteStats_t CalculateRouteStats(const std::set<RouteId_t>& keys, const Database_t& database) {
    std::vector<const Route_t*> routes;
    for (const RouteId_t& key : keys) {
        if (const rte_iterator entry = database.rte_find(key); entry != database.rte_end()) {
            routes.push_back(&entry->second);
        }
    }
    return CalculateRouteStats(routes, DatabaseWaypointPosition_t(database));
}

geo::Line_t StraightLine(const Database_t& database, const Route_t& route) {
    return StraightLine(DatabaseWaypointPosition_t(database), route);
}

// The result points into the caller's route and not into the temporary waypoint source, so it
// outlasts the call. The same goes for the other functions below that give iterators.
Route_t::via_iterator ClosestLeg(const geo::Position_t& position, const Database_t& database,
                                 Route_t& route) {
    return ClosestLeg(position, DatabaseWaypointPosition_t(database), route);
}

double DistanceToClosestLeg(const geo::Position_t& position, const Database_t& database,
                            const Route_t& route) {
    return DistanceToClosestLeg(position, DatabaseWaypointPosition_t(database), route);
}

bool ProjectedPosition(const geo::Circle_t& circle, const Database_t& database, Route_t& route,
                       geo::Position_t& position, Route_t::iterator& point,
                       geo::Polyline_t::const_iterator& next) {
    return ProjectedPosition(circle, DatabaseWaypointPosition_t(database), route, position, point,
                             next);
}

bool ProjectedViaPosition(const geo::Circle_t& circle, const Database_t& database, Route_t& route,
                          geo::Position_t& position, Route_t::via_iterator& via,
                          geo::Polyline_t::const_iterator& next) {
    return ProjectedViaPosition(circle, DatabaseWaypointPosition_t(database), route, position, via,
                                next);
}

Route_t::iterator ClosestPoint(const geo::Circle_t& circle, const Database_t& database,
                               Route_t& route) {
    return ClosestPoint(circle, DatabaseWaypointPosition_t(database), route);
}

Route_t::via_iterator ClosestViaPoint(const geo::Circle_t& circle, const Database_t& database,
                                      Route_t& route) {
    return ClosestViaPoint(circle, DatabaseWaypointPosition_t(database), route);
}

// The key is a copy. Should the update rename the route, the caller's key stays as it was.
void OptimizeRoute(RouteId_t key, Database_t& database, bool keepsLast) {
    const rte_iterator entry = database.rte_find(key);
    if (entry == database.rte_end() || entry->second.empty()) {
        return;
    }
    Vias_t order = OptimizedOrder(entry->second, database, keepsLast);
    // The new last point may have been a shaping point in the middle of the old route, but a route
    // has to end at a real via point.
    order.back().type = RouteWaypoint_t::Type_t::Via;
    order.back().path = {};  // it led to the point that came next before

    // Work goes on in a copy, which keeps what clear() leaves of the route. The stored one stays
    // untouched until the update at the end.
    Route_t route = entry->second;
    route.clear();
    route.push_front(order.front(), false);
    for (std::size_t i = 1; i < order.size(); ++i) {
        // Leg i joins the points i - 1 and i, so the order A C B gets the legs A to C and C to B.
        route.push_back(order[i], Path_t(order[i - 1].key, order[i].key, database), false);
    }
    // Done once for the whole route, when its last leg is there and before it is stored.
    route.UpdateRouteStats();
    database.rte_update(key, route);
}

}  // namespace udb
