#pragma once

#include <string_view>
#include <vector>

namespace xif::impl {

// The data of all pictures in a TIFF file: those of its pages, and those below them, such as the
// raw one of a DNG file. An empty piece precedes each. None for other files. ORF files are TIFF
// with another beginning. Throws std::runtime_error for a picture that doesn't tell the sizes of
// all its pieces, and for a file so damaged that they overlap again and again.
std::vector<std::string_view> TiffPictures(std::string_view file);

}  // namespace xif::impl
