#include "GLO/utf16.h"

#include <unicode/utf16.h>

namespace glo {

// Names are compared and XML is read through this, so it has to be quick.
icu::UnicodeString Utf16FromWide(std::wstring_view text) {
    constexpr char32_t cLastCharacter = 0x10FFFF;
    icu::UnicodeString result;
    char16_t* const units = result.getBuffer(static_cast<int32_t>(text.size()) * U16_MAX_LENGTH);
    int32_t length = 0;
    for (const wchar_t character : text) {
        const auto code = static_cast<char32_t>(character);
        const char32_t valid = code <= cLastCharacter ? code : U'\uFFFD';
        U16_APPEND_UNSAFE(units, length, valid);
    }
    result.releaseBuffer(length);
    return result;
}

std::wstring WideFromUtf16(const icu::UnicodeString& text) {
    std::wstring wide;
    const char16_t* const units = text.getBuffer();
    const int32_t length = text.length();
    wide.reserve(length);
    for (int32_t i = 0; i < length;) {
        UChar32 character = 0;
        U16_NEXT(units, i, length, character);  // half a pair comes as it is
        wide += static_cast<wchar_t>(character);
    }
    return wide;
}

}  // namespace glo
