/*
 * Erases or duplicates records of several kinds in one call. An erasure runs through a
 * BulkEraser_t, which takes the records out one by one, gathers their keys for a single bulk_erase
 * notification and their actions for the journal, and hands these on even when something throws.
 * Routes go first and waypoints last, because a route can leave waypoints behind that go with it,
 * and a route that stays needs copies of those it loses. Duplicating uses the ordinary public
 * insertions, so each copy is journalled and told like any other new record.
 */
#include <utility>

#include "UDB/data_folders.h"
#include "UDB/database/actions.h"
#include "UDB/database/database.h"
#include "UDB/files/copies.h"
#include "UDB/files/side_file.h"
#include "UDB/impl/keys.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"

namespace udb {

namespace {

// Under the waypoint's name. After a failure it shares the photo of its original.
void TakeCopyOfPhoto(const WaypointId_t& key, Waypoint_t& waypoint) {
    const std::wstring folder = FolderOfContent(GeoTaggedPhotosFilePath(), waypoint.PhotoPath());
    // The key may hold characters that would lead out of the folder. "../Pic1" with the extension
    // ".jpg" becomes "..%2FPic1.jpg".
    const std::wstring name = base::file::SafeComponent(
        key.Name().Str() + base::file::PathComponents_t(waypoint.PhotoPath()).extension);
    const std::wstring target = folder + win::UniqueFileName(name, folder);
    // The path changes only once the new file is there, so the waypoint never names a photo that
    // was not written.
    if (base::file::EnsureValidPath(target) &&
        win::CopyFileDontOverwrite(waypoint.PhotoPath(), target)) {
        waypoint.ResetPhotoImage(target);
    }
}

// Gives the key of the copy.
WaypointId_t DuplicateWaypoint(Database_t& database, wpt_iterator original, bool copiesPhoto) {
    // Starts from the stored key, not from the caller's spelling: asked for "a", it finds "A" and
    // numbers that to "A1".
    WaypointId_t key = Writable(original->first);
    database.wpt_unique_key(key);
    Waypoint_t copy = original->second;
    copy.Duplicate();
    if (copiesPhoto && copy.HasPhoto()) {
        TakeCopyOfPhoto(key, copy);
    }
    // Comes after the photo is settled, so that the journal and the observers meet the record with
    // its final path.
    database.wpt_insert(key, copy);
    return key;
}

// Copies the waypoints that are not the user's own, and the user's too if copiesAllWaypoints. A
// route through the user's "A" and the map point "Bend" becomes one through "A" and "Bend1".
RouteId_t DuplicateRoute(Database_t& database, rte_iterator original, bool copiesAllWaypoints,
                         std::set<WaypointId_t>& newWaypoints) {
    RouteId_t key = Writable(original->first);
    database.rte_unique_key(key);
    Route_t copy = original->second;
    for (RouteWaypoint_t& via : copy.Vias()) {
        const wpt_iterator waypoint = database.wpt_find(via.key);
        // A via point without a waypoint in the table keeps its key.
        if (waypoint != database.wpt_end() &&
            (copiesAllWaypoints || !waypoint->first.Type().IsUser())) {
            // No photo file is copied for these, not even for a photo waypoint.
            via.key = DuplicateWaypoint(database, waypoint, false);
            newWaypoints.insert(via.key);
        }
    }
    // The insertion may still rename the key after the new via points: "A to Bend" becomes "A2 to
    // Bend2". Hence the key is read only afterwards.
    database.rte_insert(key, copy);
    return key;
}

TrackId_t DuplicateTrack(Database_t& database, trk_iterator original) {
    TrackId_t key = Writable(original->first);
    database.trk_unique_key(key);
    database.trk_insert(key, Duplicated(original->second));
    return key;
}

}  // namespace

// Erases without telling, and keeps the actions apart until it is told to hand them on.
class Database_t::BulkEraser_t {
public:
    explicit BulkEraser_t(Database_t& database) : mDatabase(database) {}

    // Adds the route-only waypoints that are to go with it.
    void Erase(const RouteId_t& key, std::set<WaypointId_t>& leftOver) {
        EraseFrom<RteErase_t>(mDatabase.mRoutes, key, mRoutes, [&](const Route_t& route) {
            mDatabase.PerformRouteErase(key, route, leftOver);
        });
    }

    void Erase(const TrackId_t& key) {
        EraseFrom<TrkErase_t>(mDatabase.mTracks, key, mTracks,
                              [&](const Track_t&) { mDatabase.PerformTrackErase(key); });
    }

    void Erase(const KmlOverlayDataId_t& key) {
        const kovl_iterator entry = mDatabase.kovl_find(key);
        if (entry != mDatabase.kovl_end()) {
            // Copies, not references, since the record is gone by the time the action is made. The
            // action can't be made earlier, as it also needs the parts that the erasure puts into
            // held. That is why EraseFrom does not serve here.
            const auto [storedKey, overlay] = *entry;
            KmlGroundOverlays_t held;
            mDatabase.PerformKovlErase(key, overlay, held, mGroundOverlays);
            Keep(mDatabase.Prepare<KovlErase_t>(storedKey, overlay, held));
            mKmlOverlays.insert(key);
        }
    }

    void Erase(const JnxOverlayDataId_t& key) {
        EraseFrom<JovlErase_t>(mDatabase.mRasterOverlays, key, mRasterOverlays,
                               [&](const JnxOverlayData_t& overlay) {
                                   mDatabase.PerformJovlErase(key, overlay, true);
                               });
    }

    // While all of them are there still, so that no copy takes the name of one that is to go.
    void LeaveCopiesInRoutes(const std::set<WaypointId_t>& waypoints) {
        // Undoing runs backwards through the journal, so its order must be that of the changes:
        // first the routes, tracks and overlays already erased, then the copies, and at last the
        // waypoints.
        HandOnActions();  // the copies are journalled at once
        for (const WaypointId_t& key : waypoints) {
            // Each key must be in the table, as the result is not checked. bulk_erase drops the
            // others beforehand.
            wpt_iterator entry = mDatabase.wpt_find(key);
            mDatabase.RemoveWptFromRtes(entry);
        }
    }

    void Erase(const WaypointId_t& key) {
        EraseFrom<WptErase_t>(mDatabase.mWaypoints, key, mWaypoints,
                              [&](const Waypoint_t&) { mDatabase.PerformWaypointErase(key); });
    }

    bool HasErased() const {
        // Ground overlays need no question of their own, for they go only with a KML overlay.
        return !mWaypoints.empty() || !mRoutes.empty() || !mTracks.empty() ||
               !mKmlOverlays.empty() || !mRasterOverlays.empty();
    }

    void Tell() const {
        mDatabase.mBroadcaster.bulk_erase(mWaypoints, mRoutes, mTracks, mKmlOverlays,
                                          mRasterOverlays, mGroundOverlays);
    }

    void HandOnActions() {
        // Without a journal there is nobody to hand them to. Called once more at the end, for the
        // waypoints erased since the first time.
        if (mDatabase.RecordJournal()) {
            mDatabase.RecordJournal()->move(mActions);
        }
    }

private:
    // Whether the record has gone is asked of the table, also when an observer has thrown.
    template <typename Action, typename Table, typename Key, typename Perform>
    void EraseFrom(const Table& table, const Key& key, std::set<Key>& erased, Perform perform) {
        // The key is still read when the record has gone, so it must not be a reference into the
        // table.
        const auto entry = table.find(key);
        if (entry == table.end()) {
            return;
        }
        // Made before the erasure, while the entry can still be copied. It takes the stored key,
        // so that Undo brings back the original spelling.
        auto action = mDatabase.Prepare<Action>(entry->first, entry->second);
        const auto note = [&] {
            if (!table.contains(key)) {
                Keep(std::move(action));
                erased.insert(key);
            }
        };
        try {
            perform(entry->second);
        } catch (...) {
            // If the record went before the throw, its action is kept all the same, and Undo can
            // bring it back.
            note();
            throw;
        }
        note();
    }

    void Keep(std::unique_ptr<jnl::Action_t> action) {
        if (action) {
            mActions.push(std::move(action));
        }
    }

    Database_t& mDatabase;
    jnl::Journal_t mActions;  // without a start mark: the erasures open the database's transaction
    // The keys of what has gone, as the caller spelled them, for Tell and HasErased.
    std::set<WaypointId_t> mWaypoints;
    std::set<RouteId_t> mRoutes;
    std::set<TrackId_t> mTracks;
    std::set<KmlOverlayDataId_t> mKmlOverlays;
    std::set<JnxOverlayDataId_t> mRasterOverlays;
    std::set<KmlGroundOverlayId_t> mGroundOverlays;
};

// Returns whether a record has gone. Keys that name nothing are passed over, and if no record
// goes, no bulk_erase is told.
bool Database_t::bulk_erase(const std::set<WaypointId_t>& waypoints,
                            const std::set<RouteId_t>& routes, const std::set<TrackId_t>& tracks,
                            const std::set<KmlOverlayDataId_t>& kmlOverlays,
                            const std::set<JnxOverlayDataId_t>& rasterOverlays) {
    BulkEraser_t eraser(*this);
    // Only the call for routes passes something more, the set that collects their leftover
    // waypoints.
    const auto eraseAll = [&eraser](const auto& keys, auto&... more) {
        for (const auto& key : keys) {
            eraser.Erase(key, more...);
        }
    };
    try {
        // Routes come first, so that they are not given copies of waypoints in vain.
        std::set<WaypointId_t> allWaypoints = waypoints;
        eraseAll(routes, allWaypoints);
        eraseAll(tracks);
        eraseAll(kmlOverlays);
        eraseAll(rasterOverlays);
        // A key that names nothing now must not take a copy that gets its name.
        std::erase_if(allWaypoints, [this](const auto& key) { return !mWaypoints.contains(key); });
        eraser.LeaveCopiesInRoutes(allWaypoints);
        // By now the routes that stay lead through the copies, so these erasures take nothing more
        // from them.
        eraseAll(allWaypoints);
        if (eraser.HasErased()) {
            // Inside the try, so that an observer that throws can't keep the actions from the
            // journal.
            eraser.Tell();
        }
    } catch (...) {
        // What was erased before the throw stays erased, but can be undone.
        eraser.HandOnActions();
        throw;
    }
    eraser.HandOnActions();
    return eraser.HasErased();
}

void Database_t::bulk_duplicate(const std::set<WaypointId_t>& waypoints,
                                const std::set<RouteId_t>& routes,
                                const std::set<TrackId_t>& tracks,
                                std::set<WaypointId_t>& newWaypoints,
                                std::set<RouteId_t>& newRoutes, std::set<TrackId_t>& newTracks,
                                bool copiesAllRouteWaypoints) {
    // The results are emptied before the keys are read, so they must not be the same sets as the
    // arguments.
    newWaypoints.clear();
    newRoutes.clear();
    newTracks.clear();
    for (const WaypointId_t& key : waypoints) {
        const wpt_iterator entry = wpt_find(key);
        // Geocaches are skipped only when named here. DuplicateRoute makes no such exception.
        if (entry != wpt_end() && entry->first.Type() != WaypointType_t::Geocache) {
            const bool isPhoto = entry->first.Type() == WaypointType_t::Photo;
            newWaypoints.insert(DuplicateWaypoint(*this, entry, isPhoto));
        }
    }
    for (const RouteId_t& key : routes) {
        if (const rte_iterator entry = rte_find(key); entry != rte_end()) {
            // The copies of via points join those of the waypoints asked for.
            newRoutes.insert(DuplicateRoute(*this, entry, copiesAllRouteWaypoints, newWaypoints));
        }
    }
    for (const TrackId_t& key : tracks) {
        if (const trk_iterator entry = trk_find(key); entry != trk_end()) {
            newTracks.insert(DuplicateTrack(*this, entry));
        }
    }
}

}  // namespace udb
