#pragma once

#include <cstdint>
#include <fstream>
#include <memory>
#include <string>

#include "GLO/time.h"
#include "WIN/files/file_error.h"

namespace thr {
class Progress_t;
}

// Files and folders, by path. Tests, sizes and dates never throw: what is missing is false, 0 or
// the time 0. The other functions return false for failures that a caller expects, and throw for
// those after which it can't go on: fil::FileWriteProtectError_t for a write-protected volume,
// win::FileError_t for most others.
//
// The functions of base::file (base/files/file_operations.h) do the same work under other rules;
// the foundation's README says what new code uses.
namespace win {

// FileExists, FileExistsOfKind, DirectoryExists and IsDirectory follow links.
bool FileExists(const std::wstring& path);  // false for a folder
// Whether a file is there whose name ends in the extension (".jnx"), in whatever letter case. That
// of a link doesn't count, but that of the file behind it: a stranger's link may stand for any file
// of the user's.
bool FileExistsOfKind(const std::wstring& path, const std::wstring& extension);
bool DirectoryExists(const std::wstring& path);
bool IsDirectory(const std::wstring& path);

std::uint64_t FileSize(const std::wstring& path);
std::uint64_t DirectorySize(const std::wstring& folder);  // of all files below, not through links

glo::Time_t FileModificationDate(const std::wstring& path);
// False also where the system does not let programs set the creation date, as on Linux.
bool SetFileCreationTimeStamp(const std::wstring& path, const glo::Time_t& time);
bool SetFileWriteTimeStamp(const std::wstring& path, const glo::Time_t& time);
// True when the target has the source's date of change; the creation date is copied too where
// possible.
bool CloneTimeStamps(const std::wstring& from, const std::wstring& to);
void TouchFile(const std::wstring& path);  // changed now; made when missing

// Only one attribute has an effect: a locked file cannot be written to. It is the owner's right to
// write, and on FAT volumes their read-only attribute. Failures are ignored.
inline constexpr unsigned int gcAttributeReadOnly = 1;
bool FileIsReadOnly(const std::wstring& path);
void StripFileAttributes(const std::wstring& path, unsigned int attributes);
void AddFileAttributes(const std::wstring& path, unsigned int attributes);
void MakeFileWritable(const std::wstring& path);

// Makes a folder; false when it was there already. CreateDirectory needs the folder above it.
// CreateDirectoryEx makes what is missing on the way, and shows the user why it failed before it
// throws.
bool CreateDirectory(const std::wstring& path);
bool CreateDirectoryEx(const std::wstring& path);

// False when no file is there; folders are left alone. Throws base::file::Exception_t with the
// system's reason. The given attributes are cleared before the file is removed.
bool RemoveFile(const std::wstring& path);
bool RemoveFile(const std::wstring& path, unsigned int attributes);
// Removes those files of a folder whose names end in the extension, in whatever case. Goes on after
// a failure, and is false then.
bool RemoveFiles(const std::wstring& folder, const std::wstring& extension);
// Nothing happens when there is no such folder. Throws like `RemoveFile`.
void RemoveFolder(const std::wstring& path);
void RemoveFolderAndContents(const std::wstring& path);
// File by file, with the progress growing by their sizes. Stops at the first failure.
void RemoveFolderAndContents(const std::wstring& path, unsigned int attributes,
                             thr::Progress_t* progress);

// Puts a copy in the place of whatever is there, which stays as it was if that fails.
bool CopyFile(const std::wstring& from, const std::wstring& to);
bool CopyFileDontOverwrite(const std::wstring& from, const std::wstring& to);
bool CopyDir(const std::wstring& from, const std::wstring& to);  // refuses to replace anything
// Refuses to replace anything. Works from one volume to another.
bool MoveFile(const std::wstring& from, const std::wstring& to);
// Puts the file in the place of another, which stays as it was if that fails. Works from one volume
// to another.
bool ReplaceFile(const std::wstring& from, const std::wstring& to);
// Replaces a file at the target. On one volume only.
bool RenameFile(const std::wstring& from, const std::wstring& to);
// Puts a copy of a folder on a device, in the place of whatever is there. Throws glo::Exception_t
// with a reason for the user.
void CopyBundle(const std::wstring& from, const std::wstring& to);

// A file that cannot be opened gives a stream that has failed.
std::unique_ptr<std::ifstream> CreateInputFileStream(const std::wstring& path);
std::unique_ptr<std::ofstream> CreateOutputFileStream(const std::wstring& path);

// Space on the volume of the path, in bytes. The file need not exist, but its folder must;
// otherwise fil::FileNotFound_t is thrown.
std::uint64_t GetFreeDiskSpace(const std::wstring& path);
std::uint64_t GetFreeDiskSpacePath(const std::wstring& path);
std::uint64_t GetTotalDiskSpace(const std::wstring& path);
std::uint64_t GetUsedDiskSpace(const std::wstring& path);
// Whether a file of that size fits once the one that is there is gone. To replace it safely takes
// room for both.
bool SufficientSpaceOnVolume(std::uint64_t bytes, const std::wstring& path);

}  // namespace win
