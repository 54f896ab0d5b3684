/*
 * Gathers the routes that a unit sends point by point and writes them to the database. Begin opens
 * a route and must come before Add, which appends to it; waypoints are stored at once, while the
 * routes wait in mRoutes for one of the Save methods. Waiting routes share the keys of their
 * waypoints through mViaKeys, so a waypoint that is renamed meanwhile changes in all of them.
 * Routes that the system fails to store are kept for InsertBadRoutes.
 */
#include "IOX/transfers/route_collector.h"

#include <algorithm>
#include <utility>

#include "IOX/protocols.h"
#include "UDB/database/route_queries.h"
#include "WIN/error.h"

namespace iox {

void RouteCollector_t::Begin(const RouteHeader_t& header) {
    RouteKey_t key;
    header.ProduceUdbRouteId(key.ident, key.id, key.isActive);
    // Routes with equal keys stay side by side. Later insertions leave mCurrent valid.
    mCurrent = mRoutes.emplace(key, Points_t());
    if (key.isActive) {
        mActiveKey = key;
    }
}

void RouteCollector_t::Add(const Waypoint_t& point) {
    try {
        point.IsRouteNode() ? AddNode(point) : AddWaypoint(point);
    } catch (const InvalidUserData_t&) {
        // Names the route instead of the point.
        throw InvalidUserData_t(__FILE__, __LINE__, InvalidUserData_t::DataType_t::Route,
                                mCurrent->first.ident);
    }
}

void RouteCollector_t::SaveRoutes() {
    // The exchange empties mRoutes first, so the next transfer starts afresh. After it mCurrent is
    // invalid until the next Begin.
    for (const auto& [key, points] : std::exchange(mRoutes, {})) {
        SaveRoute(key, points, false);
    }
}

void RouteCollector_t::SaveRoutesWithActiveOne() {
    // Goes first, to take its twin out of mRoutes before that is saved as a route of its own.
    if (mActiveKey) {
        SaveActiveRoute();
    }
    for (const auto& [key, points] : std::exchange(mRoutes, {})) {
        SaveRoute(key, points, true);
    }
}

void RouteCollector_t::InsertBadRoutes() {
    // A route that fails again is not kept; the exception goes to the caller.
    for (const auto& [key, points] : std::exchange(mBadRoutes, {})) {
        Insert(key, points, false);
    }
}

void RouteCollector_t::AddNode(const Waypoint_t& point) {
    udb::RouteNode_t node;
    point.ProduceUdbRouteNode(node);
    // Nodes before the first waypoint are dropped: node, A, node, B becomes A, node, B.
    if (Points_t& points = mCurrent->second; !points.empty()) {
        points.emplace_back(std::move(node));
    }
}

void RouteCollector_t::AddWaypoint(const Waypoint_t& point) {
    std::string ident;
    udb::WaypointId_t key;
    udb::Waypoint_t waypoint;
    try {
        point.ProduceUdbWaypoint(ident, key, waypoint);
    } catch (const WaypointLocked_t&) {
        // Relies on the ident being set before the exception is thrown.
        mLockedWaypoints.insert(ident);
        return;
    }
    DropFalseAlarm(mTellsAlarms, waypoint);
    if (mTransfer == gcA200) {
        waypoint.UpdateTimeStamp();
    }
    // An empty name tells nothing, so points without one are never taken for the same waypoint by
    // it.
    const bool isNameUnique = point.IsUniquenessGuaranteed() && !ident.empty();
    try {
        key.Name(NameFromUnit(ident));
        SaveWaypoint(key, waypoint, isNameUnique);
    } catch (const win::Error_t&) {
        // The first try may have changed the key, so its name is set anew. A second failure goes
        // to the caller.
        const auto known = mNames.find(ident);
        key.Name(known == mNames.end() ? NameFromUnit(ident) : udb::Name_t(known->second));
        SaveWaypoint(key, waypoint, isNameUnique);
        mNames.try_emplace(ident, key.Name().Str());
    }
    // A new entry holds a null pointer, which is filled here. Each later point at this waypoint
    // gets the same pointer.
    SharedKey_t& shared = mViaKeys[key];
    if (!shared) {
        shared = std::make_shared<udb::WaypointId_t>(key);
    }
    mCurrent->second.emplace_back(shared);
}

void RouteCollector_t::SaveWaypoint(udb::WaypointId_t& key, const udb::Waypoint_t& waypoint,
                                    bool isNameUnique) {
    const auto movedTo =
        SaveRouteWaypoint(mDatabase, key, waypoint, isNameUnique, mWaypointNumbering);
    if (!movedTo) {
        return;
    }
    // If "Inn" moves to "Inn2", both the entry and the key that the waiting routes point to
    // change. This must happen before AddWaypoint looks up "Inn", or the newcomer would share the
    // key of the one that moved.
    if (auto entry = mViaKeys.extract(key)) {
        entry.key() = *entry.mapped() = *movedTo;
        mViaKeys.insert(std::move(entry));
    }
}

// Without box and times.
udb::Route_t RouteCollector_t::RouteThrough(const Points_t& points) const {
    const udb::DatabaseWaypointPosition_t waypoints(mDatabase);
    udb::Route_t route;
    std::optional<geo::Position_t> last;
    // The first point has no predecessor and gets an empty path.
    const auto legTo = [&last](const geo::Position_t& position) {
        const auto from = std::exchange(last, position);
        return from ? udb::Path_t(*from, position) : udb::Path_t();
    };
    for (const auto& point : points) {
        if (const SharedKey_t* const key = std::get_if<SharedKey_t>(&point)) {
            route.push_back({**key, {}}, legTo(waypoints.Position(**key)), false);
        } else {
            const auto& node = std::get<udb::RouteNode_t>(point);
            route.push_back(node, legTo(node.position));
        }
    }
    return route;
}

// The unit sends the route that it follows as number 0, and again if it is one of its stored ones.
void RouteCollector_t::SaveActiveRoute() {
    // Taken out even if it has no points, so it isn't saved later.
    const auto active = mRoutes.extract(mRoutes.lower_bound(*mActiveKey));
    if (active.mapped().empty()) {
        return;
    }
    const udb::Route_t route = RouteThrough(active.mapped());
    const auto [first, last] = mRoutes.equal_range({mActiveKey->ident, {}, false});
    const auto twin = std::find_if(
        first, last, [&](const auto& stored) { return RouteThrough(stored.second).Equals(route); });
    const bool hasTwin = twin != last;
    if (hasTwin) {
        mRoutes.erase(twin);
    }
    const udb::Route0_t entry{Insert(active.key(), active.mapped(), true), hasTwin};
    mDatabase.Route0() ? mDatabase.rt0_update(entry) : mDatabase.rt0_insert(entry);
}

void RouteCollector_t::SaveRoute(const RouteKey_t& key, const Points_t& points,
                                 bool mayBeAutoNamed) {
    try {
        if (!points.empty()) {
            Insert(key, points, mayBeAutoNamed);
        }
    } catch (const win::Error_t&) {
        mBadRoutes.emplace_back(key, points);
    }
}

udb::RouteId_t RouteCollector_t::Insert(const RouteKey_t& key, const Points_t& points,
                                        bool mayBeAutoNamed) {
    udb::Route_t route = RouteThrough(points);
    route.UpdateRouteStats();
    return key.ident.empty() ? InsertNameless(key, route, mayBeAutoNamed)
                             : InsertNew(key, route, mayBeAutoNamed);
}

// Nothing tells a unit without names of routes that a copy which it gets back is no other route.
udb::RouteId_t RouteCollector_t::InsertNameless(const RouteKey_t& key, const udb::Route_t& route,
                                                bool mayBeAutoNamed) {
    // A quick key for the search: the waypoints and the nodes, each in their order. It doesn't
    // tell A, node, B, C from A, B, node, C, so Equals decides among those found.
    Way_t way;
    for (const udb::RoutePointIntf_t& point : route) {
        if (point.IsRouteNode()) {
            const geo::Position_t& position = point.RouteNode().position;
            way.second.emplace_back(position.Lat(), position.Lon());
        } else {
            way.first.push_back(point.RouteWaypoint().key);
        }
    }
    const auto [first, last] = mNameless.equal_range(way);
    const auto copy = std::find_if(first, last, [&](const auto& stored) {
        // Needs the routes in mNameless to be in the database still.
        return mDatabase.rte_find(stored.second)->second.Equals(route);
    });
    return copy != last ? copy->second
                        : mNameless.emplace(way, InsertNew(key, route, mayBeAutoNamed))->second;
}

udb::RouteId_t RouteCollector_t::InsertNew(const RouteKey_t& key, const udb::Route_t& route,
                                           bool mayBeAutoNamed) {
    udb::RouteId_t id(NameFromUnit(key.ident), mayBeAutoNamed && key.id.IsAutoNamed());
    if (!id.IsAutoNamed() && mDatabase.Routes().contains(id)) {
        mDatabase.rte_unique_key(id);
    }
    mDatabase.rte_insert(id, route);
    // With the number that it may have got, as Route0 must refer to the stored name.
    return id;
}

}  // namespace iox
