#pragma once

#include <string>
#include <utility>

#include "DOC/fwd.h"
#include "GLO/optional.h"

namespace udb {

// A text that is stored in the encoding of its document's version: UTF-8 from 109 on, the system's
// before. That encoding stays set on the stream, for the plain texts that follow.
class String_t : public std::wstring {
public:
    String_t() = default;
    explicit String_t(std::wstring text) : std::wstring(std::move(text)) {}

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;
};

// Like String_t, for a text that may be absent.
class OptionalString_t : public glo::Optional_t<std::wstring> {
public:
    OptionalString_t() = default;
    explicit OptionalString_t(const glo::Optional_t<std::wstring>& text) : Optional_t(text) {}

    // An absent text leaves what was there, so read into a new one.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;
};

}  // namespace udb
