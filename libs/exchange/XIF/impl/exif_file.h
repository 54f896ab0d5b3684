#pragma once

#include <exiv2/exif.hpp>
#include <string>

// The EXIF data of a file as a whole. The library's errors come as xif::ExivError_t.
namespace xif::impl {

Exiv2::ExifData ReadExif(const std::wstring& path);
void WriteExif(const std::wstring& path, const Exiv2::ExifData& exif);
bool IsPhoto(const std::wstring& path);

}  // namespace xif::impl
