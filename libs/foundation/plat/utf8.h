#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Strict UTF-8 (RFC 3629): no overlong forms, no surrogates, nothing above U+10FFFF.
namespace plat {

// Bytes of the character that the text begins with; 0 when it begins with none, or is empty.
std::size_t CharacterLength(std::string_view utf8);

// Whether all code points are valid: no surrogates, nothing above U+10FFFF.
bool IsText(std::wstring_view wide);

// False for invalid UTF-8 or an invalid code point; the result is then not to be used.
bool WideFromUtf8(std::string_view utf8, std::wstring& wide);
bool Utf8FromWide(std::wstring_view wide, std::string& utf8);

// For texts that must be shown whatever they hold: invalid parts become U+FFFD.
std::string ReadableUtf8(std::wstring_view wide);
std::wstring ReadableWide(std::string_view utf8);

}  // namespace plat
