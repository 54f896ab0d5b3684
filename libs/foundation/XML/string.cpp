#include "XML/string.h"

#include <algorithm>

namespace xml {

namespace {

bool IsFirstHalf(XMLCh unit) {
    return unit >= 0xD800 && unit <= 0xDBFF;
}

bool IsSecondHalf(XMLCh unit) {
    return unit >= 0xDC00 && unit <= 0xDFFF;
}

bool IsForbidden(wchar_t character) {
    const auto code = static_cast<char32_t>(character);
    if (code < 0x20) {
        return code != U'\t' && code != U'\n' && code != U'\r';
    }
    const bool isSurrogate = code >= 0xD800 && code <= 0xDFFF;
    return isSurrogate || code == 0xFFFE || code == 0xFFFF || code > 0x10FFFF;
}

}  // namespace

XercesString_t WideToXerces(const wchar_t* text) {
    XercesString_t units;
    for (; text != nullptr && *text != L'\0'; ++text) {
        const char32_t character = *text;
        if (character <= 0xFFFF) {
            units += static_cast<XMLCh>(character);
        } else if (character <= 0x10FFFF) {
            units += static_cast<XMLCh>(0xD800 + ((character - 0x10000) >> 10));
            units += static_cast<XMLCh>(0xDC00 + ((character - 0x10000) & 0x3FF));
        } else {  // no character
            units += u'\uFFFD';
        }
    }
    return units;
}

XercesString_t WideToXerces(const std::wstring& text) {
    return WideToXerces(text.c_str());
}

std::wstring XercesToWide(const XMLCh* text) {
    std::wstring wide;
    for (; text != nullptr && *text != 0; ++text) {
        if (IsFirstHalf(text[0]) && IsSecondHalf(text[1])) {
            wide += static_cast<wchar_t>(0x10000 + ((text[0] - 0xD800) << 10) + (text[1] - 0xDC00));
            ++text;
        } else {
            wide += static_cast<wchar_t>(*text);
        }
    }
    return wide;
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
