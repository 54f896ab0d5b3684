/*
 * Compares the path with four roots, asked for anew at each call, and does nothing when it lies in
 * none of them.
 */
#include "WIN/files/own_folders.h"

#include <algorithm>

#include "WIN/files/folders.h"
#include "WIN/files/workspace.h"

namespace win {

void EnsureOwnPath(const std::wstring& path) {
    const auto own = {AppWorkspace(), AppDataPath({}), ApplicationCachePath({}), TempPath()};
    if (std::ranges::any_of(own, [&path](const std::wstring& folder) {
            return IsPathWithinFolder(path, folder);
        })) {
        EnsureValidPath(path);
    }
}

}  // namespace win
