#include <algorithm>

#include "UDB/database/database.h"
#include "base/files/file_error.h"
#include "base/files/path.h"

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
    bool operator()(const Track_t::Text_t& other) const {
        return other.IsKnown() && (*this)(other.GetValue());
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

// A file that stays behind does no harm, and whoever discards an action can do nothing about it.
template <typename Function>
void IgnoringFileErrors(Function remove) {
    try {
        remove();
    } catch (const base::file::Exception_t&) {  // it is in the log
    }
}

}  // namespace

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
    if (path.empty()) {
        return false;
    }
    const PathPattern_t names(path);
    const auto waypointNames = [&](const auto& entry) {
        return names(entry.second.PhotoPath()) || names(entry.second.VideoPath());
    };
    const auto trackNames = [&](const auto& entry) {
        return names(entry.second.SonarFileName()) || names(entry.second.MoviePath());
    };
    const auto kmlOverlayNames = [&](const auto& entry) {
        return names(entry.second.FolderPath());
    };
    const auto groundOverlayNames = [&](const auto& entry) {
        return names(entry.second.FilePath()) ||
               (entry.second.HasImagePath() && names(entry.second.ImagePath()));
    };
    const auto rasterOverlayNames = [&](const auto& entry) {
        return names(entry.second.JnxFilePath()) || names(entry.second.TileFolderPath());
    };
    const auto tileNames = [&](const auto& entry) { return names(entry.second.ImagePath()); };
    return std::ranges::any_of(mWaypoints, waypointNames) ||
           std::ranges::any_of(mTracks, trackNames) ||
           std::ranges::any_of(mKmlOverlays, kmlOverlayNames) ||
           std::ranges::any_of(mGroundOverlays, groundOverlayNames) ||
           std::ranges::any_of(mRasterOverlays, rasterOverlayNames) ||
           std::ranges::any_of(mTiles, tileNames);
}

void Database_t::DiscardFiles(Waypoint_t& erased) const {
    // Side files go by name: a copy may not yet know where a save has put its file.
    const auto isShared = [&](const auto& fileOf) {
        return fileOf(erased).HasName() && std::ranges::any_of(mWaypoints, [&](const auto& entry) {
                   return fileOf(entry.second).Name() == fileOf(erased).Name();
               });
    };
    IgnoringFileErrors([&] {
        erased.CleanupFilesOnDisk({.photo = PathIsUsed(erased.PhotoPath()),
                                   .thumbnail = isShared(ThumbnailFile),
                                   .logs = isShared(LogsFile)});
    });
}

void Database_t::DiscardFiles(Track_t& erased) const {
    const auto sharesSideFile = [&](const auto& entry) {
        return entry.second.SideFileName() == erased.SideFileName();
    };
    if (std::ranges::none_of(mTracks, sharesSideFile)) {
        IgnoringFileErrors([&] { erased.Cleanup(); });
    }
    if (erased.SonarFileName().IsKnown() && !PathIsUsed(erased.SonarFileName().GetValue())) {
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
        } else if (groundOverlay.HasImagePath() && !PathIsUsed(groundOverlay.ImagePath())) {
            groundOverlay.ClearGroundOverlayImages();
        }
    }
    if (!isAnyInUse && !PathIsUsed(erased.FolderPath())) {
        erased.CleanupFilesOnDisk();
    }
}

void Database_t::DiscardFiles(JnxOverlayData_t& erased) const {
    if (erased.JnxFilePath().IsKnown() && !PathIsUsed(erased.JnxFilePath().GetValue())) {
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
