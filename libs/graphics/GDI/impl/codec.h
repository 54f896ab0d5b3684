#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "GDI/images/cg_image.h"
#include "GDI/images/image_type.h"

// What Qt does for pictures: decoding, encoding and resampling. Needs no application object.
namespace gdi::impl {

// Null for what is no picture, or is too large. The content tells the type.
CGImageRef Decode(std::span<const char> bytes, std::optional<ImageType_t> only = std::nullopt);
// Null for what is no picture, or is too large. With a limit other than 0, the picture is turned as
// its file says and shrunk to that many pixels on its longer side.
CGImageRef DecodeFile(const std::wstring& path, unsigned int longestSide);

// Empty when it can't be done.
std::vector<char> Encode(const CGImage& picture, ImageType_t type);

CGImageRef Resample(const CGImage& picture, int width, int height);

}  // namespace gdi::impl
