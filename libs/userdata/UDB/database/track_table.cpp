/*
 * Changes the table of tracks and tells the broadcaster about it. An insert, update or rename
 * checks or looks up the key, calls BeginChange, records the action while the old state is still
 * there, changes mTracks and then broadcasts. Read-only tracks are left as they are: an update or
 * rename puts a writable copy beside them, and trk_erase returns 0.
 */
#include <utility>

#include "UDB/database/actions.h"
#include "UDB/database/database.h"
#include "UDB/impl/keys.h"

namespace udb {

trk_iterator Database_t::trk_insert(const TrackId_t& key, Track_t track) {
    CheckIsFree(mTracks, key);
    BeginChange(tables::Tracks);
    Record<TrkInsert_t>(Writable(key));
    const trk_iterator entry = mTracks.insert({Writable(key), std::move(track)}).first;
    mBroadcaster.trk_insert(entry->first, entry->second);
    return entry;
}

trk_iterator Database_t::trk_update(const TrackId_t& key, const Track_t& track) {
    auto entry = Existing(mTracks, key);
    BeginChange(tables::Tracks);
    if (entry->first.IsReadOnly()) {
        TrackId_t copyKey = Writable(entry->first);
        // The read-only track keeps its name, so the copy needs a free one.
        trk_unique_key(copyKey);
        const trk_iterator copy = InsertWritableCopy(copyKey, track);
        mBroadcaster.trk_change_key(entry->first, copyKey);
        mBroadcaster.trk_update(copyKey, copy->second);
        return copy;
    }
    // Recorded before assign, while the entry still holds the old track.
    Record<TrkUpdate_t>(entry->first, entry->second);
    const bool isMoved = !entry->second.BoundingBox().Equals(track.BoundingBox());
    const bool isOtherKey =
        !entry->first.Name().Equals(key.Name()) || entry->first.Type() != key.Type();
    mTracks.assign(entry, track);
    // The stored key takes over the case and type of `key` only if the bounding box changes too.
    if (isMoved && isOtherKey) {
        entry = mTracks.rekey(entry, Writable(key));
    }
    mBroadcaster.trk_update(entry->first, entry->second);
    return entry;
}

void Database_t::trk_change_key(const TrackId_t& oldKey, const TrackId_t& newKey) {
    if (oldKey.Name().Equals(newKey.Name())) {
        return;
    }
    const auto entry = EntryToRename(mTracks, oldKey, newKey);
    // Copied, because the broadcast needs the old key after rekey has replaced it.
    const TrackId_t from = entry->first;
    const TrackId_t to = Writable(newKey);
    if (from.Name().Equals(to.Name())) {  // the caller had the old name in another case
        return;
    }
    BeginChange(tables::Tracks);
    if (from.IsReadOnly()) {
        InsertWritableCopy(to, entry->second);
    } else {
        Record<TrkChangeKey_t>(from, to);
        mTracks.rekey(entry, to);
    }
    mBroadcaster.trk_change_key(from, to);
}

std::size_t Database_t::trk_erase(const TrackId_t& key) {
    const auto entry = mTracks.find(key);
    if (entry == mTracks.end() || entry->first.IsReadOnly()) {
        return 0;
    }
    const TrackId_t erased = key;  // `key` may be the stored one
    // The action is built from the entry, so this has to come before the erase.
    auto action = Prepare<TrkErase_t>(entry->first, entry->second);
    PerformTrackErase(erased);
    PushAfter(std::move(action), [&] { mBroadcaster.trk_erase(erased); });
    return 1;
}

std::size_t Database_t::PerformTrackErase(const TrackId_t& key) {
    BeginChange(tables::Tracks);
    return mTracks.erase(key);
}

void Database_t::trk_clear() {
    // Numbering restarts whatever ClearTable answers; its answer only decides about the broadcast.
    mNextTrackNumber = 1;
    if (ClearTable(mTracks, tables::Tracks)) {
        mBroadcaster.trk_clear();
    }
}

void Database_t::trk_new_key(TrackId_t& key) const {
    NameByNumber(mTracks, mNextTrackNumber, key);
}

void Database_t::trk_unique_key(TrackId_t& key) const {
    GloballyUniqueTrkKey(key, {this});
}

void Database_t::GloballyUniqueTrkKey(TrackId_t& key, const Databases_t& databases) {
    const auto isTaken = TakenIn(databases, &Database_t::mTracks);
    // An empty name is filled in by the first database, so the list must not be empty.
    if (key.Name().Str().empty()) {
        databases.front()->trk_new_key(key);
    }
    key = FirstFreeKey(key, isTaken, NumberedTrkKey);
}

// The caller has to call BeginChange first, as both callers here do.
trk_iterator Database_t::InsertWritableCopy(const TrackId_t& key, const Track_t& track) {
    Record<TrkInsert_t>(key);
    return mTracks.insert({key, track}).first;
}

}  // namespace udb
