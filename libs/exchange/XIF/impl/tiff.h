#pragma once

#include <cstddef>
#include <string_view>

namespace xif::impl {

// The pages of a TIFF file, and the images below them, such as the raw one of a DNG file. None for
// other files.
std::size_t TiffImageCount(std::string_view file);

}  // namespace xif::impl
