/*
 * Builds the paths of overlay files out of names and references that come from files themselves. A
 * name passes through SafeComponent and so stays one component, whatever slashes it holds.
 * PathBelow splits a reference and treats each part so, while KmlImagePath joins it as it stands.
 */
#include "UDB/overlays/overlay_paths.h"

#include <algorithm>
#include <vector>

#include "UDB/overlays/kml_ground_overlay.h"
#include "UDB/overlays/kml_overlay_data.h"
#include "base/files/path.h"

namespace udb {

using base::file::NormalizePath;
using base::file::SafeComponent;

namespace {

// With "." and ".." worked out. Empty when the path leaves the folder that it starts in.
std::vector<std::wstring> ComponentsInside(const std::wstring& relativePath) {
    // Used as a stack: ".." takes off the component before it, so "a/../b" leaves just "b".
    std::vector<std::wstring> components;
    for (std::size_t start = 0; start < relativePath.size();) {
        // Without a further slash find gives npos; cut to the size, it makes this the last round.
        const std::size_t end = std::min(relativePath.find(L'/', start), relativePath.size());
        const std::wstring component = relativePath.substr(start, end - start);
        start = end + 1;
        if (component == L"..") {
            if (components.empty()) {
                // One ".." too many gives up the whole path, not just that step.
                return {};
            }
            components.pop_back();
        } else if (!component.empty() && component != L".") {
            components.push_back(component);
        }
    }
    return components;
}

}  // namespace

std::wstring KmlOverlayDataFolderPath(const std::wstring& baseFolder, const std::wstring& name) {
    return NormalizePath(baseFolder + L"/" + SafeComponent(name) + L"/");
}

std::wstring KmlOverlayPath(const KmlOverlayDataId_t& key, const std::wstring& first,
                            const std::wstring& second) {
    return KmlOverlayDataFolderPath(first + second, key.Name().Str());
}

std::wstring KmlOverlayFolderPath(const KmlOverlayDataId_t& key, const KmlOverlayData_t& overlay) {
    // The folder holds the escaped name, so that is searched for: key "a/b" cuts "/w/x/a%2Fb/"
    // down to "/w/x/".
    const std::wstring& folder = overlay.FolderPath();
    return folder.substr(0, folder.find(SafeComponent(key.Name().Str()) + L"/"));
}

std::wstring JnxFilePath(const JnxOverlayDataId_t& key, const std::wstring& first,
                         const std::wstring& second, const std::wstring& extension) {
    // The extension is added before the escaping, so that name and extension form a single
    // component.
    return NormalizePath(first + second + L"/" + SafeComponent(key.Name().Str() + extension));
}

const std::wstring& ImagePathOrNone(const KmlGroundOverlay_t& overlay) {
    // A reference is returned, so the empty string must outlive the call; it is not destroyed even
    // at exit.
    static const auto& cNone = *new std::wstring;
    return overlay.HasImagePath() ? overlay.ImagePath() : cNone;
}

std::wstring KmlImagePath(const std::wstring& folder, const std::wstring& reference) {
    return NormalizePath(folder + L"/" + reference);
}

std::wstring PathBelow(const std::wstring& folder, const std::wstring& reference) {
    // Normalising comes first because the split knows only "/", and a reference may be written
    // with backslashes.
    const std::wstring relativePath = NormalizePath(reference);
    std::vector<std::wstring> components = ComponentsInside(relativePath);
    if (components.empty()) {
        // Nothing usable is left, so the file's own name goes straight into the folder.
        components = {base::file::PathComponents_t(relativePath).BaseExtension()};
    }
    std::wstring path = folder;
    for (const std::wstring& component : components) {
        path += L"/" + SafeComponent(component);
    }
    return NormalizePath(path);
}

}  // namespace udb
