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
#include "WIN/files/found_file.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

using base::file::SystemPath;

constexpr wchar_t cUnfinished[] = L"_tmp";  // behind the name of a file that is being sent
constexpr std::uint32_t cBlockSize = 1 << 20;
constexpr unsigned int cCachedPages = 12;

CommunicationsError_t WriteProtected(const std::wstring& path, const std::wstring& device) {
    return CommunicationsError_t(__FILE__, __LINE__,
                                 Text("IDS_DXH_WRITE_PROTECT_ERROR", path, device));
}

void ThrowOn(const std::error_code& error, const std::wstring& path, const std::wstring& device) {
    if (error == std::errc::read_only_file_system) {
        throw WriteProtected(path, device);
    }
    if (error) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

void RequireFile(bool exists) {
    if (!exists) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"File did not exist");
    }
}

void RefuseFolder(const std::wstring& target) {
    if (win::DirectoryExists(target)) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"A folder has the name of the file");
    }
}

// Whether it is a link that leads out of the folder, or nowhere yet.
bool LinksOut(const std::wstring& path, const std::wstring& folder) {
    plat::fs::Status status;
    const bool isLink = !plat::fs::GetStatus(SystemPath(path), status, false) &&
                        status.kind == plat::fs::Kind::Link;
    return isLink && (!plat::fs::Exists(SystemPath(path)) ||
                      !plat::fs::AfterLinks(SystemPath(path))
                           .starts_with(plat::fs::AfterLinks(SystemPath(folder)) + "/"));
}

// The name as the folder has it; exactly like the given one if there is such a name.
std::wstring StoredName(const std::wstring& folder, const std::wstring& name) {
    if (plat::fs::Exists(SystemPath(folder + name)) || name.find_first_of(L"*?") != name.npos) {
        return name;
    }
    const win::FoundFile_t found(folder + name);
    return found.IsValid() ? found.Name() : name;
}

}  // namespace

FileStamp_t DeviceXferIntf_t::FileStamp(const std::wstring& path) const {
    FileStamp_t stamp{.size = FileSize(path),
                      .modified = static_cast<double>(ModificationDate(path).Seconds())};
    if (const auto created = CreationDate(path); created.IsKnown()) {
        stamp.created = static_cast<double>(created.GetValue().Seconds());
    }
    return stamp;
}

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
    }
    return true;
}

std::uint32_t SizeToTransfer(const fil::FileIntf_t& file, const std::wstring& path) {
    if (file.Size() > std::numeric_limits<std::uint32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, path);
    }
    return static_cast<std::uint32_t>(file.Size());
}

void SendLocalFile(const DeviceXferIntf_t& files, const std::wstring& deviceName,
                   const std::wstring& localPath, const std::wstring& path,
                   const TransferContext_t& context) {
    fil::File_t source(localPath);
    files.RemoveUnfinished(path);
    try {
        if (files.FreeSpace(path) < source.Size()) {
            throw DeviceFull(deviceName);
        }
        context.progress.Phase(thr::TransferPhase_t::Data, SizeToTransfer(source, localPath));
        files.SendFile(source, path, context.progress, context.cancelRequested);
    } catch (const CommunicationsError_t& error) {
        if (error.Code() == CommunicationsError_t::gcDeviceFull) {
            TellAndExit(context.box, Text("IDS_DXH_48", deviceName));
        }
        throw;
    }
}

DeviceXfer_t::DeviceXfer_t(const std::wstring& root, const std::wstring& displayName)
    : mRoot(win::NormalizePath(root)), mDisplayName(displayName) {}

std::wstring DeviceXfer_t::AbsolutePath(const std::wstring& path) const {
    return AbsolutePathIn(mRoot, path);
}

std::wstring DeviceXfer_t::RelativePath(const std::wstring& path) const {
    return RelativePathIn(mRoot, path);
}

std::wstring DeviceXfer_t::HostPath(const std::wstring& path) const {
    const std::wstring relative = AbsolutePath(path).substr(mRoot.size());
    std::wstring host = mRoot;
    for (std::size_t start = 0; start < relative.size();) {
        const std::size_t end = std::min(relative.find(L'/', start), relative.size());
        const std::wstring name = relative.substr(start, end - start);
        host += StoredName(host, name);
        if (name == L".." || LinksOut(host, mRoot)) {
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

bool DeviceXfer_t::FileExists(const std::wstring& path) const {
    return win::FileExists(HostPath(path));
}

bool DeviceXfer_t::FileExists(const std::wstring& path, const thr::CancelRequested_t&) const {
    return FileExists(path);
}

bool DeviceXfer_t::DirectoryExists(const std::wstring& path) const {
    return win::DirectoryExists(HostPath(path));
}

bool DeviceXfer_t::IsDirectory(const std::wstring& path) const {
    return win::IsDirectory(HostPath(path));
}

std::uint64_t DeviceXfer_t::FileSize(const std::wstring& path) const {
    RequireFile(FileExists(path));
    try {
        return fil::File_t(HostPath(path)).Size();
    } catch (const base::file::Exception_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    }
}

std::uint64_t DeviceXfer_t::DirectorySize(const std::wstring& path) const {
    return win::DirectorySize(HostPath(path));
}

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
    const auto search = SearchPatternOf(RelativePath(pattern));
    if (!search) {
        if (FileExists(pattern)) {
            found.push_back(pattern);
        }
        return;
    }
    const std::wstring folder = HostPath(search->folder);
    if (!folder.ends_with(L'/')) {  // the "*" stands inside a name
        return;
    }
    for (const std::wstring& path :
         win::RecursiveFindFile(folder, search->extension, depth, win::SystemFolderNameIgnores())) {
        found.push_back(RelativePath(path));
    }
}

std::uint64_t DeviceXfer_t::FreeSpace() const {
    plat::fs::Space space;
    plat::fs::GetSpace(SystemPath(mRoot), space);
    return space.available;
}

std::uint64_t DeviceXfer_t::FreeSpace(const std::wstring& replacedPath) const {
    plat::fs::Space space;
    if (const std::error_code error = plat::fs::GetSpace(SystemPath(mRoot), space)) {
        throw CommunicationsError_t(__FILE__, __LINE__, plat::ReadableWide(error.message()));
    }
    const std::wstring host = HostPath(replacedPath);
    return space.available + (win::FileExists(host) ? win::FileSize(host) : 0);
}

std::uint64_t DeviceXfer_t::TotalSpace() const {
    plat::fs::Space space;
    plat::fs::GetSpace(SystemPath(mRoot), space);
    return space.total;
}

glo::Time_t DeviceXfer_t::ModificationDate(const std::wstring& path) const {
    RequireFile(FileExists(path));
    return win::FileModificationDate(HostPath(path));
}

bool DeviceXfer_t::ModificationDate(const std::wstring& path, const glo::Time_t& time) const {
    RequireFile(FileExists(path));
    return win::SetFileWriteTimeStamp(HostPath(path), time);
}

glo::Optional_t<glo::Time_t> DeviceXfer_t::CreationDate(const std::wstring& path) const {
    const win::FoundFile_t found(HostPath(path));
    RequireFile(found.IsValid());
    return found.CreationDate();
}

bool DeviceXfer_t::CreationDate(const std::wstring& path, const glo::Time_t& time) const {
    RequireFile(FileExists(path));
    return win::SetFileCreationTimeStamp(HostPath(path), time);
}

FileStamp_t DeviceXfer_t::FileStamp(const std::wstring& path) const {
    plat::fs::Status status;
    RequireFile(!plat::fs::GetStatus(SystemPath(HostPath(path)), status));
    return {status.size, status.modified, status.created};
}

void DeviceXfer_t::CreateDirectory(const std::wstring& path) const {
    const std::wstring host = HostPath(path);
    const std::wstring folder = host.substr(0, host.rfind(L'/'));
    if (!win::DirectoryExists(mRoot)) {  // or the file would go to this computer
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device is gone");
    }
    ThrowOn(plat::fs::CreateFolders(SystemPath(folder)), host, mDisplayName);
}

void DeviceXfer_t::RemoveFile(const std::wstring& path) const {
    const std::wstring host = HostPath(path);
    if (win::FileExists(host)) {
        ThrowOn(plat::fs::Remove(SystemPath(host)), host, mDisplayName);
    }
}

void DeviceXfer_t::RemoveFolderAndContents(const std::wstring& path) const {
    const std::wstring host = HostPath(path);
    if (win::DirectoryExists(host) && plat::fs::RemoveAll(SystemPath(host))) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

void DeviceXfer_t::RenameFile(const std::wstring& from, const std::wstring& to) const {
    const std::wstring target = HostPath(to);
    RefuseFolder(target);
    if (plat::fs::Replace(SystemPath(HostPath(from)), SystemPath(target))) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

void DeviceXfer_t::ReceiveFile(const std::wstring& path, const std::wstring& localPath,
                               TransferProgress_t& progress,
                               thr::CancelRequested_t& cancelRequested) const {
    try {
        fil::File_t source(HostPath(path));
        progress.Phase(thr::TransferPhase_t::Data, SizeToTransfer(source, path) + gcStepsOfReading);
        win::EnsureValidPath(localPath);
        fil::File_t target(localPath, fil::File_t::OpenForWrite);
        fil::CopyFile(source, target, progress, cancelRequested, cBlockSize);
        target.Close();
    } catch (const base::file::Exception_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    }
}

void DeviceXfer_t::SendFile(fil::FileIntf_t& source, const std::wstring& path,
                            TransferProgress_t& progress,
                            thr::CancelRequested_t& cancelRequested) const {
    const std::wstring target = HostPath(path);
    RefuseFolder(target);
    CreateDirectory(path);
    RemoveUnfinished(path);
    if (source.Size() > FreeSpace()) {  // both files are there until the new one is whole
        throw DeviceFull(mDisplayName);
    }
    try {
        base::file::Replacement_t replacement(target, cUnfinished);
        fil::File_t copy(replacement.Path(), fil::File_t::OpenForWrite);
        if (!fil::CopyFile(source, copy, progress, cancelRequested, cBlockSize)) {
            return;  // cancelled
        }
        copy.Close();
        replacement.Commit();
    } catch (const base::file::FileWriteProtectError_t&) {
        throw WriteProtected(target, mDisplayName);
    } catch (const base::file::FilePermissionError_t&) {
        throw WriteProtected(target, mDisplayName);
    } catch (const base::file::Exception_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    }
}

void DeviceXfer_t::RemoveUnfinished(const std::wstring& path) const {
    Paths_t unfinished;
    FindFiles(path + cUnfinished, unfinished);
    for (const std::wstring& file : unfinished) {
        RemoveFile(file);
    }
}

glo::AutoPtr<fil::FileIntf_t> DeviceXfer_t::OpenReadOnlyFile(const std::wstring& path) const {
    if (!FileExists(path)) {
        return {};
    }
    return std::make_unique<fil::CachedReadFile_t>(HostPath(path), cCachedPages);
}

glo::SmartPtr_t<dsk::Media_t> DeviceXfer_t::MediaPointer(
    const std::wstring& path, bool readOnly, const std::wstring& name,
    const thr::CancelRequested_t& cancelRequested) const {
    const std::wstring host = HostPath(path);
    if (!win::FileExists(host)) {  // a medium for writing would make it
        throw FileNotFound_t(__FILE__, __LINE__);
    }
    try {
        return new mpl::FileMedia_t(host, readOnly, name, cancelRequested);
    } catch (const fil::FileNotFound_t&) {
        throw FileNotFound_t(__FILE__, __LINE__);
    } catch (const base::file::Exception_t&) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

}  // namespace dxh
