#include "DXH/impl/separate_paths.h"

#include "GLO/text.h"
#include "UDB/database/database.h"
#include "base/files/path.h"

namespace dxh {

using base::file::NormalizePath;

SeparatePaths_t::SeparatePaths_t(const std::wstring& folder, const udb::Database_t& database)
    : mFolder(NormalizePath(folder + L"/")) {
    const auto take = [this](const std::wstring& path) {
        if (path.starts_with(mFolder)) {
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

const std::wstring& SeparatePaths_t::For(const std::wstring& file) {
    const auto [place, isNew] = mPlaces.try_emplace(NormalizePath(file));
    if (isNew) {
        const base::file::PathComponents_t components(place->first);
        std::wstring name = base::file::SafeComponent(components.BaseExtension());
        while (!Take(name)) {
            name = base::file::IncrementFileName(name);
        }
        place->second = mFolder + name;
    }
    return place->second;
}

bool SeparatePaths_t::Take(const std::wstring& name) {
    return mTakenNames.insert(glo::toupperstr(name)).second;
}

}  // namespace dxh
