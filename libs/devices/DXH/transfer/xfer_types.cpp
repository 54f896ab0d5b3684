/*
 * Keeps a choice of data kinds as a set that holds the kinds switched on. The constructors from
 * one flag or from a database go through the one with five flags, and the set operations return
 * new choices. `KeepOnly` applies a choice to a database by clearing the rest.
 */
#include "DXH/transfer/xfer_types.h"

#include <algorithm>
#include <iterator>

#include "UDB/database/database.h"

namespace dxh {

XferTypes_t::XferTypes_t(bool maps, bool waypoints, bool proxWaypoints, bool routes, bool tracks) {
    Maps(maps);
    Waypoints(waypoints);
    ProxWaypoints(proxWaypoints);
    Routes(routes);
    Tracks(tracks);
}

XferTypes_t::XferTypes_t(const udb::Database_t& database)
    : XferTypes_t(!database.Maps().empty(), !database.wpt_UserEmpty(), !database.prx_empty(),
                  !database.Routes().empty(), !database.Tracks().empty()) {}

void XferTypes_t::Put(Type_t type, bool on) {
    if (on) {
        mTypes.insert(type);
    } else {
        mTypes.erase(type);
    }
}

XferTypes_t XferTypes_t::Intersection(const XferTypes_t& a, const XferTypes_t& b) {
    XferTypes_t both(false);
    // The algorithm needs sorted input, which `std::set` gives by its iteration order.
    std::ranges::set_intersection(a.mTypes, b.mTypes,
                                  std::inserter(both.mTypes, both.mTypes.end()));
    return both;
}

XferTypes_t XferTypes_t::Union(const XferTypes_t& a, const XferTypes_t& b) {
    XferTypes_t either(a);
    either.mTypes.insert(b.mTypes.begin(), b.mTypes.end());
    return either;
}

XferTypes_t XferTypes_t::Difference(const XferTypes_t& a, const XferTypes_t& b) {
    XferTypes_t rest(false);
    std::ranges::set_difference(a.mTypes, b.mTypes, std::inserter(rest.mTypes, rest.mTypes.end()));
    return rest;
}

void KeepOnly(const XferTypes_t& types, udb::Database_t& database) {
    // Needs a case of its own: `ClearNonRouteWaypoints` would leave the waypoints of the routes
    // behind. The choices for maps and alarms are not looked at here.
    if (!types.Waypoints() && !types.Routes()) {
        database.ClearRoutesAndWaypoints();
    } else if (!types.Waypoints()) {
        database.ClearNonRouteWaypoints();
    } else if (!types.Routes()) {
        database.rte_clear();
    }
    if (!types.Tracks()) {
        database.trk_clear();
    }
}

}  // namespace dxh
