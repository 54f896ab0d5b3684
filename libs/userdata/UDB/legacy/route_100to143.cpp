/*
 * Rebuilds a route from a flat list of points, each looked up in the shared waypoint table. A
 * plain waypoint opens a new segment, and the route nodes after it join that segment. The table is
 * changed on the way, because a node at either end of the route becomes a plain waypoint, which
 * later lookups have to allow for.
 */
#include "UDB/legacy/route_100to143.h"

namespace udb {

namespace {

using Entry_t = WaypointTable100to143_t::iterator;

// A map's key can't be changed in place, so the entry is copied, erased and inserted again. The
// old iterator is invalid afterwards; use the returned one. If the table already has an entry
// under the cleared key, that one stays and is returned, and the copy is dropped.
Entry_t AsPlainWaypoint(Entry_t node, WaypointTable100to143_t& waypoints) {
    std::pair<WaypointId100to143_t, Waypoint100to143_t> entry = *node;
    entry.first.extFeatureId.Clear();
    waypoints.erase(node);
    return waypoints.insert(std::move(entry)).first;
}

// The end of this or another route may have turned the node into a plain waypoint.
Entry_t Find(WaypointId100to143_t key, WaypointTable100to143_t& waypoints) {
    // A node that is still in the table is found under its full key. The second try is only for
    // nodes, so a missing plain waypoint gives end().
    if (key.IsRouteNode() && !waypoints.contains(key)) {
        key.extFeatureId.Clear();
    }
    return waypoints.find(key);
}

}  // namespace

RouteNode_t::RouteNode_t(const WaypointId100to143_t& oldKey, const Waypoint100to143_t& old,
                         const Path_t& path)
    : RouteNode_t(old.position.Position(), old.position.Altitude(), oldKey.type, oldKey.mapId,
                  oldKey.linkId, MapIds_t::gcNoId, oldKey.extFeatureId, oldKey.featureClass,
                  old.travelTime, old.turnDirections, old.maneuver.value_or(Maneuver_t())) {
    // The delegated constructor takes no path, so it is set afterwards.
    this->path = path;
}

RouteWaypoint_t::RouteWaypoint_t(const RouteWaypoint100to143_t& old,
                                 const WaypointId100to143_t& oldKey,
                                 const Waypoint100to143_t& oldWaypoint)
    : key(oldKey, oldWaypoint),
      path(old.path),
      arrivalTime(old.arrivalTime),
      layover(old.layover),
      departureTime(old.departureTime),
      firstNumber(old.firstNumber),
      secondNumber(old.secondNumber),
      flag(old.flag) {}

Route_t::Route_t(const Route100to143_t& old, WaypointTable100to143_t& waypoints)
    : mBox(old.box),
      mLinks(old.links),
      mColor(old.color),
      mDescription(old.description),
      mPreferences(old.preferences),
      mVehicleKey(old.vehicleKey) {
    for (const RouteWaypoint100to143_t& point : old.points) {
        Entry_t entry = Find(point.key, waypoints);
        // A point without an entry in the table is left out of the route.
        if (entry == waypoints.end()) {
            continue;
        }
        // Compares addresses and not keys, so a point in the middle that shares its key with an
        // end is not taken for one. This needs the loop variable to be a reference.
        const bool isAnEnd = &point == &old.points.front() || &point == &old.points.back();
        if (isAnEnd && entry->first.IsRouteNode()) {
            entry = AsPlainWaypoint(entry, waypoints);
        }
        const auto& [key, waypoint] = *entry;
        if (!key.IsRouteNode()) {
            mSegments.push_back({RouteWaypoint_t(point, key, waypoint)});
            if (!isAnEnd && key.extFeatureId.IsShapingPoint()) {
                mSegments.back().via.type = RouteWaypoint_t::Type_t::Shaping;
            }
        } else if (!mSegments.empty()) {
            mSegments.back().nodes.emplace_back(key, waypoint, point.path);
        }
    }
    // These two calls come after the loop, when the segments are complete.
    SettleProfile(old.isDirect);
    UpdateAllViaPointTimes();
}

}  // namespace udb
