#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

// Files and folders of the system. Nothing here throws for what the disk does: each function that
// can fail returns the system's error code, which is false on success. On failure it leaves its
// output arguments unchanged. Paths are the system's own bytes, so that even a name that is no
// valid text can be copied and removed; the libraries above convert.
namespace plat::fs {

enum class Kind { File, Folder, Link, Other };

struct Status {
    Kind kind = Kind::Other;
    std::uint64_t size = 0;
    double modified = 0;            // seconds since 1970-01-01 UTC
    std::optional<double> created;  // where the file system keeps it
    std::uint64_t device = 0;       // device and inode together tell files apart
    std::uint64_t inode = 0;
    unsigned mode = 0;  // permission bits
};

struct Space {
    std::uint64_t available = 0;  // to this user
    std::uint64_t total = 0;
};

// Whether the error says that nothing is there. Others leave that open.
inline bool IsMissing(const std::error_code& error) {
    return error == std::errc::no_such_file_or_directory || error == std::errc::not_a_directory;
}

// Whether the system lacks memory or descriptors, so that the error tells nothing about the file.
inline bool IsShortage(const std::error_code& error) {
    return error == std::errc::too_many_files_open ||
           error == std::errc::too_many_files_open_in_system ||
           error == std::errc::not_enough_memory;
}

// Follows links unless told otherwise.
std::error_code GetStatus(const std::string& path, Status& status, bool followLinks = true);
bool Exists(const std::string& path);
bool IsFolder(const std::string& path);
// Whether this process may use the path: 4 read, 2 write, 1 execute, or 0 to test that it exists.
bool IsAccessible(const std::string& path, int mode);

// The names in a folder, hidden ones included, "." and ".." not, in the system's order.
std::error_code List(const std::string& folder, std::vector<std::string>& names);

std::error_code CreateFolder(const std::string& path, unsigned mode = 0777);
// Creates the folders on the way too; an existing folder is no error.
std::error_code CreateFolders(const std::string& path, unsigned mode = 0777);

// Removes a file, a link (never what it points to) or an empty folder.
std::error_code Remove(const std::string& path);
// Removes whatever is there with all that it holds; links are removed, not followed.
std::error_code RemoveAll(const std::string& path);

// Move and Copy replace nothing: an existing target is the error `file_exists`. Both work across
// file systems, take whole folders, and keep permission bits, attributes and the date of change.
// Move moves a link itself; Copy copies its target. Links inside a folder stay links.
std::error_code Move(const std::string& from, const std::string& to);
std::error_code Copy(const std::string& from, const std::string& to);

// Replace and CopyOver work like Move and Copy, but replace whatever is at the target. On failure
// the target is unchanged.
std::error_code Replace(const std::string& from, const std::string& to);
std::error_code CopyOver(const std::string& from, const std::string& to);

// A copy, or a move from another file system, is written under a temporary name beside its target,
// synced, and then renamed. So there must be room for both files, and the target is never left
// incomplete, even if the device is unplugged. Move, Copy, Replace and CopyOver also sync the new
// name.

// Makes an empty file; `file_exists` when anything is there, even a dangling link.
std::error_code CreateFile(const std::string& path, unsigned mode = 0666);
// Reads a whole file, refusing one above the limit with `file_too_large`. A pipe is no file.
std::error_code ReadFile(const std::string& path, std::string& content,
                         std::uint64_t limit = std::uint64_t{1} << 30);
// Writes a second file beside the path, syncs it and renames it, so the file is never incomplete.
// Links stay, and so do pipes and devices, which are written into. An old file's rights stay too,
// and its attributes where the file system takes them.
//
// The second file has a free hidden name, since others may save the same file at the same time. One
// that a killed program left is removed by the first save in its folder a day after it was last
// written to. Who writes under a lock can give a suffix instead: the second file is then
// `path + suffix`, and the next save replaces what was left of it.
std::error_code WriteFile(const std::string& path, std::string_view content, unsigned mode = 0666,
                          const std::string& suffix = {});
// Building blocks of base::file::Replacement_t, which does the same for larger files. The second
// file is made empty, with the old one's rights; for a pipe or a device it is the target itself.
std::error_code CreateBeside(const std::string& target, unsigned mode, const std::string& suffix,
                             std::string& beside);
std::string AfterLinks(const std::string& path);  // unchanged when nothing is there
// A free name beside `path`, for a file or folder that is to take its place when it is whole.
std::string FreeNameBeside(const std::string& path);
bool IsHalfWritten(const std::string& name);  // whether it is such a hidden name
// Removes old half-written files from a folder and all folders below it. A save does this for its
// own folder.
void RemoveOldHalfWritten(const std::string& tree);
// Waits until the content of a file or folder has reached its medium.
std::error_code Sync(const std::string& path);

std::error_code SetModified(const std::string& path, double secondsSince1970);
// `operation_not_supported` where the system does not let programs set this date.
std::error_code SetCreated(const std::string& path, double secondsSince1970);
std::error_code Touch(const std::string& path);  // modified now; made when missing

// A locked file is one that its owner may not write to. On FAT this is the read-only attribute.
inline bool IsLocked(const Status& status) {
    return (status.mode & 0200) == 0;
}
std::error_code SetLocked(const std::string& path, bool locked);
std::error_code SetMode(const std::string& path, unsigned mode);  // permission bits

// Small texts that a file system may keep beside the content of a file.
std::error_code GetAttribute(const std::string& path, const std::string& name, std::string& value);
std::error_code SetAttribute(const std::string& path, const std::string& name,
                             const std::string& value);
// Copies the attributes, among them the tags and stars that desktops keep. One that the target
// can't take is left out.
void CopyAttributes(const std::string& from, const std::string& to);

std::error_code GetSpace(const std::string& path, Space& space);
// The label of the volume that holds the path, or else the name of the folder that it is mounted
// on; "" for the root of the system without a label.
std::string VolumeName(const std::string& path);
// What tells that volume from another that is mounted in its place at another time.
std::string VolumeId(const std::string& path);

// The folders of the user's account and of the machine, absolute, without a slash at the end. Those
// of the user may not exist yet.
enum class Place {
    Home,
    Account,  // the home folder in the list of accounts, whatever the environment says; may be ""
    Configuration,
    Cache,
    Data,
    SharedData,  // of all users of the machine
    Documents,
    Temporary,  // of this user alone
    Program     // where the running program lies
};
std::string Folder(Place place);

// A settings file for the whole machine, which only an administrator writes. Gives the path where
// it belongs when there is none of that name.
std::string MachineFile(const std::string& name);

}  // namespace plat::fs
