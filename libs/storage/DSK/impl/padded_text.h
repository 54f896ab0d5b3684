#pragma once

#include <cstddef>
#include <string>

#include "BIN/istream.h"
#include "BIN/ostream.h"

// Texts in an image have no end mark. They fill a field of fixed length, with blanks if need be.
namespace dsk {

// The whole field, blanks and all.
inline std::string ReadField(bin::istream& in, std::size_t length) {
    std::string text(length, ' ');
    in.BinInput(text.data(), length);
    return text;
}

inline void WriteField(bin::ostream& out, std::string text, std::size_t length) {
    text.resize(length, ' ');
    out.write(text.data(), length);
}

}  // namespace dsk
