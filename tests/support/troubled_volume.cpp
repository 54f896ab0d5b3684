// The functions of the C library that our programs reach files with, in the place of its own.
#include "support/troubled_volume.h"

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <set>
#include <stdexcept>

namespace {

// That of the C library.
template <typename Function>
Function* Next(const char* name) {
    // RTLD_NEXT skips the definitions in this program, so that a function below that stands in for
    // another doesn't find itself.
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

// What goes on with the volume while a VolumeTrouble_t lives. `dead` holds descriptors from before
// the volume was exchanged, `known` the files counted so far, and `bad` the one that fails.
struct State_t {
    VolumeTrouble_t::Kind_t kind;
    int left;  // calls, or files that are still good
    std::string folder;
    std::string other;
    std::map<int, std::string> open{};  // paths by descriptor
    std::set<int> dead{};
    std::set<std::string> known{};
    std::string bad{};
};
// While this is null, no call is made to fail.
State_t* gState = nullptr;

// Empty for a path that does not lead to the volume. One may begin with an open folder:
// "/proc/self/fd/7/Brelko".
std::string PathOnVolume(const std::string& path, int& heldFolder) {
    const std::string start = "/proc/self/fd/";
    if (path.starts_with(start)) {
        const std::string rest = path.substr(start.size());
        heldFolder = std::atoi(rest.c_str());
        const auto held = gState->open.find(heldFolder);
        // Without a further slash the rest is just the number, and the path is that of the open
        // folder itself. In the example above, `rest` is "7/Brelko", and "/Brelko" is added to the
        // path of descriptor 7.
        const std::size_t end = std::min(rest.find('/'), rest.size());
        return held == gState->open.end() ? "" : held->second + rest.substr(end);
    }
    heldFolder = -1;
    // The slashes added on both sides let the folder itself match, but not a neighbour whose name
    // merely begins alike: "/vol" is no beginning of "/vol2".
    return (path + "/").starts_with(gState->folder + "/") ? path : "";
}

// Puts another volume, or an empty folder, in the place of this one. What is open still leads to
// the old files, so all those descriptors are marked dead, as they would be after a real change of
// volumes.
void Mount() {
    const std::string gone = gState->folder + ".gone";
    const auto move = Next<decltype(rename)>("rename");
    if (move(gState->folder.c_str(), gone.c_str()) != 0) {
        throw std::runtime_error("the volume can't be moved");
    }
    if (gState->kind == VolumeTrouble_t::Exchanged) {
        move(gState->other.c_str(), gState->folder.c_str());
    } else {
        Next<decltype(mkdir)>("mkdir")(gState->folder.c_str(), 0777);
    }
    for (const auto& [descriptor, path] : gState->open) {
        gState->dead.insert(descriptor);
    }
}

// Whether a call fails that uses this path on the volume, perhaps by way of something open.
bool Fails(const std::string& path, int descriptor) {
    errno = EIO;
    if (gState->kind == VolumeTrouble_t::BadSector) {
        // Here files are counted, not calls, and "a/" is the same as "a". With `left` at 3, two
        // files stay good, and the third one fails from then on, however often it is used.
        const std::string file = path.substr(0, path.find_last_not_of('/') + 1);
        if (gState->known.insert(file).second && --gState->left == 0) {
            gState->bad = file;
        }
        return file == gState->bad;
    }
    // Otherwise each call on the volume counts. The call that brings `left` to 0 is already
    // affected: with Dead it fails, with the other kinds it finds the new volume, unless it goes
    // by way of a dead descriptor.
    if (gState->left > 0 && --gState->left == 0 && gState->kind != VolumeTrouble_t::Dead) {
        Mount();
    }
    // Set again, as mounting may have changed it.
    errno = EIO;
    return gState->dead.contains(descriptor) ||
           (gState->left == 0 && gState->kind == VolumeTrouble_t::Dead);
}

bool PathFails(const char* path) {
    if (gState == nullptr || path == nullptr) {
        return false;
    }
    int heldFolder = -1;
    const std::string onVolume = PathOnVolume(path, heldFolder);
    return !onVolume.empty() && Fails(onVolume, heldFolder);
}

// Calls on descriptors that don't belong to the volume neither fail nor count.
bool DescriptorFails(int descriptor) {
    return gState != nullptr && gState->open.contains(descriptor) &&
           Fails(gState->open[descriptor], descriptor);
}

// Notes what was opened on the volume.
int Opened(const char* path, int descriptor) {
    if (gState != nullptr && descriptor >= 0) {
        int heldFolder = -1;
        const std::string onVolume = PathOnVolume(path, heldFolder);
        // The system gives out the numbers of closed descriptors again, and closing isn't noted
        // here. So what was known of this number has to go first, or a new file would take over
        // the death of an old one.
        gState->open.erase(descriptor);
        gState->dead.erase(descriptor);
        if (!onVolume.empty()) {
            gState->open[descriptor] = onVolume;
        }
    }
    return descriptor;
}

}  // namespace

// There is one state for the whole program, so only one of these may live at a time.
VolumeTrouble_t::VolumeTrouble_t(Kind_t kind, int call, const std::string& folder,
                                 const std::string& otherVolume) {
    gState = new State_t{kind, call, folder, otherVolume};
}

VolumeTrouble_t::~VolumeTrouble_t() {
    delete gState;
    gState = nullptr;
}

bool VolumeTrouble_t::HasHappened() const {
    return gState->left == 0;
}

extern "C" {

int open(const char* path, int flags, ...) {
    va_list more;
    va_start(more, flags);
    // The mode may be read only if the caller passed it, which O_CREAT requires.
    const mode_t mode = (flags & O_CREAT) != 0 ? va_arg(more, mode_t) : 0;
    va_end(more);
    return PathFails(path) ? -1 : Opened(path, Next<decltype(open)>("open")(path, flags, mode));
}

FILE* fopen(const char* path, const char* mode) {
    if (PathFails(path)) {
        return nullptr;
    }
    // The descriptor beneath the stream is noted, because fread and fwrite are judged by it.
    FILE* const stream = Next<decltype(fopen)>("fopen")(path, mode);
    if (stream != nullptr) {
        Opened(path, fileno(stream));
    }
    return stream;
}

DIR* opendir(const char* path) {
    return PathFails(path) ? nullptr : Next<decltype(opendir)>("opendir")(path);
}

int statx(int folder, const char* path, int flags, unsigned mask, struct statx* status) {
    return PathFails(path) ? -1 : Next<decltype(statx)>("statx")(folder, path, flags, mask, status);
}

int lstat(const char* path, struct stat* status) {
    return PathFails(path) ? -1 : Next<decltype(lstat)>("lstat")(path, status);
}

int mkdir(const char* path, mode_t mode) {
    return PathFails(path) ? -1 : Next<decltype(mkdir)>("mkdir")(path, mode);
}

int rename(const char* from, const char* to) {
    return PathFails(from) ? -1 : Next<decltype(rename)>("rename")(from, to);
}

int remove(const char* path) {
    return PathFails(path) ? -1 : Next<decltype(remove)>("remove")(path);
}

int statvfs(const char* path, struct statvfs* space) {
    return PathFails(path) ? -1 : Next<decltype(statvfs)>("statvfs")(path, space);
}

int utimensat(int folder, const char* path, const timespec times[2], int flags) {
    return PathFails(path) ? -1
                           : Next<decltype(utimensat)>("utimensat")(folder, path, times, flags);
}

ssize_t read(int descriptor, void* target, size_t count) {
    return DescriptorFails(descriptor) ? -1
                                       : Next<decltype(read)>("read")(descriptor, target, count);
}

ssize_t pread(int descriptor, void* target, size_t count, off_t start) {
    return DescriptorFails(descriptor)
               ? -1
               : Next<decltype(pread)>("pread")(descriptor, target, count, start);
}

// Thousands of tries need not reach the disk.
int fsync(int descriptor) {
    return DescriptorFails(descriptor) ? -1 : 0;
}

int sync_file_range(int descriptor, off64_t, off64_t, unsigned int) {
    return DescriptorFails(descriptor) ? -1 : 0;
}

// A stream notes errors that the system gives it, so these have to come from there.
static size_t Troubled(FILE* stream, size_t (*transfer)(FILE*, void*, size_t), void* bytes,
                       size_t count) {
    const int descriptor = fileno(stream);
    if (!DescriptorFails(descriptor)) {
        return transfer(stream, bytes, count);
    }
    // Writes out what was buffered before the trouble, so that only the new transfer is hit.
    std::fflush(stream);
    const int kept = dup(descriptor);
    // Nothing is mapped at address 0, where this file starts, so reading and writing there end in
    // EIO. Put under the stream's own descriptor, it makes the stream meet a real error and
    // remember it.
    const int broken = Next<decltype(open)>("open")("/proc/self/mem", O_RDWR);
    dup2(broken, descriptor);
    close(broken);
    size_t done = transfer(stream, bytes, count);
    // A short write would just land in the buffer and seem to succeed. Flushing forces it out
    // while the descriptor is still broken.
    done = std::fflush(stream) == 0 ? done : 0;
    const int error = errno;
    // The real file returns under its number, so that the stream can go on and be closed as usual.
    // The error is kept aside, since these calls may change errno.
    dup2(kept, descriptor);
    close(kept);
    errno = error;
    return done;
}

// Transfers single bytes and then counts whole elements: 22 bytes of elements of 4 make 5. A size
// of 0 is replaced by 1, as it can't be divided by.
size_t fread(void* target, size_t size, size_t count, FILE* stream) {
    return Troubled(
               stream,
               [](FILE* from, void* bytes, size_t wanted) {
                   return Next<decltype(fread)>("fread")(bytes, 1, wanted, from);
               },
               target, size * count) /
           (size == 0 ? 1 : size);
}

size_t fwrite(const void* source, size_t size, size_t count, FILE* stream) {
    return Troubled(
               stream,
               [](FILE* to, void* bytes, size_t wanted) {
                   // The bytes are only read here; the cast below just fits them to the signature
                   // shared with fread.
                   return Next<decltype(fwrite)>("fwrite")(bytes, 1, wanted, to);
               },
               const_cast<void*>(source), size * count) /
           (size == 0 ? 1 : size);
}

}  // extern "C"
