#include "UDB/files/image_files.h"

#include <algorithm>
#include <string_view>

#include "GLO/text.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"

namespace udb {

bool HasSupportedImageExtension(const std::wstring& path) {
    constexpr std::wstring_view cExtensions[] = {L".GIF", L".JPE", L".JPEG", L".JPG",
                                                 L".PNG", L".TIF", L".TIFF"};
    const std::wstring extension = glo::toupperstr(base::file::PathComponents_t(path).extension);
    return std::ranges::find(cExtensions, extension) != std::end(cExtensions);
}

bool IsSupportedImageFile(const std::wstring& path) {
    return HasSupportedImageExtension(path) && win::FileExists(path);
}

}  // namespace udb
