#include <vector>

#include "UDB/data_folders.h"
#include "UDB/database/database.h"
#include "UDB/files/copies.h"
#include "UDB/impl/keys.h"
#include "UDB/overlays/overlay_paths.h"
#include "WIN/files/workspace.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"

namespace udb {

using base::file::NormalizePath;
using base::file::PathComponents_t;
using base::file::SafeComponent;

namespace {

bool IsOutsideWorkspace(const std::wstring& path) {
    const std::wstring workspace = NormalizePath(win::AppWorkspace());
    const std::wstring normal = NormalizePath(path);
    return !workspace.empty() && NormalizePath(normal + L"/") != workspace &&
           !IsInWorkspace(normal);
}

std::wstring FileNameOf(const std::wstring& path) {
    return SafeComponent(PathComponents_t(NormalizePath(path)).BaseExtension());
}

std::wstring OwnFolderOf(const KmlOverlayDataId_t& key) {
    return KmlOverlayDataFolderPath(KmlFilesPath(), key.Name().Str());
}

// Where the file is now. Nothing when it was in the workspace before, or could not be copied.
std::optional<std::wstring> Gathered(const std::wstring& path, const std::wstring& target) {
    return IsOutsideWorkspace(path) ? CopyUnlessThere(NormalizePath(path), target) : std::nullopt;
}

// These three tell whether they have changed the database.

bool GatherJnxFile(Database_t& database, const JnxOverlayDataId_t& key, JnxOverlayData_t overlay) {
    if (!overlay.JnxFilePath().IsKnown()) {
        return false;
    }
    const std::wstring path = overlay.JnxFilePath().GetValue();
    const std::wstring name =
        overlay.SupplementalTexts().front() + PathComponents_t(path).extension;
    const auto copy = Gathered(path, JnxFilesPath() + SafeComponent(name));
    if (copy) {
        overlay.JnxFilePath(*copy);
        database.jovl_update(key, overlay, true);
    }
    return copy.has_value();
}

bool GatherFolder(Database_t& database, const KmlOverlayDataId_t& key,
                  const KmlOverlayData_t& overlay) {
    const std::wstring folder = OwnFolderOf(key);
    if (!IsOutsideWorkspace(overlay.FolderPath()) || !base::file::EnsureValidPath(folder)) {
        return false;
    }
    database.kovl_update(key, KmlOverlayData_t(overlay, folder), true);
    return true;
}

bool GatherGroundOverlay(Database_t& database, const KmlGroundOverlayId_t& id,
                         const std::wstring& folder) {
    const KmlGroundOverlay_t& stored = Existing(database.GroundOverlays(), id)->second;
    const std::wstring& picture = ImagePathOrNone(stored);
    const auto& icon = stored.Icon();
    const std::wstring reference = icon.IsKnown() && icon.GetValue().href.IsKnown()
                                       ? icon.GetValue().href.GetValue()
                                       : FileNameOf(picture);
    const auto image =
        picture.empty() ? std::nullopt : Gathered(picture, PathBelow(folder, reference));
    const auto file = Gathered(stored.FilePath(), folder + FileNameOf(stored.FilePath()));
    if (!image && !file) {
        return false;
    }
    database.govl_update(id, {stored, file.value_or(stored.FilePath()), image.value_or(picture)},
                         true);
    return true;
}

}  // namespace

void Database_t::MergeOverlayImagesFromTemp() {
    bool hasChanged = false;
    for (const auto& [key, overlay] : mRasterOverlays) {
        hasChanged |= GatherJnxFile(*this, key, overlay);
    }
    for (const auto& [key, overlay] : mKmlOverlays) {
        hasChanged |= GatherFolder(*this, key, overlay);
    }
    for (const auto& [key, overlay] : mKmlOverlays) {
        for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
            hasChanged |= GatherGroundOverlay(*this, id, OwnFolderOf(key));
        }
    }
    if (hasChanged) {
        transaction_complete();
    }
}

void Database_t::MergeGeoTaggedPhotosFromTemp() {
    std::vector<WaypointId_t> keys;  // first, because updating a read-only waypoint adds one
    for (const auto& [key, waypoint] : mWaypoints) {
        if (waypoint.HasPhoto() && IsOutsideWorkspace(waypoint.PhotoPath())) {
            keys.push_back(key);
        }
    }
    for (const WaypointId_t& key : keys) {
        Waypoint_t waypoint = wpt_find(key)->second;
        const std::wstring target = GeoTaggedPhotosFilePath() + FileNameOf(waypoint.PhotoPath());
        if (const auto copy = CopyPhotoUnlessThere(waypoint.PhotoPath(), target)) {
            waypoint.PhotoPath(*copy);
            wpt_update(key, waypoint, true);
        }
    }
}

}  // namespace udb
