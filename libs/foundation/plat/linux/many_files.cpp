#include "plat/many_files.h"

#include <algorithm>
#include <filesystem>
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

constexpr int cNewFile = O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC;

// In the very folder that was looked at, so that no link can lead the file elsewhere.
int CreateForAnotherUser(const std::string& path, const std::string& neighbour) {
    const std::string folderPath = path.substr(0, path.rfind('/'));
    const Descriptor folder(folderPath, O_PATH | O_DIRECTORY | O_NOFOLLOW);
    if (!folder) {
        return open(path.c_str(), cNewFile, 0666);
    }
    const std::string name = path.substr(folderPath.size() + 1);
    const int file = openat(folder.Get(), name.c_str(), cNewFile, 0666);
    if (file >= 0) {
        CopyOwner(neighbour, file);
    }
    return file;
}

}  // namespace

std::error_code WriteNewFile(const std::string& path, std::string_view content,
                             const std::string& neighbour) {
    Descriptor file(IsForAnotherUser(neighbour) ? CreateForAnotherUser(path, neighbour)
                                                : open(path.c_str(), cNewFile, 0666));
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

// A folder that others have put in its place meanwhile may hold anything.
std::error_code CreateFolderFor(const std::string& path, const std::string& neighbour) {
    if (const auto error = CreateFolder(path)) {
        return error;
    }
    if (IsForAnotherUser(neighbour)) {
        const Descriptor folder(WithoutTrailingSlash(path), O_RDONLY | O_DIRECTORY | O_NOFOLLOW);
        const std::string content = "/proc/self/fd/" + std::to_string(folder.Get());
        std::error_code error;
        if (folder && std::filesystem::is_empty(content, error)) {
            CopyOwner(neighbour, folder.Get());
        }
    }
    return {};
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
