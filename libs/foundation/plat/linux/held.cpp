/*
 * Holds a file by an open descriptor, so that it stays the same file whatever happens to its name.
 * A failed opening is kept as an error, and moving leaves -1 behind so that one object alone
 * closes the descriptor. RemoveUnlessLocked builds on this: open, lock, then compare with the
 * name.
 */
#include "plat/held.h"

#include <sys/file.h>

#include <utility>

#include "plat/fs.h"
#include "plat/linux/fs_impl.h"

namespace plat::fs {

Held::Held(const std::string& path)
    : mGivenPath(path),
      mDescriptor(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC)),
      mError(mDescriptor < 0 ? impl::LastError() : std::error_code()) {}

Held::~Held() {
    if (mDescriptor >= 0) {
        close(mDescriptor);
    }
}

Held::Held(Held&& other) noexcept
    : mGivenPath(std::move(other.mGivenPath)),
      mDescriptor(std::exchange(other.mDescriptor, -1)),
      mError(other.mError) {}

std::string Held::Path() const {
    static const std::string openFiles = "/proc/self/fd/";
    static const bool isSystemListingThem = IsFolder(openFiles);
    return isSystemListingThem ? openFiles + std::to_string(mDescriptor) : mGivenPath;
}

bool Held::IsAt(const std::string& path) const {
    struct stat own;
    struct stat other;
    return fstat(mDescriptor, &own) == 0 && lstat(path.c_str(), &other) == 0 &&
           own.st_dev == other.st_dev && own.st_ino == other.st_ino;
}

// Does not wait. Only a lock held elsewhere counts as failure; a file system without locks does
// not.
bool Held::Lock() const {
    return flock(mDescriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

std::error_code RemoveUnlessLocked(const std::string& path) {
    Status status;
    if (GetStatus(path, status, false) || status.kind != Kind::File) {
        return Remove(path);
    }
    const Held file(path);
    // Another one may have taken its place before this one could be locked.
    const bool isInUse = !file.Error() && (!file.Lock() || !file.IsAt(path));
    // The lock is held until after the removal, since the file is closed on return.
    return isInUse ? make_error_code(std::errc::device_or_resource_busy) : Remove(path);
}

}  // namespace plat::fs
