#pragma once

#include <string>

#include "XML/values.h"

namespace err {

// The text with U+FFFD for everything that XML 1.0 has no form for, such as a control character.
std::wstring WritableText(std::wstring text);

// A text from anywhere: what people type, names of files, what a crash left behind.
struct Text_t : xml::string_t {
    Text_t(const std::wstring& text) : xml::string_t(WritableText(text)) {}
    Text_t(const wchar_t* text) : Text_t(std::wstring(text)) {}
    using SchemaBuiltIn_t::SchemaBuiltIn_t;
};

}  // namespace err
