#include "DXH/impl/separate_paths.h"

#include "GLO/text.h"
#include "UDB/database/database.h"
#include "base/files/path.h"

namespace dxh {

using base::file::NormalizePath;

SeparatePaths_t::SeparatePaths_t(const std::wstring& folder, const udb::Database_t& database)
    : mFolder(NormalizePath(folder + L"/")) {
    const auto take = [this](const std::wstring& path) {
        if (IsInFolder(path)) {
            Take(path.substr(mFolder.size()));
        }
    };
    for (const auto& [key, waypoint] : database.Waypoints()) {
        take(waypoint.PhotoPath());
        for (const std::wstring& link : waypoint.Links()) {
            take(link);
        }
    }
    for (const auto& [key, overlay] : database.RasterOverlays()) {
        if (overlay.JnxFilePath().IsKnown()) {
            take(overlay.JnxFilePath().GetValue());
        }
    }
}

const std::wstring& SeparatePaths_t::For(const std::wstring& file, const MayTake_t& mayTake) {
    const std::wstring path = NormalizePath(file);
    if (const auto known = mPlaces.find(path); known != mPlaces.end()) {
        return known->second;
    }
    std::wstring name =
        base::file::SafeComponent(base::file::PathComponents_t(path).BaseExtension());
    while ((mayTake && !mayTake(mFolder + name)) || !Take(name)) {
        name = base::file::IncrementFileName(name);
    }
    return mPlaces[path] = mFolder + name;
}

bool SeparatePaths_t::Take(const std::wstring& name) {
    return mTakenNames.insert(glo::toupperstr(name)).second;
}

}  // namespace dxh
