#include "TDB/bad_product.h"

#include <cstdio>
#include <cstdlib>
#include <optional>

#include "TDB/bundles/installed_products.h"
#include "TDB/impl/paths.h"
#include "TUI/alert.h"
#include "WIN/desktop.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"
#include "base/resource.h"
#include "base/shutdown.h"

namespace tdb {

namespace {

constexpr base::string::TextTable_t Text("tdb");
constexpr base::string::TextTable_t CommonText("Arvine");

// Empty for the root, and for a path of one component.
std::wstring ParentOf(const std::wstring& path) {
    const std::wstring withoutSlash = path.substr(0, path.find_last_not_of(L'/') + 1);
    const std::wstring folder = base::file::PathComponents_t(withoutSlash).directory;
    return folder.size() > 1 ? folder.substr(0, folder.size() - 1) : folder;
}

std::optional<std::wstring> BundleInMapsFolder(const std::wstring& path) {
    for (const std::wstring& maps : win::AllAppSupportPaths(gcMapsFolder)) {
        const std::wstring folder = impl::AsFolder(maps);
        if (path.starts_with(folder) && path.size() > folder.size()) {
            return path.substr(0, path.find(L'/', folder.size()));
        }
    }
    return std::nullopt;
}

// The path's parent, or what lies further up if the folder of that is gone.
std::wstring AncestorInExistingFolder(const std::wstring& path) {
    std::wstring item = ParentOf(path);
    while (!ParentOf(item).empty() && !win::DirectoryExists(ParentOf(item))) {
        item = ParentOf(ParentOf(item));
    }
    return item;
}

}  // namespace

void HandleBadProduct(const BadProductInstallation_t& error) {
    constexpr unsigned int cRevealButton = 1;
    if (gui::Ask(Text("bad_map_installation"), error.ProductName(), CommonText("ok"),
                 Text("reveal_in_finder"), {}) == cRevealButton) {
        RevealInstallation(error.Detail());
    }
    base::system::ShutDown();
    // Other threads may still run: nothing is taken down under them.
    std::fflush(nullptr);
    std::_Exit(EXIT_SUCCESS);
}

void RevealInstallation(const std::wstring& productFolder) {
    const std::wstring item =
        BundleInMapsFolder(productFolder).value_or(AncestorInExistingFolder(productFolder));
    if (const std::wstring folder = ParentOf(item); !folder.empty()) {
        win::Desktop().Reveal(item, folder);
    } else if (const auto maps = win::UsersAppSupportPath(gcMapsFolder)) {
        win::OpenFile(*maps, {}, true);
    }
}

}  // namespace tdb
