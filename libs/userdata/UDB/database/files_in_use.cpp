#include "UDB/database/files_in_use.h"

#include <algorithm>

#include "UDB/overlays/overlay_paths.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace udb {

namespace {

// Tells whether a path names one file or folder, or something inside it.
class PathPattern_t {
public:
    explicit PathPattern_t(const std::wstring& path) : mPath(AsFolder(path)) {
        const std::wstring bare = mPath.substr(0, mPath.size() - 1);
        mName = bare.substr(bare.rfind(L'/') + 1);
    }

    bool operator()(const std::wstring& other) const {
        // The name rules out nearly all paths, and costs far less than normalising them.
        return !other.empty() && other.find(mName) != std::wstring::npos &&
               AsFolder(other).starts_with(mPath);
    }

private:
    static std::wstring AsFolder(const std::wstring& path) {
        const std::wstring normal = base::file::NormalizePath(path);
        return normal.ends_with(L'/') ? normal : normal + L'/';
    }

    std::wstring mPath;  // ends in "/"
    std::wstring mName;  // its last component
};

const SideFile_t& ThumbnailFile(const Waypoint_t& waypoint) {
    return waypoint.Thumbnail().ImageFile();
}

const SideFile_t& LogsFile(const Waypoint_t& waypoint) {
    static const SideFile_t cNone;
    const auto& cache = waypoint.GeocacheData();
    return cache.IsKnown() ? cache.GetValue().LogsFile() : cNone;
}

bool IsClaimed(const FileClaims_t& claims, const std::string& sideFile) {
    const std::wstring name = plat::ReadableWide(sideFile);
    return claims.AnyOf([&](const std::wstring& file) { return file == name; });
}

// A file that stays behind does no harm, and whoever discards an action can do nothing about it.
template <typename Function>
void IgnoringFileErrors(Function remove) {
    try {
        remove();
    } catch (const base::file::Exception_t&) {  // it is in the log
    }
}

// ----- Whether one of the paths in a record matches. Some may be empty.

bool AnyPathIn(const Track_t::Text_t& path, const auto& matches) {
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

bool AnyPathIn(const Database_t& database, const auto& matches) {
    return AnyPathInTable(database.Waypoints(), matches) ||
           AnyPathInTable(database.Tracks(), matches) ||
           AnyPathInTable(database.KmlOverlays(), matches) ||
           AnyPathInTable(database.GroundOverlays(), matches) ||
           AnyPathInTable(database.RasterOverlays(), matches) ||
           AnyPathInTable(database.Tiles(), matches);
}

// Takes the place of a test, and matches nothing so that it is shown all.
auto CollectorInto(FileClaims_t::Files_t& files) {
    return [&files](const std::wstring& file) {
        if (!file.empty()) {
            files.push_back(file);
        }
        return false;
    };
}

FileClaims_t::Files_t Collect(const auto& holder,
                              std::initializer_list<std::string> sideFiles = {}) {
    FileClaims_t::Files_t files;
    AnyPathIn(holder, CollectorInto(files));
    for (const std::string& name : sideFiles) {
        CollectorInto(files)(plat::ReadableWide(name));
    }
    return files;
}

}  // namespace

FileClaims_t::Files_t FilesOf(const Waypoint_t& waypoint) {
    return Collect(waypoint, {ThumbnailFile(waypoint).Name(), LogsFile(waypoint).Name()});
}

FileClaims_t::Files_t FilesOf(const Track_t& track) {
    return Collect(track, {track.SideFileName()});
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

bool Database_t::GeoTaggedPhotoIsUsed(const std::wstring& path) const {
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

bool Database_t::PathIsUsed(const std::wstring& path) const {
    return !path.empty() && AnyPathIn(*this, PathPattern_t(path));
}

bool Database_t::PathMustStay(const std::wstring& path) const {
    return !path.empty() && (mFileClaims.AnyOf(PathPattern_t(path)) || PathIsUsed(path));
}

void Database_t::DiscardFiles(Waypoint_t& erased) const {
    // Side files go by name: a copy may not yet know where a save has put its file.
    const auto isShared = [&](const auto& fileOf) {
        const std::string& name = fileOf(erased).Name();
        const auto namesIt = [&](const auto& entry) { return fileOf(entry.second).Name() == name; };
        return !name.empty() &&
               (IsClaimed(mFileClaims, name) || std::ranges::any_of(mWaypoints, namesIt));
    };
    IgnoringFileErrors([&] {
        erased.CleanupFilesOnDisk({.photo = PathMustStay(erased.PhotoPath()),
                                   .thumbnail = isShared(ThumbnailFile),
                                   .logs = isShared(LogsFile)});
    });
}

void Database_t::DiscardFiles(Track_t& erased) const {
    const auto namesIt = [&](const auto& entry) {
        return entry.second.SideFileName() == erased.SideFileName();
    };
    if (!IsClaimed(mFileClaims, erased.SideFileName()) && std::ranges::none_of(mTracks, namesIt)) {
        IgnoringFileErrors([&] { erased.Cleanup(); });
    }
    if (erased.SonarFileName().IsKnown() && !PathMustStay(erased.SonarFileName().GetValue())) {
        erased.CleanupSonarFile();
    }
}

void Database_t::DiscardFiles(KmlOverlayData_t& erased, KmlGroundOverlays_t& held) const {
    bool isAnyInUse = false;
    for (auto& [id, groundOverlay] : held) {
        const std::wstring folder =
            base::file::PathComponents_t(groundOverlay.FilePath()).directory;
        if (!kovl_find(id).empty() || !kovl_find(folder).empty()) {
            isAnyInUse = true;
        } else if (groundOverlay.HasImagePath() && !PathMustStay(groundOverlay.ImagePath())) {
            groundOverlay.ClearGroundOverlayImages();
        }
    }
    if (!isAnyInUse && !PathMustStay(erased.FolderPath())) {
        erased.CleanupFilesOnDisk();
    }
}

void Database_t::DiscardFiles(JnxOverlayData_t& erased) const {
    if (erased.JnxFilePath().IsKnown() && !PathMustStay(erased.JnxFilePath().GetValue())) {
        erased.CleanupJnxFile();
    }
}

void Database_t::Cleanup() {
    if (!RecordJournal()) {
        return;
    }
    for (auto& [key, overlay] : mRasterOverlays) {
        overlay.CleanupJnxFile();
    }
    for (auto& [key, overlay] : mKmlOverlays) {
        overlay.CleanupFilesOnDisk();
    }
    for (auto& [key, waypoint] : mWaypoints) {
        waypoint.CleanupFilesOnDisk();
    }
}

}  // namespace udb
