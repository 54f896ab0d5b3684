/*
 * Works out where an adventure's bundle lies, creates its folder, and finds files that links bring
 * in from elsewhere. Building a path creates nothing, so MakeBundleFolder has to run before files
 * are written to a new bundle. Both steps share one root path, fixed at its first use.
 */
#include "ADV/bundle.h"

#include <limits>

#include "LBF/paths.h"
#include "UDB/files/image_files.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/file_search.h"
#include "WIN/files/folders.h"
#include "WIN/files/own_folders.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace adv {

const std::wstring& RootAdventuresFolderPath() {
    // The string is never destroyed, so the reference stays valid even while other statics are
    // torn down at exit.
    static const auto& path =
        *new std::wstring(win::NormalizePath(lbf::CurrentVersionPath() + L"/Adventures/"));
    return path;
}

std::wstring RoutalisAdventureBundlePath(const std::string& id) {
    return RoutalisAdventureBundlePath({}, id);
}

std::wstring RoutalisAdventureBundlePath(const std::wstring& folder, const std::string& id) {
    using namespace std::string_view_literals;
    // The sv suffix keeps the null character in the set, where a plain literal would end before
    // it. An id of ".." passes, as it becomes the ordinary name "...adb".
    if (id.empty() || id.find_first_of("/\\\0"sv) != id.npos) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__,
                                         L"An adventure's id is no folder name");
    }
    const std::wstring& parent = win::IsDirectory(folder) ? folder : RootAdventuresFolderPath();
    return win::NormalizePath(parent + L"/" + plat::ReadableWide(id) + L".adb/");
}

void MakeBundleFolder(const std::wstring& bundle) {
    if (win::IsPathWithinFolder(bundle, RootAdventuresFolderPath())) {
        win::EnsureValidPath(bundle);  // also when the workspace is another one by now
    } else {
        win::EnsureOwnPath(bundle);
    }
    plat::fs::CreateFolder(base::file::SystemPath(bundle));
}

std::vector<std::wstring> OtherFilesBehindLinks(const std::wstring& bundle) {
    const auto placeOf = [](const std::wstring& path) {
        return plat::fs::AfterLinks(base::file::SystemPath(path));
    };
    // The closing slash keeps a neighbour out: without it, "/a/x.adb" would also match
    // "/a/x.adb.old/f".
    const std::string folder = placeOf(bundle + L"/.") + "/";
    constexpr unsigned int cAnyDepth = std::numeric_limits<unsigned int>::max();
    std::vector<std::wstring> files = win::RecursiveFindFile(bundle, {}, cAnyDepth, {});
    std::erase_if(files, [&](const std::wstring& path) {
        return placeOf(path).starts_with(folder) || udb::IsOverlayFile(path);
    });
    return files;
}

}  // namespace adv
