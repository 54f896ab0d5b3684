#pragma once

#include <string>

// Texts in a given encoding and in the user's language. Encodings are the numbers of
// WIN/encoding.h.
namespace glo {

// Narrow text from wide. What the encoding cannot hold is replaced; a text with anything that is no
// character gives "".
std::string string(const std::wstring& text, unsigned int encoding);

// Wide text from narrow, up to its first zero byte; "" when the bytes are not valid in the
// encoding. An unknown encoding is taken as UTF-8.
std::wstring wstring(const std::string& text, unsigned int encoding);

// Order in the user's language, case ignored, accents not: below 0, 0 or above 0.
int CompareNoCase(const std::wstring& a, const std::wstring& b);

}  // namespace glo
