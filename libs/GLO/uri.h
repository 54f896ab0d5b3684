#pragma once

#include <string>

// Percent-escapes, which stand for the bytes of a text's UTF-8 form. There are two strengths: for a
// whole address, whose delimiters stay, and for a single value within one.

namespace glo {

std::wstring EncodeUri(const std::wstring& uri);
// Also turns a "file://" address into the path. "" when the escapes are no UTF-8.
std::wstring DecodeUri(const std::wstring& uri);

}  // namespace glo

namespace base::network {

std::string UriEncodeParam(const std::string& value);
std::wstring UriEncodeParam(const std::wstring& value);
// Reads "+" as a blank. The wide form throws std::range_error when the escapes are no UTF-8.
std::string UriDecodeParam(const std::string& value);
std::wstring UriDecodeParam(const std::wstring& value);

}  // namespace base::network
