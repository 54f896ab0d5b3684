/*
 * Lets enumerations be streamed like numbers, by way of a signed 32-bit integer in both
 * directions.
 */
#pragma once

#include <cstdint>
#include <type_traits>

#include "BIN/istream.h"
#include "BIN/ostream.h"

namespace tdb {

// Card records store every enumeration in 32 bits.
template <typename Enumeration>
requires std::is_enum_v<Enumeration> bin::istream& operator>>(bin::istream& in,
                                                              Enumeration& value) {
    auto number = static_cast<std::int32_t>(value);
    in >> number;
    // The cast also accepts numbers that no enumerator has, so a reader that cares must check
    // afterwards, as ReadCardProduct does with IsKnown.
    value = static_cast<Enumeration>(number);
    return in;
}

template <typename Enumeration>
requires std::is_enum_v<Enumeration> bin::ostream& operator<<(bin::ostream& out,
                                                              Enumeration value) {
    return out << static_cast<std::int32_t>(value);
}

}  // namespace tdb
