/*
 * Finds out which discarded files of the workspace nothing needs any more, and deletes those.
 * Discard() only notes a path in mDiscardedFiles; DeleteDiscardedFiles() later takes a copy of
 * that set, strikes what records, claims and documents still name, deletes the rest and forgets
 * it. What was struck stays noted, so a later call tries it again. One family of AnyPathIn()
 * functions both searches and collects: a matcher that answers false is shown each path in turn,
 * so lists and strikes are made by "tests" that never match.
 */
#include "UDB/database/files_in_use.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <set>
#include <utility>

#include "UDB/data_folders.h"
#include "UDB/files/known_documents.h"
#include "UDB/overlays/overlay_paths.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

// A "/" at the end of files too, so that only whole names match when paths are compared.
std::wstring AsFolder(const std::wstring& path) {
    const std::wstring folder = base::file::NormalizePath(path + L"/");
    // Only a path that still has a ".." in it takes the longer way: "W/Maps/../Photos/a.png/"
    // becomes "W/Photos/a.png/". That works on the text alone and follows no links.
    if (folder.find(L"/../") == folder.npos) {
        return folder;
    }
    const std::filesystem::path system = base::file::SystemPath(folder);
    return plat::ReadableWide(system.lexically_normal().string());
}

// Those of some files and folders of the workspace that nothing names.
class Unnamed_t {
public:
    // Those that are written as if they lay elsewhere can't be compared, and are left out.
    explicit Unnamed_t(const std::set<std::wstring>& paths) : mPaths(paths) {
        std::erase_if(mPaths, [this](const auto& path) { return !path.starts_with(mWorkspace); });
    }

    // A name counts for whatever it leads to, for what that holds, and for the folders around it.
    void Strike(const std::wstring& name) {
        // With "W/" as the workspace, the name "W/Maps/Trip/a.png" strikes "W/Maps/",
        // "W/Maps/Trip/" and "W/Maps/Trip/a.png/", then all that begins with the last of these.
        const std::wstring path = AsFolder(name);
        if (!path.starts_with(mWorkspace)) {
            return;
        }
        // The workspace ends with a slash, so this finds the end of the first folder below it. For
        // "W/Maps/" that is also the last character, and for "W/" alone there is none; both leave
        // the set as it is.
        const std::size_t ownFolderEnd = path.find(L'/', mWorkspace.size());
        if (ownFolderEnd >= path.size() - 1) {
            return;  // such a folder belongs to nobody, and not all that it holds is meant
        }
        for (std::size_t end = ownFolderEnd; end != path.npos; end = path.find(L'/', end + 1)) {
            mPaths.erase(path.substr(0, end + 1));
        }
        const auto isInside = [&](auto entry) {
            return entry != mPaths.end() && entry->starts_with(path);
        };
        // In a sorted set, all paths that begin with this one stand together from its lower bound
        // on, so the loop can end at the first that doesn't.
        for (auto entry = mPaths.lower_bound(path); isInside(entry);) {
            entry = mPaths.erase(entry);
        }
    }

    const std::set<std::wstring>& Paths() const { return mPaths; }

private:
    const std::wstring mWorkspace = AsFolder(win::AppWorkspace());
    std::set<std::wstring> mPaths;  // as AsFolder() makes them
};

// Also the folders that are empty then. What can't be deleted stays; the log tells of it.
void DeleteOwnFiles(const std::set<std::wstring>& paths) {
    std::set<std::wstring> folders;
    for (const std::wstring& path : paths) {
        // The slash that AsFolder() put at the end must go before the file system is asked, or a
        // file would be taken for a folder.
        const std::wstring file = path.substr(0, path.size() - 1);
        if (plat::fs::IsFolder(base::file::SystemPath(file))) {
            // Folders wait until the files are gone, since Remove() can only take them when they
            // are empty.
            folders.insert(file);
        } else if (win::FileExists(file) && RemoveOwnFile(file)) {
            folders.insert(file.substr(0, file.rfind(L'/')));
        }
    }
    const auto deleteIfEmpty = [](const std::wstring& folder) {
        return IsOwnFile(folder) && !plat::fs::Remove(base::file::SystemPath(folder));
    };
    while (!folders.empty()) {  // the inner ones first
        // A folder sorts before what lies in it, as its name is the beginning of theirs. Taking
        // the last entry therefore gives "Maps/Trip" before "Maps". A folder that goes puts its
        // parent in the queue, and the climb ends where IsOwnFile() refuses or the removal fails.
        const std::wstring folder = std::move(folders.extract(std::prev(folders.end())).value());
        if (deleteIfEmpty(folder)) {
            folders.insert(folder.substr(0, folder.rfind(L'/')));
        }
    }
}

// ----- Whether one of the paths in a record matches. Some may be empty.

bool AnyPathIn(const Track_t::Text_t& path, const auto& matches) {
    // An unknown text has no value to ask for, so the test must come first.
    return path.IsKnown() && matches(path.GetValue());
}

bool AnyPathIn(const Waypoint_t& waypoint, const auto& matches) {
    return matches(waypoint.PhotoPath()) || matches(waypoint.VideoPath());
}

bool AnyPathIn(const Track_t& track, const auto& matches) {
    return AnyPathIn(track.SonarFileName(), matches) || AnyPathIn(track.MoviePath(), matches);
}

bool AnyPathIn(const KmlOverlayData_t& overlay, const auto& matches) {
    return matches(overlay.FolderPath());
}

bool AnyPathIn(const KmlGroundOverlay_t& overlay, const auto& matches) {
    // A ground overlay names two files, the one it came from and its picture. The second is looked
    // at only if the first doesn't match.
    return matches(overlay.FilePath()) || matches(ImagePathOrNone(overlay));
}

bool AnyPathIn(const JnxOverlayData_t& overlay, const auto& matches) {
    return AnyPathIn(overlay.JnxFilePath(), matches) || matches(overlay.TileFolderPath());
}

bool AnyPathIn(const JnxTile_t& tile, const auto& matches) {
    return matches(tile.ImagePath());
}

bool AnyPathInTable(const auto& table, const auto& matches) {
    return std::ranges::any_of(table,
                               [&](const auto& entry) { return AnyPathIn(entry.second, matches); });
}

bool AnyPathBesideWaypoints(const Database_t& database, const auto& matches) {
    return AnyPathInTable(database.Tracks(), matches) ||
           AnyPathInTable(database.KmlOverlays(), matches) ||
           AnyPathInTable(database.GroundOverlays(), matches) ||
           AnyPathInTable(database.RasterOverlays(), matches) ||
           AnyPathInTable(database.Tiles(), matches);
}

bool AnyPathIn(const Database_t& database, const auto& matches) {
    return AnyPathInTable(database.Waypoints(), matches) ||
           AnyPathBesideWaypoints(database, matches);
}

// Takes the place of a test, and matches nothing so that it is shown all.
auto CollectorInto(FileClaims_t::Files_t& files) {
    // Holds a reference to the list, which must outlive the result. A file that two records name
    // is listed twice.
    return [&files](const std::wstring& file) {
        if (!file.empty()) {
            files.push_back(file);
        }
        return false;
    };
}

FileClaims_t::Files_t Collect(const auto& holder) {
    FileClaims_t::Files_t files;
    AnyPathIn(holder, CollectorInto(files));
    return files;
}

}  // namespace

FileClaims_t::Files_t FilesOf(const Waypoint_t& waypoint) {
    return Collect(waypoint);
}

FileClaims_t::Files_t FilesOf(const Track_t& track) {
    return Collect(track);
}

FileClaims_t::Files_t FilesOf(const KmlOverlayData_t& overlay, const KmlGroundOverlays_t& held) {
    FileClaims_t::Files_t files = Collect(overlay);
    AnyPathInTable(held, CollectorInto(files));
    return files;
}

FileClaims_t::Files_t FilesOf(const JnxOverlayData_t& overlay) {
    return Collect(overlay);
}

FileClaims_t::Files_t PathsIn(const Database_t& database) {
    return Collect(database);
}

FileClaims_t::Files_t PathsBesideWaypoints(const Database_t& database) {
    FileClaims_t::Files_t files;
    AnyPathBesideWaypoints(database, CollectorInto(files));
    return files;
}

std::wstring ArchiveOf(const KmlOverlayData_t& overlay, const Database_t& database) {
    // The parts are asked in the order of their ids, and the first that is stored decides. Ids
    // without a stored part are passed over; if none is stored, the result is empty.
    for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
        const auto part = database.GroundOverlays().find(id);
        if (part != database.GroundOverlays().end()) {
            return part->second.FilePath();
        }
    }
    return {};
}

bool Database_t::GeoTaggedPhotoIsUsed(const std::wstring& path) const {
    // Compares the text as it stands, unlike Strike(), so another spelling of the same path
    // doesn't count here. Nor do waypoints of other types.
    return !path.empty() && std::ranges::any_of(mWaypoints, [&](const auto& entry) {
        return entry.first.Type() == WaypointType_t::Photo && entry.second.PhotoPath() == path;
    });
}

bool Database_t::SonarFileIsUsed(const std::wstring& path) const {
    return std::ranges::any_of(mTracks, [&](const auto& entry) {
        const Track_t::Text_t& name = entry.second.SonarFileName();
        return name.IsKnown() && name.GetValue() == path;
    });
}

bool Database_t::JnxFileIsUsed(const std::wstring& path) const {
    return std::ranges::any_of(
        mRasterOverlays, [&](const auto& entry) { return entry.second.JnxFilePath().Equal(path); });
}

void Database_t::DiscardFiles(Waypoint_t& erased) const {
    if (erased.HasPhoto()) {
        Discard(erased.PhotoPath());
    }
}

void Database_t::DiscardFiles(Track_t& erased) const {
    if (erased.SonarFileName().IsKnown()) {
        Discard(erased.SonarFileName().GetValue());
    }
}

void Database_t::DiscardFiles(const KmlOverlayData_t& erased,
                              const KmlGroundOverlays_t& held) const {
    // The overlay itself names only its folder; archives and pictures come from the parts, which
    // the caller has to hand over.
    for (const std::wstring& path : FilesOf(erased, held)) {
        Discard(path);
    }
}

void Database_t::DiscardFiles(const JnxOverlayData_t& erased) const {
    if (erased.JnxFilePath().IsKnown()) {
        Discard(erased.JnxFilePath().GetValue());
    }
}

void Database_t::Discard(const std::wstring& path) const {
    if (OwnsFiles() && !path.empty()) {
        // Kept in the form that Unnamed_t compares, which also makes one entry of two spellings.
        mDiscardedFiles.insert(AsFolder(path));
        mHasNewDiscardedFiles = true;
    }
}

void Database_t::DeleteNewlyDiscardedFiles() const {
    // The flag is taken back first, so files that have to stay don't cost a new search each time.
    // Only another Discard() brings one about here.
    if (std::exchange(mHasNewDiscardedFiles, false)) {
        DeleteDiscardedFiles();
    }
}

void Database_t::DeleteDiscardedFiles() const {
    DeleteDiscardedFiles(true);
}

void Database_t::DeleteDiscardedFiles(bool keepsThoseOfRecords) const {
    Unnamed_t unnamed(mDiscardedFiles);
    const auto strike = [&unnamed](const std::wstring& path) {
        unnamed.Strike(path);
        return false;  // to be shown all
    };
    // The searches in memory come first, and each is skipped once nothing is left, so that
    // documents are read only for files that may really go.
    if (!unnamed.Paths().empty() && keepsThoseOfRecords) {
        AnyPathIn(*this, strike);
    }
    if (!unnamed.Paths().empty()) {
        mFileClaims.AnyOf(strike);
    }
    if (unnamed.Paths().empty()) {
        return;
    }
    const auto inDocuments = OwnFilesInDocuments();
    // Without a full answer about the documents nothing is deleted, and the set stays for the next
    // attempt.
    if (!inDocuments) {
        return;
    }
    std::ranges::for_each(*inDocuments, strike);
    DeleteOwnFiles(unnamed.Paths());
    // Also forgets those that couldn't be deleted; they are tried again only when they are
    // discarded anew.
    for (const std::wstring& path : unnamed.Paths()) {
        mDiscardedFiles.erase(path);
    }
}

void Database_t::Cleanup() {
    if (!RecordJournal()) {
        return;
    }
    for (const auto& [key, overlay] : mRasterOverlays) {
        DiscardFiles(overlay);
    }
    for (const auto& [key, overlay] : mKmlOverlays) {
        KmlGroundOverlays_t held;
        GovlsFromKovl(overlay, held);
        DiscardFiles(overlay, held);
    }
    for (const auto& [key, waypoint] : mWaypoints) {
        if (waypoint.HasPhoto()) {
            Discard(waypoint.PhotoPath());
        }
    }
    // The records are still stored here and would strike all that was just discarded, so they
    // aren't asked. Claims and documents still count.
    DeleteDiscardedFiles(false);
}

}  // namespace udb
