#include "UDB/database/merge.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "UDB/database/actions.h"
#include "UDB/database/files_in_use.h"
#include "UDB/files/copies.h"
#include "UDB/files/side_file.h"
#include "UDB/impl/keys.h"

namespace udb {

namespace {

// A waypoint of the user's would be lost in one that goes with its last route.
bool CanStandFor(const WaypointId_t& ours, const WaypointId_t& theirs) {
    return !ours.Type().IsRouteOnly() || !theirs.Type().IsUser();
}

bool CanStandFor(const RouteId_t&, const RouteId_t&) {
    return true;
}

// Whether a photo has come again from elsewhere. The picture's file may lack altitude and
// description.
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
    if (moved.Description().empty()) {
        moved.Description(ours.Description());
    }
    return ours.FuzzyEquals(moved) && IsCopy(ours.PhotoPath(), theirs.PhotoPath());
}

bool IsSameWaypoint(const Waypoint_t& ours, const Waypoint_t& theirs) {
    return ours.FuzzyEquals(theirs) || IsSamePhoto(ours, theirs);
}

// The first of key, numbered(key, 1), numbered(key, 2) and so on that is free in both tables, or
// under which the destination has a duplicate of the record and the source nothing else.
template <typename Key, typename Record, typename Table, typename Numbered, typename IsSame>
Place_t<Key> FindPlace(const Key& key, const Record& record, const Table& source,
                       const Table& destination, Numbered numbered, IsSame isSame) {
    Key candidate = key;
    for (int number = 1;; ++number) {
        const auto ours = destination.find(candidate);
        const bool isFree = ours == destination.end();
        if (isFree || (CanStandFor(ours->first, key) && isSame(ours->second, record))) {
            const auto theirs = source.find(candidate);
            if (theirs == source.end() || (!isFree && isSame(theirs->second, record))) {
                return {isFree ? Writable(candidate) : ours->first, !isFree};
            }
        }
        candidate = numbered(key, number);
    }
}

bool Finish(const Database_t& source, Database_t& destination, bool completesTransaction) {
    jnl::Journal_t* const journal = destination.RecordJournal();
    if (journal && journal->HasOpenTransaction()) {
        journal->push(std::make_unique<FilesBorrowed_t>(
            destination, destination.FileClaims().SharedWith(source.FileClaims())));
    }
    const bool hasChanges = destination.ChangedTables().any();
    if (completesTransaction) {
        destination.transaction_complete();
    }
    return hasChanges;
}

void InsertKmlOverlay(const Database_t& source, const KmlOverlayData_t& overlay,
                      Database_t& destination, const KmlOverlayDataId_t& key) {
    KmlGroundOverlays_t groundOverlays;
    source.GovlsFromKovl(overlay, groundOverlays);
    destination.kovl_insert(key, overlay, groundOverlays);
}

// The file that the overlay was made from.
std::wstring ArchiveOf(const KmlOverlayData_t& overlay, const Database_t& database) {
    for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
        const auto part = database.GroundOverlays().find(id);
        if (part != database.GroundOverlays().end()) {
            return part->second.FilePath();
        }
    }
    return {};
}

// Importing a map gives its pictures new ids each time, so only its box and its file tell that it
// is there already.
std::optional<KmlOverlayDataId_t> FindSameMap(const KmlOverlayData_t& theirs,
                                              const Database_t& source,
                                              const Database_t& destination) {
    const std::wstring archive = ArchiveOf(theirs, source);
    for (const auto& [key, ours] : destination.KmlOverlays()) {
        if (ours.BoundingBox().Equals(theirs.BoundingBox()) &&
            IsCopy(ArchiveOf(ours, destination), archive)) {
            return key;
        }
    }
    return std::nullopt;
}

std::optional<JnxOverlayDataId_t> FindSameImagery(const JnxOverlayData_t& theirs,
                                                  const Database_t& destination) {
    for (const auto& [key, ours] : destination.RasterOverlays()) {
        if (ours.SupplementalTexts() == theirs.SupplementalTexts() &&
            ours.BoundingBox().Equals(theirs.BoundingBox())) {
            return key;
        }
    }
    return std::nullopt;
}

bool IsOlder(const Waypoint_t& a, const Waypoint_t& b) {
    return a.TimeStamp().IsKnown() && b.TimeStamp().IsKnown() && a.TimeStamp() < b.TimeStamp();
}

// Settles the clashes that the destination's own merge operations hand back.
class Merger_t {
public:
    Merger_t(Database_t& source, Database_t& destination)
        : mSource(source), mDestination(destination) {}

    void MergeTracks(bool movesThem) {
        for (const TrackId_t& key : movesThem ? mDestination.merge_trks(std::move(mSource))
                                              : mDestination.merge_trks(mSource)) {
            const Track_t& track = Existing(mSource.Tracks(), key)->second;
            const auto isTaken = [&](const TrackId_t& candidate) {
                const trk_iterator ours = mDestination.trk_find(candidate);
                return ours == mDestination.trk_end() ? mSource.Tracks().contains(candidate)
                                                      : !CanStandFor(ours->second, track);
            };
            const TrackId_t place = FirstFreeKey(key, isTaken, NumberedTrkKey);
            if (!mDestination.Tracks().contains(place)) {
                mDestination.trk_insert(place, Duplicated(track));
            }
            if (!mSource.Tracks().contains(place)) {
                mSource.trk_change_key(key, mDestination.trk_find(place)->first);
            }
        }
    }

    void MergeWaypoints() {
        for (const WaypointId_t& key : mDestination.merge_usr_wpts(mSource, mRenames)) {
            SettleWaypoint(key);
        }
        if (mRenames.empty()) {
            return;
        }
        for (auto [key, route] : mSource.Routes()) {
            mDestination.MergeRoutePoints(mSource, route, mRenames, key.IsAutoNamed());
        }
        RekeySourceWaypoints();
    }

    void MergeRoutes() {
        if (mSource.Routes().empty() && !mIsNameInUse) {
            return;
        }
        RouteRenames_t moved;
        // As copies: a route with an automatic name loses its key when its waypoint gets another.
        std::map<RouteId_t, Route_t> clashes;
        for (const RouteId_t& key : mDestination.merge_rtes(mSource, mRenames, moved)) {
            clashes.insert(*Existing(mSource.Routes(), key));
        }
        RekeySourceWaypoints();
        for (const auto& [oldKey, newKey] : moved) {
            RekeySourceRoute(oldKey, newKey);
        }
        for (const auto& [key, route] : clashes) {
            RekeySourceRoute(key, MergeRouteUniqueKey(key, route, mSource, mDestination, mRenames));
        }
    }

    void MergeKmlOverlays() {
        for (const KmlOverlayDataId_t& key : mDestination.merge_kovls(mSource)) {
            const KmlOverlayData_t& overlay = mSource.kovl_find(key)->second;
            KmlOverlayDataId_t place = key;
            if (const auto same = FindSameMap(overlay, mSource, mDestination)) {
                place = *same;
            } else {
                Database_t::GloballyUniqueKovlKey(place, {&mSource, &mDestination});
                InsertKmlOverlay(mSource, overlay, mDestination, place);
            }
            if (!mSource.KmlOverlays().contains(place)) {
                mSource.kovl_change_key(key, place);
            }
        }
    }

    void MergeRasterOverlays() {
        for (const JnxOverlayDataId_t& key : mDestination.merge_jovls(mSource)) {
            const JnxOverlayData_t& overlay = mSource.jovl_find(key)->second;
            JnxOverlayDataId_t place = key;
            if (const auto same = FindSameImagery(overlay, mDestination)) {
                place = *same;
            } else {
                Database_t::GloballyUniqueJovlKey(place, {&mSource, &mDestination});
                mDestination.jovl_insert(place, overlay);
            }
            if (!mSource.RasterOverlays().contains(place)) {
                mSource.jovl_change_key(key, place);
            }
        }
    }

private:
    // At one place and with one photo they are two states of one waypoint, and the newer wins in
    // all that it tells.
    void SettleWaypoint(const WaypointId_t& key) {
        const auto& [ourKey, ours] = *Existing(mDestination.Waypoints(), key);
        const Waypoint_t& theirs = Existing(mSource.Waypoints(), key)->second;
        if (!CanStandFor(ourKey, key) || !ours.PositionFuzzyEquals(theirs) ||
            ours.PhotoPath() != theirs.PhotoPath()) {
            MergeWaypointUniqueKey(key, theirs, mSource, mDestination, mRenames);
            return;
        }
        const auto merged = IsOlder(theirs, ours) ? std::nullopt : ours.WithNewsOf(theirs);
        if (merged) {
            mDestination.wpt_update(key, Duplicated(*merged), true);
        }
    }

    void RekeySourceWaypoints() {
        for (const auto& [oldKey, newKey] : mRenames) {
            if (!newKey.IsKnown() || !mSource.Waypoints().contains(oldKey)) {
                continue;
            }
            if (mSource.Waypoints().contains(newKey.GetValue())) {
                mSource.UpdateRouteWaypointName(oldKey, newKey.GetValue());
                mIsNameInUse = true;
            } else {
                mSource.wpt_change_key(oldKey, newKey.GetValue());
            }
        }
    }

    void RekeySourceRoute(const RouteId_t& oldKey, const RouteId_t& newKey) {
        if (mSource.Routes().contains(oldKey) && !mSource.Routes().contains(newKey)) {
            mSource.rte_change_key_noAutoname(oldKey, newKey);
        }
    }

    Database_t& mSource;
    Database_t& mDestination;
    WaypointRenames_t mRenames;
    bool mIsNameInUse = false;  // by another waypoint of the source, which may yet give it up
};

// Calls insert(key, record) for each record of the source whose key the destination lacks. All are
// chosen first, since an automatically named route may be stored under the name of a later one.
template <typename Table, typename Insert>
void ForEachMissing(const Table& source, const Table& destination, Insert insert) {
    std::vector<const typename Table::value_type*> missing;
    for (const auto& entry : source) {
        if (!destination.contains(entry.first)) {
            missing.push_back(&entry);
        }
    }
    for (const auto* const entry : missing) {
        insert(entry->first, entry->second);
    }
}

void CopyWaypointIfMissing(const Database_t& source, const WaypointId_t& key,
                           Database_t& destination) {
    if (!destination.Waypoints().contains(key)) {
        const auto& [storedKey, waypoint] = *Existing(source.Waypoints(), key);
        destination.wpt_insert(storedKey, Duplicated(waypoint));
    }
}

bool Merge(Database_t& source, Database_t& destination, bool completesTransaction,
           bool movesTracks) {
    if (source.empty()) {
        return false;
    }
    source.RestoreRouteWaypoints();
    destination.RestoreRouteWaypoints();
    // Before anything is taken, since that stays when something throws. merge_usr_wpts() does it
    // for the waypoints: a pass over them all takes long in a large database.
    FileClaims_t::Share(PathsBesideWaypoints(source), source.FileClaims(),
                        destination.FileClaims());
    Merger_t merger(source, destination);
    merger.MergeTracks(movesTracks);
    merger.MergeWaypoints();
    merger.MergeRoutes();
    source.RestoreRouteWaypoints();  // its routes got the destination's keys, in type and case too
    merger.MergeKmlOverlays();
    merger.MergeRasterOverlays();
    return Finish(source, destination, completesTransaction);
}

}  // namespace

bool MergeDatabase(Database_t& source, Database_t& destination, bool completesTransaction) {
    return Merge(source, destination, completesTransaction, false);
}

bool MergeDatabase(Database_t&& source, Database_t& destination, bool completesTransaction) {
    return Merge(source, destination, completesTransaction, true);
}

bool CopyDbIntoDestination(const Database_t& source, Database_t& destination,
                           bool completesTransaction) {
    if (source.empty()) {
        return false;
    }
    FileClaims_t::Share(PathsIn(source), source.FileClaims(), destination.FileClaims());
    ForEachMissing(source.Tracks(), destination.Tracks(), [&](const auto& key, const auto& track) {
        destination.trk_insert(key, Duplicated(track));
    });
    for (const auto& [key, waypoint] : source.Waypoints()) {
        CopyWaypointIfMissing(source, key, destination);
    }
    ForEachMissing(source.Routes(), destination.Routes(), [&](RouteId_t key, Route_t route) {
        if (!route.empty()) {
            destination.RestoreWaypointsOf(route);
            destination.rte_insert(key, route);
        }
    });
    ForEachMissing(
        source.RasterOverlays(), destination.RasterOverlays(),
        [&](const auto& key, const auto& overlay) { destination.jovl_insert(key, overlay); });
    ForEachMissing(source.KmlOverlays(), destination.KmlOverlays(),
                   [&](const auto& key, const auto& overlay) {
                       InsertKmlOverlay(source, overlay, destination, key);
                   });
    return Finish(source, destination, completesTransaction);
}

Database_t DatabaseForBox(const Database_t& source, const geo::Box_t& box) {
    Database_t part;
    if (source.empty()) {
        return part;
    }
    const Filter_t all;
    for (const WaypointId_t& key : source.wpt_find(box, all)) {
        CopyWaypointIfMissing(source, key, part);
    }
    for (RouteId_t key : source.rte_find(box, all)) {
        const Route_t& route = source.rte_find(key)->second;
        for (const RouteWaypoint_t& via : route.Vias()) {
            CopyWaypointIfMissing(source, via.key, part);
        }
        part.rte_insert(key, route);
    }
    for (const TrackId_t& key : source.trk_find(box, all)) {
        part.trk_insert(key, Duplicated(source.trk_find(key)->second));
    }
    return part;
}

bool CanStandFor(const Track_t& ours, const Track_t& theirs) {
    return ours.Covers(theirs) && SaysNothingElse(theirs, ours);
}

bool CanStandFor(const Route_t& ours, const Route_t& theirs) {
    const auto passSamePlace = [](const RouteWaypoint_t& via, const RouteWaypoint_t& other) {
        return via.key == other.key;
    };
    if ((!ours.Description().empty() && !SaysNothingElse(theirs, ours)) ||
        !std::ranges::equal(ours.Vias(), theirs.Vias(), passSamePlace)) {
        return false;
    }
    if (ours.FuzzyEquals(theirs)) {
        return true;
    }
    Route_t returned = ours;
    if (theirs.Links().empty()) {
        returned.Links({});
    }
    if (theirs.Color() == Route_t().Color()) {
        returned.Color(theirs.Color());
    }
    const auto isPlanned = [](const RouteWaypoint_t& via) {
        return via.HasFixedTime() || via.PlannedStay().IsKnown();
    };
    if (std::ranges::none_of(theirs.Vias(), isPlanned)) {
        for (RouteWaypoint_t& via : returned.Vias()) {
            via.arrivalTime = via.departureTime = {};
            via.layover = via.stopDuration = {};
        }
    }
    return theirs.IsDirectRoute() ? returned.FuzzyEquals(theirs) : returned.Equals(theirs);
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
    if (!key.Type().IsUser() || key.IsReadOnly() || waypoint.GeocacheData().IsKnown()) {
        return;
    }
    if (const auto completed = waypoint.WithMissingDetailsOf(theirs)) {
        destination.wpt_update(WaypointId_t(key), *completed, true);
    }
}

void TakeMissingDetails(const Route_t& theirs, rte_iterator ours, Database_t& destination) {
    const auto& [key, route] = *ours;
    if (route.Description().empty() && !theirs.Description().empty() && !key.IsReadOnly()) {
        Route_t described = route;
        described.Description(theirs.Description());
        destination.rte_update_noAutoname(RouteId_t(key), described);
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

RouteId_t MergeRouteUniqueKey(const RouteId_t& key, Route_t route, const Database_t& source,
                              Database_t& destination, WaypointRenames_t& renames) {
    destination.MergeRoutePoints(source, route, renames, key.IsAutoNamed());
    // Its automatic name changes with those of its waypoints.
    const auto same =
        key.IsAutoNamed() ? destination.rte_find_autonamed(route) : destination.rte_end();
    if (same != destination.rte_end()) {
        return same->first;
    }
    if (!destination.Routes().contains(key)) {
        return destination.rte_insert_noAutoname(key, route)->first;
    }
    const auto place =
        FindPlace(key, route, source.Routes(), destination.Routes(), NumberedRteKey,
                  [](const Route_t& a, const Route_t& b) { return CanStandFor(a, b); });
    if (place.holdsDuplicate) {
        TakeMissingDetails(route, destination.rte_find(place.key), destination);
    } else {
        destination.rte_insert_noAutoname(place.key, route);
    }
    return place.key;
}

}  // namespace udb
