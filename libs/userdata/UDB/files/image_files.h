#pragma once

#include <string>

namespace udb {

// GIF, JPEG, PNG or TIFF, by the name's extension in whatever case.
bool HasSupportedImageExtension(const std::wstring& path);
// It also exists. Its content is not looked at.
bool IsSupportedImageFile(const std::wstring& path);

// Databases name files by any path, and may come from a stranger. These two tell what may leave the
// computer with its records: the name of a link doesn't count, but the file behind it.

// One whose name says so, or that can be drawn. Downloaded pictures have no extension.
bool IsPicture(const std::wstring& path);
// A picture, or a KML, KMZ or JNX file by its name.
bool IsOverlayFile(const std::wstring& path);

}  // namespace udb
