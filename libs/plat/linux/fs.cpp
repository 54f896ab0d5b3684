/*
 * Does the file work of the program through Linux calls, with errors as codes made from errno.
 * WriteFile and the copying functions first build the new content under a free name beside the
 * target and rename it when it is complete, so a failure halfway leaves the target's name alone.
 * RenameToFree refuses a name that is taken, and RenameOver replaces what is there. Move and
 * Replace try these directly and copy only between file systems. Folder and MachineFile find the
 * usual places from the environment, with fixed ones to fall back on.
 */
#include "plat/fs.h"

#include <dirent.h>
#include <fcntl.h>
#include <linux/fs.h>
#include <pwd.h>
#include <stdlib.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <sstream>
#include <utility>

namespace plat::fs {

namespace {

// Must come right after the call that failed, before another one can change errno.
std::error_code LastError() {
    return {errno, std::generic_category()};
}

std::error_code Result(int result) {
    return result < 0 ? LastError() : std::error_code();
}

// An open descriptor. Whoever writes closes it by hand, to learn whether the last bytes arrived.
class Descriptor {
public:
    // O_CLOEXEC keeps the descriptor from programs that are started meanwhile.
    Descriptor(const std::string& path, int flags, unsigned mode = 0)
        : mDescriptor(open(path.c_str(), flags | O_CLOEXEC, mode)) {}
    ~Descriptor() { Close(); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;

    explicit operator bool() const { return mDescriptor >= 0; }
    int Get() const { return mDescriptor; }
    std::error_code Close() {
        // The member is cleared before closing, so the destructor does nothing after a Close by
        // hand, and a number that the system has given out again is not closed by mistake.
        const int descriptor = std::exchange(mDescriptor, -1);
        return descriptor < 0 ? std::error_code() : Result(close(descriptor));
    }

private:
    int mDescriptor;
};

// A write may take only part of the content, so the loop goes on with the rest. An interrupted one
// returns -1, which the maximum turns into 0: nothing is removed, and the same bytes are tried
// again.
std::error_code WriteAll(int descriptor, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(descriptor, content.data(), content.size());
        if (written < 0 && errno != EINTR) {
            return LastError();
        }
        content.remove_prefix(std::max<ssize_t>(written, 0));
    }
    return {};
}

// For a pipe or a device, such as the standard output: no file may take its place.
std::error_code WriteInto(const std::string& path, std::string_view content) {
    Descriptor file(path, O_WRONLY);
    if (!file) {
        return LastError();
    }
    const auto error = WriteAll(file.Get(), content);
    const auto closed = file.Close();
    // The first error is the one to report; that of closing counts only if all bytes were written.
    return error ? error : closed;
}

// Tries the cheapest way first: shared blocks, then copying inside the kernel, then reading and
// writing. The last two use the descriptors' own positions, so each goes on where the one before
// has stopped.
std::error_code CopyContent(int from, int to) {
    if (ioctl(to, FICLONE, from) == 0) {  // shares the blocks where the file system can
        return {};
    }
    constexpr std::size_t cBlock = std::size_t{1} << 20;
    for (ssize_t count = 1; count != 0;) {
        count = copy_file_range(from, nullptr, to, nullptr, cBlock * 128, 0);
        // After an interruption the count is -1, not 0, so the loop tries again.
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

// Permission bits and date of change. Some file systems keep neither; that fails no copy.
void CopyAttributes(const struct stat& from, int to) {
    const timespec times[] = {from.st_atim, from.st_mtim};
    (void)fchmod(to, from.st_mode & 07777);
    (void)futimens(to, times);
}

// The new file is open to its owner only until the content is complete, and gets the rights of the
// source after that. It reaches the disk before it is closed, so a success means more than that
// the system has taken the bytes.
std::error_code CopyFile(const std::string& from, const struct stat& status,
                         const std::string& to) {
    const Descriptor source(from, O_RDONLY);
    if (!source) {
        return LastError();
    }
    // O_EXCL refuses an existing name. That error returns before the unlink below, which thus
    // removes nothing but a file made here.
    Descriptor target(to, O_WRONLY | O_CREAT | O_EXCL, 0600);
    if (!target) {
        return LastError();
    }
    auto error = CopyContent(source.Get(), target.Get());
    if (!error) {
        CopyAttributes(status, target.Get());
        error = Result(fsync(target.Get()));
    }
    const auto closed = target.Close();
    error = error ? error : closed;
    if (error) {
        unlink(to.c_str());
    }
    return error;
}

// Copies the text of the link, so one to a missing target can be copied too, and a relative one
// counts from its new place.
std::error_code CopyLink(const std::string& from, const std::string& to) {
    std::error_code error;
    std::filesystem::copy_symlink(from, to, error);
    return error;
}

std::error_code CopyTree(const std::string& from, const std::string& to);

// On an error the part that is done stays; CopyBeside removes the whole copy.
std::error_code CopyFolder(const std::string& from, const struct stat& status,
                           const std::string& to) {
    std::vector<std::string> names;
    if (const auto error = List(from, names)) {
        return error;
    }
    // The source's rights may forbid writing, so they wait until the entries are in. The date has
    // to wait as well, since every new entry changes it.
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
        CopyAttributes(status, folder.Get());
        if (fsync(folder.Get()) < 0 && errno == EIO) {  // else the system has no such service here
            return LastError();
        }
    }
    return {};
}

// Looks at the entry without following a link, so links inside a folder stay links. Pipes, sockets
// and devices are refused, which ends the copying of the folder around them.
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

bool ExistsAtAll(const std::string& path) {  // a link to nothing too
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

// A lone slash stays. From other paths the slashes must go, because `link/` means the folder
// behind the link and not the link itself.
std::string WithoutTrailingSlash(std::string path) {
    while (path.size() > 1 && path.ends_with('/')) {
        path.pop_back();
    }
    return path;
}

// Makes a whole copy beside the target. Neither may lie in the other: copying would never end, or
// replacing would remove the source.
std::error_code CopyBeside(const std::string& from, const std::string& to, std::string& copy) {
    const std::string source = WithoutTrailingSlash(from);
    const std::string target = WithoutTrailingSlash(to);
    // The added slash keeps names apart that only begin alike: /a/b lies in /a, but /ab does not.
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
    // Keeps the slash at the end, so /x gives the root folder. A path without a slash gives an
    // empty text, which stands for the current folder.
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
    // Both errors can mean that the flag is not supported here. EINVAL also comes when a folder
    // would move into itself; the plain rename below then reports that again.
    if (errno != EINVAL && errno != ENOSYS) {
        return LastError();
    }
    if (ExistsAtAll(to)) {  // this file system cannot refuse by itself
        return make_error_code(std::errc::file_exists);
    }
    return rename(from.c_str(), to.c_str()) < 0 ? LastError() : SyncName(to);
}

// The system lets a file take the place of a file only. Whatever else is there moves aside first,
// and comes back if the rest fails.
std::error_code RenameOver(const std::string& from, const std::string& to) {
    if (rename(from.c_str(), to.c_str()) == 0) {
        return SyncName(to);
    }
    // These are the errors for a file and a folder in each other's place, and for a folder that is
    // not empty. Others, such as one for another file system, go back to the caller with nothing
    // moved.
    if (errno != EISDIR && errno != ENOTDIR && errno != ENOTEMPTY && errno != EEXIST) {
        return LastError();
    }
    const std::string aside = FreeNameBeside(to);
    if (rename(to.c_str(), aside.c_str()) < 0) {
        return LastError();
    }
    if (rename(from.c_str(), to.c_str()) < 0) {
        // Taken before the rename back, which would overwrite errno.
        const auto error = LastError();
        rename(aside.c_str(), to.c_str());
        return error;
    }
    const auto error = SyncName(to);
    // The old content goes last, when the new one has its name. If it cannot be removed, that is
    // not reported.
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
    // Asked before copying, to spare the work when the name is taken. RenameToFree looks again at
    // the end, as the copying may last long.
    return ExistsAtAll(WithoutTrailingSlash(to)) ? make_error_code(std::errc::file_exists)
                                                 : CopyAndPut(from, to, RenameToFree);
}

std::string FromEnvironment(const char* name, const std::string& otherwise) {
    const char* value = getenv(name);
    // A relative path would depend on the current folder, so it counts as not set, and so does an
    // empty value.
    return value != nullptr && *value == '/' ? WithoutTrailingSlash(value) : otherwise;
}

std::string AccountFolder() {
    passwd account;
    passwd* found = nullptr;
    std::vector<char> texts(1 << 14);
    getpwuid_r(getuid(), &account, texts.data(), texts.size(), &found);
    // No entry for the user, a failed lookup and a buffer too small all leave `found` null and
    // give an empty text.
    return found == nullptr ? "" : WithoutTrailingSlash(found->pw_dir);
}

std::string HomeFolder() {
    const std::string home = FromEnvironment("HOME", AccountFolder());
    return home.empty() ? "/" : home;
}

// The desktop keeps the names of the user's folders as lines like XDG_DOCUMENTS_DIR="$HOME/Papers".
std::string DocumentsFolder() {
    const std::string home = HomeFolder();
    std::string lines;
    // If the file cannot be read, `lines` stays empty, no name is found, and the usual folder is
    // the answer.
    ReadFile(Folder(Place::Configuration) + "/user-dirs.dirs", lines);
    constexpr std::string_view cName = "XDG_DOCUMENTS_DIR=\"";
    // The line break in front makes the name match at the start of a line only, the first line
    // included. It also shifts the text by one, so `start` is the place of the name in `lines`
    // itself.
    const auto start = ("\n" + lines).find("\n" + std::string(cName));
    if (start == std::string::npos) {
        return home + "/Documents";
    }
    std::string value = lines.substr(start + cName.size());
    value = value.substr(0, value.find('"'));
    if (value.starts_with("$HOME/")) {
        // Cuts off the five characters of $HOME and keeps the slash: $HOME/Papers becomes /Papers
        // behind the home folder.
        value = home + value.substr(5);
    }
    return value.starts_with('/') ? WithoutTrailingSlash(value) : home + "/Documents";
}

// The system's folder for temporary files is open to everybody, and ours must not be: others could
// put links in the place of files that we are about to write.
std::string TemporaryFolder() {
    const std::string shared = FromEnvironment("TMPDIR", "/tmp");
    std::string own = shared + "/brelko-" + std::to_string(getuid());
    // The result does not matter, as the folder is mostly there already; the test below decides
    // whether it can be used.
    mkdir(own.c_str(), 0700);
    struct stat status;
    // Asks without following links: it must be a real folder, belong to this user and give no
    // rights to group or others.
    if (lstat(own.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == getuid() &&
        (status.st_mode & 077) == 0) {
        return own;
    }
    // Static, so that the process makes one such folder and gives the same one at every call.
    static const std::string fresh = [&] {  // somebody else has taken that name
        std::string path = own + "-XXXXXX";
        return mkdtemp(path.data()) == nullptr ? shared : path;
    }();
    return fresh;
}

std::string ProgramFolder() {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    // The link names the running program itself, wherever it was started from.
    return error ? "/" : program.parent_path().string();
}

}  // namespace

// Leaves `status` as it was on failure. With followLinks a link to nothing is an error; without,
// the link itself is described.
std::error_code GetStatus(const std::string& path, Status& status, bool followLinks) {
    struct statx found;
    if (statx(AT_FDCWD, path.c_str(), followLinks ? 0 : AT_SYMLINK_NOFOLLOW,
              STATX_BASIC_STATS | STATX_BTIME, &found) < 0) {
        return LastError();
    }
    const auto seconds = [](const statx_timestamp& time) {
        return time.tv_sec + time.tv_nsec * 1e-9;
    };
    status.kind = S_ISREG(found.stx_mode)   ? Kind::File
                  : S_ISDIR(found.stx_mode) ? Kind::Folder
                  : S_ISLNK(found.stx_mode) ? Kind::Link
                                            : Kind::Other;
    status.size = found.stx_size;
    status.modified = seconds(found.stx_mtime);
    // Not every file system keeps this date, and the mask tells whether it was filled in.
    status.created =
        found.stx_mask & STATX_BTIME ? std::optional(seconds(found.stx_btime)) : std::nullopt;
    // Both halves in one number, so that a comparison shows whether two files are on the same
    // device.
    status.device = (std::uint64_t{found.stx_dev_major} << 32) | found.stx_dev_minor;
    status.inode = found.stx_ino;
    status.mode = found.stx_mode & 07777;
    return {};
}

// Follows links, so one to nothing does not exist here, although its name is taken; ExistsAtAll is
// for that. A path that may not be looked up counts as missing too.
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

// The names come in the order of the file system, unsorted. `names` changes only when the whole
// folder could be read.
std::error_code List(const std::string& folder, std::vector<std::string>& names) {
    const std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder.c_str()), closedir);
    if (!open) {
        return LastError();
    }
    std::vector<std::string> found;
    // readdir gives null both at the end and on an error, and only errno tells them apart. So it
    // is cleared before each call.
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

// Creates the parts from the left: for /a/b first /a and then /a/b. The search begins behind the
// first character, so the root is not tried.
std::error_code CreateFolders(const std::string& path, unsigned mode) {
    for (std::size_t end = 0; end != path.npos;) {
        end = path.find('/', end + 1);
        const std::string part = path.substr(0, end);
        if (mkdir(part.c_str(), mode) < 0) {
            const auto error = LastError();
            // A part that is a folder already is fine, whichever error mkdir gave, as on a disk
            // that is read-only. A file in its place becomes not_a_directory.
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
    // remove_all takes a missing path for a success with nothing to do, but here it shall be an
    // error.
    if (!ExistsAtAll(path)) {
        return LastError();
    }
    std::error_code error;
    // Removes links but does not enter them. Without the slash at the end, a link to a folder
    // counts as a link.
    std::filesystem::remove_all(WithoutTrailingSlash(path), error);
    return error;
}

// Refuses a target that exists. Between file systems it copies and then removes the source, and an
// error of the removal is returned even though the copy was made.
std::error_code Move(const std::string& from, const std::string& to) {
    const auto error = RenameToFree(WithoutTrailingSlash(from), WithoutTrailingSlash(to));
    if (error != std::errc::cross_device_link) {
        return error;
    }
    // Unlike Copy, this does not resolve a link in `from`: the link itself moves.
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
    // If `from` is a link, what it points to is copied; links inside a folder are copied as links.
    return CopyToFree(AfterLinks(from), to);
}

std::error_code Replace(const std::string& from, const std::string& to) {
    const auto error = RenameOver(WithoutTrailingSlash(from), WithoutTrailingSlash(to));
    if (error != std::errc::cross_device_link) {
        return error;
    }
    // The copy goes to the target's file system first, so the old target stays until the new
    // content is complete there.
    const auto copied = CopyAndPut(from, to, RenameOver);
    if (!copied) {
        RemoveAll(from);  // one that can't go, as from a disc, stays: the target is in place
    }
    return copied;
}

std::error_code CopyOver(const std::string& from, const std::string& to) {
    return CopyAndPut(AfterLinks(from), to, RenameOver);
}

// It does not build on the name in the path, which may be as long as names can be.
std::string FreeNameBeside(const std::string& path) {
    // The process number keeps processes apart and the atomic counter threads. For /x/notes in
    // process 42 the first name is /x/.42-1.new. A slash at the end of `path` would put the name
    // inside that folder, so it must be gone by then.
    static std::atomic<unsigned> counter = 0;
    const std::string start =
        path.substr(0, path.rfind('/') + 1) + "." + std::to_string(getpid()) + "-";
    std::string name;
    do {
        name = start + std::to_string(++counter) + ".new";
    } while (ExistsAtAll(name));
    return name;
}

std::string AfterLinks(const std::string& path) {
    std::error_code missing;
    const auto real = std::filesystem::canonical(path, missing);
    // A path that cannot be resolved, such as one for a new file, comes back unchanged.
    return missing ? path : real.string();
}

std::error_code CreateFile(const std::string& path, unsigned mode) {
    // O_EXCL makes an existing name an error, so two callers cannot both believe that they have
    // created the file.
    const Descriptor file(path, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW, mode);
    return file ? std::error_code() : LastError();
}

// `content` changes only when all has been read. A file of exactly `limit` bytes is still
// accepted; the test after each block stops a longer one early.
std::error_code ReadFile(const std::string& path, std::string& content, std::uint64_t limit) {
    const Descriptor file(path, O_RDONLY);
    if (!file) {
        return LastError();
    }
    std::string found;
    char block[1 << 16];
    for (;;) {
        const ssize_t count = read(file.Get(), block, sizeof block);
        if (count < 0 && errno != EINTR) {
            return LastError();
        }
        if (count == 0) {
            content = std::move(found);
            return {};
        }
        found.append(block, std::max<ssize_t>(count, 0));
        if (found.size() > limit) {
            return make_error_code(std::errc::file_too_large);
        }
    }
}

std::error_code WriteFile(const std::string& path, std::string_view content, unsigned mode) {
    Status old;
    // An error means that there is no old file to take the rights from.
    const bool isNew = static_cast<bool>(GetStatus(path, old));
    if (!isNew && old.kind == Kind::Other) {
        return WriteInto(path, content);
    }
    if (!isNew && IsLocked(old)) {  // putting another in its place would get round that
        return make_error_code(std::errc::permission_denied);
    }
    // The file behind a link is replaced, so the link stays a link.
    const std::string target = AfterLinks(path);
    const std::string beside = FreeNameBeside(target);
    // Without the old file's rights, the new one is for the owner alone until fchmod sets them.
    // That call also goes past the process's mask, which open applies.
    Descriptor file(beside, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW, isNew ? mode : 0600);
    if (!file) {
        return LastError();
    }
    if (!isNew) {  // some file systems keep no rights; that fails nothing
        (void)fchmod(file.Get(), old.mode);
    }
    auto error = WriteAll(file.Get(), content);
    // The content must be on the disk before the name points to it. Otherwise a power cut after
    // the rename could leave an empty file where the old one was.
    error = error ? error : Result(fsync(file.Get()));
    const auto closed = file.Close();
    error = error ? error : closed;
    error = error ? error : Result(rename(beside.c_str(), target.c_str()));
    if (error) {
        unlink(beside.c_str());
    }
    return error;
}

std::error_code Sync(const std::string& path) {
    const Descriptor file(path, O_RDONLY | O_NONBLOCK);  // does not wait at a pipe
    return file ? Result(fsync(file.Get())) : LastError();
}

std::error_code SetModified(const std::string& path, double secondsSince1970) {
    // Rounding down keeps the nanoseconds from being negative, which the call would refuse: -0.25
    // becomes second -1 and 750,000,000 ns.
    const double seconds = std::floor(secondsSince1970);
    const timespec times[] = {
        {0, UTIME_OMIT},
        {static_cast<time_t>(seconds), static_cast<long>((secondsSince1970 - seconds) * 1e9)}};
    return Result(utimensat(AT_FDCWD, path.c_str(), times, 0));
}

std::error_code SetCreated(const std::string&, double) {
    // Linux has no call that sets this date.
    return make_error_code(std::errc::operation_not_supported);
}

std::error_code Touch(const std::string& path) {
    // No times given means now. Only a missing file goes on to be created; other errors are final.
    if (utimensat(AT_FDCWD, path.c_str(), nullptr, 0) == 0) {
        return {};
    }
    if (errno != ENOENT) {
        return LastError();
    }
    // Without O_EXCL, so it does no harm if somebody else creates the file in between.
    const Descriptor file(path, O_WRONLY | O_CREAT | O_NONBLOCK, 0666);
    return file ? std::error_code() : LastError();
}

std::error_code SetLocked(const std::string& path, bool locked) {
    Status status;
    if (const auto error = GetStatus(path, status)) {
        return error;
    }
    // Locking takes the right to write from everyone, 0644 to 0444. Unlocking gives it to the
    // owner only, 0444 to 0644, as the earlier rights of others are not known.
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
    // Room for the largest value that Linux allows, so one call is enough. The size it returns
    // sets the length, and a value may contain zero bytes.
    std::string found(XATTR_SIZE_MAX, '\0');
    // Names without a prefix are refused by the system; `user.` is the group open to normal
    // programs.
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
    // The flags of 0 let this both create the attribute and replace its value.
    return Result(setxattr(path.c_str(), ("user." + name).c_str(), value.data(), value.size(), 0));
}

std::error_code GetSpace(const std::string& path, Space& space) {
    struct statvfs found;
    if (statvfs(path.c_str(), &found) < 0) {
        return LastError();
    }
    // Counts the blocks that normal users may fill, without those reserved for the administrator.
    // The factor is widened first: 2,000,000 blocks of 4096 bytes would not fit into 32 bits.
    space.available = std::uint64_t{found.f_bavail} * found.f_frsize;
    space.total = std::uint64_t{found.f_blocks} * found.f_frsize;
    return {};
}

// The environment is read anew at each call, so a change of HOME takes effect at once.
std::string Folder(Place place) {
    switch (place) {
        case Place::Home:
            return HomeFolder();
        case Place::Account:
            return AccountFolder();
        case Place::Configuration:
            return FromEnvironment("XDG_CONFIG_HOME", HomeFolder() + "/.config");
        case Place::Cache:
            return FromEnvironment("XDG_CACHE_HOME", HomeFolder() + "/.cache");
        case Place::Data:
            return FromEnvironment("XDG_DATA_HOME", HomeFolder() + "/.local/share");
        case Place::SharedData:
            return "/usr/local/share";
        case Place::Documents:
            return DocumentsFolder();
        case Place::Temporary:
            return TemporaryFolder();
        case Place::Program:
            return ProgramFolder();
    }
    return "/";
}

std::string MachineFile(const std::string& name) {
    // A list of folders divided by colons, the most important first, and the first file found
    // wins.
    std::istringstream folders(FromEnvironment("XDG_CONFIG_DIRS", "/etc/xdg"));
    std::string path;
    for (std::string folder; std::getline(folders, folder, ':');) {
        path = folder + "/" + name;
        if (Exists(path)) {
            return path;
        }
    }
    // A program that was installed elsewhere than the system's own ones has brought a file along.
    const std::filesystem::path program = ProgramFolder();
    // For a program in /opt/x/bin this looks in /opt/x/etc/xdg.
    const std::string own = program.parent_path() / "etc/xdg" / name;
    // Without any such file, the result is the last path tried from the list; a caller must be
    // ready for a file that is not there.
    return Exists(own) ? own : path;
}

}  // namespace plat::fs
