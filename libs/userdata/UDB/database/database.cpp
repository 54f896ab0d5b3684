/*
 * Builds, copies and empties the database, measures its extents, and runs the transactions that
 * changes share. A change goes through BeginChange(), which joins or opens the transaction and
 * notes the table, and hands its undo action to Push() or PushAfter(). transaction_complete() then
 * tells the observers which tables changed, closes the journal's transaction and forgets the noted
 * tables. The record journal is optional, so the code checks for it before use.
 */
#include "UDB/database/database.h"

#include <utility>

#include "UDB/database/actions.h"
#include "UDB/database/files_in_use.h"
#include "UDB/registry.h"

namespace udb {

namespace {

template <typename Table>
void MarkKeys(Table& table, bool isReadOnly) {
    for (auto entry = table.begin(); entry != table.end(); ++entry) {
        // The key is a copy, since a stored one can't be changed in place. Going on from the
        // iterator that rekey() returns keeps the loop valid.
        if (auto key = entry->first; key.IsReadOnly() != isReadOnly) {
            key.IsReadOnly(isReadOnly);
            entry = table.rekey(entry, std::move(key));
        }
    }
}

template <typename Table>
void WidenByRecords(geo::Box_t& box, const Table& table) {
    for (const auto& [key, record] : table) {
        box = box.Union(record.BoundingBox());
    }
}

}  // namespace

Database_t::Database_t(const Name_t& name, unsigned int maxNameLength)
    : mName(name), mMaxNameLength(maxNameLength) {
    base::Assert(maxNameLength >= WaypointPreferences_t::gcMinNameLength);
}

// Delegates, so that a length from the preferences meets the same assertion.
Database_t::Database_t()
    : Database_t(Name_t(Registry().mWaypointPreferences.mName.Get()),
                 Registry().mWaypointPreferences.mNameLength.Get()) {}

// The bases are built afresh, so neither the journal nor the reference count comes along. Members
// not listed take their defaults from the class.
Database_t::Database_t(const Database_t& other)
    : jnl::Database_t(),
      glo::RefCounter_t(),
      mName(other.mName),
      mMaxNameLength(other.mMaxNameLength),
      mWaypoints(other.mWaypoints),
      mRoutes(other.mRoutes),
      mTracks(other.mTracks),
      mKmlOverlays(other.mKmlOverlays),
      mGroundOverlays(other.mGroundOverlays),
      mRasterOverlays(other.mRasterOverlays),
      mTiles(other.mTiles),
      mVisits(other.mVisits),
      mVehicles(other.mVehicles),
      mMaps(other.mMaps),
      mRoute0(other.mRoute0),
      mVolume(other.mVolume),
      mExtensions(other.mExtensions),
      mRoutesByWaypoint(other.mRoutesByWaypoint),
      mGroundOverlayOwners(other.mGroundOverlayOwners),
      mFolderOwners(other.mFolderOwners),
      mTileOwners(other.mTileOwners),
      mStackedTypes(other.mStackedTypes) {
    other.mFileClaims.ShareWithCopy(PathsBesideWaypoints(other), mFileClaims);
}

bool Database_t::empty() const {
    return mMaps.empty() && mRoutes.empty() && mWaypoints.empty() && mTracks.empty() &&
           mKmlOverlays.empty() && mRasterOverlays.empty();
}

geo::Box_t Database_t::Extents() const {
    geo::Box_t box;
    WidenByRecords(box, mRoutes);
    WidenByRecords(box, mTracks);
    for (const auto& [key, waypoint] : mWaypoints) {
        // A box of a single point: a proximity distance doesn't widen the extents, though the
        // table files the waypoint by it.
        box = box.Union({waypoint.Position(), waypoint.Position()});
    }
    WidenByRecords(box, mKmlOverlays);
    WidenByRecords(box, mRasterOverlays);
    return box;
}

void Database_t::clear() {
    ClearRoutesAndWaypoints();
    trk_clear();
    rt0_clear();
    map_clear();
    vol_clear();
    kovl_clear();
    jovl_clear();
    visit_clear();
    stk_clear();
    // Comes last, to drop also what the clears above have recorded, such as the start of a
    // transaction.
    if (RecordJournal()) {
        RecordJournal()->clear();
    }
}

void Database_t::fast_clear() {
    mWaypoints.clear();
    mRoutes.clear();
    mFreeRouteNumbers.ReleaseAll();
    // Emptied by hand along with the routes, or it would go on naming routes that are gone.
    mRoutesByWaypoint.clear();
    mTracks.clear();
    ForgetKmlOverlays();
    ForgetRasterOverlays();
    mRoute0.reset();
    mMaps.clear();
    vol_clear();
    mVisits.clear();
    stk_clear();
    if (RecordJournal()) {
        RecordJournal()->clear();
    }
}

void Database_t::ClearRoutesAndWaypoints() {
    mNextWaypointNumber = 1;
    // Read before the routes go, because they take their route-only waypoints with them. If there
    // were no others, the table is empty by line's end here, yet observers still need wpt_clear().
    const bool hadWaypoints = !mWaypoints.empty();
    if (!mRoutes.empty()) {
        rte_clear();
    }
    if (hadWaypoints) {
        BeginChange(tables::Waypoints);
        mWaypoints.clear();
        mBroadcaster.wpt_clear();
    }
}

void Database_t::StartTransaction() {
    mBroadcaster.start_transaction();
    // Only the first change of a transaction records a start, so three changes in a row make one
    // step for Undo.
    if (RecordJournal() && !RecordJournal()->HasOpenTransaction()) {
        Record<StartTransaction_t>();
    }
}

void Database_t::transaction_complete() {
    mBroadcaster.transaction_complete(mChangedTables);
    if (RecordJournal() && RecordJournal()->HasOpenTransaction()) {
        Push(std::make_unique<TransactionComplete_t>());
    }
    // Reset only now, so that ChangedTables() still answers while observers are being told.
    mChangedTables.reset();
}

void Database_t::BeginChange(tables table) {
    StartTransaction();
    TableChanges(table);
}

void Database_t::Push(std::unique_ptr<jnl::Action_t> action) {
    // Prepare() gives null while no journal records, so callers can pass its result on unchecked.
    if (action && RecordJournal()) {
        RecordJournal()->push(std::move(action));
    }
}

void Database_t::PushAfter(std::unique_ptr<jnl::Action_t> action,
                           const std::function<void()>& erase) {
    try {
        erase();
    } catch (...) {
        // The record may be gone already when `erase` throws. Without its action, Undo could not
        // bring it back.
        Push(std::move(action));
        throw;
    }
    Push(std::move(action));
}

void Database_t::MarkReadOnly(bool isReadOnly) {
    MarkKeys(mWaypoints, isReadOnly);
    MarkKeys(mTracks, isReadOnly);
    MarkKeys(mRoutes, isReadOnly);
    mRoutesByWaypoint.clear();  // it holds copies of the keys
    for (auto& [key, route] : mRoutes) {
        for (RouteWaypoint_t& via : route.Vias()) {
            via.key.IsReadOnly(isReadOnly);
        }
        // Fills the index emptied above, so it has to follow the marking of the via keys.
        LinkVias(key, route);
    }
}

}  // namespace udb
