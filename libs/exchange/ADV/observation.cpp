// How an adventure follows the changes of its database. These calls come from within a change, so
// they set plain fields: a setter would begin another change.
#include <utility>

#include "ADV/actions.h"
#include "ADV/manager.h"

namespace adv {

namespace {

// The type alone is not enough: a waypoint of type Photo may have no photo.
bool CanBeCover(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    return key.Type() == udb::WaypointType_t::Photo && waypoint.HasPhoto();
}

// Empty when no waypoint qualifies, which leaves the adventure without a cover.
glo::Optional_t<udb::WaypointId_t> FirstPhoto(const udb::Database_t& database) {
    for (const auto& [key, waypoint] : database.Waypoints()) {
        if (CanBeCover(key, waypoint)) {
            return key;
        }
    }
    return {};
}

// Such a file is listed again for each photo when the metadata are read.
std::wstring PhotoOnDevice(const udb::WaypointId_t& key) {
    return key.Name().Str() + L".jpg";
}

}  // namespace

void Broadcaster_t::DatabaseUpdated(const Adventure_t& adventure) {
    if (!adventure.IsDeleted()) {
        NotifyThose(&Observer_t::DatabaseUpdated, adventure);
    }
}

void Broadcaster_t::MetadataUpdated(const Adventure_t& adventure, const MetadataType_t& type) {
    if (!adventure.IsDeleted()) {
        NotifyThose(&Observer_t::MetadataUpdated, adventure, type);
    }
}

void Adventure_t::trk_change_key(const udb::TrackId_t& from, const udb::TrackId_t& to) {
    // A renamed main track is still the same track, so only its key is followed and nothing is
    // measured.
    if (from == MainTrackId()) {
        FollowMainTrack(to);
    } else if (to == MainTrackId()) {  // Undo restores the metadata first
        // Say a rename from A to B is undone: the metadata name A again before the database does.
        // Only with this call is there a track of that key to measure.
        MeasureMainTrack();
        Tell(MetadataWaypointOrder);
    }
    mBroadcaster.trk_change_key(from, to);
}

void Adventure_t::trk_erase(const udb::TrackId_t& key) {
    // The check for an empty database protects trk_begin(). The erased track must already be gone
    // from the database, or it could be chosen again. After the last track the old key stays,
    // until trk_insert finds that there is no main track.
    if (key == MainTrackId() && !mDatabase.Tracks().empty()) {
        FollowMainTrack(mDatabase.trk_begin()->first);
    }
    mBroadcaster.trk_erase(key);
}

void Adventure_t::trk_insert(const udb::TrackId_t& key, const udb::Track_t& track) {
    if (!HasMainTrack()) {
        FollowMainTrack(key);
    }
    // This is a separate test because Adopt may have declined the new key during playback, and
    // because a main track that comes back needs measuring too.
    if (key == MainTrackId()) {
        MeasureMainTrack();
        Tell(MetadataWaypointOrder);
    }
    mBroadcaster.trk_insert(key, track);
}

void Adventure_t::trk_update(const udb::TrackId_t& key, const udb::Track_t& track) {
    if (key == MainTrackId()) {
        MeasureMainTrack();
        Tell(MetadataWaypointOrder);
    }
    mBroadcaster.trk_update(key, track);
}

void Adventure_t::wpt_change_key(const udb::WaypointId_t& from, const udb::WaypointId_t& to) {
    if (const auto item = FindWaypoint(from); item != OrderById().end()) {
        // The waypoint has not moved, so it keeps its distance and only the key is replaced.
        OrderById().replace(item, {item->mOrder, to});
        Tell(MetadataWaypointOrder);
    }
    if (IsCoverPhoto(from)) {
        FollowCoverPhoto(to);
    }
    // The listed file bears the old name: for a waypoint called Lake it is Lake.jpg. When none is
    // listed, nothing happens.
    RemoveUserDataFilePath(PhotoOnDevice(from));
    mBroadcaster.wpt_change_key(from, to);
}

void Adventure_t::wpt_clear() {
    if (!mWaypointOrder.empty()) {
        mWaypointOrder.clear();
        Tell(MetadataWaypointOrder);
    }
    FollowCoverPhoto({});
    mBroadcaster.wpt_clear();
}

void Adventure_t::wpt_erase(const udb::WaypointId_t& key) {
    // Waypoints that were not in the order erase nothing, and then no notice goes out.
    if (OrderById().erase(key) > 0) {
        Tell(MetadataWaypointOrder);
    }
    if (IsCoverPhoto(key)) {
        // The next photo takes over, or none. As with tracks, this counts on the erased waypoint
        // having left the database.
        FollowCoverPhoto(FirstPhoto(mDatabase));
    }
    RemoveUserDataFilePath(PhotoOnDevice(key));
    mBroadcaster.wpt_erase(key);
}

void Adventure_t::wpt_insert(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    // Only the user's waypoints have a place in the order, and only they are offered as cover
    // here.
    if (key.Type().IsUser()) {
        mWaypointOrder.insert({FindDistanceIntoMainTrack(waypoint), key});
        Tell(MetadataWaypointOrder);
        OfferCoverPhoto(key, waypoint);
    }
    mBroadcaster.wpt_insert(key, waypoint);
}

void Adventure_t::wpt_update(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    if (const auto item = FindWaypoint(key); item != OrderById().end()) {
        // The position may have changed, so the distance is found anew while the key stays.
        OrderById().replace(item, {FindDistanceIntoMainTrack(waypoint), item->mWptId});
        Tell(MetadataWaypointOrder);
    }
    // The update may have given the waypoint its first photo.
    OfferCoverPhoto(key, waypoint);
    mBroadcaster.wpt_update(key, waypoint);
}

void Adventure_t::start_transaction() {
    mBroadcaster.start_transaction();
    ClearRedoJournal();
}

void Adventure_t::transaction_complete(const udb::ChangedTables_t& tables) {
    // The properties and the dirty flag are set before anyone is told, so that an observer asking
    // the adventure finds the new state.
    CalculateDatabaseProperties();
    mDirty = true;
    mBroadcaster.DatabaseUpdated(*this);
    mBroadcaster.transaction_complete(tables);
}

void Adventure_t::bulk_erase(const std::set<udb::WaypointId_t>& waypoints,
                             const std::set<udb::RouteId_t>& routes,
                             const std::set<udb::TrackId_t>& tracks,
                             const std::set<udb::KmlOverlayDataId_t>& kmlOverlays,
                             const std::set<udb::JnxOverlayDataId_t>& rasterOverlays,
                             const std::set<udb::KmlGroundOverlayId_t>& groundOverlays) {
    for (const udb::WaypointId_t& key : waypoints) {
        // Order, cover photo and device files are thus kept up as for single deletions. Observers
        // hear of each waypoint first, and then of the whole deletion.
        wpt_erase(key);
    }
    mBroadcaster.bulk_erase(waypoints, routes, tracks, kmlOverlays, rasterOverlays, groundOverlays);
}

// Replaces the whole waypoint order, using an empty track when there is no main track. It tells
// nobody; the callers do that.
void Adventure_t::MeasureMainTrack() {
    CalculateTrackProperties();
    mWaypointOrder = CalculateWaypointOrder(HasMainTrack() ? *MainTrack() : udb::Track_t());
}

// Changes the key and tells of it, but leaves the measuring to the caller.
void Adventure_t::FollowMainTrack(const udb::TrackId_t& key) {
    AdventureMetadata_t changed = mMetadata;
    changed.MainTrackId(key);
    Adopt(std::move(changed), MetadataMainTrack);
}

void Adventure_t::FollowCoverPhoto(const glo::Optional_t<udb::WaypointId_t>& key) {
    AdventureMetadata_t changed = mMetadata;
    changed.CoverPhotoId(key);
    Adopt(std::move(changed), MetadataCoverPhoto);
}

// The way back joins the transaction of the change that is told of, which is open. So a journal
// that is played back holds it already, but can only take it for an adventure of the manager.
void Adventure_t::Adopt(AdventureMetadata_t changed, MetadataType_t type) {
    // Both conditions are needed. The journal's own entry finds its adventure by id through the
    // manager, so one that the manager doesn't hold must adopt the change itself even during
    // playback.
    if (mDatabase.PlaybackJournal() != nullptr && Manager().AdventureExists(mId)) {
        return;
    }
    // After the swap, changed holds the old metadata, which is what the journal needs for the way
    // back.
    std::swap(mMetadata, changed);
    // Without a journal that records, the change still takes effect, but has no entry of its own
    // for Undo.
    if (jnl::Journal_t* const journal = mDatabase.RecordJournal()) {
        journal->push(std::make_unique<MetadataChanged_t>(mId, changed, type));
    }
    Tell(type);
}

void Adventure_t::OfferCoverPhoto(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    // A cover that is already chosen is never replaced here, so the first suitable photo wins.
    if (!CoverPhotoId().IsKnown() && CanBeCover(key, waypoint)) {
        FollowCoverPhoto(key);
    }
}

bool Adventure_t::IsCoverPhoto(const udb::WaypointId_t& key) const {
    // The order of the tests matters: the value is read only when there is one.
    return CoverPhotoId().IsKnown() && CoverPhotoId().GetValue() == key;
}

}  // namespace adv
