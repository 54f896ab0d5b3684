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
    wide.reserve(text.length());
    for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        wide += static_cast<wchar_t>(text.char32At(i));
    }
    return wide;
}

}  // namespace glo
