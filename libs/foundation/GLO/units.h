#pragma once

#include <unicode/unistr.h>

#include <string>
#include <string_view>

// Wide texts (a character a unit) to and from ICU's strings (UTF-16 units). Surrogate pairs are
// formed and joined; a lone surrogate passes unchanged.
namespace glo {

icu::UnicodeString UnitsFromWide(std::wstring_view text);
std::wstring WideFromUnits(const icu::UnicodeString& text);

}  // namespace glo
