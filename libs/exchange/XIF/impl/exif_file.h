#pragma once

#include <exiv2/exif.hpp>
#include <string>

// The EXIF data of a file as a whole. The library's errors come as xif::ExivError_t.
namespace xif::impl {

// A JPEG has room for 64 kB of EXIF data. Beyond that the library drops the large tags, such as
// the camera's own notes and previews.
enum class Excess_t { Refuse, Drop };

Exiv2::ExifData ReadExif(const std::wstring& path);
// Refuses a file that can't hold the position, and one that would lose a picture: of a TIFF file,
// the library writes only the first four pages, nine pictures below the first, one below the
// second, and none below others.
void WriteExif(const std::wstring& path, const Exiv2::ExifData& exif, Excess_t excess);
bool IsPhoto(const std::wstring& path);

}  // namespace xif::impl
