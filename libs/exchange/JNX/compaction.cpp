/*
 * Moves the tiles of overlays that have no JNX file yet into one such file for each overlay. For
 * each of them, Compact gathers the tiles, has FindOrWrite provide a checked file, points the
 * database to it and only then lets the old tile files go. This order matters: when writing or
 * checking throws, the overlay and its tile files are still as they were. A repeated run can pick
 * up a file that is already there.
 */
#include <algorithm>
#include <vector>

#include "JNX/file.h"
#include "JNX/overlays.h"
#include "UDB/data_folders.h"
#include "UDB/database/database.h"
#include "WIN/debug_server.h"
#include "WIN/error.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "base/files/replacement.h"
#include "base/resource.h"
#include "plat/fs.h"

namespace jnx {

namespace {

using base::file::SystemPath;

// Generous sizes of all that is not tile data.
constexpr std::uint64_t cRoomForHeader = 1000;
constexpr std::uint64_t cRoomForEachTile = 232;

// The keys are collected up front, so that Compact can update overlays without disturbing the
// iteration.
std::vector<udb::JnxOverlayDataId_t> LegacyKeys(const udb::Database_t& database) {
    std::vector<udb::JnxOverlayDataId_t> keys;
    for (auto entry = database.jovl_begin(); entry != database.jovl_end(); ++entry) {
        if (!entry->second.JnxFilePath().IsKnown()) {
            keys.push_back(entry->first);
        }
    }
    return keys;
}

// A tile whose own file is gone can be judged only by its place.
bool IsSameTile(const Tile_t& wanted, const Tile_t& stored, File_t& storedIn) {
    if (wanted.levelKey != stored.levelKey || !wanted.MapBox().Equals(stored.MapBox())) {
        return false;
    }
    if (!wanted.IsComplete() || !win::FileExists(wanted.imagePath)) {
        return true;
    }
    std::string data;
    if (plat::fs::ReadFile(SystemPath(wanted.imagePath), data)) {
        throw FileOpenException_t(__FILE__, __LINE__, wanted.imagePath);
    }
    // The buffer starts with these bytes and the comparison skips as many, so only what comes
    // after them is held against the tile's own file.
    std::vector<char> jpeg(gcStartOfImage.begin(), gcStartOfImage.end());
    storedIn.ReadImageData(stored, jpeg);
    return std::ranges::equal(data, std::span(jpeg).subspan(gcStartOfImage.size()));
}

// Tiles are compared pairwise, so their number and order must match as well. It serves both to
// check a new file and to recognise an existing one.
bool HoldsTilesOf(const std::wstring& path, const File_t& wanted) {
    File_t file;
    try {
        return file.TryRead(path) &&
               std::ranges::equal(wanted.AllTiles(), file.AllTiles(),
                                  [&](const TilePtr_t& a, const TilePtr_t& b) {
                                      return IsSameTile(*a, *b, file);
                                  });
    } catch (const InvalidFileException_t&) {
        return false;
    }
}

void WriteChecked(File_t& file, const std::wstring& path, thr::Progress_t& progress) {
    std::uint64_t size = cRoomForHeader;
    for (const TilePtr_t& tile : file.AllTiles()) {
        // Three tiles of 10000 bytes need 1000 + 3 * 10232 = 31696 bytes.
        size += tile->entry.dataSize + cRoomForEachTile;
    }
    win::EnsureValidPath(path);
    if (!win::SufficientSpaceOnVolume(size, path)) {
        throw win::InsufficientDiskSpace_t(__FILE__, __LINE__, size);
    }
    base::file::Replacement_t replacement(path);
    file.WriteMigration(replacement.Path(), progress);
    // The file is read back before Commit, so a copy that doesn't match never gets the final name.
    if (!HoldsTilesOf(replacement.Path(), file)) {
        throw FileWriteException_t(__FILE__, __LINE__, path);
    }
    replacement.Commit();
}

// An earlier run may have written the file already. Another overlay may have one of that name.
std::wstring FindOrWrite(File_t& file, const std::wstring& folder, thr::Progress_t& progress) {
    const std::wstring& name = file.SupplementalInfo().texts[0];
    // Tries "Lake", "Lake1", "Lake2" and so on, until a name is free or its file holds these very
    // tiles. A file with other content is passed over, not overwritten.
    for (int number = 0;; ++number) {
        const std::wstring path =
            PathForName(folder, number == 0 ? name : name + std::to_wstring(number));
        if (!plat::fs::Exists(SystemPath(path))) {
            WriteChecked(file, path, progress);
            return path;
        }
        if (HoldsTilesOf(path, file)) {
            // Nothing is written here, so the tiles are counted as done in one go.
            progress.Increment(Stored(file.AllTiles().size()));
            return path;
        }
    }
}

// What can't be deleted stays: the imagery is safe by now.
void DeleteReleasedFiles(const udb::JnxTiles_t& tiles, const udb::Database_t& database) {
    // Tiles of other overlays may use the same image file. The database must have been updated
    // before this, or the released tiles could still count as holders. Paths are normalized on
    // both sides so that different spellings match.
    std::set<std::wstring> stillHeld;
    for (const auto& [id, tile] : database.Tiles()) {
        stillHeld.insert(win::NormalizePath(tile.ImagePath()));
    }
    std::set<std::wstring> folders;
    for (const auto& [id, tile] : tiles) {
        const std::wstring& path = tile.ImagePath();
        if (udb::IsOwnFile(path) && !stillHeld.contains(win::NormalizePath(path))) {
            plat::fs::Remove(SystemPath(path));
            folders.insert(base::file::PathComponents_t(path).directory);
        }
    }
    // Folders wait until all files have been tried, since they must be empty by then.
    for (const std::wstring& folder : folders) {
        if (udb::IsOwnFile(folder)) {
            plat::fs::Remove(SystemPath(folder));  // only an empty one goes
        }
    }
}

// False for an overlay without tiles.
bool Compact(udb::Database_t& database, const udb::JnxOverlayDataId_t& key,
             const std::wstring& folder, thr::PhasedProgressBase_t<std::wstring>& progress) {
    // A copy: the database sees the changes only with the update below. The key must exist, as the
    // result of the search is used unchecked.
    udb::JnxOverlayData_t overlay = database.jovl_find(key)->second;
    udb::JnxTiles_t tiles;
    database.JdtsFromJovl(overlay, tiles);
    progress.Phase(base::string::TextTable_t("crl")("IDS_CRL_321", key.Name().Str()),
                   Stored(tiles.size()));
    // Such an overlay is left unchanged and without a file path, so LegacyFilesFound goes on
    // reporting it.
    if (tiles.empty()) {
        return false;
    }
    File_t file(0, gcNewestVersion, overlay);
    // The order of the ids sets the order of the tiles in the file, which HoldsTilesOf relies on
    // to recognise it in a later run.
    for (const udb::JnxTileId_t& id : overlay.TileIds()) {
        file.AddTile(tiles.at(id));
    }
    overlay.JnxFilePath(FindOrWrite(file, folder, progress));
    // The file now stands in for the single tiles, so the overlay gives up its references to them.
    overlay.TileIds({});
    database.jovl_update_with_compact_version(key, overlay);
    DeleteReleasedFiles(tiles, database);
    return true;
}

}  // namespace

bool LegacyFilesFound(const udb::Database_t& database) {
    return !LegacyKeys(database).empty();
}

bool CompactJnxData(udb::Database_t& database, const std::wstring& folder,
                    thr::PhasedProgressBase_t<std::wstring>& tileProgress,
                    thr::Progress_t& overlayProgress) {
    win::DebugServer().PrintStr("jnx::CompactDownloadedJnxData begin.\n");
    const std::vector<udb::JnxOverlayDataId_t> keys = LegacyKeys(database);
    overlayProgress.Total(Stored(keys.size()));
    bool areAllCompacted = true;
    for (const udb::JnxOverlayDataId_t& key : keys) {
        // With &= Compact runs for each key, even after one has returned false. Overlays already
        // done have a file path, so LegacyKeys skips them if a later one throws and the work is
        // started again.
        areAllCompacted &= Compact(database, key, folder, tileProgress);
        overlayProgress.Increment(1);
    }
    win::DebugServer().PrintStr("jnx::CompactDownloadedJnxData end.\n");
    return areAllCompacted;
}

}  // namespace jnx
