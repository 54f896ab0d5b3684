#pragma once

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>

// What the sources behind plat/fs.h share.
namespace plat::fs::impl {

inline std::error_code LastError() {
    return {errno, std::generic_category()};
}

// The error of a call that gives a number below 0 when it fails.
inline std::error_code Result(int result) {
    return result < 0 ? LastError() : std::error_code();
}

// An open descriptor. Whoever writes closes it by hand, to learn whether the last bytes arrived.
class Descriptor {
public:
    explicit Descriptor(int descriptor) : mDescriptor(descriptor) {}
    Descriptor(const std::string& path, int flags, unsigned mode = 0)
        : mDescriptor(open(path.c_str(), flags | O_CLOEXEC, mode)) {}
    ~Descriptor() { Close(); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    explicit operator bool() const { return mDescriptor >= 0; }
    int Get() const { return mDescriptor; }
    std::error_code Close() {
        const int descriptor = std::exchange(mDescriptor, -1);
        return descriptor < 0 ? std::error_code() : Result(close(descriptor));
    }

private:
    int mDescriptor;
};

inline std::error_code WriteAll(int descriptor, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(descriptor, content.data(), content.size());
        if (written < 0 && errno != EINTR) {
            return LastError();
        }
        content.remove_prefix(std::max<ssize_t>(written, 0));
    }
    return {};
}

// Whether this is an administrator who makes something beside a file or folder of another user. It
// would be closed to that user.
inline bool IsForAnotherUser(const std::string& neighbour) {
    struct stat status;
    return geteuid() == 0 && stat(neighbour.c_str(), &status) == 0 && status.st_uid != 0;
}

// Takes the descriptor of what was made, since others may put a link in the place of its name. Who
// is no administrator can at most keep the group.
inline void CopyOwner(const std::string& from, int to) {
    struct stat status;
    if (stat(from.c_str(), &status) == 0) {
        (void)!fchown(to, status.st_uid, status.st_gid);
    }
}

// True for a link to nothing too.
inline bool ExistsAtAll(const std::string& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

inline std::string WithoutTrailingSlash(std::string path) {
    while (path.size() > 1 && path.ends_with('/')) {
        path.pop_back();
    }
    return path;
}

// A free name in the folder of the path. It does not build on the name there, which may be as long
// as names can be.
std::string FreeHiddenName(const std::string& path, std::string_view ending);

}  // namespace plat::fs::impl
