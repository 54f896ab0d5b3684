/*
 * Keeps the KML overlays, the ground overlays they hold, and two indexes: which overlays own a
 * ground overlay, and which use a folder. Public changes begin the change, record it where it is
 * journalled, alter table and indexes together, and tell the broadcaster last. One ground overlay
 * may belong to several overlays and goes with its last owner. Changes to single ground overlays
 * run through ChangeGroundOverlay, while folder and key changes run through ReplaceKmlOverlay and
 * RekeyKmlOverlay, which keep the indexes in step.
 */
#include <utility>

#include "UDB/database/actions.h"
#include "UDB/database/database.h"
#include "UDB/impl/keys.h"
#include "UDB/impl/search.h"
#include "base/files/path.h"

namespace udb {

kovl_iterator Database_t::kovl_insert(const KmlOverlayDataId_t& key,
                                      const KmlOverlayData_t& overlay,
                                      const KmlGroundOverlays_t& groundOverlays) {
    // Stands before anything is begun or recorded, so a key refused here leaves tables and indexes
    // as they were.
    CheckIsFree(mKmlOverlays, key);
    BeginChange(tables::KmlOverlays);
    TableChanges(tables::GroundOverlays);
    Record<KovlInsert_t>(key);
    const kovl_iterator entry = mKmlOverlays.insert({key, overlay}).first;
    PerformPathKovlInsert(overlay.FolderPath(), key);
    for (const auto& [id, groundOverlay] : groundOverlays) {
        // An id that is stored already keeps its content, and the new overlay becomes a further
        // owner. If A brought id 7 and B comes with id 7 too, A's version stays and both own it.
        mGroundOverlays.try_emplace(id, groundOverlay);
        mGroundOverlayOwners.Add(id, key);
    }
    mBroadcaster.kovl_insert(key, overlay, groundOverlays);
    return entry;
}

kovl_iterator Database_t::kovl_insert_new(const KmlOverlayDataId_t& key, KmlOverlayData_t& overlay,
                                          const KmlGroundOverlays_t& groundOverlays) {
    // Sets the time in the caller's object, which therefore matches what is stored.
    overlay.Time(glo::Time_t());
    return kovl_insert(key, overlay, groundOverlays);
}

kovl_iterator Database_t::kovl_update(const KmlOverlayDataId_t& key,
                                      const KmlOverlayData_t& overlay, bool isJournalled) {
    auto entry = Existing(mKmlOverlays, key);
    if (isJournalled) {
        StartTransaction();
        // Takes the stored key and content while they are still the old ones; ReplaceKmlOverlay
        // overwrites the content below.
        Record<KovlUpdate_t>(entry->first, entry->second);
    }
    TableChanges(tables::KmlOverlays);
    // A journal that is played back holds the changes of the ground overlays itself.
    if (entry->second.DrawOrder() != overlay.DrawOrder() && !PlaybackJournal()) {
        HandDownDrawOrder(overlay, isJournalled);
    }
    // Compared before the replacement, because afterwards the stored box would be the new one.
    const bool isMoved = !entry->second.BoundingBox().Equals(overlay.BoundingBox());
    ReplaceKmlOverlay(entry, overlay);
    // The given key replaces the stored one only if the box has changed and the names differ;
    // another name alone leaves the key as it is. The iterator is taken anew, since rekeying
    // returns the one to go on with.
    if (isMoved && !entry->first.Name().Equals(key.Name())) {
        entry = RekeyKmlOverlay(entry, key);
    }
    mBroadcaster.kovl_update(entry->first, entry->second);
    return entry;
}

kovl_iterator Database_t::kovl_update_path(const KmlOverlayDataId_t& key,
                                           const std::wstring& folderPath, bool isInTransaction) {
    const auto entry = Existing(mKmlOverlays, key);
    if (isInTransaction) {
        BeginChange(tables::KmlOverlays);
    }
    // Builds a full copy of the stored overlay with only the folder changed, so that the folder
    // index is moved along with it.
    ReplaceKmlOverlay(entry, KmlOverlayData_t(entry->second, folderPath));
    mBroadcaster.kovl_update(key, entry->second);
    return entry;
}

void Database_t::kovl_change_key(const KmlOverlayDataId_t& oldKey,
                                 const KmlOverlayDataId_t& newKey) {
    if (oldKey.Name().Equals(newKey.Name())) {
        return;
    }
    const auto entry = EntryToRename(mKmlOverlays, oldKey, newKey);
    // Checks all ids before the change begins, so the exception leaves nothing half renamed. Any
    // owner will do; it need not be this overlay.
    for (const KmlGroundOverlayId_t& id : entry->second.GroundOverlayIds()) {
        if (!mGroundOverlayOwners.IsOwned(id)) {
            throw KeyNotFound_t(id.String(), __FILE__, __LINE__);
        }
    }
    const KmlOverlayDataId_t told = oldKey;  // that may be the stored one
    BeginChange(tables::KmlOverlays);
    // Must come before the rekeying, while the entry still has its old key.
    Record<KovlChangeKey_t>(entry->first, newKey);
    RekeyKmlOverlay(entry, newKey);
    mBroadcaster.kovl_change_key(told, newKey);
}

std::size_t Database_t::kovl_erase(const KmlOverlayDataId_t& key) {
    const auto entry = mKmlOverlays.find(key);
    if (entry == mKmlOverlays.end()) {
        return 0;
    }
    const KmlOverlayDataId_t erased = key;  // `key` may be the stored one
    // A copy, not a reference: the entry is gone after PerformKovlErase, but the record still
    // needs its key and content.
    const auto [storedKey, overlay] = *entry;
    KmlGroundOverlays_t held;
    std::set<KmlGroundOverlayId_t> gone;
    // Fills `held` with the stored ground overlays of this overlay, and `gone` with those that
    // nobody else owns. With ids 1 and 2, where 2 has another owner, `held` gets both and `gone`
    // only 1. The record takes `held`; the broadcaster hears of `gone`.
    PerformKovlErase(erased, overlay, held, gone);
    PushAfter(Prepare<KovlErase_t>(storedKey, overlay, held), [&] {
        for (const KmlGroundOverlayId_t& id : gone) {
            mBroadcaster.govl_erase(id);
        }
        mBroadcaster.kovl_erase(erased);
    });
    return 1;
}

void Database_t::kovl_clear() {
    // Numbering starts again even if ClearTable returns false and the rest is skipped.
    mNextKmlOverlayNumber = 1;
    if (ClearTable(mKmlOverlays, tables::KmlOverlays)) {
        TableChanges(tables::GroundOverlays);
        ForgetKmlOverlays();
        mBroadcaster.govl_clear();
        mBroadcaster.kovl_clear();
    }
}

void Database_t::kovl_new_key(KmlOverlayDataId_t& key) const {
    NameByNumber(mKmlOverlays, mNextKmlOverlayNumber, key);
}

void Database_t::kovl_unique_key(KmlOverlayDataId_t& key) const {
    GloballyUniqueKovlKey(key, {this});
}

void Database_t::GloballyUniqueKovlKey(KmlOverlayDataId_t& key, const Databases_t& databases) {
    const auto isTaken = TakenIn(databases, &Database_t::mKmlOverlays);
    // An empty name first gets a numbered one from the first database, so the list must not be
    // empty then. The result is still checked against all databases, since the number may be taken
    // in another.
    if (key.Name().Str().empty()) {
        databases.front()->kovl_new_key(key);
    }
    key = FirstFreeKey(key, isTaken, NumberedKovlKey);
}

std::set<KmlOverlayDataId_t> Database_t::kovl_find(const geo::Box_t& box) const {
    return KeysNear(mKmlOverlays, box, [&](const auto&, const KmlOverlayData_t& overlay) {
        // Goes by the boxes of the single ground overlays. Ids that are not stored and ground
        // overlays without a box are passed over; BoundingBox() may only be asked for after
        // HasBoundingBox().
        return std::ranges::any_of(overlay.GroundOverlayIds(), [&](const auto& id) {
            const auto entry = mGroundOverlays.find(id);
            return entry != mGroundOverlays.end() && entry->second.HasBoundingBox() &&
                   entry->second.BoundingBox().Overlaps(box);
        });
    });
}

std::set<KmlOverlayDataId_t> Database_t::kovl_find(const KmlGroundOverlayId_t& held) const {
    return mGroundOverlayOwners.Of(held);
}

std::set<KmlOverlayDataId_t> Database_t::kovl_find(const std::wstring& folderPath) const {
    // Normalized as when the folder was added, so different spellings of a path that normalize
    // alike find the same overlays.
    return mFolderOwners.Of(base::file::NormalizePath(folderPath));
}

std::set<KmlOverlayDataId_t> Database_t::kovl_search_for(const std::wstring& text,
                                                         const Area_t& area) const {
    const TextPattern_t matches(text);
    std::set<KmlOverlayDataId_t> keys = kovl_find(BoxOrWorld(area));
    // An overlay stays if its own name matches or one of its stored ground overlays does. The
    // lookup by key needs no check, because the keys have just come from this table.
    std::erase_if(keys, [&](const KmlOverlayDataId_t& key) {
        return !matches(key.Name().Str()) &&
               !AnyStoredIdMatches(kovl_find(key)->second.GroundOverlayIds(), mGroundOverlays,
                                   matches);
    });
    return keys;
}

// Begins the change and alters the tables, but leaves recording and broadcasting to the caller.
// `key` and `overlay` should be copies, as in kovl_erase, because the stored entry is destroyed
// here.
std::size_t Database_t::PerformKovlErase(const KmlOverlayDataId_t& key,
                                         const KmlOverlayData_t& overlay, KmlGroundOverlays_t& held,
                                         std::set<KmlGroundOverlayId_t>& gone) {
    BeginChange(tables::KmlOverlays);
    TableChanges(tables::GroundOverlays);
    const auto entry = mKmlOverlays.find(key);
    if (entry == mKmlOverlays.end()) {
        return 0;
    }
    // After an update it may list others than those that it came with.
    std::set<KmlGroundOverlayId_t> ids = mGroundOverlayOwners.ThingsOf(key);
    ids.insert(overlay.GroundOverlayIds().begin(), overlay.GroundOverlayIds().end());
    for (const KmlGroundOverlayId_t& id : ids) {
        if (const auto stored = mGroundOverlays.find(id); stored != mGroundOverlays.end()) {
            // Copied before the possible erase below, and also when another owner keeps the ground
            // overlay stored.
            held.insert(*stored);
            mGroundOverlayOwners.Remove(id, key);
            if (!mGroundOverlayOwners.IsOwned(id)) {
                mGroundOverlays.erase(stored);
                gone.insert(id);
            }
        }
    }
    // Uses the stored path, under which the index knows the overlay, and must run before the entry
    // is erased.
    RemovePathKovlEntry(entry->second.FolderPath(), key);
    mKmlOverlays.erase(entry);
    return 1;
}

void Database_t::PerformPathKovlInsert(const std::wstring& path, const KmlOverlayDataId_t& key) {
    mFolderOwners.Add(base::file::NormalizePath(path), key);
}

void Database_t::RemovePathKovlEntry(const std::wstring& path, const KmlOverlayDataId_t& key) {
    // Each stored overlay must have its folder in the index; a missing pair means that the two
    // have come apart, and throws.
    if (!mFolderOwners.Remove(base::file::NormalizePath(path), key)) {
        throw KeyNotFound_t(path, __FILE__, __LINE__);
    }
}

void Database_t::GovlsFromKovl(const KmlOverlayData_t& overlay, KmlGroundOverlays_t& found) const {
    for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
        // An id that is already in `found` keeps the content it has there.
        found.insert(*Existing(mGroundOverlays, id));
    }
}

// A ground overlay with a box cannot be replaced by one without. The exception comes before the
// assignment, so the stored one stays, though a change may have begun by then.
govl_iterator Database_t::govl_update(const KmlGroundOverlayId_t& id,
                                      const KmlGroundOverlay_t& groundOverlay,
                                      bool isInTransaction) {
    return ChangeGroundOverlay(id, isInTransaction, [&](KmlGroundOverlay_t& stored) {
        if (stored.HasBoundingBox()) {
            groundOverlay.BoundingBox();  // throws when there is none
        }
        stored = groundOverlay;
    });
}

govl_iterator Database_t::govl_update_draw_order(const KmlGroundOverlayId_t& id,
                                                 const glo::Optional_t<std::int32_t>& order,
                                                 bool isJournalled) {
    return ChangeGroundOverlay(id, isJournalled, [&](KmlGroundOverlay_t& stored) {
        if (isJournalled) {
            // Records the old order, so it must precede the assignment. ChangeGroundOverlay has
            // begun the change by the time this runs.
            Record<GovlUpdateDrawOrder_t>(id, stored.DrawOrder());
        }
        stored.DrawOrder(order);
    });
}

govl_iterator Database_t::govl_update_file_path(const KmlGroundOverlayId_t& id,
                                                const std::wstring& path, bool isInTransaction) {
    return ChangeGroundOverlay(id, isInTransaction,
                               [&](KmlGroundOverlay_t& stored) { stored.FilePath(path); });
}

govl_iterator Database_t::govl_update_image_path(const KmlGroundOverlayId_t& id,
                                                 const std::wstring& path, bool isRelative,
                                                 bool isInTransaction) {
    return ChangeGroundOverlay(id, isInTransaction, [&](KmlGroundOverlay_t& stored) {
        stored.ImagePath(path, isRelative, false);
    });
}

void Database_t::ReplaceKmlOverlay(KmlOverlays_t::iterator entry, const KmlOverlayData_t& overlay) {
    // The old path can only be read before the assignment. When a folder changes from "a" to "b",
    // the key leaves "a" here and joins "b" below.
    RemovePathKovlEntry(entry->second.FolderPath(), entry->first);
    mKmlOverlays.assign(entry, overlay);
    PerformPathKovlInsert(overlay.FolderPath(), entry->first);
}

Database_t::KmlOverlays_t::iterator Database_t::RekeyKmlOverlay(KmlOverlays_t::iterator entry,
                                                                const KmlOverlayDataId_t& newKey) {
    // Both indexes are renamed first, while the entry still gives the old key. Callers go on with
    // the returned iterator, not with `entry`.
    mFolderOwners.Rename(entry->first, newKey);
    mGroundOverlayOwners.Rename(entry->first, newKey);
    return mKmlOverlays.rekey(entry, newKey);
}

void Database_t::HandDownDrawOrder(const KmlOverlayData_t& overlay, bool isJournalled) {
    for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
        // Listed ids that are not stored are skipped. Each of the others is broadcast singly,
        // before kovl_update announces the overlay itself.
        if (mGroundOverlays.contains(id)) {
            govl_update_draw_order(id, overlay.DrawOrder(), isJournalled);
        }
    }
}

govl_iterator Database_t::ChangeGroundOverlay(
    const KmlGroundOverlayId_t& id, bool isInTransaction,
    const std::function<void(KmlGroundOverlay_t&)>& change) {
    const auto entry = Existing(mGroundOverlays, id);
    if (isInTransaction) {
        BeginChange(tables::GroundOverlays);
    }
    // If the change throws, the broadcaster is not told.
    change(entry->second);
    mBroadcaster.govl_update(id, entry->second);
    return entry;
}

// Empties tables and indexes together, since an index entry left behind would name records that no
// longer exist. Recording and broadcasting are not done here.
void Database_t::ForgetKmlOverlays() {
    mKmlOverlays.clear();
    mGroundOverlays.clear();
    mGroundOverlayOwners.clear();
    mFolderOwners.clear();
}

}  // namespace udb
