#include "UDB/database/merge.h"

#include <map>
#include <utility>
#include <vector>

#include "UDB/database/actions.h"
#include "UDB/database/files_in_use.h"
#include "UDB/files/side_file.h"
#include "UDB/impl/merging.h"

namespace udb {

namespace {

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

// Merges the waypoints, and then the routes that pass them. Both may get other keys in the
// destination; the source's records take those over.
class Merger_t {
public:
    Merger_t(Database_t& source, Database_t& destination)
        : mSource(source), mDestination(destination) {}

    void MergeWaypoints() {
        udb::MergeWaypoints(mSource, mDestination, mRenames);
        if (mRenames.empty()) {  // then each route brings its waypoints when it is stored
            return;
        }
        for (auto [key, route] : mSource.Routes()) {  // a copy: only its waypoints are taken yet
            mDestination.MergeRoutePoints(mSource, route, mRenames, key.IsAutoNamed());
        }
        RekeySourceWaypoints();
    }

    void MergeRoutes() {
        if (mSource.Routes().empty() && !mIsNameInUse) {  // another look at all names takes long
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

private:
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
           bool isSourceDone) {
    if (source.empty()) {
        return false;
    }
    source.RestoreRouteWaypoints();
    destination.RestoreRouteWaypoints();
    // Otherwise another database that took its records may need its files.
    const bool hasAllFilesAlone =
        !source.FileClaims().AnyOf([](const std::wstring&) { return true; });
    // Before anything is taken, since that stays when something throws. merge_usr_wpts() does it
    // for the waypoints: a pass over them all takes long in a large database.
    FileClaims_t::Share(PathsBesideWaypoints(source), source.FileClaims(),
                        destination.FileClaims());
    MergeTracks(source, destination, isSourceDone);
    Merger_t merger(source, destination);
    merger.MergeWaypoints();
    merger.MergeRoutes();
    source.RestoreRouteWaypoints();  // its routes got the destination's keys, in type and case too
    MergeOverlays(source, destination, isSourceDone && hasAllFilesAlone);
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

void Database_t::merge_maps(const Database_t& source) {
    for (const Map_t& map : source.mMaps) {
        if (!mMaps.contains(map)) {
            map_insert(map);
        }
    }
}

}  // namespace udb
