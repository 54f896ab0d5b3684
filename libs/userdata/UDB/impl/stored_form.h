#pragma once

#include "DOC/list.h"
#include "DOC/optional.h"
#include "WIN/encoding.h"

// What the readers and writers of all records need.
namespace udb {

// Wide texts are stored in the encoding that was last set on the stream.
inline void UseUtf8(doc::Input_t& in) {
    in.Stream().encodingg(win::Utf8Encoding());
}
inline void UseUtf8(doc::Output_t& out) {
    out.Stream().encodingp(win::Utf8Encoding());
}

template <typename Value>
Value ReadValue(doc::Input_t& in) {
    Value value{};
    in >> value;
    return value;
}

// Reads past fields that nothing uses any more.
template <typename... Values>
void Skip(doc::Input_t& in) {
    (ReadValue<Values>(in), ...);
}

// 32 bits. A number below 0 or above the last value fails the stream; the result is then 0.
template <typename Enumeration>
Enumeration ReadEnumeration(doc::Input_t& in, Enumeration last) {
    int number = 0;
    in >> number;
    if (number < 0 || number > static_cast<int>(last)) {
        in.Fail();
        return Enumeration{};
    }
    return static_cast<Enumeration>(number);
}

}  // namespace udb
