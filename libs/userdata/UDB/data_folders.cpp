/*
 * Gives the paths of the app's own folders in the workspace and makes sure that a file lies in one
 * of them before it is deleted. RemoveOwnFile asks IsOwnFile, which has Place_t compare the
 * resolved path with each own folder. AdjustGeotaggedPhotoPath finds a photo again whose stored
 * path names another place.
 */
#include "UDB/data_folders.h"

#include <algorithm>
#include <filesystem>
#include <optional>

#include "UDB/overlays/overlay_paths.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"

namespace udb {

namespace {

std::wstring InWorkspace(const wchar_t* folder) {
    // Nothing is put between the two parts, so AppWorkspace() has to end with a separator.
    return win::AppWorkspace() + folder + L"/";
}

std::filesystem::path WithoutEndingSlash(const std::filesystem::path& path) {
    // "/a/b/" has no file name and becomes "/a/b". Otherwise its parent would be "/a/b" again
    // instead of "/a".
    return path.has_filename() ? path : path.parent_path();
}

// Without links, "..", or a "/" at its end. Nothing when that can't be worked out.
std::optional<std::string> Resolved(const std::filesystem::path& path) {
    std::error_code error;
    std::filesystem::path resolved = std::filesystem::weakly_canonical(path, error);
    if (!error) {
        // Behind a missing folder ".." was only struck out, which may have uncovered a link.
        resolved = std::filesystem::weakly_canonical(resolved, error);
    }
    // A relative path of which nothing exists may stay relative, and couldn't be compared with a
    // folder.
    if (error || !resolved.is_absolute()) {
        return std::nullopt;
    }
    return WithoutEndingSlash(resolved).string();
}

// Deleting a link takes the link, so the folder that holds the path counts as well as its target.
class Place_t {
public:
    explicit Place_t(const std::wstring& path)
        : mTarget(Resolved(WithoutEndingSlash(base::file::SystemPath(path)))),
          mHolder(Resolved(WithoutEndingSlash(base::file::SystemPath(path)).parent_path())) {}

    bool IsBelow(const std::wstring& folder) const {
        const auto root = Resolved(base::file::SystemPath(folder));
        // The added "/" keeps "/w/Photos2/a" from counting as below "/w/Photos". The folder itself
        // isn't below itself, but it may be the holder, which is why the holder gets a "/" as
        // well. A path that couldn't be resolved is below nothing.
        return root && mTarget && mHolder && mTarget->starts_with(*root + "/") &&
               (*mHolder + "/").starts_with(*root + "/");
    }

private:
    std::optional<std::string> mTarget;
    std::optional<std::string> mHolder;
};

}  // namespace

const std::wstring& GeoTaggedPhotosFilePath() {
    // Worked out at the first call and never destroyed, so the reference stays valid until the
    // process ends. The three getters below do the same.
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
    const Place_t place(path);
    return std::ranges::any_of(
        gcOwnFolders, [&place](const wchar_t* name) { return place.IsBelow(InWorkspace(name)); });
}

// False means either that the path isn't in an own folder or that the removal failed; the caller
// can't tell which.
bool RemoveOwnFile(const std::wstring& path) {
    if (!IsOwnFile(path)) {
        return false;
    }
    try {
        win::RemoveFile(path);
        return true;
    } catch (const base::except::Exception_t&) {  // it is in the log
        return false;
    }
}

glo::Optional_t<std::wstring> AdjustGeotaggedPhotoPath(const std::wstring& path) {
    const std::wstring folder = std::wstring(L"/") + gcGeotaggedPhotosFolder + L"/";
    // The last occurrence counts. What follows it is kept with its subfolders, so "trip/a.jpg"
    // stays whole when it comes after the folder's name.
    const std::size_t found = path.rfind(folder);
    const std::wstring name = found == path.npos
                                  ? base::file::PathComponents_t(path).BaseExtension()
                                  : path.substr(found + folder.size());
    const std::wstring adjusted = PathBelow(GeoTaggedPhotosFilePath(), name);
    // The adjusted path is returned just when a file is there, so an empty result means that the
    // photo wasn't found.
    return win::FileExists(adjusted) ? adjusted : glo::Optional_t<std::wstring>();
}

}  // namespace udb
