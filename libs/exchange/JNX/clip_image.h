#pragma once

#include <cstdint>
#include <string>

#include "BIN/ostream.h"
#include "GEO/box.h"

namespace jnx {

// Writes as a JPEG what lies in the clip box of an image that covers the image box: whole pixels,
// and at least one. Throws jnx::Exception_t when the clip box reaches beyond the image, or that is
// no image.
void ClipImage(const std::wstring& imagePath, bin::ostream& out, const geo::Box_t& imageBox,
               const geo::Box_t& clipBox, std::uint16_t& width, std::uint16_t& height);

}  // namespace jnx
