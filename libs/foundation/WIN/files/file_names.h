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

// Removes or replaces each of <>?*:"/\|, which FAT volumes refuse.
std::wstring RemoveInvalidFilenameCharacters(const std::wstring& name,
                                             const glo::Optional_t<wchar_t>& replacement = {});

// The path in the letter case that the volume stores. Throws fil::FileNotFound_t when nothing is
// there.
std::wstring GetFilenameOnDisk(const std::wstring& path);

// How FileSizeString counts the bytes of a kilobyte. The system takes 1000.
enum FileSizeType_t : int { FileSizeSystem = 0, FileSizeBase1000 = 1, FileSizeBase1024 = 2 };
// "12.3 MB" in the user's language.
std::wstring FileSizeString(std::uint64_t bytes, FileSizeType_t type);
// "12.3 MB" with 1024 bytes to the kilobyte, rounded as lists in windows show sizes.
std::wstring SizeStrForBytes(const std::uint64_t& bytes);

}  // namespace win
