#include "ERR/text.h"

#include <algorithm>

namespace err {

namespace {

bool IsForbidden(wchar_t character) {
    const auto code = static_cast<char32_t>(character);
    if (code < 0x20) {
        return code != U'\t' && code != U'\n' && code != U'\r';
    }
    const bool isSurrogate = code >= 0xD800 && code <= 0xDFFF;
    return isSurrogate || code == 0xFFFE || code == 0xFFFF || code > 0x10FFFF;
}

}  // namespace

std::wstring WritableText(std::wstring text) {
    std::replace_if(text.begin(), text.end(), IsForbidden, L'\uFFFD');
    return text;
}

}  // namespace err
