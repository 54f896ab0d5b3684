// A waypoint of the source comes to merge_usr_wpts() first. SettleWaypoint() decides what that
// leaves, and MergeRoutePoints() fetches those that come with their routes.

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "UDB/database/files_in_use.h"
#include "UDB/files/copies.h"
#include "UDB/files/side_file.h"
#include "UDB/impl/merging.h"

namespace udb {

namespace {

// Whether a photo has come again from elsewhere. The picture's file may lack altitude and
// description, and ours takes a description if it has none (TakeMissingDetails).
bool IsSamePhoto(const Waypoint_t& ours, const Waypoint_t& theirs) {
    if (ours.PhotoPath().empty() || theirs.PhotoPath().empty() ||
        !ours.PositionFuzzyEquals(theirs)) {
        return false;
    }
    Waypoint_t moved = theirs;
    moved.PhotoPath(ours.PhotoPath());
    if (!moved.Altitude().IsKnown()) {
        moved.Altitude(ours.Altitude());
    }
    if (moved.Description().empty() ||
        (ours.Description().empty() && !ours.GeocacheData().IsKnown())) {
        moved.Description(ours.Description());
    }
    return ours.FuzzyEquals(moved) && IsCopy(ours.PhotoPath(), theirs.PhotoPath());
}

// Whether ours tells all that theirs does, but for details that it can take.
bool IsSameWaypoint(const Waypoint_t& ours, const Waypoint_t& theirs) {
    const bool isSamePhotoOrNone =
        theirs.PhotoPath().empty() || theirs.PhotoPath() == ours.PhotoPath();
    return ours.FuzzyEquals(theirs) || IsSamePhoto(ours, theirs) ||
           (ours.PositionFuzzyEquals(theirs) && isSamePhotoOrNone &&
            !theirs.GeocacheData().IsKnown() && !ours.WithNewsOf(theirs));
}

bool IsOlder(const Waypoint_t& a, const Waypoint_t& b) {
    return a.TimeStamp().IsKnown() && b.TimeStamp().IsKnown() && a.TimeStamp() < b.TimeStamp();
}

WaypointId_t AsMerged(WaypointId_t key) {
    if (key.Type() == WaypointType_t::Other) {
        key.Type(WaypointType_t::User);
    }
    return key;
}

bool IsGeocache(const Waypoint_t& waypoint) {
    return waypoint.GeocacheData().IsKnown();
}

// The dates of logs are texts that sort by time.
std::wstring LatestTimestamp(const Waypoint_t& waypoint) {
    std::wstring latest;
    if (IsGeocache(waypoint)) {
        for (const GeocacheData_t::Log_t& log : waypoint.GeocacheData().GetValue().Logs()) {
            latest = std::max(latest, log.date);
        }
    }
    return latest;
}

// Ours, with the listing that has the latest log.
Waypoint_t MergedListing(const Database_t& source, wpt_iterator theirs, Waypoint_t ours) {
    Database_t::geocache_merge_manage_symbol(source, theirs, ours);
    const Waypoint_t& other = theirs->second;
    if (IsGeocache(other) && LatestTimestamp(other) >= LatestTimestamp(ours)) {
        ours.GeocacheData(Duplicated(other.GeocacheData().GetValue()));
        ours.Links(other.Links());
        ours.Position(other.Position());
        ours.UpdateTimeStamp();
    }
    return ours;
}

void TakeName(const WaypointId_t& key, const Waypoint_t& theirs, const Database_t& source,
              Database_t& destination) {
    MoveAside(destination.wpt_find(key)->first, source, destination);
    destination.wpt_insert(key, Duplicated(theirs));
}

// A waypoint of the user's meets a writable map feature of its name. At the same place the feature
// becomes that waypoint, also for its routes, and keeps its note if theirs has none.
void DisplaceFeature(const WaypointId_t& key, const Waypoint_t& theirs, const Database_t& source,
                     Database_t& destination) {
    const wpt_iterator ours = destination.wpt_find(key);
    if (!ours->second.PositionFuzzyEquals(theirs)) {
        TakeName(key, theirs, source, destination);
        return;
    }
    const WaypointId_t ourKey = ours->first;
    const auto completed = theirs.WithMissingDetailsOf(ours->second);
    destination.wpt_update(ourKey, Duplicated(completed ? *completed : theirs), true);
    destination.wpt_change_key_helper(ourKey, key, true);
}

// Stores a waypoint under the first number of a key if that is free on both sides, as it mostly is.
bool TakeFirstNumber(const WaypointId_t& key, const Waypoint_t& theirs, const Database_t& source,
                     Database_t& destination, WaypointRenames_t& renames) {
    const WaypointId_t place = Writable(NumberedWptKey(key, 1, destination.MaxNameLength()));
    if (destination.Waypoints().contains(place) || source.Waypoints().contains(place)) {
        return false;
    }
    destination.wpt_insert(place, Duplicated(theirs));
    renames.insert_or_assign(key, place);
    return true;
}

// What merge_usr_wpts() has left. Two of the user's at one place and with one photo are two states
// of one waypoint, and the newer wins in all that it tells. Otherwise theirs gets a number.
void SettleWaypoint(const WaypointId_t& key, const Database_t& source, Database_t& destination,
                    WaypointRenames_t& renames) {
    const auto& [ourKey, ours] = *Existing(destination.Waypoints(), key);
    const Waypoint_t& theirs = Existing(source.Waypoints(), key)->second;
    if (!CanStandFor(ourKey, key) || !ours.PositionFuzzyEquals(theirs) ||
        ours.PhotoPath() != theirs.PhotoPath()) {
        MergeWaypointUniqueKey(key, theirs, source, destination, renames);
        return;
    }
    const auto merged = IsOlder(theirs, ours) ? ours.WithPhotosOf(theirs) : ours.WithNewsOf(theirs);
    if (merged) {
        destination.wpt_update(key, Duplicated(*merged), true);
    }
}

// Whether our map feature is theirs, with a note that a device has dropped from one of them. Ours
// takes it then.
bool IsSameFeature(wpt_iterator entry, const Waypoint_t& theirs, Database_t& destination) {
    const auto& [ourKey, ours] = *entry;
    if (!ours.PositionFuzzyEquals(theirs) || ours.PhotoPath() != theirs.PhotoPath()) {
        return false;
    }
    const auto merged = ours.WithNewsOf(theirs);
    if (!merged) {
        return true;
    }
    if (ourKey.IsReadOnly() || theirs.WithNewsOf(ours)) {
        return false;
    }
    destination.wpt_update(WaypointId_t(ourKey), Duplicated(*merged), true);
    return true;
}

// Sees that the destination has the waypoint of a via point, and gives the key to name it by.
WaypointId_t MergeVia(const WaypointId_t& via, const Database_t& source, Database_t& destination,
                      WaypointRenames_t& renames, bool isAutoNamed) {
    const auto& [key, theirs] = *Existing(source.Waypoints(), via);
    const wpt_iterator entry = destination.wpt_find(key);
    if (entry == destination.wpt_end()) {
        destination.wpt_insert(key, Duplicated(theirs));
        return via;
    }
    const auto& [ourKey, ours] = *entry;
    const bool isTheirsUser = key.Type().IsUser();
    const bool isOursUser = ourKey.Type().IsUser();
    const bool isWritable = !ourKey.IsReadOnly();
    if (ours.FuzzyEquals(theirs) && (isOursUser || !isTheirsUser)) {
        return via;
    }
    if (isTheirsUser && isOursUser) {  // settled before; a route alone takes ours wherever it lies
        renames.insert_or_assign(key, ourKey);
        return ourKey;
    }
    if (isTheirsUser && isWritable) {  // only of a route alone: merge_usr_wpts() does the same
        DisplaceFeature(key, theirs, source, destination);
        return via;
    }
    if (isOursUser && isWritable && ours.PositionFuzzyEquals(theirs)) {
        return ourKey;
    }
    if (!isTheirsUser && !isOursUser) {
        if (IsSameFeature(entry, theirs, destination)) {
            return via;
        }
        // Theirs may have taken a number when another one of its name came.
        if (isWritable && !isAutoNamed &&
            !FindWaypointPlace(key, theirs, source, destination, IsSameWaypoint).holdsDuplicate) {
            TakeName(key, theirs, source, destination);
            return via;
        }
    }
    return MergeWaypointUniqueKey(key, theirs, source, destination, renames);
}

}  // namespace

void MergeWaypoints(const Database_t& source, Database_t& destination, WaypointRenames_t& renames) {
    for (const WaypointId_t& key : destination.merge_usr_wpts(source, renames)) {
        SettleWaypoint(key, source, destination, renames);
    }
}

WaypointId_t MoveAside(const WaypointId_t& ourKey, const Database_t& source,
                       Database_t& destination) {
    const Waypoint_t& ours = destination.wpt_find(ourKey)->second;
    const auto isTaken = [&](const WaypointId_t& key) {
        const wpt_iterator theirs = source.wpt_find(key);
        return destination.Waypoints().contains(key) ||
               (theirs != source.wpt_end() && !theirs->second.FuzzyEquals(ours));
    };
    const unsigned int maxLength = std::min(source.MaxNameLength(), destination.MaxNameLength());
    const auto numbered = [maxLength](const WaypointId_t& whole, int number) {
        return NumberedWptKey(whole, number, maxLength);
    };
    const WaypointId_t place = FirstFreeKey(ourKey, isTaken, numbered);
    destination.wpt_change_key(ourKey, place);
    return place;
}

Place_t<WaypointId_t> FindWaypointPlace(
    const WaypointId_t& key, const Waypoint_t& waypoint, const Database_t& source,
    const Database_t& destination,
    const std::function<bool(const Waypoint_t&, const Waypoint_t&)>& isSame) {
    const auto numbered = [&destination](const WaypointId_t& whole, int number) {
        return NumberedWptKey(whole, number, destination.MaxNameLength());
    };
    return FindPlace(key, waypoint, source.Waypoints(), destination.Waypoints(), numbered, isSame);
}

void TakeMissingDetails(const Waypoint_t& theirs, wpt_iterator ours, Database_t& destination) {
    const auto& [key, waypoint] = *ours;
    if (key.IsReadOnly() || waypoint.GeocacheData().IsKnown()) {
        return;
    }
    if (const auto completed = waypoint.WithMissingDetailsOf(theirs)) {
        destination.wpt_update(WaypointId_t(key), *completed, true);
    }
}

WaypointId_t MergeWaypointUniqueKey(const WaypointId_t& key, Waypoint_t waypoint,
                                    const Database_t& source, Database_t& destination,
                                    WaypointRenames_t& renames) {
    if (!destination.Waypoints().contains(key)) {
        return destination.wpt_insert(key, Duplicated(std::move(waypoint)))->first;
    }
    const auto place = FindWaypointPlace(key, waypoint, source, destination, IsSameWaypoint);
    renames.insert_or_assign(key, place.key);
    if (place.holdsDuplicate) {
        TakeMissingDetails(waypoint, destination.wpt_find(place.key), destination);
    } else {
        destination.wpt_insert(place.key, Duplicated(std::move(waypoint)));
    }
    return place.key;
}

std::set<WaypointId_t> Database_t::merge_usr_wpts(const Database_t& source,
                                                  WaypointRenames_t& renames) {
    std::set<WaypointId_t> clashes;
    for (wpt_iterator theirs = source.wpt_begin(); theirs != source.wpt_end(); ++theirs) {
        FileClaims_t::Share(FilesOf(theirs->second), source.FileClaims(), FileClaims());
        const wpt_iterator ours = wpt_find(theirs->first);
        if (ours == wpt_end()) {
            MergeUserWaypointsInsert(source, theirs);
        } else {
            clashes.merge(MergeUserWaypointsConflict(source, theirs, ours, renames));
        }
    }
    return clashes;
}

void Database_t::MergeUserWaypointsInsert(const Database_t& source, wpt_iterator theirs) {
    const WaypointId_t key = AsMerged(theirs->first);
    if (!key.Type().IsUser()) {
        return;
    }
    Waypoint_t copy = Duplicated(theirs->second);
    if (key.Type() == WaypointType_t::Geocache && copy.GeocacheData().IsKnown()) {
        geocache_merge_manage_symbol(source, theirs, copy);
    }
    wpt_insert(key, std::move(copy));
}

std::set<WaypointId_t> Database_t::MergeUserWaypointsConflict(const Database_t& source,
                                                              wpt_iterator theirs,
                                                              wpt_iterator ours,
                                                              WaypointRenames_t& renames) {
    const auto& [theirKey, waypoint] = *theirs;
    const WaypointId_t ourKey = ours->first;
    const WaypointId_t key = AsMerged(theirKey);
    if (!key.Type().IsUser()) {
        if (!ours->second.PositionFuzzyEquals(waypoint)) {
            renames.try_emplace(key);  // so MergeDatabase() finds a place for it before any route
        }
        return {};
    }
    if (!ourKey.Type().IsUser()) {
        if (ourKey.IsReadOnly()) {
            return {key};
        }
        DisplaceFeature(key, waypoint, source, *this);
        return {};
    }
    if (IsGeocache(waypoint) || IsGeocache(ours->second)) {
        return MergeGeocache(source, theirs, ours) ? std::set<WaypointId_t>() : std::set{key};
    }
    if (!ours->second.FuzzyEquals(waypoint)) {
        // At once where that is simple: in a large database, the processor's caches won't hold the
        // waypoint any more when the clashes are settled.
        const bool isSettled = !ours->second.PositionFuzzyEquals(waypoint) &&
                               TakeFirstNumber(key, waypoint, source, *this, renames);
        return isSettled ? std::set<WaypointId_t>() : std::set{key};
    }
    TakeMissingDetails(waypoint, ours, *this);
    if (theirKey.Type().IsUser() && theirKey.Type() != ourKey.Type()) {
        if (ourKey.IsReadOnly()) {
            MergeWaypointUniqueKey(theirKey, waypoint, source, *this, renames);
        } else {
            wpt_change_key_helper(ourKey, theirKey, true);
        }
    }
    return {};
}

// False when theirs needs another name. Two listings of one code are one geocache wherever they
// lie, since listings move. A plain waypoint is the same place as a geocache only where that is:
// older units send geocaches so, without photos. Otherwise it is the one that gets a number,
// because a numbered code would be another geocache.
bool Database_t::MergeGeocache(const Database_t& source, wpt_iterator theirs, wpt_iterator ours) {
    const WaypointId_t ourKey = ours->first;
    const bool isOurs = IsGeocache(ours->second);
    const bool isTheirs = IsGeocache(theirs->second);
    const std::wstring& photo = theirs->second.PhotoPath();
    const bool isOnePlace = ours->second.PositionFuzzyEquals(theirs->second) &&
                            (photo.empty() || photo == ours->second.PhotoPath());
    if ((isOurs && isTheirs) || isOnePlace) {
        wpt_update(ourKey, MergedListing(source, theirs, ours->second), true);
        if (!isOurs && !ourKey.IsReadOnly()) {
            wpt_change_key(ourKey, {ourKey.Name(), theirs->first.Type()});
        }
        return true;
    }
    if (isOurs || ourKey.IsReadOnly()) {
        return false;
    }
    MoveAside(ourKey, source, *this);
    MergeUserWaypointsInsert(source, theirs);
    return true;
}

void Database_t::geocache_merge_manage_symbol(const Database_t& source, wpt_iterator theirs,
                                              Waypoint_t& waypoint) {
    const auto visit = source.visit_find_latest_for_geocache(theirs->first.Name().Str());
    if (visit != source.Visits().end()) {
        const bool isFound = visit->second.type == GeocacheVisit_t::VisitType_t::Found;
        waypoint.Symbol(isFound ? Symbol_t::GeocacheFound : Symbol_t::Geocache);
        waypoint.UpdateTimeStamp();
    } else if (theirs->second.Symbol() == Symbol_t::GeocacheFound &&
               (waypoint.Symbol() == Symbol_t::Geocache || StandsForUnknown(waypoint.Symbol()))) {
        // So devices and listing sites tell it.
        waypoint.Symbol(Symbol_t::GeocacheFound);
        waypoint.UpdateTimeStamp();
    }
}

void Database_t::MergeRoutePoints(const Database_t& source, Route_t& route,
                                  WaypointRenames_t& renames, bool isAutoNamed) {
    for (RouteWaypoint_t& via : route.Vias()) {
        const auto renamed = renames.find(via.key);
        via.key = renamed != renames.end() && renamed->second.IsKnown()
                      ? renamed->second.GetValue()
                      : MergeVia(via.key, source, *this, renames, isAutoNamed);
    }
}

bool Database_t::RouteWaypointChanged(const WaypointRenames_t& renames, const Route_t& route) {
    return std::ranges::any_of(
        route.Vias(), [&](const RouteWaypoint_t& via) { return renames.contains(via.key); });
}

}  // namespace udb
