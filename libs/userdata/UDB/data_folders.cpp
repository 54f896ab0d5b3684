#include "UDB/data_folders.h"

#include <algorithm>
#include <filesystem>
#include <optional>

#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"

namespace udb {

namespace {

std::wstring InWorkspace(const wchar_t* folder) {
    return win::AppWorkspace() + folder + L"/";
}

// Without links, "..", or a "/" at its end. Nothing when that can't be worked out.
std::optional<std::string> Resolved(const std::wstring& path) {
    std::error_code error;
    std::filesystem::path resolved =
        std::filesystem::weakly_canonical(base::file::SystemPath(path), error);
    if (!error) {
        // Behind a missing folder ".." was only struck out, which may have uncovered a link.
        resolved = std::filesystem::weakly_canonical(resolved, error);
    }
    if (error || !resolved.is_absolute()) {
        return std::nullopt;
    }
    return (resolved.has_filename() ? resolved : resolved.parent_path()).string();
}

}  // namespace

const std::wstring& GeoTaggedPhotosFilePath() {
    static const auto& path = *new std::wstring(InWorkspace(gcGeotaggedPhotosFolder));
    return path;
}

const std::wstring& SonarRecordingsFolderPath() {
    static const auto& path = *new std::wstring(InWorkspace(gcRecordedSonarFolder));
    return path;
}

const std::wstring& JnxFilesPath() {
    static const auto& path = *new std::wstring(InWorkspace(gcJnxOverlaysFolder));
    return path;
}

const std::wstring& KmlFilesPath() {
    static const auto& path = *new std::wstring(InWorkspace(gcKmlOverlaysFolder));
    return path;
}

bool IsOwnFile(const std::wstring& path) {
    constexpr const wchar_t* cOwnFolders[] = {gcGeotaggedPhotosFolder, gcRecordedSonarFolder,
                                              gcJnxOverlaysFolder, gcKmlOverlaysFolder,
                                              gcGcsOverlaysFolder};
    const auto file = Resolved(path);
    return file && std::ranges::any_of(cOwnFolders, [&file](const wchar_t* name) {
               const auto folder = Resolved(InWorkspace(name));
               return folder && file->starts_with(*folder + "/");
           });
}

glo::Optional_t<std::wstring> AdjustGeotaggedPhotoPath(const std::wstring& path) {
    const std::wstring adjusted =
        GeoTaggedPhotosFilePath() + base::file::PathComponents_t(path).BaseExtension();
    return win::FileExists(adjusted) ? adjusted : glo::Optional_t<std::wstring>();
}

}  // namespace udb
