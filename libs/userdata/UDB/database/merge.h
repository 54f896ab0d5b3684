#pragma once

#include <functional>

#include "UDB/database/database.h"

// Whole sets of records from one database into another. The copies get side files of their own.
// Visits, vehicles and maps are not taken, nor are routes without via points, which only files
// have. When something throws, what was done before stays.
namespace udb {

// Brings the records of the source into the destination: "theirs" to "ours". A record is sought
// under its name and under that name with numbers; capitals don't count. If it isn't found, it is
// stored, with a number where its name is taken. Places that lie about 3 metres apart are one. What
// theirs has deleted or only shortened stays in ours.
//
// Waypoints. Only the user's own come by themselves; places of maps come with the routes that pass
// them. Two of the user's are one if they lie at one place and name the same photo, or none. If
// they differ only by details that one of them lacks, ours gets its missing address, telephone,
// links, categories and alarm. If they differ in more, what theirs tells replaces what ours says,
// and links are joined; but when both times are known and theirs is older, only photos on this
// computer are taken that it links to. A photo is also found by a copy of its file. Then ours takes
// the caption if it has none. One that only lacks something, even the photo, makes no second
// waypoint: so devices give them back.
//
// Geocaches. Two listings of one code are one geocache, wherever they lie. The one with the latest
// log counts, with its place and links. Our note stays, and theirs isn't taken. The geocache is
// found if either side says so, unless theirs knows visits: then the latest decides. A plain
// waypoint with the name and the place of a geocache is that geocache, unless theirs has a photo
// that ours lacks.
//
// Routes. Where two of one name pass the same waypoints, ours stays with its own roads, whatever
// theirs are, even if ours is straight. It takes the description if it has none. Another
// description makes a second route, and so does a colour, link, stay or other detail that is new.
// Theirs may lack the colour, all links or all planned times, as devices drop them, but only with
// the same roads or none. Where its places have other names than here, it must also lead our way,
// or straight; a new name or note of a place that only routes have is news. Where the names are the
// same, such a place takes the details that it lacks, such as its first note, and keeps the others.
// A route with an automatic name is also found under our other automatic names, if it lacks nothing
// but the description.
//
// Tracks. Nothing is taken over from theirs. It is ours if it only lacks something: the
// description, speeds, or all but its positions. Other points or values make a second track, and so
// do other links and another colour, even none. Whether it is hidden doesn't count. Before it gets
// a number, it is sought under all our names, since devices call many logs alike. One of ours that
// came without its side file is replaced by theirs that has that file.
//
// Overlays. Custom maps are the same by their pictures, and imagery by the name in its file, unless
// it lies elsewhere. One that we have under another name is found only if we also have another one
// under its own name. Else it is stored again.
//
// Numbers. Mostly it is theirs that gets one. Of two waypoints that aren't one, ours does if it is
// a plain one and theirs a geocache, whose code must stay; or if it is a place of a map, unless
// theirs is one too and has a number here already, or comes with an automatically named route. Of
// two routes, ours gives way if only it is named after a place of a map, and the ends differ: then
// that place gets the number, and the route is named after it.
//
// The source changes too, so that its records have the keys that they got in the destination. A
// record stays where that key is taken, so the source's keys don't tell what has arrived.
//
// True when the destination's open transaction holds changes; that is completed if asked for. An
// empty source gives false at once.
bool MergeDatabase(Database_t& source, Database_t& destination, bool completesTransaction);
// Merges a source that nobody needs any more. Whoever has received records hands them over so, by
// std::move. Its tracks move, so that long ones are not in memory twice, and custom maps that ours
// has already leave no files behind if the source is gone before the next save.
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
// (TakeMissingDetails). Their Equals() and FuzzyEquals() leave out the description. Units and other
// programs drop a route's planned times, colour and links.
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
