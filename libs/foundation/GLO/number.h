#pragma once

#include <locale>
#include <sstream>
#include <string>
#include <type_traits>

#include "GLO/exception.h"

namespace glo {

// A text is not a valid number. Reason() returns that text.
class BadNumberFormat_t : public Exception_t {
public:
    BadNumberFormat_t(const char* sourceFile, unsigned short line, const std::wstring& text)
        : Exception_t(sourceFile, line, text) {}
};

// The number that a text begins with: decimal, or hexadecimal behind "0x". Blanks in front of it
// and whatever follows it do not matter. Throws BadNumberFormat_t, with the given file and line,
// when there is none or when it does not fit the type.
template <typename Number>
Number StringToNum(const std::wstring& text, const char* sourceFile, unsigned short line) {
    std::wistringstream in(text);
    in.imbue(std::locale::classic());
    if (text.starts_with(L"0x") || text.starts_with(L"0X")) {
        in >> std::hex;
    }
    in >> std::ws;
    // A stream would read -1 as the highest number.
    const bool isBelowAll = std::is_unsigned_v<Number> && in.peek() == L'-';
    Number number{};
    if (isBelowAll || !(in >> number)) {
        throw BadNumberFormat_t(sourceFile, line, text);
    }
    return number;
}

}  // namespace glo
