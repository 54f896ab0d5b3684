#pragma once

#include <cstdint>
#include <string>

#include "GLO/optional.h"

// Names for files that are about to be made, and sizes in words.
namespace win {

// The name, or one that is free in the folder: a counter takes the place of the last letters, so
// that "Track.gpx" becomes "Trac1.gpx" and stays as short. With a limit, the name is cut to that
// many bytes of UTF-8 first. The folder ends in "/".
std::wstring UniqueFileName(const std::wstring& name, const std::wstring& folder,
                            const glo::Optional_t<unsigned long long>& maximumBytes = {});

// Without <>?*:"/\| or with the replacement for each: FAT volumes refuse these.
std::wstring RemoveInvalidFilenameCharacters(const std::wstring& name,
                                             const glo::Optional_t<wchar_t>& replacement = {});

// The path as the volume spells it. Throws fil::FileNotFound_t when nothing is there.
std::wstring GetFilenameOnDisk(const std::wstring& path);

// "12.3 MB" in the user's language. The system counts 1000 bytes to the kilobyte.
enum FileSizeType_t : int { FileSizeSystem = 0, FileSizeBase1000 = 1, FileSizeBase1024 = 2 };
std::wstring FileSizeString(std::uint64_t bytes, FileSizeType_t type);
// From 1024, in the roundings of the lists in windows.
std::wstring SizeStrForBytes(const std::uint64_t& bytes);

}  // namespace win
