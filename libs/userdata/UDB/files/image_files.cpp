/*
 * Tells pictures and overlays by their names, and by their content only where the name doesn't
 * settle it. IsOverlayFile tries its own extensions before it asks IsPicture.
 */
#include "UDB/files/image_files.h"

#include <algorithm>
#include <string_view>

#include "GDI/images/image.h"
#include "GLO/text.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

bool HasSupportedImageExtension(const std::wstring& path) {
    constexpr std::wstring_view cExtensions[] = {L".GIF", L".JPE", L".JPEG", L".JPG",
                                                 L".PNG", L".TIF", L".TIFF"};
    // The extension keeps its dot, so a.b.Png gives .PNG; entries of the list need the dot and
    // capitals.
    const std::wstring extension = glo::toupperstr(base::file::PathComponents_t(path).extension);
    return std::ranges::find(cExtensions, extension) != std::end(cExtensions);
}

bool IsSupportedImageFile(const std::wstring& path) {
    return HasSupportedImageExtension(path) && win::FileExists(path);
}

bool IsPicture(const std::wstring& path) {
    const std::string file = plat::fs::AfterLinks(base::file::SystemPath(path));
    // The name behind the links counts, so a link.jpg that leads to id_rsa has to pass the test of
    // its content below.
    if (HasSupportedImageExtension(plat::ReadableWide(file))) {
        return win::FileExists(path);
    }
    try {
        // Only whether this throws matters; exceptions of other kinds reach the caller.
        gdi::ImageDimensions(path);
        return true;
    } catch (const gdi::InvalidImage_t&) {
        return false;
    }
}

bool IsOverlayFile(const std::wstring& path) {
    constexpr const wchar_t* cExtensions[] = {L".kml", L".kmz", L".jnx"};
    return std::ranges::any_of(
               cExtensions,
               [&](const wchar_t* extension) { return win::FileExistsOfKind(path, extension); }) ||
           IsPicture(path);
}

}  // namespace udb
