// What the destination of a merge decides by itself. "Ours" is its record, "theirs" the source's.

#include <algorithm>
#include <functional>
#include <iterator>
#include <optional>
#include <utility>

#include "UDB/database/database.h"
#include "UDB/database/files_in_use.h"
#include "UDB/database/merge.h"
#include "UDB/files/side_file.h"
#include "UDB/impl/keys.h"

namespace udb {

namespace {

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

// Gives a waypoint of the destination a number that is free there, and in the source too unless its
// duplicate has it. Its routes follow. Gives the new key.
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

void TakeName(const WaypointId_t& key, const Waypoint_t& theirs, const Database_t& source,
              Database_t& destination) {
    MoveAside(destination.wpt_find(key)->first, source, destination);
    destination.wpt_insert(key, Duplicated(theirs));
}

// A waypoint of the user's meets a writable map feature of its name. At the same place it becomes
// that waypoint, also for the feature's routes.
void DisplaceFeature(const WaypointId_t& key, const Waypoint_t& theirs, const Database_t& source,
                     Database_t& destination) {
    const wpt_iterator ours = destination.wpt_find(key);
    if (!ours->second.PositionFuzzyEquals(theirs)) {
        TakeName(key, theirs, source, destination);
        return;
    }
    const WaypointId_t ourKey = ours->first;
    destination.wpt_update(ourKey, Duplicated(theirs), true);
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
    if (ours.FuzzyEquals(theirs) && (isOursUser || !isTheirsUser)) {
        return via;
    }
    if (!isOursUser && !isTheirsUser && ours.PositionFuzzyEquals(theirs) &&
        ours.PhotoPath() == theirs.PhotoPath()) {
        const auto merged = ours.WithNewsOf(theirs);
        if (!merged) {  // it came back from a device, without its note
            return via;
        }
        if (!ourKey.IsReadOnly() && !theirs.WithNewsOf(ours)) {  // or ours did
            destination.wpt_update(WaypointId_t(ourKey), Duplicated(*merged), true);
            return via;
        }
    }
    if (isTheirsUser && isOursUser) {
        renames.insert_or_assign(key, ourKey);
        return ourKey;
    }
    if (!ourKey.IsReadOnly()) {
        if (isTheirsUser) {
            DisplaceFeature(key, theirs, source, destination);
            return via;
        }
        if (isOursUser && ours.PositionFuzzyEquals(theirs)) {
            return ourKey;
        }
        if (!isOursUser && !isAutoNamed) {
            TakeName(key, theirs, source, destination);
            return via;
        }
    }
    const WaypointId_t used = MergeWaypointUniqueKey(key, theirs, source, destination, renames);
    return used == via ? via : used;
}

// The end of a route that is no waypoint of the user's; the last, if both are such.
std::optional<WaypointId_t> FeatureAtEnd(const Route_t& route) {
    if (!route.empty()) {
        for (const auto& via : {std::prev(route.via_end()), route.via_begin()}) {
            if (!via->key.Type().IsUser()) {
                return via->key;
            }
        }
    }
    return std::nullopt;
}

// Such a name means nothing to the user, so the route can do with another.
bool IsNamedAfterFeature(const RouteId_t& key, const Route_t& route) {
    return key.IsAutoNamed() && FeatureAtEnd(route);
}

// Then a chosen name may be our automatic one, as units give it back.
bool HaveSameEnds(const Route_t& ours, const Database_t& destination, const Route_t& theirs,
                  const Database_t& source) {
    const auto areOnePlace = [&](const RouteWaypoint_t& a, const RouteWaypoint_t& b) {
        return Existing(destination.Waypoints(), a.key)
            ->second.PositionFuzzyEquals(Existing(source.Waypoints(), b.key)->second);
    };
    return areOnePlace(*ours.via_begin(), *theirs.via_begin()) &&
           areOnePlace(*std::prev(ours.via_end()), *std::prev(theirs.via_end()));
}

// Our route of that key takes another name, because the feature that it is named after does. Gives
// the key of the new route.
RouteId_t DisplaceRoute(RouteId_t key, Route_t theirs, const Database_t& source,
                        Database_t& destination, WaypointRenames_t& renames) {
    destination.MergeRoutePoints(source, theirs, renames, false);
    const rte_iterator ours = destination.rte_find(key);
    const auto feature = ours == destination.rte_end() ? std::nullopt : FeatureAtEnd(ours->second);
    if (feature) {
        const WaypointId_t place = MoveAside(*feature, source, destination);
        for (auto& [theirKey, ourKey] : renames) {  // theirs may have been found to be ours
            if (ourKey.IsKnown() && ourKey.GetValue() == *feature) {
                ourKey = place;
            }
        }
        const wpt_iterator namesake = source.wpt_find(*feature);
        if (namesake != source.wpt_end() && !destination.Waypoints().contains(*feature)) {
            destination.wpt_insert(namesake->first, Duplicated(namesake->second));
        }
    }
    if (!key.IsAutoNamed() && destination.Routes().contains(key)) {  // it has not given way
        Database_t::GloballyUniqueRteKey(key, {&destination, &source});
    }
    return destination.rte_insert(key, theirs)->first;
}

// `take(track)` gives a track of the source away, or a copy of it.
template <typename Tracks, typename Take>
std::set<TrackId_t> MergeTracks(Tracks& source, Database_t& destination, Take take) {
    std::set<TrackId_t> clashes;
    for (auto& [key, theirs] : source) {
        const trk_iterator ours = destination.trk_find(key);
        if (ours == destination.trk_end()) {
            destination.trk_insert(key, Duplicated(take(theirs)));
        } else if (!CanStandFor(ours->second, theirs)) {
            clashes.insert(key);
        }
    }
    return clashes;
}

// Calls insert(key, record) for what the destination lacks, and gives its keys of those that it has
// but that are not the same.
template <typename Table, typename Insert, typename IsSame>
auto MergeOverlays(const Table& source, const Table& destination, Insert insert, IsSame isSame) {
    std::set<typename Table::Map_t::key_type> clashes;
    for (const auto& [key, theirs] : source) {
        try {
            const auto ours = destination.find(key);
            if (ours == destination.end()) {
                insert(key, theirs);
            } else if (!isSame(ours->second, theirs)) {
                clashes.insert(ours->first);
            }
        } catch (const FileCopyFailed_t&) {  // of a derived database; that overlay is left out
        }
    }
    return clashes;
}

}  // namespace

std::set<TrackId_t> Database_t::merge_trks(const Database_t& source) {
    return MergeTracks(source.mTracks, *this, [](const Track_t& theirs) { return theirs; });
}

std::set<TrackId_t> Database_t::merge_trks(Database_t&& source) {
    return MergeTracks(source.mTracks, *this,
                       [](Track_t& theirs) { return std::exchange(theirs, {}); });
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

std::set<RouteId_t> Database_t::merge_rtes(const Database_t& source, WaypointRenames_t& renames,
                                           RouteRenames_t& routeRenames) {
    std::set<RouteId_t> clashes;
    for (const auto& [key, theirs] : source.mRoutes) {
        const rte_iterator ours = rte_find(key);
        if (theirs.empty()) {
            continue;
        }
        if (ours != rte_end() && CanStandFor(ours->second, theirs)) {
            TakeMissingDetails(theirs, ours, *this);
            continue;
        }
        RouteId_t used = key;
        if (ours == rte_end() || IsNamedAfterFeature(key, theirs)) {
            used = MergeRouteUniqueKey(key, theirs, source, *this, renames);
        } else if (!ours->first.IsReadOnly() && IsNamedAfterFeature(ours->first, ours->second) &&
                   !HaveSameEnds(ours->second, *this, theirs, source)) {
            used = DisplaceRoute(key, theirs, source, *this, renames);
        } else {
            clashes.insert(key);
        }
        if (used != key) {
            routeRenames.insert_or_assign(key, used);
        }
    }
    return clashes;
}

std::set<KmlOverlayDataId_t> Database_t::merge_kovls(const Database_t& source) {
    const auto insert = [&](const KmlOverlayDataId_t& key, const KmlOverlayData_t& overlay) {
        KmlGroundOverlays_t groundOverlays;
        source.GovlsFromKovl(overlay, groundOverlays);
        kovl_insert(key, overlay, groundOverlays);
    };
    return MergeOverlays(source.mKmlOverlays, mKmlOverlays, insert,
                         std::mem_fn(&KmlOverlayData_t::equal));
}

std::set<JnxOverlayDataId_t> Database_t::merge_jovls(const Database_t& source) {
    return MergeOverlays(
        source.mRasterOverlays, mRasterOverlays, std::bind_front(&Database_t::jovl_insert, this),
        [](const JnxOverlayData_t& ours, const JnxOverlayData_t& theirs) {
            return ours.SupplementalTexts().front() == theirs.SupplementalTexts().front();
        });
}

void Database_t::merge_maps(const Database_t& source) {
    for (const Map_t& map : source.mMaps) {
        if (!mMaps.contains(map)) {
            map_insert(map);
        }
    }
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
            renames.try_emplace(key);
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
