/*
 * Ends the program over a damaged product, after offering to show where it is installed. That
 * place is the bundle, if the path leads into one of the maps folders, or else an ancestor of the
 * product folder whose own parent still exists. Where no such parent is left, the user's maps
 * folder is opened instead, if it is known.
 */
#include "TDB/bad_product.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>

#include "TDB/bundles/installed_products.h"
#include "TDB/impl/paths.h"
#include "TUI/alert.h"
#include "WIN/desktop.h"
#include "base/files/path.h"
#include "base/resource.h"
#include "base/shutdown.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace tdb {

namespace {

constexpr base::string::TextTable_t Text("tdb");
constexpr base::string::TextTable_t CommonText("Arvine");

// Empty for the root, and for a path of one component.
std::filesystem::path ParentOf(const std::filesystem::path& path) {
    return path.has_relative_path() ? path.parent_path() : std::filesystem::path();
}

std::optional<std::filesystem::path> BundleInMapsFolder(const std::wstring& path) {
    for (const std::wstring& maps : win::AllAppSupportPaths(gcMapsFolder)) {
        const std::wstring folder = impl::AsFolder(maps);
        // The comparison of sizes rules out the maps folder itself. The path is cut at the first
        // slash after the bundle's name: /x/Maps/A.qmap/P/ gives /x/Maps/A.qmap. Without such a
        // slash the whole path is taken.
        if (path.starts_with(folder) && path.size() > folder.size()) {
            return base::file::SystemPath(path.substr(0, path.find(L'/', folder.size())));
        }
    }
    return std::nullopt;
}

// The folder's parent, or what lies further up if the folder of that is gone.
std::filesystem::path AncestorInExistingFolder(const std::wstring& folder) {
    // The slash gives the first ParentOf something to take off, whether or not the folder came
    // with one: /a/b/c/ becomes /a/b/c, and then /a/b.
    const std::filesystem::path withEndingSlash = base::file::SystemPath(folder) + "/";
    std::filesystem::path item = ParentOf(ParentOf(withEndingSlash));
    // Goes up two steps at a time, as the parent has just been found missing: from /a/b/c without
    // /a/b to /a. The root has an empty parent, which ends the loop.
    while (!ParentOf(item).empty() && !plat::fs::IsFolder(ParentOf(item))) {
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
    // Runs no destructors and no exit handlers, and need not write out buffered streams, hence the
    // fflush before it.
    std::_Exit(EXIT_SUCCESS);
}

void RevealInstallation(const std::wstring& productFolder) {
    const std::filesystem::path item =
        BundleInMapsFolder(productFolder).value_or(AncestorInExistingFolder(productFolder));
    if (const std::filesystem::path folder = ParentOf(item); !folder.empty()) {
        win::Desktop().Reveal(plat::ReadableWide(item.native()),
                              plat::ReadableWide(folder.native()));
    } else if (const auto maps = win::UsersAppSupportPath(gcMapsFolder)) {
        win::OpenFile(*maps, {}, true);
    }
}

}  // namespace tdb
