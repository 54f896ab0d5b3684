#pragma once

#include <optional>
#include <string>
#include <string_view>

// Text encodings are told apart by the numbers that stored files, devices and all libraries use.
namespace win {

inline constexpr unsigned int gcEncodingUtf8 = 0x08000100;
inline constexpr unsigned int gcEncodingAscii = 0x0600;
inline constexpr unsigned int gcEncodingWindowsLatin1 = 0x0500;

// References, since streams and comparators keep one.
const unsigned int& Utf8Encoding();
const unsigned int& AsciiEncoding();
const unsigned int& SystemEncoding();  // of file names and of programs' output: UTF-8
const unsigned int& DeviceSystemEncoding();
const unsigned int& AppEncoding();  // of narrow texts in the program's language (WIN/language.h)

// The encoding of a Windows code page (1252, 932, 65001 ...), nothing for an unknown one.
std::optional<unsigned int> EncodingFromCodePage(unsigned int codePage);

// The text in an encoding; what the encoding lacks is replaced by "?". Nothing when the text holds
// an invalid code point.
std::optional<std::string> EncodedText(std::wstring_view text, unsigned int encoding);

// The text that the bytes hold, nothing when they are not valid in the encoding. An unknown
// encoding is taken as UTF-8.
std::optional<std::wstring> DecodedText(std::string_view bytes, unsigned int encoding);

}  // namespace win
