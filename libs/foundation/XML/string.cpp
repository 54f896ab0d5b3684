/*
 * Converts between wide texts and the parser's UTF-16 by way of ICU strings, and replaces what XML
 * can't hold. The overloads for string objects go through the pointer ones, which is what ends a
 * text at its first zero.
 */
#include "XML/string.h"

#include <algorithm>

#include "GLO/utf16.h"

namespace xml {

namespace {

bool IsForbidden(wchar_t character) {
    const auto code = static_cast<char32_t>(character);
    if (code < 0x20) {
        return code != U'\t' && code != U'\n' && code != U'\r';
    }
    // A wide character holds a whole code point here, so a value in the surrogate range is half a
    // pair standing alone. U+1F600, for one, passes as a single character.
    const bool isSurrogate = code >= 0xD800 && code <= 0xDFFF;
    return isSurrogate || code == 0xFFFE || code == 0xFFFF || code > 0x10FFFF;
}

}  // namespace

XercesString_t WideToXerces(const wchar_t* text) {
    const icu::UnicodeString units = glo::Utf16FromWide(text == nullptr ? L"" : text);
    return {units.getBuffer(), static_cast<std::size_t>(units.length())};
}

XercesString_t WideToXerces(const std::wstring& text) {
    return WideToXerces(text.c_str());
}

std::wstring XercesToWide(const XMLCh* text) {
    constexpr int32_t cUpToZero = -1;
    return text == nullptr
               ? std::wstring()
               : glo::WideFromUtf16(icu::UnicodeString(true, text, cUpToZero));  // not copied
}

std::wstring XercesToWide(const XercesString_t& text) {
    return XercesToWide(text.c_str());
}

std::wstring WritableText(std::wstring text) {
    std::replace_if(text.begin(), text.end(), IsForbidden, L'\uFFFD');
    return text;
}

OptXercesString_t::OptXercesString_t(const XMLCh* text) {
    if (text != nullptr) {
        SetValue(text);
    }
}

}  // namespace xml
