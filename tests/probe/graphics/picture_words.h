/*
 * Declares helpers that read a rectangle from a word and save an image to the path that a word
 * names.
 */
#pragma once

#include <string>

#include "GDI/images/image.h"

namespace probe {

gdi::Rect_t RectOf(const std::string& word);  // `X,Y,W,H`

void SavePicture(const gdi::CoreGraphicsImage_t& image, const std::string& pathWord,
                 gdi::ImageType_t type);

}  // namespace probe
