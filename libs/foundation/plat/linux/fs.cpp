/*
 * Carries out file operations with Linux calls that take a path, and turns errno into an error
 * code that is empty on success. What a function hands out is gathered in locals and stored in the
 * caller's variable only once the calls have succeeded, so a failure leaves that variable as it
 * was. GetStatus is the base for the questions about kind and mode, and SetLocked reads the mode
 * through it before changing it. As errno is overwritten by the next failing call, it has to be
 * fetched before anything else runs.
 */
#include "plat/fs.h"

#include <dirent.h>
#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <memory>
#include <utility>

#include "plat/linux/fs_impl.h"

namespace plat::fs {

using namespace impl;

std::error_code GetStatus(const std::string& path, Status& status, bool followLinks) {
    struct statx found;
    if (statx(AT_FDCWD, path.c_str(), followLinks ? 0 : AT_SYMLINK_NOFOLLOW,
              STATX_BASIC_STATS | STATX_BTIME, &found) < 0) {
        return LastError();
    }
    // A double holds present-day times to about a quarter of a microsecond, so the nanoseconds do
    // not survive exactly.
    const auto seconds = [](const statx_timestamp& time) {
        return time.tv_sec + time.tv_nsec * 1e-9;
    };
    // Link can come up only when links are not followed.
    status.kind = S_ISREG(found.stx_mode)   ? Kind::File
                  : S_ISDIR(found.stx_mode) ? Kind::Folder
                  : S_ISLNK(found.stx_mode) ? Kind::Link
                                            : Kind::Other;
    status.size = found.stx_size;
    status.modified = seconds(found.stx_mtime);
    // Not every file system keeps a birth time; the mask tells whether the field was filled in.
    status.created =
        found.stx_mask & STATX_BTIME ? std::optional(seconds(found.stx_btime)) : std::nullopt;
    // Major number above, minor number below: device 8:1 becomes 0x800000001. Only together with
    // the device does an inode number identify a file.
    status.device = (std::uint64_t{found.stx_dev_major} << 32) | found.stx_dev_minor;
    status.inode = found.stx_ino;
    status.mode = found.stx_mode & 07777;
    return {};
}

// What cannot be looked up, for example for want of rights to a folder above it, counts as
// missing.
bool Exists(const std::string& path) {
    Status status;
    return !GetStatus(path, status);
}

bool IsFolder(const std::string& path) {
    Status status;
    return !GetStatus(path, status) && status.kind == Kind::Folder;
}

bool IsAccessible(const std::string& path, int mode) {
    return access(path.c_str(), mode) == 0;
}

std::error_code List(const std::string& folder, std::vector<std::string>& names) {
    const std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder.c_str()), closedir);
    if (!open) {
        return LastError();
    }
    std::vector<std::string> found;
    // readdir gives null both at the end and on failure, and only errno tells them apart. It is
    // cleared again before each call, since the work in the loop may set it.
    errno = 0;
    while (const dirent* entry = readdir(open.get())) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != "..") {
            found.emplace_back(name);
        }
        errno = 0;
    }
    if (errno != 0) {
        return LastError();
    }
    names = std::move(found);
    return {};
}

std::error_code CreateFolder(const std::string& path, unsigned mode) {
    return Result(mkdir(path.c_str(), mode));
}

// Makes each folder on the way, from the top: "/a/b" tries "/a" and then "/a/b". The search starts
// after the first character, so the root itself is not tried. Whatever mkdir reports, the walk
// goes on when a folder is there, which also covers one that another process has just made.
std::error_code CreateFolders(const std::string& path, unsigned mode) {
    for (std::size_t end = 0; end != path.npos;) {
        end = path.find('/', end + 1);
        const std::string part = path.substr(0, end);
        if (mkdir(part.c_str(), mode) < 0) {
            // Fetched before IsFolder, whose own call may change errno.
            const auto error = LastError();
            if (!IsFolder(part)) {
                return error == std::errc::file_exists ? make_error_code(std::errc::not_a_directory)
                                                       : error;
            }
        }
    }
    return {};
}

std::error_code Remove(const std::string& path) {
    return Result(remove(path.c_str()));
}

std::error_code RemoveAll(const std::string& path) {
    // remove_all takes a missing path for success, so that case is reported here.
    if (!ExistsAtAll(path)) {
        return LastError();
    }
    std::error_code error;
    // With a slash at its end, a link to a folder would stand for the folder; without it, the link
    // itself is removed.
    std::filesystem::remove_all(WithoutTrailingSlash(path), error);
    return error;
}

std::error_code CreateFile(const std::string& path, unsigned mode) {
    // O_EXCL makes this fail when the name is taken, even by a link to nothing.
    const Descriptor file(path, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW, mode);
    return file ? std::error_code() : LastError();
}

std::error_code ReadFile(const std::string& path, std::string& content, std::uint64_t limit) {
    const Descriptor file(path, O_RDONLY | O_NONBLOCK);  // a pipe would wait for a writer
    struct stat status;
    if (!file || fstat(file.Get(), &status) < 0) {
        return LastError();
    }
    if (S_ISFIFO(status.st_mode)) {
        return make_error_code(std::errc::invalid_seek);
    }
    std::string found;
    char block[1 << 16];
    // Reads until nothing more comes instead of relying on the size in the status, which is 0 for
    // files in /proc.
    for (;;) {
        const ssize_t count = read(file.Get(), block, sizeof block);
        if (count < 0 && errno != EINTR) {
            return LastError();
        }
        if (count == 0) {
            content = std::move(found);
            return {};
        }
        // An interrupted read gives -1, which adds nothing here and leads to another try.
        found.append(block, std::max<ssize_t>(count, 0));
        // Exactly as many bytes as the limit are still accepted.
        if (found.size() > limit) {
            return make_error_code(std::errc::file_too_large);
        }
    }
}

std::error_code Sync(const std::string& path) {
    const Descriptor file(path, O_RDONLY | O_NONBLOCK);  // does not wait at a pipe
    return file ? Result(fsync(file.Get())) : LastError();
}

std::error_code SetModified(const std::string& path, double secondsSince1970) {
    // Rounds down, not towards zero, because the nanoseconds must not be negative: -1.25 becomes
    // -2 seconds and 750,000,000 nanoseconds.
    const double seconds = std::floor(secondsSince1970);
    const timespec times[] = {
        {0, UTIME_OMIT},
        {static_cast<time_t>(seconds), static_cast<long>((secondsSince1970 - seconds) * 1e9)}};
    return Result(utimensat(AT_FDCWD, path.c_str(), times, 0));
}

std::error_code SetCreated(const std::string&, double) {
    return make_error_code(std::errc::operation_not_supported);
}

std::error_code Touch(const std::string& path) {
    if (utimensat(AT_FDCWD, path.c_str(), nullptr, 0) == 0) {
        return {};
    }
    if (errno != ENOENT) {
        return LastError();
    }
    // Without O_EXCL, so it also succeeds when another process has made the file since the first
    // call.
    const Descriptor file(path, O_WRONLY | O_CREAT | O_NONBLOCK, 0666);
    return file ? std::error_code() : LastError();
}

std::error_code SetLocked(const std::string& path, bool locked) {
    Status status;
    if (const auto error = GetStatus(path, status)) {
        return error;
    }
    // Locking takes the right to write from everyone, unlocking returns it to the owner alone:
    // 0664 becomes 0444, and then 0644.
    const unsigned mode = locked ? status.mode & ~0222u : status.mode | 0200;
    if (chmod(path.c_str(), mode) < 0) {
        return LastError();
    }
    // FAT has one attribute for all users, and silently ignores a change for the owner alone.
    if (!locked && !GetStatus(path, status) && IsLocked(status)) {
        return Result(chmod(path.c_str(), status.mode | 0222));
    }
    return {};
}

std::error_code SetMode(const std::string& path, unsigned mode) {
    return Result(chmod(path.c_str(), mode));
}

std::error_code GetAttribute(const std::string& path, const std::string& name, std::string& value) {
    // As large as Linux lets a value be, so one call is enough and no size asked for earlier can
    // be out of date.
    std::string found(XATTR_SIZE_MAX, '\0');
    const ssize_t size =
        getxattr(path.c_str(), ("user." + name).c_str(), found.data(), found.size());
    if (size < 0) {
        return LastError();
    }
    value = found.substr(0, static_cast<std::size_t>(size));
    return {};
}

std::error_code SetAttribute(const std::string& path, const std::string& name,
                             const std::string& value) {
    return Result(setxattr(path.c_str(), ("user." + name).c_str(), value.data(), value.size(), 0));
}

void CopyAttributes(const std::string& from, const std::string& to) {
    const ssize_t size = listxattr(from.c_str(), nullptr, 0);
    if (size <= 0) {  // as a rule
        return;
    }
    std::string names(static_cast<std::size_t>(size), '\0');  // each ends with a zero
    // If the list has grown since its size was asked for, this call fails and nothing is copied.
    names.resize(std::max<ssize_t>(listxattr(from.c_str(), names.data(), names.size()), 0));
    constexpr std::string_view cOfUser = "user.";
    // For "user.a" and "user.b", each with its zero, the starts are 0 and 7, and 14 ends the loop.
    for (std::size_t start = 0; start < names.size(); start = names.find('\0', start) + 1) {
        const std::string name = names.c_str() + start;
        std::string value;
        // The prefix is cut off because GetAttribute and SetAttribute put it on again. An
        // attribute that cannot be read or written is skipped.
        if (name.starts_with(cOfUser) && !GetAttribute(from, name.substr(cOfUser.size()), value)) {
            SetAttribute(to, name.substr(cOfUser.size()), value);
        }
    }
}

std::error_code GetSpace(const std::string& path, Space& space) {
    struct statvfs found;
    if (statvfs(path.c_str(), &found) < 0) {
        return LastError();
    }
    // Counts the blocks open to ordinary users, without those reserved for the administrator. Both
    // counts are in units of f_frsize, not f_bsize.
    space.available = std::uint64_t{found.f_bavail} * found.f_frsize;
    space.total = std::uint64_t{found.f_blocks} * found.f_frsize;
    return {};
}

}  // namespace plat::fs
