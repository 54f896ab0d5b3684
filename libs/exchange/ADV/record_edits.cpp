/*
 * Edits the tracks, routes and overlays of an adventure and merges records from other databases
 * into it. Single records are removed, renamed and updated through the impl::TryTo helpers, while
 * adding first looks for a free key. Routes are added by way of MergeRoute(), which puts one route
 * and its waypoints in a database of its own and hands that to MergeRecords(), as Merge() does
 * with a whole source. There the waypoints are stored first, the routes are pointed at the keys
 * those got, and the rest follows in one merge.
 */
#include <algorithm>

#include "ADV/adventure.h"
#include "ADV/impl/edits.h"
#include "UDB/data_folders.h"
#include "UDB/database/merge.h"
#include "UDB/database/move_overlays.h"
#include "UDB/files/copies.h"

namespace adv {

namespace {

constexpr wchar_t cTrack[] = L"track";
constexpr wchar_t cRoute[] = L"route";
constexpr wchar_t cKmlOverlay[] = L"kml overlay";
constexpr wchar_t cRasterOverlay[] = L"skyquilt imagery";

// Those of its via points that the target lacks. It changes nothing if one is nowhere.
void CopyMissingWaypoints(const udb::Route_t& route, const udb::Database_t& source,
                          udb::Database_t& target) {
    // Collected first and inserted in a second loop, so that an exception leaves the target as it
    // was. The map also takes a waypoint just once when the route passes it twice.
    std::map<udb::WaypointId_t, udb::Waypoint_t> missing;
    for (const udb::RouteWaypoint_t& via : route.Vias()) {
        if (target.Waypoints().contains(via.key)) {
            continue;
        }
        const auto found = source.wpt_find(via.key);
        if (found == source.wpt_end()) {
            throw udb::KeyNotFound_t(via.key.Name().Str(), __FILE__, __LINE__);
        }
        missing.insert(*found);
    }
    for (const auto& [key, waypoint] : missing) {
        target.wpt_insert(impl::Writable(key), udb::Duplicated(waypoint));
    }
}

// Whether a waypoint of an adventure has all that AddWaypoint() would take from one of that type.
bool HoldsAll(const udb::Waypoint_t& ours, const udb::Waypoint_t& theirs,
              udb::WaypointType_t type) {
    if (ours.FuzzyEquals(theirs)) {
        return true;
    }
    // Without equality as a whole, the place must agree at least. A waypoint with a video gets no
    // such leniency and is added anew.
    if (!ours.PositionFuzzyEquals(theirs) || !theirs.VideoPath().empty()) {
        return false;
    }
    if (theirs.HasPhoto()) {  // ours takes the caption if it has none
        // An adventure may keep its own copy of a picture under another path, so the files are
        // compared by IsCopy() and not by their paths.
        return (ours.Description().empty() || udb::SaysNothingElse(ours, theirs)) &&
               udb::IsCopy(ours.PhotoPath(), theirs.PhotoPath());
    }
    // AddAnnotation() takes just the name, the place and the text, so other differences don't
    // matter for a note. For the remaining types they do.
    return type == udb::WaypointType_t::Annotation && udb::SaysNothingElse(ours, theirs);
}

void CopyTracksAndOverlays(const udb::Database_t& source, udb::Database_t& target) {
    for (const auto& [key, track] : source.Tracks()) {
        target.trk_insert(impl::Writable(key), track);
    }
    for (const auto& [key, overlay] : source.KmlOverlays()) {
        // The ground overlays aren't part of the overlay's own record, so they are fetched to be
        // inserted with it.
        udb::KmlGroundOverlays_t groundOverlays;
        source.GovlsFromKovl(overlay, groundOverlays);
        target.kovl_insert(key, overlay, groundOverlays);
    }
    for (const auto& [key, overlay] : source.RasterOverlays()) {
        target.jovl_insert(key, overlay);
    }
}

}  // namespace

void Adventure_t::AddTrack(const udb::TrackId_t& key, const udb::Track_t& track) {
    // The key is kept if it is free. Otherwise trk_unique_key() changes it in place, so that the
    // track already there isn't replaced. The caller isn't told which key was used.
    udb::TrackId_t free = impl::Writable(key);
    if (mDatabase.Tracks().contains(free)) {
        mDatabase.trk_unique_key(free);
    }
    mDatabase.trk_insert(free, udb::Duplicated(track));
}

void Adventure_t::RemoveTrack(const udb::TrackId_t& key) {
    // Refused before the database is touched, since the adventure hangs on this track.
    if (key == MainTrackId()) {
        throw CannotRemoveMainTrack_t(__FILE__, __LINE__);
    }
    impl::TryToRemove(cTrack, [&] { return mDatabase.trk_erase(key); });
}

void Adventure_t::RenameTrack(const udb::TrackId_t& from, const udb::TrackId_t& to) {
    // As a copy: the given one may be MainTrackId(), which changes on the way.
    impl::TryToRename(cTrack, [&] { mDatabase.trk_change_key(udb::TrackId_t(from), to); });
}

void Adventure_t::UpdateTrack(const udb::TrackId_t& key, const udb::Track_t& track) {
    const auto stored = mDatabase.trk_find(key);
    // A track with the same side file as the stored one is an edit of it and keeps that file. Any
    // other goes through Duplicated() first, so that two tracks don't come to share one.
    const bool isOurs =
        stored != mDatabase.trk_end() && stored->second.SideFileName() == track.SideFileName();
    impl::TryTo(L"update", cTrack,
                [&] { mDatabase.trk_update(key, isOurs ? track : udb::Duplicated(track)); });
}

// Chosen for a constant or temporary key. The route isn't named automatically, and the key it ends
// up with isn't reported.
void Adventure_t::AddRoute(const udb::RouteId_t& key, const udb::Route_t& route,
                           const udb::Database_t& source) {
    MergeRoute(key, route, source, false);
}

// Chosen for a key that can be changed, even if the caller doesn't expect that: the route may be
// renamed, and the key is overwritten with the one it was stored under.
void Adventure_t::AddRoute(udb::RouteId_t& key, const udb::Route_t& route,
                           const udb::Database_t& source) {
    key = MergeRoute(key, route, source, true);
}

void Adventure_t::RemoveRoute(const udb::RouteId_t& key) {
    impl::TryToRemove(cRoute, [&] { return mDatabase.rte_erase(key); });
}

void Adventure_t::RenameRoute(const udb::RouteId_t& from, udb::RouteId_t& to) {
    impl::TryToRename(cRoute, [&] { mDatabase.rte_change_key(from, to); });
}

void Adventure_t::UpdateRoute(udb::RouteId_t key, const udb::Route_t& route,
                              const udb::Database_t& source) {
    impl::TryTo(L"update", cRoute, [&] {
        // The waypoints go in before the route that refers to them. For an unknown route they
        // aren't copied, or they would be left behind without it.
        if (mDatabase.Routes().contains(key)) {
            CopyMissingWaypoints(route, source, mDatabase);
        }
        mDatabase.rte_update(key, route);
    });
}

void Adventure_t::AddKmlOverlayData(const udb::KmlOverlayDataId_t& key,
                                    const udb::KmlOverlayData_t& overlay,
                                    const udb::KmlGroundOverlays_t& groundOverlays) {
    udb::KmlOverlayDataId_t free = key;
    if (mDatabase.KmlOverlays().contains(free)) {
        mDatabase.kovl_unique_key(free);
    }
    mDatabase.kovl_insert(free, overlay, groundOverlays);
    // Comes after the insertion, because it works on the overlays that are in the database.
    MoveOverlaysIn();
}

void Adventure_t::RemoveKmlOverlayData(const udb::KmlOverlayDataId_t& key) {
    impl::TryToRemove(cKmlOverlay, [&] { return mDatabase.kovl_erase(key); });
}

void Adventure_t::RenameKmlOverlayData(const udb::KmlOverlayDataId_t& from,
                                       const udb::KmlOverlayDataId_t& to) {
    impl::TryToRename(cKmlOverlay, [&] { mDatabase.kovl_change_key(from, to); });
}

void Adventure_t::UpdateKmlOverlayData(const udb::KmlOverlayDataId_t& key,
                                       const udb::KmlOverlayData_t& overlay) {
    impl::TryTo(L"update", cKmlOverlay, [&] { mDatabase.kovl_update(key, overlay, true); });
}

void Adventure_t::AddJnxOverlayData(const udb::JnxOverlayDataId_t& key,
                                    const udb::JnxOverlayData_t& overlay) {
    udb::JnxOverlayDataId_t free = key;
    if (mDatabase.RasterOverlays().contains(free)) {
        mDatabase.jovl_unique_key(free);
    }
    mDatabase.jovl_insert(free, overlay);
    MoveOverlaysIn();
}

void Adventure_t::RemoveJnxOverlayData(const udb::JnxOverlayDataId_t& key) {
    impl::TryToRemove(cRasterOverlay, [&] { return mDatabase.jovl_erase(key, true); });
}

void Adventure_t::RenameJnxOverlayData(const udb::JnxOverlayDataId_t& from,
                                       const udb::JnxOverlayDataId_t& to) {
    impl::TryToRename(cRasterOverlay, [&] { mDatabase.jovl_change_key(from, to); });
}

void Adventure_t::UpdateJnxOverlayData(const udb::JnxOverlayDataId_t& key,
                                       const udb::JnxOverlayData_t& overlay) {
    impl::TryTo(L"update", cRasterOverlay, [&] { mDatabase.jovl_update(key, overlay, true); });
}

void Adventure_t::Remove(const std::set<udb::WaypointId_t>& waypoints,
                         const std::set<udb::RouteId_t>& routes,
                         const std::set<udb::TrackId_t>& tracks,
                         const std::set<udb::KmlOverlayDataId_t>& kmlOverlays,
                         const std::set<udb::JnxOverlayDataId_t>& rasterOverlays) {
    mDatabase.bulk_erase(waypoints, routes, tracks, kmlOverlays, rasterOverlays);
}

void Adventure_t::Merge(const udb::Database_t& source) {
    // The source stays as it is. Routes with automatic names may get new ones here.
    MergeRecords(source, true);
}

// Waypoints are added one by one, because photos and notes are made anew. The rest, with the
// geocaches, is merged from a database that has those waypoints as they are stored here. That is
// given back, with the keys that its records have got.
std::unique_ptr<udb::Database_t> Adventure_t::MergeRecords(const udb::Database_t& source,
                                                           bool renamesRoutes) {
    auto staged = std::make_unique<udb::Database_t>();
    // From the key in the source to the key in the adventure. Listings aren't entered, so via
    // points at them keep their keys.
    StoredKeys_t storedKeys;
    const auto isListing = [](const udb::Waypoint_t& waypoint) {
        return waypoint.GeocacheData().IsKnown() && !waypoint.HasPhoto();
    };
    // These go first, so that the check in the next loop finds their names taken and leaves them
    // alone.
    for (const auto& [key, waypoint] : source.Waypoints()) {
        if (isListing(waypoint)) {  // which may be newer than the one here
            staged->wpt_insert(key, waypoint);
        }
    }
    for (const auto& [key, waypoint] : source.Waypoints()) {
        if (isListing(waypoint)) {
            continue;
        }
        // The stored waypoint is staged rather than the given one, so the merge below meets its
        // own data again and not the source's photo paths.
        const auto stored = mDatabase.wpt_find(FindOrAddWaypoint(key, waypoint, source));
        storedKeys.emplace(key, stored->first);
        // Two waypoints of the source may have ended up as the same one here, which must be staged
        // once.
        if (!staged->Waypoints().contains(stored->first)) {
            staged->wpt_insert(stored->first, stored->second);
        }
    }
    // By value, because Redirect() changes the via points and the source is constant.
    for (auto [key, route] : source.Routes()) {
        if (route.empty()) {  // from a file; it can't be stored anew
            continue;
        }
        udb::RouteId_t newKey = impl::Writable(key);
        // Redirect() must stay first in this condition, as the route has to be redirected whether
        // or not it is renamed. If "Camp" was stored under another name, a route through it now
        // leads to that one, and an automatic name is made anew to suit.
        if (Redirect(route, storedKeys) && renamesRoutes && key.IsAutoNamed()) {
            // The name must be free in all three: among the routes staged so far, those of the
            // source still to come, and those of the adventure.
            newKey = udb::Database_t::MakeGloballyUniqueAutoName(
                route, {staged.get(), &source, &mDatabase}, nullptr);
        }
        staged->rte_insert_noAutoname(newKey, route);
    }
    CopyTracksAndOverlays(source, *staged);

    udb::MergeDatabase(*staged, mDatabase, false);
    MoveOverlaysIn();
    mDirty = true;
    return staged;
}

udb::WaypointId_t Adventure_t::FindOrAddWaypoint(const udb::WaypointId_t& key,
                                                 const udb::Waypoint_t& waypoint,
                                                 const udb::Database_t& source) {
    // With a free name there is nothing to compare.
    if (!mDatabase.Waypoints().contains(key)) {
        return AddWaypoint(key, waypoint);
    }
    // Looks for a waypoint that already holds all of this one, or else for a key to add it under.
    // Merging the same source again thus finds the earlier waypoints instead of piling up copies.
    const auto place = udb::FindWaypointPlace(
        key, waypoint, source, mDatabase,
        [&](const auto& ours, const auto& theirs) { return HoldsAll(ours, theirs, key.Type()); });
    if (!place.holdsDuplicate) {
        return AddWaypoint(place.key, waypoint);
    }
    // The duplicate stays, but gains what it lacks, such as the caption that HoldsAll() lets pass.
    udb::TakeMissingDetails(waypoint, mDatabase.wpt_find(place.key), mDatabase);
    return place.key;
}

udb::RouteId_t Adventure_t::MergeRoute(udb::RouteId_t key, const udb::Route_t& route,
                                       const udb::Database_t& source, bool mayBeRenamed) {
    udb::Database_t alone;
    // Throws if a via point is nowhere, before the adventure itself has been touched.
    CopyMissingWaypoints(route, source, alone);
    if (mayBeRenamed) {
        alone.rte_insert(key, route);
    } else {
        alone.rte_insert_noAutoname(key, route);
    }
    // The database holds this one route, so the first key is the one it got in the adventure.
    return MergeRecords(alone, mayBeRenamed)->rte_begin()->first;
}

// True when a via point has got another name.
bool Adventure_t::Redirect(udb::Route_t& route, const StoredKeys_t& keys) {
    bool isRenamed = false;
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        if (const auto stored = keys.find(via->key); stored != keys.end()) {
            // Compared before the key is overwritten, as the two would be equal afterwards. One
            // renamed via point is enough for the result.
            isRenamed |= stored->second != via->key;
            via->key = stored->second;
        }
    }
    return isRenamed;
}

void Adventure_t::MoveOverlaysIn() {
    // Without a folder of its own, the adventure leaves the overlay files where they are.
    if (!mPaths.root.empty()) {
        udb::MoveJovl(mDatabase, mPaths.root + udb::gcJnxOverlaysFolder + L"/");
        udb::MoveKovl(mDatabase, mPaths.root + udb::gcKmlOverlaysFolder + L"/");
    }
}

}  // namespace adv
