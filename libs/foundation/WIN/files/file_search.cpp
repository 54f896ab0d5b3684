#include "WIN/files/file_search.h"

#include <optional>

#include "GLO/text.h"
#include "WIN/encoding.h"
#include "WIN/files/found_file.h"
#include "base/except.h"
#include "base/files/file_search.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace win {

namespace {

bool HoldsFile(const std::wstring& folder, const base::file::FolderTrail_t& trail) {
    if (trail.ComesBack()) {
        return false;
    }
    for (FoundFile_t found(folder + L"*"); found.IsValid(); ++found) {
        const std::wstring path = folder + found.Name() + L"/";
        if (!found.IsDirectory() || HoldsFile(path, base::file::FolderTrail_t(path, &trail))) {
            return true;
        }
    }
    return false;
}

}  // namespace

std::vector<std::wstring> RecursiveFindFile(const std::wstring& folder,
                                            const glo::Optional_t<std::wstring>& extension,
                                            unsigned int maximumDepth,
                                            const std::set<std::wstring>& foldersToSkip) {
    return base::file::FindFiles(
        folder, {extension.IsKnown() ? std::optional(extension.GetValue()) : std::nullopt,
                 maximumDepth, foldersToSkip});
}

const std::set<std::wstring>& SystemFolderNameIgnores() {
    static const auto& names =
        *new std::set<std::wstring>{L"Backups.backupdb", L".Trashes", L".spotlight"};
    return names;
}

bool IsDirectoryEmpty(const std::wstring& path) {
    base::Assert(!path.empty());
    const std::wstring folder = path + (path.ends_with(L"/") ? L"" : L"/");
    return !HoldsFile(folder, base::file::FolderTrail_t(folder));
}

std::wstring MostRecentlyEditedFile(const std::vector<std::wstring>& paths) {
    std::wstring latest;
    double latestDate = 0;
    for (const std::wstring& path : paths) {
        plat::fs::Status status;
        if (!plat::fs::GetStatus(base::file::SystemPath(path), status) &&
            (latest.empty() || latestDate <= status.modified)) {
            latest = path;
            latestDate = status.modified;
        }
    }
    return latest;
}

}  // namespace win
