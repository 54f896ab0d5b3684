#pragma once

#include <functional>

#include "UDB/database/database.h"

// Whole sets of records from one database into another. The copies get side files of their own.
// Visits, vehicles and maps are not taken, nor are routes without via points, which only files
// have. When something throws, what was done before stays.
namespace udb {

// Nothing of either side is lost: a record that the destination has already is not copied, and one
// whose key is taken by another gets a numbered key. A geocache keeps its code, so there it is the
// other waypoint that gets a number, on whichever side it is. The SOURCE changes too, so that its
// records have the keys that they got in the destination; a track stays where that key is taken.
//
// True when the destination's open transaction holds changes; that is completed if asked for. An
// empty source gives false at once.
bool MergeDatabase(Database_t& source, Database_t& destination, bool completesTransaction);
// Merges a source that nobody needs any more. Its tracks move, so that long ones are not in memory
// twice.
bool MergeDatabase(Database_t&& source, Database_t& destination, bool completesTransaction);

// Copies only the records whose keys are free in the destination. Flag and result are those of
// MergeDatabase().
bool CopyDbIntoDestination(const Database_t& source, Database_t& destination,
                           bool completesTransaction);

// The waypoints, routes and tracks in a box, and the other waypoints of those routes.
Database_t DatabaseForBox(const Database_t& source, const geo::Box_t& box);

// Whether theirs has no description of its own.
template <typename Record>
bool SaysNothingElse(const Record& theirs, const Record& ours) {
    return theirs.Description().empty() || theirs.Description() == ours.Description();
}

// Whether ours can serve for both, once a route has taken theirs' description if it has none
// (TakeMissingDetails). Tracks and routes are equal whatever their descriptions say. Units and
// other programs drop a route's planned times, colour and links.
bool CanStandFor(const Track_t& ours, const Track_t& theirs);
bool CanStandFor(const Route_t& ours, const Route_t& theirs);

template <typename Key>
struct Place_t {
    Key key;
    bool holdsDuplicate;
};

// Where to store a waypoint of the source whose key is taken in the destination: the first numbered
// key that is free on both sides, unless a duplicate comes before it.
Place_t<WaypointId_t> FindWaypointPlace(
    const WaypointId_t& key, const Waypoint_t& waypoint, const Database_t& source,
    const Database_t& destination,
    const std::function<bool(const Waypoint_t&, const Waypoint_t&)>& isSame);

// Completes ours by what another copy tells: a waypoint of the user's, but no listing of a
// geocache, or the description of a route.
void TakeMissingDetails(const Waypoint_t& theirs, wpt_iterator ours, Database_t& destination);
void TakeMissingDetails(const Route_t& theirs, rte_iterator ours, Database_t& destination);

// Stores one record of the source under its key, or the first numbered key that is free on both
// sides, unless it meets a duplicate on the way. Gives the key that the record now has.
WaypointId_t MergeWaypointUniqueKey(const WaypointId_t& key, Waypoint_t waypoint,
                                    const Database_t& source, Database_t& destination,
                                    WaypointRenames_t& renames);
RouteId_t MergeRouteUniqueKey(const RouteId_t& key, Route_t route, const Database_t& source,
                              Database_t& destination, WaypointRenames_t& renames);

}  // namespace udb
