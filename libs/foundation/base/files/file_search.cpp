/*
 * Walks a folder tree depth first and gathers the paths of the files that meet the caller's
 * conditions. FindFiles starts the walk at depth 1, and AppendFiles calls itself for each
 * subfolder, adding to one shared list. Each call hands down a trail that points to its caller's,
 * so a folder can be compared with its ancestors before it is listed.
 */
#include "base/files/file_search.h"

#include <ranges>

#include "base/files/found_file.h"
#include "base/files/path.h"
#include "base/string.h"
#include "plat/fs.h"

namespace base::file {

namespace {

void AppendFiles(std::vector<std::wstring>& files, const std::wstring& folder,
                 const SearchFor_t& wanted, unsigned int depth, const FolderTrail_t& trail) {
    if (trail.ComesBack()) {
        return;
    }
    std::vector<std::wstring> subfolders;
    std::vector<std::wstring> own;
    FoundFile_t entry(folder + L"*");
    if (entry.Error() && wanted.onUnreadable) {
        wanted.onUnreadable(folder, entry.Error());
    }
    for (; entry.IsValid(); ++entry) {
        const std::wstring name = entry.Name();
        // This comes before the test for folders, so a refused folder is not entered either. Its
        // path is given without a "/" at the end.
        if (wanted.isWanted && !wanted.isWanted(folder + name)) {
            continue;
        }
        if (entry.IsDirectory()) {
            if (depth < wanted.maximumDepth && !wanted.foldersToSkip.contains(name)) {
                subfolders.push_back(folder + name + L"/");
            }
        } else if (!wanted.extension ||
                   string::NoCaseEqual(PathComponents_t(name).extension, *wanted.extension)) {
            own.push_back(folder + name);
        }
    }
    // Subfolders are entered only after the listing has ended, which lets them go in reverse and
    // puts this folder's own files behind theirs.
    for (const std::wstring& subfolder : std::views::reverse(subfolders)) {
        // The new trail is a temporary that lives until the call returns, as does the one it
        // points to.
        AppendFiles(files, subfolder, wanted, depth + 1, FolderTrail_t(subfolder, &trail));
    }
    files.insert(files.end(), own.begin(), own.end());
}

}  // namespace

FolderTrail_t::FolderTrail_t(const std::wstring& folder, const FolderTrail_t* above)
    : mAbove(above) {
    plat::fs::Status status;
    if (!plat::fs::GetStatus(string::WStrToStr(folder), status)) {
        mDevice = status.device;
        mInode = status.inode;
    }
}

bool FolderTrail_t::ComesBack() const {
    // Starts above this folder, which would otherwise match itself. Device and inode are compared
    // since a link gives the same folder another path.
    for (const FolderTrail_t* folder = mAbove; folder != nullptr; folder = folder->mAbove) {
        if (folder->mDevice == mDevice && folder->mInode == mInode) {
            return true;
        }
    }
    return false;
}

std::vector<std::wstring> FindFiles(const std::wstring& folder, const SearchFor_t& wanted) {
    std::vector<std::wstring> files;
    AppendFiles(files, folder, wanted, 1, FolderTrail_t(folder));
    return files;
}

}  // namespace base::file
