#pragma once

#include "GDI/images/cg_image.h"

class QIODevice;

// What Qt does for JPEG and TIFF only.
namespace gdi::impl {

// How a PNG is to be turned when it is shown, as Exif numbers it: from 1, which is upright, to 8.
int OrientationOfPng(QIODevice& file);

CGImageRef Upright(CGImageRef picture, int orientation);

}  // namespace gdi::impl
