#pragma once

#include <string>

#include "GLO/optional.h"
#include "XML/xerces.h"

namespace xml {

// The parser library's texts: UTF-16.
using XercesString_t = std::basic_string<XMLCh>;

// Converts between the suite's wide texts and the parser's. A text ends at its first zero
// character; a null pointer is an empty text. Halves of a surrogate pair that stand alone pass
// unchanged.
XercesString_t WideToXerces(const wchar_t* text);
XercesString_t WideToXerces(const std::wstring& text);
std::wstring XercesToWide(const XMLCh* text);
std::wstring XercesToWide(const XercesString_t& text);

// The text with U+FFFD for every character that XML 1.0 can't hold, such as a control character.
// One of those would make a whole document unwritable. xml::string_t is written through this;
// code that puts outside texts into a tree by hand calls it itself.
std::wstring WritableText(std::wstring text);

// For namespaces, prefixes and schema locations, where none and an empty one are two things.
class OptXercesString_t : public glo::Optional_t<XercesString_t> {
public:
    OptXercesString_t() = default;
    OptXercesString_t(const XMLCh* text);  // a null pointer is none
    OptXercesString_t(const XercesString_t& text) : glo::Optional_t<XercesString_t>(text) {}

    // The parser library's form: a null pointer for none.
    const XMLCh* Pointer() const { return IsKnown() ? GetValue().c_str() : nullptr; }
};

}  // namespace xml
