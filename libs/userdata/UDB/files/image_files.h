#pragma once

#include <string>

namespace udb {

// Whether the name ends as that of a GIF, JPEG, PNG or TIFF, in whatever case.
bool HasSupportedImageExtension(const std::wstring& path);
// Whether the file exists and has a supported extension. Its content is not looked at.
bool IsSupportedImageFile(const std::wstring& path);

// Databases name files by any path, and may come from a stranger. IsPicture and IsOverlayFile tell
// what may leave the computer with its records: the name of a link doesn't count, but the file
// behind it.

// Whether the name says that it is a picture, or the file can be drawn. Downloaded pictures have no
// extension.
bool IsPicture(const std::wstring& path);
// Whether it is a picture, or a KML, KMZ or JNX file by its name.
bool IsOverlayFile(const std::wstring& path);

}  // namespace udb
