/*
 * Helps to turn paths from a description into paths on disk, reporting what is missing or
 * unreadable by an empty result or false instead of an exception for a file not found.
 */
#include "TDB/impl/paths.h"

#include "FIL/error.h"
#include "GLO/text.h"
#include "WIN/files/file_names.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace tdb::impl {

std::wstring AsFolder(const std::wstring& path) {
    return path.empty() || path.ends_with(L'/') ? path : path + L'/';
}

std::optional<std::wstring> FindOnDisk(const std::wstring& path) {
    constexpr std::size_t cLongestPath = 4096;
    if (path.empty() || path.size() > cLongestPath) {
        return std::nullopt;
    }
    // The exact spelling goes first, so a neighbour that differs only in case cannot take its
    // place.
    if (plat::fs::Exists(base::file::SystemPath(path))) {
        return path;
    }
    try {
        // The search takes "*" and "?" for wildcards, which they are not in a description.
        const std::wstring found = win::GetFilenameOnDisk(path);
        // For "*.idx" the search may find "a.idx", which differs in more than case and is refused.
        return glo::WNoCaseEqualTo_t()(found, path) ? std::optional(found) : std::nullopt;
    } catch (const fil::FileNotFound_t&) {
        return std::nullopt;
    }
}

bool IsReadableFile(const std::wstring& path) {
    constexpr int cRead = 4;
    const std::string file = base::file::SystemPath(path);
    plat::fs::Status status;
    // GetStatus gives a true value on failure, so the kind is looked at only after success.
    return !plat::fs::GetStatus(file, status) && status.kind == plat::fs::Kind::File &&
           plat::fs::IsAccessible(file, cRead);
}

}  // namespace tdb::impl
