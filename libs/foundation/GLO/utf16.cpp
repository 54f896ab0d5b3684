#include "GLO/utf16.h"

#include <unicode/utf16.h>

namespace glo {

icu::UnicodeString Utf16FromWide(std::wstring_view text) {
    icu::UnicodeString units(static_cast<int32_t>(text.size()), UChar32{0}, 0);
    for (const wchar_t character : text) {
        units.append(static_cast<UChar32>(character));
    }
    return units;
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
