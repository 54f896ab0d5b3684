/*
 * Keeps the table of raster overlays and the tiles they share. A journalled change first finds its
 * entry or checks the key, then opens a transaction, records what undoing needs, changes the table
 * and tells mBroadcaster. Tiles are stored once in mTiles, while mTileOwners knows which overlays
 * hold them, so both have to change together. Overlays are renamed through RekeyRasterOverlay,
 * which takes the tile ownership along.
 */
#include <utility>

#include "UDB/database/actions.h"
#include "UDB/database/database.h"
#include "UDB/impl/keys.h"
#include "UDB/impl/search.h"

namespace udb {

jovl_iterator Database_t::jovl_insert(const JnxOverlayDataId_t& key,
                                      const JnxOverlayData_t& overlay) {
    // Comes before BeginChange, so that a refused key leaves no transaction open.
    CheckIsFree(mRasterOverlays, key);
    BeginChange(tables::RasterOverlays);
    Record<JovlInsert_t>(key);
    const jovl_iterator entry = mRasterOverlays.insert({key, overlay}).first;
    mBroadcaster.jovl_insert(key, overlay);
    return entry;
}

jovl_iterator Database_t::jovl_update(const JnxOverlayDataId_t& key,
                                      const JnxOverlayData_t& overlay, bool isJournalled) {
    const auto entry = Existing(mRasterOverlays, key);
    if (isJournalled) {
        StartTransaction();
        // Has to come before the replacement, which overwrites the old record.
        Record<JovlUpdate_t>(entry->first, entry->second);
    }
    TableChanges(tables::RasterOverlays);
    return ReplaceRasterOverlay(entry, key, overlay);
}

jovl_iterator Database_t::jovl_update_with_compact_version(const JnxOverlayDataId_t& key,
                                                           const JnxOverlayData_t& overlay) {
    const auto entry = Existing(mRasterOverlays, key);
    // The old tiles must go while the stored record still lists them. Their images are not
    // cleared.
    RemoveJnxTiles(entry->first, entry->second, false);
    return ReplaceRasterOverlay(entry, key, overlay);
}

jovl_iterator Database_t::jovl_update_path(const JnxOverlayDataId_t& key,
                                           const std::wstring& jnxFilePath) {
    const auto entry = Existing(mRasterOverlays, key);
    entry->second.JnxFilePath(jnxFilePath);
    mBroadcaster.jovl_update(key, entry->second);
    return entry;
}

void Database_t::jovl_change_key(const JnxOverlayDataId_t& oldKey,
                                 const JnxOverlayDataId_t& newKey) {
    // Leaves before BeginChange, so that a rename to the same name makes no undo step.
    if (oldKey.Name().Equals(newKey.Name())) {
        return;
    }
    const auto entry = EntryToRename(mRasterOverlays, oldKey, newKey);
    const JnxOverlayDataId_t told = oldKey;  // that may be the stored one
    BeginChange(tables::RasterOverlays);
    Record<JovlChangeKey_t>(entry->first, newKey);
    RekeyRasterOverlay(entry, newKey);
    mBroadcaster.jovl_change_key(told, newKey);
}

std::size_t Database_t::jovl_erase(const JnxOverlayDataId_t& key, bool isJournalled) {
    const auto entry = mRasterOverlays.find(key);
    // An unknown key is no error here, and nothing is announced.
    if (entry == mRasterOverlays.end()) {
        return 0;
    }
    const JnxOverlayDataId_t erased = key;  // `key` may be the stored one
    // Prepared while the entry still exists, but pushed only after the erasure. It stays null when
    // not journalled.
    auto action = isJournalled ? Prepare<JovlErase_t>(entry->first, entry->second) : nullptr;
    PerformJovlErase(erased, entry->second, isJournalled);
    PushAfter(std::move(action), [&] { mBroadcaster.jovl_erase(erased); });
    return 1;
}

void Database_t::jovl_clear() {
    // Numbering starts again even if ClearTable returns false and nothing is announced.
    mNextRasterOverlayNumber = 1;
    if (ClearTable(mRasterOverlays, tables::RasterOverlays)) {
        TableChanges(tables::Tiles);
        ForgetRasterOverlays();
        mBroadcaster.jovl_clear();
    }
}

void Database_t::jovl_new_key(JnxOverlayDataId_t& key) const {
    NameByNumber(mRasterOverlays, mNextRasterOverlayNumber, key);
}

void Database_t::jovl_unique_key(JnxOverlayDataId_t& key) const {
    GloballyUniqueJovlKey(key, {this});
}

void Database_t::GloballyUniqueJovlKey(JnxOverlayDataId_t& key, const Databases_t& databases) {
    const auto isTaken = TakenIn(databases, &Database_t::mRasterOverlays);
    // A nameless key gets its number from the first database, so the list must not be empty then.
    // The result is still checked against all of them below.
    if (key.Name().Str().empty()) {
        databases.front()->jovl_new_key(key);
    }
    key = FirstFreeKey(key, isTaken, NumberedJovlKey);
}

std::set<JnxOverlayDataId_t> Database_t::jovl_find(const geo::Box_t& box) const {
    return KeysNear(mRasterOverlays, box, [](const auto&, const auto&) { return true; });
}

std::set<JnxOverlayDataId_t> Database_t::jovl_find(const JnxTileId_t& held) const {
    return mTileOwners.Of(held);
}

std::set<JnxOverlayDataId_t> Database_t::jovl_search_for(const std::wstring& text,
                                                         const Area_t& area) const {
    const TextPattern_t matches(text);
    return KeysNear(mRasterOverlays, BoxOrWorld(area),
                    [&](const JnxOverlayDataId_t& key, const JnxOverlayData_t& overlay) {
                        // An overlay is also found by the id of one of its tiles, which is looked
                        // at only if its own name doesn't match.
                        return matches(key.Name().Str()) ||
                               AnyStoredIdMatches(overlay.TileIds(), mTiles, matches);
                    });
}

// The overlay is passed by value because callers hand in the stored record, which the erasure
// destroys before DiscardFiles needs it.
std::size_t Database_t::PerformJovlErase(const JnxOverlayDataId_t& key, JnxOverlayData_t overlay,
                                         bool isJournalled) {
    if (isJournalled) {
        StartTransaction();
    }
    TableChanges(tables::RasterOverlays);
    const std::size_t count = mRasterOverlays.erase(key);
    // A journalled erasure keeps the files, since undoing it brings back an overlay that refers to
    // them.
    if (!isJournalled) {
        DiscardFiles(overlay);
        DeleteDiscardedFiles();
    }
    return count;
}

void Database_t::AddJnxTile(const JnxTileId_t& id, const JnxTile_t& tile,
                            const JnxOverlayDataId_t& owner) {
    // A tile already stored under this id stays as it is and just gets another owner.
    mTiles.try_emplace(id, tile);
    mTileOwners.Add(id, owner);
}

void Database_t::RemoveJnxTiles(const JnxOverlayDataId_t& key, const JnxOverlayData_t& overlay,
                                bool clearsImages) {
    for (const JnxTileId_t& id : overlay.TileIds()) {
        // Ownership goes first, so that IsOwned below tells whether another overlay still holds
        // the tile. If A and B share one, removing A's leaves it in mTiles, and removing B's then
        // erases it.
        mTileOwners.Remove(id, key);
        const auto entry = mTiles.find(id);
        if (entry != mTiles.end() && !mTileOwners.IsOwned(id)) {
            if (clearsImages) {
                entry->second.ClearImages();
            }
            mTiles.erase(entry);
        }
    }
}

void Database_t::JdtsFromJovl(const JnxOverlayData_t& overlay, JnxTiles_t& found) const {
    for (const JnxTileId_t& id : overlay.TileIds()) {
        found.insert(*Existing(mTiles, id));
    }
}

jovl_iterator Database_t::ReplaceRasterOverlay(RasterOverlays_t::iterator entry,
                                               const JnxOverlayDataId_t& key,
                                               const JnxOverlayData_t& overlay) {
    // Must be worked out before assign() overwrites the old box.
    const bool isMoved = !entry->second.BoundingBox().Equals(overlay.BoundingBox());
    mRasterOverlays.assign(entry, overlay);
    // A differently spelled key is taken over only along with a new box; otherwise the stored
    // spelling stays. Rekeying gives a new iterator, which the lines below must use.
    if (isMoved && !entry->first.Name().Equals(key.Name())) {
        entry = RekeyRasterOverlay(entry, key);
    }
    mBroadcaster.jovl_update(entry->first, entry->second);
    return entry;
}

Database_t::RasterOverlays_t::iterator Database_t::RekeyRasterOverlay(
    RasterOverlays_t::iterator entry, const JnxOverlayDataId_t& newKey) {
    // Must come before rekey(), as entry->first is still the old key here.
    mTileOwners.Rename(entry->first, newKey);
    return mRasterOverlays.rekey(entry, newKey);
}

// Clears the three together, so that no tile or ownership outlives the overlays.
void Database_t::ForgetRasterOverlays() {
    mRasterOverlays.clear();
    mTiles.clear();
    mTileOwners.clear();
}

}  // namespace udb
