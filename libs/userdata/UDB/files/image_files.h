#pragma once

#include <string>

namespace udb {

// GIF, JPEG, PNG or TIFF, by the name's extension in whatever case.
bool HasSupportedImageExtension(const std::wstring& path);
// It also exists. Its content is not looked at.
bool IsSupportedImageFile(const std::wstring& path);

}  // namespace udb
