#pragma once

#include <string>
#include <string_view>

namespace xif::impl {

// Gives a JPEG the EXIF block that a copy of it has. All its other bytes stay: further pictures
// behind the first are found by their distance from an index among them. Throws std::runtime_error
// when that index stands before the block and would lead elsewhere.
std::string WithExifBlockOf(std::string_view copy, const std::string& jpeg);

}  // namespace xif::impl
