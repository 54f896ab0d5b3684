#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/files/file.h"

// Files and folders, by path. Functions report failure by their result, and most also log the
// system's reason; only a path that cannot be written in UTF-8 throws (std::range_error).
//
// The functions of `win` (WIN/files/file_operations.h) do the same work under other rules; the
// foundation's README says what new code uses.
namespace base::file {

bool Exists(const std::wstring& path);  // a file, not a folder
bool DirectoryExists(const std::wstring& path);
std::optional<std::uint64_t> Size(const std::wstring& path);
std::optional<std::uint64_t> ModificationTimeStamp(const std::wstring& path);  // seconds since 1970

// Whether this process may use the file: 4 read, 2 write, 1 execute, or 0 to test that it exists.
bool IsFilePathAccessible(const std::wstring& path, int accessMode);

// Puts a copy in the place of whatever is there, which stays as it was if that fails. Folders are
// copied with all they hold.
bool Copy(const std::wstring& from, const std::wstring& to);
// Refuses to replace anything. Works from one volume to another.
bool Move(const std::wstring& from, const std::wstring& to);

// `Remove` removes a file, `RemoveDirectory` a folder. Both also return true when there was none to
// remove: `Remove` on a folder, like `RemoveDirectory` on a file, does nothing and returns true.
bool Remove(const std::wstring& path);
bool RemoveDirectory(const std::wstring& path);  // with all it holds

bool CreateDirectory(const std::wstring& path);  // and the folders on the way; true if it was there
// Makes the folder that a file is to lie in. False when it is not there afterwards.
bool EnsureValidPath(const std::wstring& filePath);

std::vector<std::wstring> EnumerateSubFolders(const std::wstring& folder);

// The files of a folder and, down to the given depth, of the folders in it. A depth of 1 is the
// folder alone. The extension has its "."; letter case does not matter to it, but does to the names
// of folders to skip. The last subfolder's files come first, the folder's own last.
std::vector<std::wstring> RecursiveFindFile(const std::wstring& folder,
                                            const std::optional<std::wstring>& extension,
                                            unsigned int maximumDepth,
                                            const std::set<std::wstring>& foldersToSkip = {});

// The name, or the next one after it that is free in the folder.
std::wstring UniqueFileName(const std::wstring& name, const std::wstring& folder);

// "1.50 MB" in the user's language, with 1024 bytes to the kilobyte.
std::wstring FileSizeString(std::uint64_t bytes, bool wholeNumbers = false);

// Free bytes of the volume that holds the path, 0 when that is unknown.
std::uint64_t AvailableStorageSpaceAtPath(const std::wstring& path);

// Tries eleven times, with pauses of a tenth of the time-out, to open a file that another program
// may still hold. Then throws std::exception.
File_t OpenFileWithTimeout(const std::wstring& path, unsigned int timeoutMilliseconds,
                           OpenMode_t openMode, ShareMode_t shareMode);

// A small text that the file system keeps beside the content ("user." attributes). Failures are not
// reported, and an empty text reads as a missing one.
void writeFileAttribute(const std::wstring& name, const std::wstring& value,
                        const std::wstring& path);
std::optional<std::wstring> valueForFileAttribute(const std::wstring& name,
                                                  const std::wstring& path);

}  // namespace base::file
