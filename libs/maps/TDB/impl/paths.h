#pragma once

#include <optional>
#include <string>

namespace tdb::impl {

// With a "/" at the end; an empty path stays empty.
std::wstring AsFolder(const std::wstring& path);

// The path if something is there, else the one that differs only in letter case, if any. Bundles
// are made on volumes that ignore case.
std::optional<std::wstring> FindOnDisk(const std::wstring& path);

// A regular file that we may read. Opening a pipe or a device could wait for ever.
bool IsReadableFile(const std::wstring& path);

}  // namespace tdb::impl
