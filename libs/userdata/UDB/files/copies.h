#pragma once

#include <functional>
#include <optional>
#include <string>

// Copies and folders that neither replace another nor use one of somebody else's.
namespace udb {

// Makes the target's folders, and gives the path of the copy: nothing when the file could not be
// copied. When the target's name is taken, it tries "name1.ext", "name2.ext" and so on. A file that
// is there will do if it has the same content and `isOwn` says so of its path.
std::optional<std::wstring> CopyUnlessThere(const std::wstring& path, const std::wstring& target,
                                            const std::function<bool(const std::wstring&)>& isOwn);

// Gives the path of the folder, which ends in "/": nothing when it could not be made. When the name
// is taken, it tries "name 1", "name 2" and so on.
std::optional<std::wstring> CreateNewFolder(const std::wstring& path);

// Where a file is to be copied to below a folder: into one that is named after its content.
// Documents name files of the workspace relative to it, so on another computer such a name leads to
// the same file or to none, and not to somebody else's "DSC_0001.JPG". The path ends in "/"; it is
// that of the folder itself when the file can't be read, or is none that a record may bring
// (IsOverlayFile).
std::wstring FolderOfContent(const std::wstring& folder, const std::wstring& file);

// Two missing files have the same content.
bool HaveSameContent(const std::wstring& a, const std::wstring& b);
// Whether our file is there with something in it, and theirs holds the same.
bool IsCopy(const std::wstring& ours, const std::wstring& theirs);

}  // namespace udb
