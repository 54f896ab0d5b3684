#pragma once

#include <string>

class QImage;

namespace gdi::impl {

inline constexpr int gcBmpHeaderSize = 70;  // as much of it as the colours depend on

// Where the components of a BMP have fewer than eight bits, Qt's decoder makes its white a little
// grey. This makes it white again, and opaque what has all bits of its alpha.
void BrightenBmp(QImage& image, const std::string& header);

}  // namespace gdi::impl
