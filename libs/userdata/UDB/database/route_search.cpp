/*
 * Finds routes by a waypoint they pass, by an area their legs cross, or by being the same as a
 * given route. The area searches share RoutesWithStep, which narrows by box before it asks the
 * exact test about single steps. The other searches start from mRoutesByWaypoint, an index from
 * waypoint keys to route keys, so they need not go through the whole route table.
 */
#include <algorithm>

#include "UDB/database/database.h"
#include "UDB/database/route_profiles.h"
#include "UDB/impl/merging.h"
#include "UDB/impl/projection.h"
#include "UDB/impl/search.h"

namespace udb {

namespace {

// The routes with a step of a leg that meets the box and passes isHit(from, to).
template <typename IsHit>
std::set<RouteId_t> RoutesWithStep(const Database_t::Routes_t& routes, const geo::Box_t& box,
                                   const FilterIntf_t& filter, IsHit isHit) {
    // The box of the whole path is compared first, so that the steps of a leg far from the area
    // need not be walked.
    const auto hasHit = [&](const RoutePointIntf_t& point) {
        return point.Path().BoundingBox().Overlaps(box) &&
               AnyStep(point.Path().Polyline(),
                       [&](const geo::Position_t& from, const geo::Position_t& to) {
                           return StepMeets(from, to, box) && isHit(from, to);
                       });
    };
    return KeysNear(routes, box, [&](const RouteId_t& key, const Route_t& route) {
        return filter.HasRoute(key) && std::any_of(route.begin(), route.end(), hasHit);
    });
}

// Whether they take the same roads in the same manner. Nodes may be missing where a leg has only
// its shape.
bool AreSameWay(const Route_t& a, const Route_t& b) {
    return a.Equals(b) && AreCalculatedAlike(a, b) && HaveSameShape(a, b);
}

}  // namespace

std::set<RouteId_t> Database_t::rte_find(const WaypointId_t& passed) const {
    const auto entry = mRoutesByWaypoint.find(passed);
    return entry == mRoutesByWaypoint.end() ? std::set<RouteId_t>() : entry->second;
}

rte_iterator Database_t::rte_find_autonamed(const Route_t& route) const {
    // A route that is the same passes each of these via points, so it is in the index set of each,
    // and searching the smallest set is enough. With via points passed by 40, 3 and 12 routes,
    // three candidates are compared.
    const std::set<RouteId_t>* fewest = nullptr;  // of those that pass one of its via points
    for (const RouteWaypoint_t& via : route.Vias()) {
        const auto passing = mRoutesByWaypoint.find(via.key);
        if (passing == mRoutesByWaypoint.end()) {
            // No stored route passes this via point, so none can be the same.
            return rte_end();
        }
        if (!fewest || passing->second.size() < fewest->size()) {
            fewest = &passing->second;
        }
    }
    for (const RouteId_t& key : *fewest) {
        const rte_iterator entry = rte_find(key);
        if (entry->first.IsAutoNamed() && SaysNothingElse(entry->second, route) &&
            AreSameWay(entry->second, route)) {
            return entry;
        }
    }
    return rte_end();
}

std::set<RouteId_t> Database_t::rte_find(const geo::Box_t& box, const FilterIntf_t& filter) const {
    return RoutesWithStep(mRoutes, box, filter,
                          [](const geo::Position_t&, const geo::Position_t&) { return true; });
}

std::set<RouteId_t> Database_t::rte_find(const geo::Circle_t& circle,
                                         const FilterIntf_t& filter) const {
    // The box around the circle picks the candidates. A step may cross a corner of that box and
    // still miss the circle, so the projection of the centre onto the step decides.
    return RoutesWithStep(
        mRoutes, BoxAround(circle), filter,
        [&](const geo::Position_t& from, const geo::Position_t& to) {
            return Projection_t(circle.centre, {from, to}).IsOnLineWithin(circle.radius.Meters());
        });
}

bool Database_t::RouteContainsUserWaypoints(const RouteId_t& key) const {
    const rte_iterator entry = rte_find(key);
    // A route that is not stored gives false, and a via point without a stored waypoint does not
    // count.
    return entry != rte_end() &&
           std::ranges::any_of(entry->second.Vias(), [this](const RouteWaypoint_t& via) {
               const wpt_iterator waypoint = wpt_find(via.key);
               return waypoint != wpt_end() && waypoint->first.Type().IsUser();
           });
}

}  // namespace udb
