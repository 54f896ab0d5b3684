/*
 * Holds a version as one whole number, so that comparing two versions compares numbers. The stream
 * operators store that number alone, without any text or separator.
 */
#pragma once

#include <compare>
#include <string>

#include "BIN/istream.h"
#include "BIN/ostream.h"

namespace doc {

// A version times 100: 188 is 1.88.
struct Version_t {
    unsigned short number = 0;

    std::wstring String() const;  // "1.88"
    auto operator<=>(const Version_t&) const = default;
};

inline bin::ostream& operator<<(bin::ostream& out, const Version_t& version) {
    return out << version.number;
}
inline bin::istream& operator>>(bin::istream& in, Version_t& version) {
    return in >> version.number;
}

}  // namespace doc
