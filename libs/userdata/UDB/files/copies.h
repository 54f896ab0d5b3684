#pragma once

#include <optional>
#include <string>

// Copies of files that never replace another. Both make the target's folders, and give the path
// that the file is now at: nothing when it could not be copied.
//
// When the target's name is taken by another file, they try "name1.ext", "name2.ext" and so on.
// When it is taken by the same file, that one will do.
namespace udb {

// The same file has the same content.
std::optional<std::wstring> CopyUnlessThere(const std::wstring& path, const std::wstring& target);
// The same photo has the same date of change. Afterwards it is writable.
std::optional<std::wstring> CopyPhotoUnlessThere(const std::wstring& path,
                                                 const std::wstring& target);

bool HaveSameContent(const std::wstring& a, const std::wstring& b);

}  // namespace udb
