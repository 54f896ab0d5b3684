/*
 * Copies files to and from a device whose storage is mounted as a folder, and searches, dates,
 * renames and removes what lies there. The free functions work through the interface alone, while
 * DeviceXfer_t carries it out on the mounted volume. What changes or copies files first holds the
 * root with OwnRoot(), which also compares the volume with the one known since construction, and
 * then lets PathIn() turn the caller's path into one below the held root. A file is sent under a
 * temporary name and takes its real name only once it is complete. Errors of the file library are
 * turned into those of the device on the way out.
 */
#include "DXH/files/device_xfer.h"

#include <limits>

#include "DSK/file_media.h"
#include "DXH/exception.h"
#include "DXH/impl/device_full.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/impl/volume_paths.h"
#include "FIL/cached_read_file.h"
#include "FIL/copy_file.h"
#include "FIL/error.h"
#include "FIL/file.h"
#include "GLO/text.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/file_search.h"
#include "WIN/files/folders.h"
#include "base/files/file_error.h"
#include "base/files/file_search.h"
#include "base/files/found_file.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"
#include "plat/held.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

using base::file::SystemPath;

constexpr wchar_t cUnfinished[] = L"_tmp";  // behind the name of a file that is being sent
// 1 << 20 is 1,048,576 bytes: the block for copies in both directions.
constexpr std::uint32_t cBlockSize = 1 << 20;
constexpr std::uint32_t cTriedBlockSize = 1 << 16;  // of files that are only read
constexpr unsigned int cCachedPages = 12;

// Returns the error instead of throwing it, so the `throw` stands at the caller. Its code is what
// lets callers tell write protection from other failures, which have no code of their own here.
CommunicationsError_t WriteProtected(const std::wstring& path, const std::wstring& device) {
    return {__FILE__, __LINE__, Text("IDS_DXH_WRITE_PROTECT_ERROR", path, device),
            CommunicationsError_t::gcWriteProtected};
}

// Does nothing on success. A read-only file system is singled out first because only that case has
// a text and a code; the others end with an empty text.
void ThrowOn(const std::error_code& error, const std::wstring& path, const std::wstring& device) {
    if (error == std::errc::read_only_file_system) {
        throw WriteProtected(path, device);
    }
    if (error) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

// Asked before a file is put in place under this name, so that a folder is never given up for a
// file.
void RefuseFolder(const std::wstring& target) {
    if (win::DirectoryExists(target)) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"A folder has the name of the file");
    }
}

// Unknown when nothing is there, or it can't be read.
std::optional<plat::fs::Kind> KindAt(const std::wstring& path, bool followLinks) {
    plat::fs::Status status;
    const auto error = plat::fs::GetStatus(SystemPath(path), status, followLinks);
    return error ? std::nullopt : std::optional(status.kind);
}

// Whether a link leads out of the folder, or nowhere yet.
bool LeadsOut(const std::wstring& link, const std::wstring& folder) {
    // The folder is resolved too, since the root may itself be reached through a link. The added
    // separator keeps neighbours out: for the folder /media/a, a link to /media/ab/x doesn't begin
    // with /media/a/. A link whose target is missing counts as leading out, because there is
    // nothing to resolve.
    return !plat::fs::Exists(SystemPath(link)) ||
           !plat::fs::AfterLinks(SystemPath(link))
                .starts_with(plat::fs::AfterLinks(SystemPath(folder)) + "/");
}

[[noreturn]] void ThrowUnreadable(const std::error_code& error) {
    throw CommunicationsError_t(__FILE__, __LINE__, plat::ReadableWide(error.message()));
}

// A name as the folder has it, which may be in other letter case.
std::wstring StoredName(const std::wstring& folder, const std::wstring& name) {
    // A name with wildcards is kept as written, so that the lookup below can't settle on some
    // other file that fits it.
    if (name.find_first_of(L"*?") != name.npos) {
        return name;
    }
    const base::file::FoundFile_t found(folder + name);
    // Missing is no error: the name comes back as the caller spelled it, which is what a file yet
    // to be made needs. Other errors must not pass for missing, or a folder that can't be read
    // would look empty.
    if (found.Error() && !plat::fs::IsMissing(found.Error())) {
        ThrowUnreadable(found.Error());
    }
    return found.IsValid() ? found.Name() : name;
}

// Anything else may wait for a writer, or lies elsewhere.
bool IsFileOrFolder(const std::wstring& path, const std::wstring& root) {
    // The entry itself is looked at first, without following links. Only a link that stays below
    // the root is then judged by its target. An unknown kind is not equal to Other, so an entry
    // whose status can't be had is let through.
    auto kind = KindAt(path, false);
    if (kind == plat::fs::Kind::Link) {
        kind = LeadsOut(path, root) ? plat::fs::Kind::Other : KindAt(path, true);
    }
    return kind != plat::fs::Kind::Other;
}

}  // namespace

// Puts the stamp together from separate queries, for implementations that have nothing better.
// DeviceXfer_t overrides it with a single one.
FileStamp_t DeviceXferIntf_t::FileStamp(const std::wstring& path) const {
    FileStamp_t stamp{.size = FileSize(path),
                      .modified = static_cast<double>(ModificationDate(path).Seconds())};
    // An unknown date leaves the field empty instead of 0, so it stays distinct from a real time
    // when stamps are compared.
    if (const auto created = CreationDate(path); created.IsKnown()) {
        stamp.created = static_cast<double>(created.GetValue().Seconds());
    }
    return stamp;
}

// The patterns share one list, so a file that two of them match is in it twice. Paths are made
// absolute at the end, because searches append relative ones.
DeviceXferIntf_t::Paths_t FindAbsolutePaths(const DeviceXferIntf_t& files,
                                            const DeviceXferIntf_t::Paths_t& patterns) {
    DeviceXferIntf_t::Paths_t found;
    for (const std::wstring& pattern : patterns) {
        files.RecursiveFindFiles(pattern, found);
    }
    for (std::wstring& path : found) {
        path = files.AbsolutePath(path);
    }
    return found;
}

// For each file the order is: make it readable, ask for cancel, read, then ask the device for the
// file again. That last question comes after `read` has run, so when this throws, `read` may
// already have taken in a file that broke off.
bool ReadEach(const DeviceXferIntf_t& files, const DeviceXferIntf_t::Paths_t& paths,
              const TransferContext_t& context,
              const std::function<void(const std::wstring& hostPath)>& read) {
    for (const std::wstring& path : paths) {
        if (!context.cancelRequested()) {
            files.ReceiveFileIfNeeded(path, context.progress, context.cancelRequested);
        }
        if (context.cancelRequested()) {  // perhaps in the middle of the file
            return false;
        }
        read(files.HostPath(path));
        // Readers take a file that ends too early for a damaged one, and say nothing.
        if (!files.FileExists(path)) {
            throw CommunicationsError_t(__FILE__, __LINE__, L"File did not exist");
        }
    }
    return true;
}

// 4,294,967,295 bytes still fit; one byte more throws, where the cast would have wrapped to 0.
std::uint32_t SizeToTransfer(const fil::FileIntf_t& file, const std::wstring& path) {
    if (file.Size() > std::numeric_limits<std::uint32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, path);
    }
    return static_cast<std::uint32_t>(file.Size());
}

// Leftovers of an interrupted transfer are removed before the space is measured, so that their
// bytes count as free.
void SendLocalFile(const DeviceXferIntf_t& files, const std::wstring& deviceName,
                   const std::wstring& localPath, const std::wstring& path,
                   const TransferContext_t& context) {
    fil::File_t source(localPath);
    files.RemoveUnfinished(path);
    try {
        // The old file counts as free here: with 3 MB free and an old file of 5 MB, a source of 7
        // MB passes. SendFile() may still refuse it if it needs room for both, and that error ends
        // in the same handler below.
        if (files.FreeSpace(path) < source.Size()) {
            throw DeviceFull(deviceName);
        }
        // SendFile() leaves the phase to its caller, so it has to be set before the call.
        context.progress.Phase(thr::TransferPhase_t::Data, SizeToTransfer(source, localPath));
        files.SendFile(source, path, context.progress, context.cancelRequested);
    } catch (const CommunicationsError_t& error) {
        // Only a full device is told to the user here. Other errors go on unchanged to the caller.
        if (error.Code() == CommunicationsError_t::gcDeviceFull) {
            TellAndExit(context.box, Text("IDS_DXH_48", deviceName));
        }
        throw;
    }
}

// Members are initialised in the order of their declaration, and mVolume is read from mRoot, so
// mRoot must stay declared before it.
DeviceXfer_t::DeviceXfer_t(const std::wstring& root, const std::wstring& displayName,
                           StorageOwnerPtr_t owner)
    : mRoot(win::NormalizePath(root)),
      mDisplayName(displayName),
      mOwner(std::move(owner)),
      mVolume(VolumeAt(SystemPath(mRoot))) {}

// The total size goes along with the device number because a system may give the same number to
// the next volume it mounts. If either query fails the result is empty, never half filled.
std::optional<DeviceXfer_t::Volume_t> DeviceXfer_t::VolumeAt(const std::string& root) {
    plat::fs::Status status;
    plat::fs::Space space;
    const bool isThere = !plat::fs::GetStatus(root, status) && !plat::fs::GetSpace(root, space);
    return isThere ? std::optional(Volume_t{status.device, space.total}) : std::nullopt;
}

// The root is held first and checked afterwards, so the check is about the very folder that the
// caller goes on to use. Callers keep the result for as long as they use paths made from it. The
// owner decides when there is one; otherwise the volume is compared, if one was seen at
// construction.
plat::fs::Held DeviceXfer_t::OwnRoot() const {
    plat::fs::Held root(SystemPath(mRoot));
    if (plat::fs::IsMissing(root.Error())) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device is gone");
    }
    if (root.Error()) {
        ThrowUnreadable(root.Error());
    }
    if (mOwner) {
        mOwner->RequireIn(PathIn(root, mOwner->File()));
    } else if (mVolume && VolumeAt(root.Path()) != mVolume) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"Another device is in its place");
    }
    return root;
}

// The held root is let go at once: this tells about the present moment only and pins nothing.
void DeviceXfer_t::RequireDevice() const {
    OwnRoot();
}

std::wstring DeviceXfer_t::AbsolutePath(const std::wstring& path) const {
    return AbsolutePathIn(mRoot, path);
}

std::wstring DeviceXfer_t::RelativePath(const std::wstring& path) const {
    return RelativePathIn(mRoot, path);
}

std::wstring DeviceXfer_t::HostPath(const std::wstring& path) const {
    return PathIn(mRoot, path);
}

// The result begins with the path of the held folder, so it is good only while that is held.
std::wstring DeviceXfer_t::PathIn(const plat::fs::Held& root, const std::wstring& path) const {
    return PathIn(plat::ReadableWide(root.Path()) + L"/", path);
}

// Walks the path name by name and takes each as the device spells it. With a folder "GPX" on the
// device, "Brelko/gpx/a.gpx" becomes "Brelko/GPX/a.gpx" below the root. A separator at the end is
// kept, which CreateDirectory() and Find() rely on, and an empty path gives the root itself.
std::wstring DeviceXfer_t::PathIn(const std::wstring& root, const std::wstring& path) const {
    // Relative and absolute paths are both made absolute first, so cutting off the length of mRoot
    // fits either.
    const std::wstring relative = AbsolutePath(path).substr(mRoot.size());
    std::wstring host = root;
    for (std::size_t start = 0; start < relative.size();) {
        // Behind the last separator find() gives npos, which min() turns into the end of the path.
        const std::size_t end = std::min(relative.find(L'/', start), relative.size());
        const std::wstring name = relative.substr(start, end - start);
        // The exact spelling goes first: where "GPX" and "gpx" both exist, the caller gets the one
        // that was asked for.
        auto kind = KindAt(host + name, false);
        if (kind) {
            host += name;
        } else {
            host += StoredName(host, name);
            kind = KindAt(host, false);
        }
        // Tested at each step, before anything below is looked at, and for the last name too. A
        // name that isn't there has no kind and passes, so paths of new files can be built.
        if (name == L".." || (kind == plat::fs::Kind::Link && LeadsOut(host, root))) {
            throw CommunicationsError_t(__FILE__, __LINE__,
                                        L"Path leads out of the device: " + path);
        }
        if (end < relative.size()) {
            host += L'/';
        }
        start = end + 1;
    }
    return host;
}

// Puts the root as the user knows it where the reason has the path of the held folder.
void DeviceXfer_t::Throw(const std::wstring& reason, const plat::fs::Held& root) const {
    std::wstring shown = reason;
    const std::wstring held = plat::ReadableWide(root.Path()) + L"/";
    if (const std::size_t start = shown.find(held); start != shown.npos) {
        shown.replace(start, held.size(), mRoot);
    }
    throw CommunicationsError_t(__FILE__, __LINE__, shown);
}

std::optional<plat::fs::Status> DeviceXfer_t::StatusAt(const std::wstring& path) const {
    const plat::fs::Held root = OwnRoot();  // or a device that is gone would pass for an empty one
    plat::fs::Status status;
    const auto error = plat::fs::GetStatus(SystemPath(PathIn(root, path)), status);
    if (error && !plat::fs::IsMissing(error)) {
        ThrowUnreadable(error);
    }
    return error ? std::nullopt : std::optional(status);
}

// Whatever is not a folder counts as a file. A folder gives the same error as a missing path.
plat::fs::Status DeviceXfer_t::ExistingFile(const std::wstring& path) const {
    const auto status = StatusAt(path);
    if (!status || status->kind == plat::fs::Kind::Folder) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"File did not exist");
    }
    return *status;
}

bool DeviceXfer_t::FileExists(const std::wstring& path) const {
    const auto status = StatusAt(path);
    return status && status->kind != plat::fs::Kind::Folder;
}

bool DeviceXfer_t::FileExists(const std::wstring& path, const thr::CancelRequested_t&) const {
    return FileExists(path);
}

bool DeviceXfer_t::DirectoryExists(const std::wstring& path) const {
    const auto status = StatusAt(path);
    return status && status->kind == plat::fs::Kind::Folder;
}

bool DeviceXfer_t::IsDirectory(const std::wstring& path) const {
    return DirectoryExists(path);
}

std::uint64_t DeviceXfer_t::FileSize(const std::wstring& path) const {
    return ExistingFile(path).size;
}

std::uint64_t DeviceXfer_t::DirectorySize(const std::wstring& path) const {
    return win::DirectorySize(HostPath(path));
}

// A depth of 1 stays in the folder itself.
void DeviceXfer_t::FindFiles(const std::wstring& pattern, Paths_t& found) const {
    Find(pattern, 1, found);
}

void DeviceXfer_t::RecursiveFindFiles(const std::wstring& pattern, Paths_t& found) const {
    Find(pattern, gcMaximumSearchDepth, found);
}

void DeviceXfer_t::RecursiveFindFiles(const std::wstring& pattern, const thr::CancelRequested_t&,
                                      Paths_t& found) const {
    RecursiveFindFiles(pattern, found);
}

void DeviceXfer_t::Find(const std::wstring& pattern, unsigned int depth, Paths_t& found) const {
    // Without a pattern to search for, the path is checked as a single file and appended just as
    // the caller wrote it, not made relative.
    const auto search = SearchPatternOf(RelativePath(pattern));
    if (!search) {
        if (FileExists(pattern)) {
            found.push_back(pattern);
        }
        return;
    }
    // HostPath() keeps the separator at the end, so a folder part without one means that the "*"
    // stood inside a name. An empty folder part is the root, which ends in a separator.
    const std::wstring folder = HostPath(search->folder);
    const bool isInsideName = !folder.ends_with(L'/');
    if (isInsideName || !DirectoryExists(search->folder)) {
        return;
    }
    // An error in the folder that was asked for always ends the search. Below it, a subfolder that
    // is forbidden or has vanished meanwhile is skipped, but a failing device still ends the
    // search, or a partial list would pass for a full one.
    const auto refuseUnreadable = [&](const std::wstring& path, const std::error_code& error) {
        const bool isPassedOver =
            error == std::errc::permission_denied || plat::fs::IsMissing(error);
        if (path == folder || !isPassedOver) {
            ThrowUnreadable(error);
        }
    };
    const base::file::SearchFor_t wanted{
        .extension = search->extension,
        .maximumDepth = depth,
        .foldersToSkip = win::SystemFolderNameIgnores(),
        .isWanted = [&](const std::wstring& path) { return IsFileOrFolder(path, mRoot); },
        .onUnreadable = refuseUnreadable};
    // The search runs below mRoot and not below a held folder, so that RelativePath() can cut the
    // root off the results. That is why the volume has to be checked once more afterwards.
    for (const std::wstring& path : base::file::FindFiles(folder, wanted)) {
        found.push_back(RelativePath(path));
    }
    OwnRoot();  // the search may have gone on in the folders of another volume
}

std::uint64_t DeviceXfer_t::FreeSpace() const {
    plat::fs::Space space;
    plat::fs::GetSpace(SystemPath(mRoot), space);
    return space.available;
}

// An empty path is the root, hence a folder and not a file, so nothing is added to the free space.
// SendFile() uses this to ask for the plain figure.
std::uint64_t DeviceXfer_t::FreeSpace(const std::wstring& replacedPath) const {
    plat::fs::Space space;
    if (const auto error = plat::fs::GetSpace(OwnRoot().Path(), space)) {
        ThrowUnreadable(error);
    }
    return space.available + (FileExists(replacedPath) ? FileSize(replacedPath) : 0);
}

std::uint64_t DeviceXfer_t::TotalSpace() const {
    plat::fs::Space space;
    plat::fs::GetSpace(SystemPath(mRoot), space);
    return space.total;
}

glo::Time_t DeviceXfer_t::ModificationDate(const std::wstring& path) const {
    return glo::Time_t(static_cast<long>(ExistingFile(path).modified));
}

// A missing file or a folder throws here, which leaves false to mean only that the date wasn't
// stored.
bool DeviceXfer_t::ModificationDate(const std::wstring& path, const glo::Time_t& time) const {
    ExistingFile(path);
    // The held root is a temporary that lasts to the end of this expression, so the path stays
    // good during the call. Storing the path in a variable first would let go of the root too
    // early.
    return win::SetFileWriteTimeStamp(PathIn(OwnRoot(), path), time);
}

// Unlike the modification date, this is also answered for a folder; only a missing path is an
// error.
glo::Optional_t<glo::Time_t> DeviceXfer_t::CreationDate(const std::wstring& path) const {
    const auto status = StatusAt(path);
    if (!status) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"File did not exist");
    }
    return glo::Time_t(static_cast<long>(status->created.value_or(0)));
}

bool DeviceXfer_t::CreationDate(const std::wstring& path, const glo::Time_t& time) const {
    ExistingFile(path);
    return win::SetFileCreationTimeStamp(PathIn(OwnRoot(), path), time);
}

// One status gives all the values, so they belong to the same moment.
FileStamp_t DeviceXfer_t::FileStamp(const std::wstring& path) const {
    const plat::fs::Status status = ExistingFile(path);
    return {status.size, status.modified, status.created};
}

void DeviceXfer_t::CreateDirectory(const std::wstring& path) const {
    const plat::fs::Held root = OwnRoot();  // or the folders would be made on this computer
    const std::wstring host = PathIn(root, path);
    // Cut at the last separator: "Brelko/GPX/a.gpx" makes Brelko/GPX, and so does "Brelko/GPX/".
    ThrowOn(plat::fs::CreateFolders(SystemPath(host.substr(0, host.rfind(L'/')))),
            AbsolutePath(path), mDisplayName);
}

// A missing file is no error, and a folder is left alone.
void DeviceXfer_t::RemoveFile(const std::wstring& path) const {
    const plat::fs::Held root = OwnRoot();
    if (FileExists(path)) {
        ThrowOn(plat::fs::Remove(SystemPath(PathIn(root, path))), AbsolutePath(path), mDisplayName);
    }
}

void DeviceXfer_t::RemoveFolderAndContents(const std::wstring& path) const {
    const plat::fs::Held root = OwnRoot();
    if (DirectoryExists(path) && plat::fs::RemoveAll(SystemPath(PathIn(root, path)))) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

// Both paths come from the same held root, so the file can't end up on another volume that is
// mounted in between.
void DeviceXfer_t::RenameFile(const std::wstring& from, const std::wstring& to) const {
    const plat::fs::Held root = OwnRoot();
    const std::wstring target = PathIn(root, to);
    RefuseFolder(target);
    if (plat::fs::Replace(SystemPath(PathIn(root, from)), SystemPath(target))) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

void DeviceXfer_t::ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                               TransferProgress_t& progress,
                               thr::CancelRequested_t& cancelRequested) const {
    const plat::fs::Held root = OwnRoot();
    try {
        // The source is opened and measured before the local file is touched, so a missing or too
        // large source leaves that as it was.
        fil::File_t source(PathIn(root, path));
        // A file of 1000 bytes gets a total of 1002: the copy accounts for 1000, and 2 steps are
        // left for whoever reads it.
        progress.Phase(thr::TransferPhase_t::Data, SizeToTransfer(source, path) + gcStepsOfReading);
        win::EnsureValidPath(localPath);
        fil::File_t target(localPath, fil::File_t::OpenForWrite);
        fil::CopyFile(source, target, progress, cancelRequested, cBlockSize);
        // Closed by hand, because an error in writing the last bytes could not be thrown from a
        // destructor.
        target.Close();
    } catch (const base::file::Exception_t& error) {
        Throw(error.Reason(), root);
    }
}

// The file is already there. But readers don't tell a file that breaks off from a damaged one, so
// whether it can be read is found out before.
void DeviceXfer_t::ReceiveFileIfNeeded(const std::wstring& path, TransferProgress_t&,
                                       thr::CancelRequested_t& cancelRequested) const {
    const plat::fs::Held root = OwnRoot();
    try {
        fil::File_t file(PathIn(root, path));
        std::vector<char> block(cTriedBlockSize);
        // The bytes are thrown away; what counts is that no read fails before the end. After a
        // cancel nothing is proven, so callers ask the test again, as ReadEach() does.
        while (!cancelRequested() && file.Read(block.data(), block.size()) > 0) {
        }
    } catch (const base::file::Exception_t& error) {
        Throw(error.Reason(), root);
    }
}

void DeviceXfer_t::SendFile(fil::FileIntf_t& source, const std::wstring& path,
                            TransferProgress_t& progress,
                            thr::CancelRequested_t& cancelRequested) const {
    const plat::fs::Held root = OwnRoot();
    const std::wstring target = PathIn(root, path);
    RefuseFolder(target);
    CreateDirectory(path);
    // Before the space is measured, so that an old leftover doesn't take the room of the new file.
    RemoveUnfinished(path);
    if (source.Size() > FreeSpace({})) {  // both files are there until the new one is whole
        throw DeviceFull(mDisplayName);
    }
    try {
        // Declared before the copy, so on each way out the copy is destroyed first and the
        // replacement after it.
        base::file::Replacement_t replacement(target, cUnfinished);
        fil::File_t copy(replacement.Path(), fil::File_t::OpenForWrite);
        copy.WriteThrough();  // so that progress and cancel go by what is on the device
        // The test is asked once more after the copy, for a request that came with the last block.
        // Returning without Commit() leaves the old file in place.
        if (!fil::CopyFile(source, copy, progress, cancelRequested, cBlockSize) ||
            cancelRequested()) {
            return;
        }
        // Closing comes before Commit(): if it fails, the old file has not been replaced yet.
        copy.Close();
        replacement.Commit();
    } catch (const base::file::FileWriteProtectError_t&) {
        throw WriteProtected(AbsolutePath(path), mDisplayName);
    } catch (const base::file::FilePermissionError_t&) {
        throw WriteProtected(AbsolutePath(path), mDisplayName);
    } catch (const base::file::Exception_t& error) {
        Throw(error.Reason(), root);
    }
}

// One that is locked is still being written, by another program perhaps.
void DeviceXfer_t::RemoveUnfinished(const std::wstring& path) const {
    Paths_t unfinished;
    FindFiles(path + cUnfinished, unfinished);
    for (const std::wstring& file : unfinished) {
        const std::string host = SystemPath(HostPath(file));
        const plat::fs::Held left(host);
        // Getting the lock is not enough: the writer may have finished and renamed the file just
        // before, so the name must still lead to the file that is locked. The lock stays held
        // while the file is removed. One that can't be held at all is removed without this test.
        if (left.Error() || (left.Lock() && left.IsAt(host))) {
            RemoveFile(file);
        }
    }
}

// A missing file gives an empty pointer, but a device that is gone still throws, from
// FileExists().
glo::AutoPtr<fil::FileIntf_t> DeviceXfer_t::OpenReadOnlyFile(const std::wstring& path) const {
    if (!FileExists(path)) {
        return {};
    }
    return std::make_unique<fil::CachedReadFile_t>(HostPath(path), cCachedPages);
}

glo::SmartPtr_t<dsk::Media_t> DeviceXfer_t::MediaPointer(
    const std::wstring& path, bool readOnly, const std::wstring& name,
    const thr::CancelRequested_t& cancelRequested) const {
    if (!FileExists(path)) {  // a medium for writing would make it
        throw FileNotFound_t(__FILE__, __LINE__);
    }
    try {
        const glo::SmartPtr_t<dsk::Media_t> media =
            new mpl::FileMedia_t(HostPath(path), readOnly, name, cancelRequested);
        RequireDevice();  // or the image may be that of another one
        return media;
    } catch (const fil::FileNotFound_t&) {
        // The file may vanish between the check above and the opening; callers get the same error
        // for both.
        throw FileNotFound_t(__FILE__, __LINE__);
    } catch (const base::file::Exception_t&) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

}  // namespace dxh
