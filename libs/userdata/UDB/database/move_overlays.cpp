/*
 * Copies the files of JNX and KML overlays into another folder and makes the database records name
 * the copies. MoveAll() passes the overlays of a table to MoveFileOf() or MoveFolderOf(), which
 * choose a target with PlaceOf(). MoveJnx() and MoveKmlOverlay() then copy the files and return
 * changed records without touching the database, and these are written back only if isMoved is
 * set. A FolderCopy_t serves one KML overlay and remembers its copies, so pieces that share a file
 * share its copy as well.
 */
#include "UDB/database/move_overlays.h"

#include <exception>
#include <map>
#include <optional>
#include <set>

#include "UDB/database/database.h"
#include "UDB/files/copies.h"
#include "UDB/files/image_files.h"
#include "UDB/overlays/overlay_paths.h"
#include "WIN/files/file_operations.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace udb {

using base::file::NormalizePath;
using base::file::PathComponents_t;

namespace {

bool CopyOver(const std::wstring& from, const std::wstring& to) {
    return win::FileExists(from) && base::file::EnsureValidPath(to) && win::CopyFile(from, to);
}

// Copies the files of one KML overlay, whose pieces may all name one large archive.
class FolderCopy_t {
public:
    // The added slash ends the folder's name, so that a file in /maps/alps2 does not count as one
    // below /maps/alps.
    FolderCopy_t(const std::wstring& oldFolder, const std::wstring& newFolder)
        : mOldFolder(NormalizePath(oldFolder + L"/")), mNewFolder(newFolder) {}

    // The path of the copy. Nothing when the file is in its place, or can't be copied.
    std::optional<std::wstring> Copy(const std::wstring& givenPath) {
        // The result is kept even if it is nothing, so a file that could not be copied is not
        // tried again for the next piece that names it.
        const auto [known, isNew] = mCopies.try_emplace(NormalizePath(givenPath));
        if (isNew) {
            known->second = CopyNew(known->first);
        }
        return known->second;
    }

private:
    std::optional<std::wstring> CopyNew(const std::wstring& path) {
        // With the old folder /a/x, the file /a/x/img/1.png has the tail img/1.png. One from
        // elsewhere, such as /b/2.png, keeps only its file name.
        const std::wstring tail = path.starts_with(mOldFolder)
                                      ? path.substr(mOldFolder.size())
                                      : PathComponents_t(path).BaseExtension();
        const std::wstring target = PathBelow(mNewFolder, tail);
        // The target is claimed before the check below, because a file that is already in its
        // place owns that path too. A later one of the same name must not replace it.
        const bool isFirst = mTargets.insert(target).second;
        if (target == path || !IsOverlayFile(path)) {
            return std::nullopt;
        }
        // The first to claim a target may replace what an earlier run left there. Whoever comes
        // second has another original, since Copy() answers for a known one, and must not
        // overwrite the copy just made.
        if (isFirst) {
            return CopyOver(path, target) ? std::optional(target) : std::nullopt;
        }
        const auto copy = CopyUnlessThere(
            path, target, [this](const std::wstring& found) { return mTargets.contains(found); });
        mTargets.insert(copy.value_or(target));
        return copy;
    }

    std::wstring mOldFolder;
    std::wstring mNewFolder;
    std::map<std::wstring, std::optional<std::wstring>> mCopies;  // by the path of the original
    std::set<std::wstring> mTargets;
};

// For an overlay whose file or folder is at `present`. `pathFor` makes a path in the folder of a
// name.
template <typename PathFor>
std::wstring PlaceOf(const std::wstring& name, const std::wstring& present,
                     const std::wstring& folder, PathFor pathFor) {
    // The unchanged path tells the callers that nothing is to be done: MoveFileOf() compares it
    // with the old one, and MoveKmlOverlay() does so with the folder.
    if (NormalizePath(present).starts_with(NormalizePath(folder + L"/"))) {
        return present;
    }
    std::wstring path = pathFor(name);
    // Tries "Alps", then "Alps 1", "Alps 2" and so on. It looks at the disk, so what was copied
    // earlier in the same run counts as taken.
    for (int number = 1; plat::fs::Exists(base::file::SystemPath(path)); ++number) {
        path = pathFor(name + L" " + std::to_wstring(number));
    }
    return path;
}

bool MoveFileOf(Database_t& database, const JnxOverlayDataId_t& key,
                const JnxOverlayData_t& overlay, const std::wstring& destination) {
    if (!overlay.JnxFilePath().IsKnown()) {
        return false;
    }
    const std::wstring from = NormalizePath(overlay.JnxFilePath().GetValue());
    const PathComponents_t folder(destination);
    const std::wstring to =
        PlaceOf(key.Name().Str(), from, destination, [&](const std::wstring& name) {
            return JnxFilePath(JnxOverlayDataId_t(Name_t(name)), folder.drive, folder.directory,
                               PathComponents_t(from).extension);
        });
    const MovedJnxOverlay_t moved = to == from ? MovedJnxOverlay_t() : MoveJnx(overlay, from, to);
    if (moved.isMoved) {
        database.jovl_update(key, moved.overlay, true);
    }
    return moved.isMoved;
}

bool MoveFolderOf(Database_t& database, const KmlOverlayDataId_t& key,
                  const KmlOverlayData_t& overlay, const std::wstring& destination) {
    KmlGroundOverlays_t before;
    database.GovlsFromKovl(overlay, before);
    const std::wstring folder = PlaceOf(
        key.Name().Str(), overlay.FolderPath(), destination,
        [&](const std::wstring& name) { return KmlOverlayDataFolderPath(destination, name); });
    const MovedKmlOverlay_t moved = MoveKmlOverlay(overlay, before, overlay.FolderPath(), folder);
    if (!moved.isMoved) {
        return false;
    }
    database.kovl_update_path(key, folder, true);
    for (const auto& [id, groundOverlay] : moved.groundOverlays) {
        database.govl_update_file_path(id, groundOverlay.FilePath(), true);
        // One that has not been copied is still to be downloaded, and must not count as complete.
        if (!groundOverlay.IsDownloadable() && groundOverlay.HasImagePath()) {
            database.govl_update_image_path(id, groundOverlay.ImagePath(), false, true);
        }
    }
    return true;
}

template <typename Table, typename Move>
bool MoveAll(Database_t& database, const Table& overlays, const std::wstring& destination,
             Move move) {
    bool hasMoved = false;
    try {
        for (const auto& [key, overlay] : overlays) {
            // The operator |= has no short circuit, so the move runs also when hasMoved is already
            // true. What moved before an exception still counts in the result.
            hasMoved |= move(database, key, overlay, destination);
        }
    } catch (const std::exception&) {  // ours are in the log
    }
    return hasMoved;
}

}  // namespace

MovedJnxOverlay_t MoveJnx(const JnxOverlayData_t& overlay, const std::wstring& from,
                          const std::wstring& to) {
    if (!IsOverlayFile(from) || !CopyOver(from, to)) {
        return {};
    }
    MovedJnxOverlay_t moved{true, overlay};
    moved.overlay.JnxFilePath(to);
    return moved;
}

MovedKmlOverlay_t MoveKmlOverlay(const KmlOverlayData_t& overlay,
                                 const KmlGroundOverlays_t& groundOverlays,
                                 const std::wstring& oldFolder, const std::wstring& newFolder) {
    if (overlay.FolderPath() == newFolder || !base::file::CreateDirectory(newFolder)) {
        return {};
    }
    // Set before any piece is copied: the overlay counts as moved once its new folder is there,
    // even if single files stay behind.
    MovedKmlOverlay_t moved{true, KmlOverlayData_t(overlay, newFolder), groundOverlays};
    FolderCopy_t files(oldFolder, newFolder);
    for (auto& [id, groundOverlay] : moved.groundOverlays) {
        // Before the file's path changes, from which it may start.
        const std::wstring image = ImagePathOrNone(groundOverlay);
        if (const auto copy = files.Copy(groundOverlay.FilePath())) {
            groundOverlay.FilePath(*copy);
        }
        if (const auto copy = image.empty() ? std::nullopt : files.Copy(image)) {
            groundOverlay.ImagePath(*copy, false, false);
        }
    }
    return moved;
}

bool MoveJovl(Database_t& database, const std::wstring& folder) {
    return MoveAll(database, database.RasterOverlays(), folder, MoveFileOf);
}

bool MoveKovl(Database_t& database, const std::wstring& baseFolder) {
    return MoveAll(database, database.KmlOverlays(), baseFolder, MoveFolderOf);
}

}  // namespace udb
