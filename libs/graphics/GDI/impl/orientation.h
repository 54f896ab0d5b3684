#pragma once

class QIODevice;
class QImage;

// What Qt does for JPEG and TIFF only.
namespace gdi::impl {

// How a PNG is to be turned when it is shown, as Exif numbers it: from 1, which is upright, to 8.
int OrientationOfPng(QIODevice& file);

QImage Upright(const QImage& image, int orientation);

}  // namespace gdi::impl
