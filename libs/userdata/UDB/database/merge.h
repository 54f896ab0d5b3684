#pragma once

#include <functional>

#include "UDB/database/database.h"

// Whole sets of records from one database into another. The copies get side files of their own.
// Visits, vehicles and maps are not taken, nor are routes without via points, which only files
// have. When something throws, what was done before stays.
namespace udb {

// Brings the records of the source into the destination: "theirs" to "ours". What ours has already
// is not stored again, and what only shares its name with one of ours is stored under a name with a
// number. Capitals make no other name, and about 3 metres no other place.
//
// Waypoints. Only the user's own come by themselves; places of maps come with the routes that pass
// them. Two of the user's with one name, at one place and with one photo, are two states of one
// waypoint. What theirs tells replaces what ours says, and links are joined, unless both times are
// known and theirs is older. An older one adds nothing, unless the two differ only by details that
// one of them lacks: then ours gets its missing address, telephone, links, categories and alarm.
//
// Geocaches. Two listings of one code are one geocache, wherever they lie. The one with the latest
// log counts, with its place and links, but our note stays. A plain waypoint with the name and the
// place of a geocache is that geocache, unless theirs has a photo that ours lacks.
//
// Routes. Where two of one name pass the same waypoints, ours stays with its own roads, whatever
// theirs are, even if ours is straight. It takes the description if it has none. Another
// description makes a second route, and so do a colour, a link or a planned stay that are new.
// Theirs may lack those that ours has, as devices drop them, but only with the same roads or none.
// One with an automatic name is also sought under our other automatic names; there it must have the
// same roads and profile.
//
// Tracks. Nothing is taken over from theirs. It is ours if it has the same name and only lacks
// something: the description, speeds, or all but its positions. Anything new makes a second track,
// and so does another colour, even none.
//
// Overlays. A custom map or imagery that we have under another name is found only if we also have
// another one under its own name. Else it is stored again.
//
// Numbers. Mostly it is theirs that gets one. Of two waypoints at different places, ours does if it
// is a plain one and theirs a geocache, whose code must stay; or if it is a place of a map, unless
// theirs is one too and comes with an automatically named route. A route that is named after a
// place of a map gives way to one that isn't, unless both have the same ends.
//
// The source changes too, so that its records have the keys that they got in the destination; a
// track stays where that key is taken.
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
bool SaysNothingElse(const Record& ours, const Record& theirs) {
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
