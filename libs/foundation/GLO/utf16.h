#pragma once

#include <unicode/unistr.h>

#include <string>
#include <string_view>

// Converts between wide texts (UTF-32) and ICU's strings (UTF-16). A lone surrogate passes
// unchanged.
namespace glo {

icu::UnicodeString Utf16FromWide(std::wstring_view text);
std::wstring WideFromUtf16(const icu::UnicodeString& text);

}  // namespace glo
