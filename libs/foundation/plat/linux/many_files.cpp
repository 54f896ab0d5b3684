#include "plat/many_files.h"

#include <algorithm>
#include <set>

#include "plat/fs.h"
#include "plat/linux/fs_impl.h"

namespace plat::fs {

using namespace impl;

namespace {

// Of all file systems that the files lie on. An error may be that of another program's file.
bool SyncFileSystems(const std::vector<std::string>& paths) {
    std::set<std::string> folders;
    for (const std::string& path : paths) {
        folders.insert(path.substr(0, path.rfind('/') + 1));
    }
    std::set<dev_t> synced;
    for (const std::string& name : folders) {
        const Descriptor folder(name.empty() ? "." : name, O_RDONLY | O_DIRECTORY);
        struct stat status;
        if (!folder || fstat(folder.Get(), &status) < 0) {
            return false;
        }
        if (synced.insert(status.st_dev).second && syncfs(folder.Get()) < 0) {
            return false;
        }
    }
    return true;
}

}  // namespace

std::error_code WriteNewFile(const std::string& path, std::string_view content, unsigned mode) {
    Descriptor file(path, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW, mode);
    if (!file) {
        return LastError();
    }
    auto error = WriteAll(file.Get(), content);
    const auto closed = file.Close();
    error = error ? error : closed;
    if (error) {
        unlink(path.c_str());
    }
    return error;
}

std::error_code SyncAll(const std::vector<std::string>& paths) {
    constexpr std::size_t cFew = 16;
    if (paths.size() > cFew && SyncFileSystems(paths)) {
        return {};
    }
    for (const std::string& path : paths) {
        const auto error = Sync(path);
        // Of a folder, others mean that there is no such service here.
        if (error && (error == std::errc::io_error || !IsFolder(path))) {
            return error;
        }
    }
    return {};
}

bool IsLink(const std::string& path) {
    Status status;
    return !GetStatus(WithoutTrailingSlash(path), status, false) && status.kind == Kind::Link;
}

// Programs can set the date of a content, but not that of the other changes. FAT has only the
// first.
std::optional<double> LastTouched(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) < 0) {
        return std::nullopt;
    }
    return std::max(status.st_mtim.tv_sec, status.st_ctim.tv_sec);
}

}  // namespace plat::fs
