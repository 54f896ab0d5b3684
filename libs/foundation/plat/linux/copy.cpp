// Copying, moving and replacing files and folders.
#include <fcntl.h>
#include <linux/fs.h>
#include <stdio.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <memory>
#include <vector>

#include "plat/fs.h"
#include "plat/linux/fs_impl.h"

namespace plat::fs {

using namespace impl;

namespace {

std::error_code CopyContent(int from, int to) {
    if (ioctl(to, FICLONE, from) == 0) {  // shares the blocks where the file system can
        return {};
    }
    constexpr std::size_t cBlock = std::size_t{1} << 20;
    for (ssize_t count = 1; count != 0;) {
        count = copy_file_range(from, nullptr, to, nullptr, cBlock * 128, 0);
        if (count < 0 && errno != EINTR) {
            break;  // not between these file systems
        }
    }
    // The rest by hand, from where it stopped. That is also how the end is known: some file systems
    // give nothing to the call above, and no error.
    const auto buffer = std::make_unique_for_overwrite<char[]>(cBlock);
    for (;;) {
        const ssize_t count = read(from, buffer.get(), cBlock);
        if (count == 0) {
            return {};
        }
        if (count < 0) {
            if (errno == EINTR) {
                continue;
            }
            return LastError();
        }
        if (const auto error = WriteAll(to, {buffer.get(), static_cast<std::size_t>(count)})) {
            return error;
        }
    }
}

// Some file systems keep neither rights nor the date of change; that fails no copy.
void CopyRights(const struct stat& from, int to) {
    (void)fchmod(to, from.st_mode & 07777);
}

void CopyDate(const struct stat& from, int to) {
    const timespec times[] = {from.st_atim, from.st_mtim};
    (void)futimens(to, times);
}

std::error_code CopyFile(const std::string& from, const struct stat& status,
                         const std::string& to) {
    const Descriptor source(from, O_RDONLY);
    if (!source) {
        return LastError();
    }
    Descriptor target(to, O_WRONLY | O_CREAT | O_EXCL, 0600);
    if (!target) {
        return LastError();
    }
    auto error = CopyContent(source.Get(), target.Get());
    if (!error) {
        CopyAttributes(from, to);
        CopyRights(status, target.Get());
        error = Result(fsync(target.Get()));
        CopyDate(status, target.Get());  // last: by it others know a copy that nobody writes to
    }
    const auto closed = target.Close();
    error = error ? error : closed;
    if (error) {
        unlink(to.c_str());
    }
    return error;
}

std::error_code CopyLink(const std::string& from, const std::string& to) {
    std::error_code error;
    std::filesystem::copy_symlink(from, to, error);
    return error;
}

std::error_code CopyTree(const std::string& from, const std::string& to);

std::error_code CopyFolder(const std::string& from, const struct stat& status,
                           const std::string& to) {
    std::vector<std::string> names;
    if (const auto error = List(from, names)) {
        return error;
    }
    if (mkdir(to.c_str(), 0700) < 0) {
        return LastError();
    }
    for (const std::string& name : names) {
        if (const auto error = CopyTree(from + "/" + name, to + "/" + name)) {
            return error;
        }
    }
    const Descriptor folder(to, O_RDONLY | O_DIRECTORY);
    if (folder) {
        CopyRights(status, folder.Get());
        CopyDate(status, folder.Get());
        if (fsync(folder.Get()) < 0 && errno == EIO) {  // else the system has no such service here
            return LastError();
        }
    }
    return {};
}

std::error_code CopyTree(const std::string& from, const std::string& to) {
    struct stat status;
    if (lstat(from.c_str(), &status) < 0) {
        return LastError();
    }
    switch (status.st_mode & S_IFMT) {
        case S_IFREG:
            return CopyFile(from, status, to);
        case S_IFLNK:
            return CopyLink(from, to);
        case S_IFDIR:
            return CopyFolder(from, status, to);
        default:
            return make_error_code(std::errc::operation_not_supported);
    }
}

// Makes a whole copy beside the target. Neither may lie in the other: copying would never end, or
// replacing would remove the source.
std::error_code CopyBeside(const std::string& from, const std::string& to, std::string& copy) {
    const std::string source = WithoutTrailingSlash(from);
    const std::string target = WithoutTrailingSlash(to);
    if (target.starts_with(source + "/") || source.starts_with(target + "/")) {
        return make_error_code(std::errc::invalid_argument);
    }
    copy = FreeNameBeside(target);
    const auto error = CopyTree(source, copy);
    if (error) {
        RemoveAll(copy);
    }
    return error;
}

// Who unplugs a device right after a change of names must find the new file on it. FAT keeps the
// place of a file's content in its folder, but writes it together with the file: so both go out.
std::error_code SyncName(const std::string& path) {
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    for (const std::string& entry : {path, folder.empty() ? "." : folder}) {
        if (const auto error = Sync(entry); error == std::errc::io_error) {
            return error;  // others mean that there is no such service here
        }
    }
    return {};
}

std::error_code RenameToFree(const std::string& from, const std::string& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) {
        return SyncName(to);
    }
    if (errno != EINVAL && errno != ENOSYS) {
        return LastError();
    }
    if (ExistsAtAll(to)) {  // this file system cannot refuse by itself
        return make_error_code(std::errc::file_exists);
    }
    return rename(from.c_str(), to.c_str()) < 0 ? LastError() : SyncName(to);
}

// The system lets a file take the place of a file only. Whatever else is there moves aside first,
// and comes back if the rest fails. Should the program be killed meanwhile, that is the only copy:
// so its name is none that a later save removes.
std::error_code RenameOver(const std::string& from, const std::string& to) {
    if (rename(from.c_str(), to.c_str()) == 0) {
        return SyncName(to);
    }
    if (errno != EISDIR && errno != ENOTDIR && errno != ENOTEMPTY && errno != EEXIST) {
        return LastError();
    }
    const std::string aside = FreeHiddenName(to, ".old");
    if (rename(to.c_str(), aside.c_str()) < 0) {
        return LastError();
    }
    if (rename(from.c_str(), to.c_str()) < 0) {
        const auto error = LastError();
        rename(aside.c_str(), to.c_str());
        return error;
    }
    const auto error = SyncName(to);
    RemoveAll(aside);
    return error;
}

// Copies a file, a folder or the link itself beside the target, and then puts it in its place.
std::error_code CopyAndPut(const std::string& from, const std::string& to,
                           std::error_code (*put)(const std::string&, const std::string&)) {
    const std::string target = WithoutTrailingSlash(to);
    std::string copy;
    if (const auto error = CopyBeside(from, target, copy)) {
        return error;
    }
    const auto error = put(copy, target);
    if (error) {
        RemoveAll(copy);
    }
    return error;
}

std::error_code CopyToFree(const std::string& from, const std::string& to) {
    return ExistsAtAll(WithoutTrailingSlash(to)) ? make_error_code(std::errc::file_exists)
                                                 : CopyAndPut(from, to, RenameToFree);
}

}  // namespace

std::error_code Move(const std::string& from, const std::string& to) {
    const auto error = RenameToFree(WithoutTrailingSlash(from), WithoutTrailingSlash(to));
    if (error != std::errc::cross_device_link) {
        return error;
    }
    if (const auto copied = CopyToFree(from, to)) {
        return copied;
    }
    const auto removed = RemoveAll(from);
    Status left;
    // Of a folder, and of what has vanished meanwhile, the copy may be all that there is.
    if (removed && !GetStatus(from, left, false) && left.kind != Kind::Folder) {
        Remove(WithoutTrailingSlash(to));
    }
    return removed;
}

std::error_code Copy(const std::string& from, const std::string& to) {
    return CopyToFree(AfterLinks(from), to);
}

std::error_code Replace(const std::string& from, const std::string& to) {
    const auto error = RenameOver(WithoutTrailingSlash(from), WithoutTrailingSlash(to));
    if (error != std::errc::cross_device_link) {
        return error;
    }
    const auto copied = CopyAndPut(from, to, RenameOver);
    if (!copied) {
        RemoveAll(from);  // one that can't go, as from a disc, stays: the target is in place
    }
    return copied;
}

std::error_code CopyOver(const std::string& from, const std::string& to) {
    return CopyAndPut(AfterLinks(from), to, RenameOver);
}

}  // namespace plat::fs
