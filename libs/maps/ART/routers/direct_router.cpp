/*
 * Edits change the route's via points first and then pass the touched range to the virtual
 * BuildRoute(), which is where derived routers add their own calculation. Each leg is kept in the
 * via point that it leaves, so a change at one via point also touches the leg of the one before
 * it.
 */
#include "ART/routers/direct_router.h"

#include <iterator>

#include "UDB/database/database.h"
#include "UDB/database/route_shaping.h"

namespace art {

namespace {

using Via_t = DirectRouter_t::Via_t;

// For the leg that leaves it.
udb::RouteWaypoint_t NewVia(const udb::WaypointId_t& waypoint, const udb::RouteWaypoint_t& before) {
    udb::RouteWaypoint_t via(waypoint, {});
    via.profileId = before.profileId;
    return via;
}

}  // namespace

void DirectRouter_t::push_front(const udb::WaypointId_t& waypoint) {
    push_front(udb::RouteWaypoint_t(waypoint, {}));
}

void DirectRouter_t::push_front(const udb::RouteWaypoint_t& via) {
    mRoute.push_front(via, false);
    BuildRoute(mRoute.via_begin(), std::next(mRoute.via_begin()));
}

void DirectRouter_t::push_back(const udb::WaypointId_t& waypoint) {
    push_back(mRoute.empty() ? udb::RouteWaypoint_t(waypoint, {})
                             : NewVia(waypoint, *std::prev(mRoute.via_end())));
}

void DirectRouter_t::push_back(const udb::RouteWaypoint_t& via) {
    // An empty route has no via point before the new one, which the code below needs.
    if (mRoute.empty()) {
        return push_front(via);
    }
    mRoute.push_back(via, {}, false);
    const Via_t last = std::prev(mRoute.via_end());
    // The via point may bring a path along, but as the last one it begins no leg.
    last->path = {};
    BuildRoute(std::prev(last), last);
}

Via_t DirectRouter_t::insert(Via_t where, const udb::WaypointId_t& waypoint) {
    if (where == mRoute.via_end()) {
        push_back(waypoint);
        return std::prev(mRoute.via_end());
    }
    if (where == mRoute.via_begin()) {
        push_front(waypoint);
        return mRoute.via_begin();
    }
    const Via_t before = std::prev(where);
    const Via_t via = mRoute.insert(where, NewVia(waypoint, *before), {}, false);
    // Two legs are new, to the inserted point and from it: X put between A and B of A B C rebuilds
    // the range 0-2. Both iterators are used after the insertion and must survive it.
    BuildRoute(before, where);
    return via;
}

Via_t DirectRouter_t::replace(Via_t via, const udb::WaypointId_t& waypoint) {
    mRoute.erase_nodes(std::prev(via));
    return insert(mRoute.erase(via), waypoint);
}

Via_t DirectRouter_t::erase(Via_t via) {
    return erase(via, std::next(via));
}

Via_t DirectRouter_t::erase(Via_t first, Via_t last) {
    if (first == last) {
        return last;
    }
    mRoute.erase(first, last, {});
    // Without a via point before it there is no leg to rebuild, but routers that calculate in the
    // background still learn of the edit.
    BuildRoute(last == mRoute.via_begin() ? last : std::prev(last), last);
    return last;
}

void DirectRouter_t::reverse() {
    if (mRoute.via_size() > 1) {
        udb::InvertSuggestedPolylines(mRoute);
        mRoute.reverse();
        // After the reversal each leg leaves from its other end, so all of them are built again.
        regenerate();
    }
}

void DirectRouter_t::regenerate() {
    BuildRoute(mRoute.via_begin(), mRoute.via_end());
}

void DirectRouter_t::BuildRoute(Via_t first, Via_t last) {
    for (Via_t via = first; via != last; ++via) {
        mRoute.erase_nodes(via);
        // The leg to `last` itself is included, as it belongs to the via point before it.
        if (const Via_t next = std::next(via); next != mRoute.via_end()) {
            via->path = udb::Path_t(via->key, next->key, mDatabase);
        }
    }
    // This runs for an empty range, too, as when the first via point was erased and no leg
    // changed.
    mRoute.UpdateRouteStats();
}

}  // namespace art
