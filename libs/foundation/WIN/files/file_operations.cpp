#include "WIN/files/file_operations.h"

#include <cstdio>
#include <limits>
#include <vector>

#include "FIL/error.h"
#include "FIL/file.h"
#include "GLO/blackbox.h"
#include "GLO/text.h"
#include "THR/progress.h"
#include "WIN/desktop.h"
#include "WIN/files/folders.h"
#include "WIN/files/found_file.h"
#include "WIN/resource.h"
#include "WIN/system_info.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace win {

namespace {

using base::file::SystemPath;
using plat::fs::Kind;
using plat::fs::Status;

// "", which names nothing, for a path with anything that is no character.
std::wstring Reason(const std::error_code& error) {
    return plat::ReadableWide(error.message());
}

Status StatusOf(const std::wstring& path) {
    Status status;  // of nothing, if there is nothing
    plat::fs::GetStatus(SystemPath(path), status);
    return status;
}

// Everything below a folder, the content of each folder before itself. Links are entries, not ways.
template <typename Visit>
void VisitBelow(const std::string& folder, const Visit& visit) {
    std::vector<std::string> names;
    plat::fs::List(folder, names);
    for (const std::string& name : names) {
        const std::string path = folder + "/" + name;
        Status status;
        if (plat::fs::GetStatus(path, status, false)) {
            continue;
        }
        if (status.kind == Kind::Folder) {
            VisitBelow(path, visit);
        }
        visit(path, status);
    }
}

void RemoveEntry(const std::string& path, const Status& status, unsigned int attributes,
                 thr::Progress_t* progress) {
    if (status.kind == Kind::File && (attributes & gcAttributeReadOnly) != 0) {
        plat::fs::SetLocked(path, false);
    }
    if (plat::fs::Remove(path)) {
        throw FileError_t(__FILE__, __LINE__, plat::ReadableWide(path));
    }
    if (progress == nullptr || status.kind == Kind::Folder) {
        return;
    }
    if (status.size > std::numeric_limits<std::uint32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"file too large for the progress");
    }
    progress->Increment(static_cast<std::uint32_t>(status.size));
}

void AddCreateFailure(const std::error_code& error, const std::string& path) {
    glo::Blackbox().Add(error == std::errc::read_only_file_system
                            ? "CreateDirectory Failed with VolumeReadOnlyError: " + path
                            : "CreateDirectory Failed with error " + std::to_string(error.value()) +
                                  ", '" + error.message() + "' for path: " + path);
}

[[noreturn]] void ThrowCreateFailure(const std::error_code& error, const std::wstring& path) {
    if (error == std::errc::read_only_file_system) {
        throw fil::FileWriteProtectError_t(__FILE__, __LINE__, path);
    }
    throw FileError_t(__FILE__, __LINE__, path);
}

// For errors that carry the system's reason in the place of a path.
[[noreturn]] void ThrowReason(const std::error_code& error) {
    throw base::file::Exception_t(__FILE__, __LINE__, Reason(error));
}

std::wstring WithoutEndingSlash(const std::wstring& path) {
    return path.substr(0, path.find_last_not_of(L'/') + 1);
}

std::wstring FolderOf(const std::wstring& path) {
    const std::wstring folder = base::file::PathComponents_t(WithoutEndingSlash(path)).directory;
    return folder.empty() ? L"." : folder;
}

plat::fs::Space SpaceFor(const std::wstring& path) {
    plat::fs::Space space;
    if (plat::fs::GetSpace(SystemPath(path), space) &&
        plat::fs::GetSpace(SystemPath(FolderOf(path)), space)) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, FolderOf(path));
    }
    return space;
}

// Finds out before a long copy that it would fail at its end.
std::error_code CopyIfThereIsRoom(const std::wstring& folder, const std::string& to) {
    plat::fs::Space space;
    const bool isKnown = !plat::fs::GetSpace(to.substr(0, to.rfind('/') + 1), space);
    return isKnown && DirectorySize(folder) > space.available
               ? make_error_code(std::errc::no_space_on_device)
               : plat::fs::Copy(SystemPath(folder), to);
}

}  // namespace

bool FileExists(const std::wstring& path) {
    Status status;
    return !plat::fs::GetStatus(SystemPath(path), status) && status.kind != Kind::Folder;
}

bool FileExistsOfKind(const std::wstring& path, const std::wstring& extension) {
    const std::wstring file = plat::ReadableWide(plat::fs::AfterLinks(SystemPath(path)));
    return FileExists(path) &&
           glo::WNoCaseEqualTo_t()(base::file::PathComponents_t(file).extension, extension);
}

bool DirectoryExists(const std::wstring& path) {
    return plat::fs::IsFolder(SystemPath(path));
}

bool IsDirectory(const std::wstring& path) {
    return DirectoryExists(path);
}

std::uint64_t FileSize(const std::wstring& path) {
    return StatusOf(path).size;
}

std::uint64_t DirectorySize(const std::wstring& folder) {
    std::uint64_t size = 0;
    VisitBelow(SystemPath(folder), [&size](const std::string& path, const Status& status) {
        const bool isFile = plat::fs::Exists(path) && !plat::fs::IsFolder(path);
        size += isFile ? status.size : 0;
    });
    return size;
}

glo::Time_t FileModificationDate(const std::wstring& path) {
    return glo::Time_t(static_cast<long>(StatusOf(path).modified));
}

bool SetFileCreationTimeStamp(const std::wstring& path, const glo::Time_t& time) {
    return !plat::fs::SetCreated(SystemPath(path), static_cast<double>(time.Seconds()));
}

bool SetFileWriteTimeStamp(const std::wstring& path, const glo::Time_t& time) {
    return !plat::fs::SetModified(SystemPath(path), static_cast<double>(time.Seconds()));
}

bool CloneTimeStamps(const std::wstring& from, const std::wstring& to) {
    Status status;
    if (plat::fs::GetStatus(SystemPath(from), status)) {
        return false;
    }
    if (status.created) {
        plat::fs::SetCreated(SystemPath(to), *status.created);
    }
    return !plat::fs::SetModified(SystemPath(to), status.modified);
}

void TouchFile(const std::wstring& path) {
    plat::fs::Touch(SystemPath(path));
}

bool FileIsReadOnly(const std::wstring& path) {
    Status status;
    return !plat::fs::GetStatus(SystemPath(path), status) && plat::fs::IsLocked(status);
}

void StripFileAttributes(const std::wstring& path, unsigned int attributes) {
    if ((attributes & gcAttributeReadOnly) != 0) {
        MakeFileWritable(path);
    }
}

void AddFileAttributes(const std::wstring& path, unsigned int attributes) {
    if ((attributes & gcAttributeReadOnly) != 0) {
        plat::fs::SetLocked(SystemPath(path), true);
    }
}

void MakeFileWritable(const std::wstring& path) {
    plat::fs::SetLocked(SystemPath(path), false);
}

bool CreateDirectory(const std::wstring& path) {
    const auto error = plat::fs::CreateFolder(SystemPath(path));
    if (error && !DirectoryExists(path)) {
        ThrowCreateFailure(error, path);
    }
    return !error;
}

bool CreateDirectoryEx(const std::wstring& path) {
    if (DirectoryExists(path)) {
        return false;
    }
    if (const auto error = plat::fs::CreateFolders(SystemPath(path))) {
        AddCreateFailure(error, SystemPath(path));
        if (error != std::errc::read_only_file_system) {
            Desktop().ShowAlert(Reason(error), path,
                                ResourceString(L"crl", L"IDS_CRL_OK", __FILE__, __LINE__));
        }
        ThrowCreateFailure(error, path);
    }
    return true;
}

bool RemoveFile(const std::wstring& path) {
    if (!FileExists(path)) {
        return false;
    }
    if (const auto error = plat::fs::Remove(SystemPath(path))) {
        glo::Blackbox().Add("Error removing file: " + error.message() + "\n");
        ThrowReason(error);
    }
    return true;
}

bool RemoveFile(const std::wstring& path, unsigned int attributes) {
    StripFileAttributes(path, attributes);
    return RemoveFile(path);
}

bool RemoveFiles(const std::wstring& folder, const std::wstring& extension) {
    if (folder.empty() || extension.empty()) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    const std::wstring start = folder + (folder.ends_with(L"/") ? L"" : L"/");
    bool succeeded = true;
    for (FoundFile_t found(start + (extension.starts_with(L".") ? L"*" : L"*.") + extension);
         found.IsValid(); ++found) {
        succeeded &= found.IsDirectory() || !plat::fs::Remove(SystemPath(start + found.Name()));
    }
    return succeeded;
}

void RemoveFolder(const std::wstring& path) {
    RemoveFolderAndContents(path);
}

void RemoveFolderAndContents(const std::wstring& path) {
    if (!DirectoryExists(path)) {
        return;
    }
    if (const auto error = plat::fs::RemoveAll(SystemPath(path))) {
        ThrowReason(error);
    }
}

void RemoveFolderAndContents(const std::wstring& path, unsigned int attributes,
                             thr::Progress_t* progress) {
    base::Assert(!path.empty());
    const std::string top =
        SystemPath(WithoutEndingSlash(path));  // else a link would be its target
    Status status;
    if (plat::fs::GetStatus(top, status, false)) {
        return;
    }
    const auto remove = [&](const std::string& entry, const Status& found) {
        RemoveEntry(entry, found, attributes, progress);
    };
    if (status.kind == Kind::Folder) {
        VisitBelow(top, remove);
    }
    remove(top, status);
}

bool CopyFile(const std::wstring& from, const std::wstring& to) {
    const std::string source = SystemPath(from);
    return plat::fs::Exists(source) && !plat::fs::CopyOver(source, SystemPath(to));
}

bool CopyFileDontOverwrite(const std::wstring& from, const std::wstring& to) {
    const std::string source = SystemPath(from);
    return plat::fs::Exists(source) && !plat::fs::Copy(source, SystemPath(to));
}

bool CopyDir(const std::wstring& from, const std::wstring& to) {
    const auto error = plat::fs::Copy(SystemPath(from), SystemPath(to));
    if (error) {
        Log(L"Error in win::CopyDir(): " + Reason(error));
    }
    return !error;
}

bool MoveFile(const std::wstring& from, const std::wstring& to) {
    const auto error = plat::fs::Move(SystemPath(from), SystemPath(to));
    if (error) {
        Log(L"Error moving file " + from + L" to " + to + L": " + Reason(error));
    }
    return !error;
}

bool ReplaceFile(const std::wstring& from, const std::wstring& to) {
    return from == to || !plat::fs::Replace(SystemPath(from), SystemPath(to));
}

bool RenameFile(const std::wstring& from, const std::wstring& to) {
    return std::rename(SystemPath(from).c_str(), SystemPath(to).c_str()) == 0;
}

void CopyBundle(const std::wstring& from, const std::wstring& to) {
    EnsureValidPath(to);
    base::Assert(DirectoryExists(from));
    const std::string target = SystemPath(WithoutEndingSlash(to));
    const std::string fresh = plat::fs::FreeNameBeside(target);
    const auto error = CopyIfThereIsRoom(from, fresh);
    if (error == std::errc::no_space_on_device) {
        throw glo::Exception_t(
            __FILE__, __LINE__,
            ResourceString(
                L"win", L"there_is_not_enough_free_space_on_the_volume_to_continue_with_the_update",
                __FILE__, __LINE__));
    }
    if (error) {
        throw glo::Exception_t(__FILE__, __LINE__, Reason(error));
    }
    if (plat::fs::Replace(fresh, target)) {
        plat::fs::RemoveAll(fresh);
        throw glo::Exception_t(
            __FILE__, __LINE__,
            ResourceString(L"win", L"there_was_a_problem_deleting_a_preexisting_file_on_the_device",
                           __FILE__, __LINE__));
    }
}

std::unique_ptr<std::ifstream> CreateInputFileStream(const std::wstring& path) {
    return std::make_unique<std::ifstream>(SystemPath(path));
}

std::unique_ptr<std::ofstream> CreateOutputFileStream(const std::wstring& path) {
    return std::make_unique<std::ofstream>(SystemPath(path));
}

std::uint64_t GetFreeDiskSpace(const std::wstring& path) {
    return SpaceFor(path).available;
}

std::uint64_t GetFreeDiskSpacePath(const std::wstring& path) {
    return GetFreeDiskSpace(path);
}

std::uint64_t GetTotalDiskSpace(const std::wstring& path) {
    return SpaceFor(path).total;
}

std::uint64_t GetUsedDiskSpace(const std::wstring& path) {
    const auto space = SpaceFor(path);
    return space.total - space.available;
}

bool SufficientSpaceOnVolume(std::uint64_t bytes, const std::wstring& path) {
    plat::fs::Space space;
    plat::fs::GetSpace(SystemPath(FolderOf(path)), space);
    return space.available + (FileExists(path) ? FileSize(path) : 0) >= bytes;
}

}  // namespace win
