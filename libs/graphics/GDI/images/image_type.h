#pragma once

namespace gdi {

// The kinds of picture files that are read. Only the first two are written.
enum class ImageType_t { Png, Jpeg, Gif, Bmp, Tiff, Tga };

}  // namespace gdi
