#include "ADV/moved_bundle.h"

#include <algorithm>
#include <optional>

#include "ADV/bundle.h"
#include "UDB/data_folders.h"
#include "UDB/database/files_in_use.h"
#include "UDB/database/keys_of.h"
#include "UDB/overlays/overlay_paths.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace adv {

namespace {

bool IsThere(const std::wstring& path) {
    return plat::fs::Exists(base::file::SystemPath(path));
}

bool IsBundle(const std::wstring& folder) {
    return IsThere(folder + L"/" + gcAdventureAdvFilename);
}

// Saving puts all files at their new place, so one there tells that the bundle has not moved since.
// Then a missing file came from elsewhere, and one of its name in the bundle is another.
bool HasMoved(const udb::Database_t& database, const std::wstring& bundle) {
    return std::ranges::none_of(udb::PathsIn(database), [&](const std::wstring& path) {
        return base::file::NormalizePath(path).starts_with(bundle);
    });
}

// One of the bundle's folders.
class Folder_t {
public:
    Folder_t(const std::wstring& bundle, const std::wstring& name)
        : mPath(bundle + name + L"/"), mTail(L"/" + name + L"/") {}

    // Where a file is now that was in this folder. None when it is not here, or was never in a
    // bundle: then it may still be at its old place.
    std::optional<std::wstring> NewPlaceOf(const std::wstring& path) const {
        const std::wstring before = base::file::NormalizePath(path);
        const std::size_t tail = before.rfind(mTail);
        if (tail == before.npos || (IsThere(before) && !IsBundle(before.substr(0, tail)))) {
            return std::nullopt;
        }
        const std::wstring now = udb::PathBelow(mPath, before.substr(tail + mTail.size()));
        return IsThere(now) ? std::optional(now) : std::nullopt;
    }

private:
    std::wstring mPath;
    std::wstring mTail;
};

// These three tell whether they have changed the database.

bool FindPhoto(udb::Database_t& database, const udb::WaypointId_t& key, const Folder_t& photos) {
    udb::Waypoint_t waypoint = database.wpt_find(key)->second;
    const auto path = photos.NewPlaceOf(waypoint.PhotoPath());
    if (path) {
        waypoint.PhotoPath(*path);
        database.wpt_update(key, waypoint, false);
    }
    return path.has_value();
}

bool FindRasterFile(udb::Database_t& database, const udb::JnxOverlayDataId_t& key,
                    const Folder_t& files) {
    const auto& before = database.RasterOverlays().find(key)->second.JnxFilePath();
    const auto path = before.IsKnown() ? files.NewPlaceOf(before.GetValue()) : std::nullopt;
    if (path) {
        database.jovl_update_path(key, *path);
    }
    return path.has_value();
}

bool FindKmlFiles(udb::Database_t& database, const udb::KmlOverlayDataId_t& key,
                  const Folder_t& folders) {
    const udb::KmlOverlayData_t overlay = database.KmlOverlays().find(key)->second;
    const auto folder = folders.NewPlaceOf(overlay.FolderPath());
    if (!folder) {
        return false;
    }
    udb::KmlGroundOverlays_t groundOverlays;
    database.GovlsFromKovl(overlay, groundOverlays);
    database.kovl_update_path(key, *folder + L"/", true);
    for (const auto& [id, groundOverlay] : groundOverlays) {
        const auto image = folders.NewPlaceOf(udb::ImagePathOrNone(groundOverlay));
        if (const auto file = folders.NewPlaceOf(groundOverlay.FilePath())) {
            database.govl_update_file_path(id, *file, true);
        }
        if (image) {
            database.govl_update_image_path(id, *image, false, true);
        }
    }
    return true;
}

}  // namespace

bool FindMovedFiles(udb::Database_t& database, const std::wstring& bundle) {
    if (!HasMoved(database, bundle)) {
        return false;
    }
    const Folder_t photos(bundle, gcPhotosFolder);
    const Folder_t rasterFiles(bundle, udb::gcJnxOverlaysFolder);
    const Folder_t kmlFolders(bundle, udb::gcKmlOverlaysFolder);
    bool hasFound = false;
    for (const udb::WaypointId_t& key : udb::KeysOf(database.Waypoints())) {
        hasFound |= FindPhoto(database, key, photos);
    }
    for (const udb::JnxOverlayDataId_t& key : udb::KeysOf(database.RasterOverlays())) {
        hasFound |= FindRasterFile(database, key, rasterFiles);
    }
    for (const udb::KmlOverlayDataId_t& key : udb::KeysOf(database.KmlOverlays())) {
        hasFound |= FindKmlFiles(database, key, kmlFolders);
    }
    return hasFound;
}

}  // namespace adv
