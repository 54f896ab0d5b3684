#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "UDB/data_folders.h"
#include "UDB/database/database.h"
#include "UDB/database/files_in_use.h"
#include "UDB/files/copies.h"
#include "UDB/files/image_files.h"
#include "UDB/impl/keys.h"
#include "UDB/overlays/overlay_paths.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"

namespace udb {

using base::file::NormalizePath;
using base::file::PathComponents_t;
using base::file::SafeComponent;

namespace {

// The workspace holds adventures too, whose files go when the user deletes one.
bool IsElsewhere(const std::wstring& path) {
    return !IsOwnFile(NormalizePath(path));
}

std::wstring FileNameOf(const std::wstring& path) {
    return SafeComponent(PathComponents_t(NormalizePath(path)).BaseExtension());
}

// Copies files into the workspace, one that several records of the database name only once. Those
// that are there already may belong to another database, which deletes them with its records.
class Gatherer_t {
public:
    explicit Gatherer_t(const Database_t& database) {
        for (const std::wstring& path : PathsIn(database)) {
            mOwn.insert(NormalizePath(path));
        }
    }

    // Where the file is now. Nothing when it was in the workspace before, or could not be copied. A
    // stranger's link would become a photo or an overlay of the user's, whatever it leads to.
    std::optional<std::wstring> Copy(const std::wstring& path, const std::wstring& target) {
        if (!IsElsewhere(path) || !IsOverlayFile(path)) {
            return std::nullopt;
        }
        const auto [known, isNew] = mCopies.try_emplace({path, target});
        auto& copy = known->second;
        if (isNew) {
            copy = CopyUnlessThere(NormalizePath(path), target, [this](const std::wstring& found) {
                return mOwn.contains(NormalizePath(found));
            });
        }
        if (copy) {
            mOwn.insert(NormalizePath(*copy));
        }
        return copy;
    }

private:
    std::set<std::wstring> mOwn;
    // By the original and the target, since two maps may name one file, and each gets a copy.
    std::map<std::pair<std::wstring, std::wstring>, std::optional<std::wstring>> mCopies;
};

// These three tell whether they have changed the database.

bool GatherJnxFile(Database_t& database, const JnxOverlayDataId_t& key, JnxOverlayData_t overlay,
                   Gatherer_t& gatherer) {
    if (!overlay.JnxFilePath().IsKnown()) {
        return false;
    }
    const std::wstring path = overlay.JnxFilePath().GetValue();
    const std::wstring name =
        overlay.SupplementalTexts().front() + PathComponents_t(path).extension;
    const auto copy = gatherer.Copy(path, JnxFilesPath() + SafeComponent(name));
    if (copy) {
        overlay.JnxFilePath(*copy);
        database.jovl_update(key, overlay, true);
    }
    return copy.has_value();
}

bool GatherFolder(Database_t& database, const KmlOverlayDataId_t& key,
                  const KmlOverlayData_t& overlay) {
    if (!IsElsewhere(overlay.FolderPath())) {
        return false;
    }
    const std::wstring parent = FolderOfContent(KmlFilesPath(), ArchiveOf(overlay, database));
    const auto folder = CreateNewFolder(KmlOverlayDataFolderPath(parent, key.Name().Str()));
    if (folder) {
        database.kovl_update(key, KmlOverlayData_t(overlay, *folder), true);
    }
    return folder.has_value();
}

bool GatherGroundOverlay(Database_t& database, const KmlGroundOverlayId_t& id,
                         const std::wstring& folder, Gatherer_t& gatherer) {
    const KmlGroundOverlay_t& stored = Existing(database.GroundOverlays(), id)->second;
    const std::wstring& picture = ImagePathOrNone(stored);
    const auto& icon = stored.Icon();
    const std::wstring reference = icon.IsKnown() && icon.GetValue().href.IsKnown()
                                       ? icon.GetValue().href.GetValue()
                                       : FileNameOf(picture);
    const auto image =
        picture.empty() ? std::nullopt : gatherer.Copy(picture, PathBelow(folder, reference));
    const auto file =
        gatherer.Copy(stored.FilePath(), PathBelow(folder, FileNameOf(stored.FilePath())));
    if (!image && !file) {
        return false;
    }
    database.govl_update(id, {stored, file.value_or(stored.FilePath()), image.value_or(picture)},
                         true);
    return true;
}

}  // namespace

void Database_t::MergeOverlayImagesFromTemp() {
    Gatherer_t gatherer(*this);
    bool hasChanged = false;
    for (const auto& [key, overlay] : mRasterOverlays) {
        hasChanged |= GatherJnxFile(*this, key, overlay, gatherer);
    }
    for (const auto& [key, overlay] : mKmlOverlays) {
        hasChanged |= GatherFolder(*this, key, overlay);
    }
    for (const auto& [key, overlay] : mKmlOverlays) {
        if (IsElsewhere(overlay.FolderPath())) {
            continue;  // it could not be given a folder
        }
        for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
            hasChanged |= GatherGroundOverlay(*this, id, overlay.FolderPath(), gatherer);
        }
    }
    if (hasChanged) {
        transaction_complete();
    }
}

void Database_t::MergeGeoTaggedPhotosFromTemp() {
    std::vector<WaypointId_t> keys;  // first, because updating a read-only waypoint adds one
    for (const auto& [key, waypoint] : mWaypoints) {
        if (waypoint.HasPhoto() && IsElsewhere(waypoint.PhotoPath())) {
            keys.push_back(key);
        }
    }
    Gatherer_t gatherer(*this);
    for (const WaypointId_t& key : keys) {
        Waypoint_t waypoint = wpt_find(key)->second;
        const std::wstring photo = waypoint.PhotoPath();
        const std::wstring folder = FolderOfContent(GeoTaggedPhotosFilePath(), photo);
        if (const auto copy = gatherer.Copy(photo, folder + FileNameOf(photo))) {
            win::MakeFileWritable(*copy);
            waypoint.PhotoPath(*copy);
            wpt_update(key, waypoint, true);
        }
    }
}

}  // namespace udb
