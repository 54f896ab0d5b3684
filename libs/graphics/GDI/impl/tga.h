#pragma once

#include <cstdint>

class QImage;
class QIODevice;

namespace gdi::impl {

// An uncompressed picture in true colours, from the file's start. Null when it is of another kind,
// has more pixels than that, or isn't whole. Qt's own decoder misplaces the pixels behind an ID or
// a colour map, and shows 16 bits much too dark.
QImage ReadTga(QIODevice& file, std::int64_t mostPixels);

}  // namespace gdi::impl
