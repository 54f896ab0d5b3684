#pragma once

#include <string>

// Addresses and their percent-escapes, which stand for the bytes of a text's UTF-8 form. There are
// two kinds of functions: for a whole address, which keep its delimiters, and for a single value
// within one.

namespace glo {

std::wstring EncodeUri(const std::wstring& uri);
// The address without its escapes, or the path of a "file://" address. "" when the escapes are no
// UTF-8.
std::wstring DecodeUri(const std::wstring& uri);

// The "file://" address of an absolute path.
std::wstring FileUrl(const std::wstring& path);

// The URL for something that a user typed: an existing file, or a web address that may lack its
// "http://".
std::wstring urlWithFreeformString(const std::wstring& text);

// The first free one of "notes.txt", "notes 2.txt", "notes 3.txt" ... for a "file://" address.
std::wstring uniqueFileUrl(const std::wstring& url);

}  // namespace glo

namespace base::network {

std::string UriEncodeParam(const std::string& value);
std::wstring UriEncodeParam(const std::wstring& value);
// Reads "+" as a blank. The wide form throws std::range_error when the escapes are no UTF-8.
std::string UriDecodeParam(const std::string& value);
std::wstring UriDecodeParam(const std::wstring& value);

}  // namespace base::network
