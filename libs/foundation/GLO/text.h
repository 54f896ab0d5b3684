#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "WIN/encoding.h"

// Texts in a given encoding, and in the user's language.
//
// Encodings are the numbers of WIN/encoding.h. Wide texts need none. Nothing here fails: what
// cannot be converted gives an empty text, or stays as it is where only its case was to change.
namespace glo {

// Narrow text from wide. What the encoding cannot hold is replaced; a text with an invalid code
// point gives "".
std::string string(const std::wstring& text, unsigned int encoding);

// Wide text from narrow, up to its first zero byte; "" when the bytes are not valid in the
// encoding. An unknown encoding is taken as UTF-8.
std::wstring wstring(const std::string& text, unsigned int encoding);

// The encoding of the exceptions' `what()` texts.
inline constexpr unsigned int gcErrStdEncoding = win::gcEncodingUtf8;

std::size_t SizeInBytes(const std::wstring& text, unsigned int encoding);
// The longest beginning of the text that fits into so many bytes.
std::wstring TrimToByteLength(const std::wstring& text, unsigned int encoding, std::size_t limit);

// Changes the letter case by full Unicode mappings, the same in every locale, so a text may grow:
// "ß" becomes "SS". For a single character the first one of the result counts.
std::wstring tolowerstr(const std::wstring& text);
std::wstring toupperstr(const std::wstring& text);
std::string tolowerstr(const std::string& text, unsigned int encoding);
std::string toupperstr(const std::string& text, unsigned int encoding);
wchar_t to_lower(wchar_t character);
wchar_t to_upper(wchar_t character);
char to_lower(char character, unsigned int encoding);
char to_upper(char character, unsigned int encoding);
// Changes the letter case in place: what grows beyond the range is cut off.
void to_lower(wchar_t* first, wchar_t* last);
void to_lower(char* first, char* last, unsigned int encoding);

// Classes of characters. A byte that is no whole character of the encoding belongs to none, nor do
// characters above U+FFFF.
bool IsAlpha(wchar_t character);  // letters and marks
bool IsAlpha(char character, unsigned int encoding);
bool IsNumeric(wchar_t character);  // decimal digits
bool IsNumeric(char character, unsigned int encoding);
bool IsAlphaNumeric(wchar_t character);  // letters, marks, and numbers of every kind
bool IsAlphaNumeric(char character, unsigned int encoding);
bool IsPrintable(wchar_t character);  // those and punctuation; no blanks, no "+" or "$"
bool IsPrintable(char character, unsigned int encoding);
bool IsWhitespace(wchar_t character);
bool IsWhitespace(char character, unsigned int encoding);

// The text without the characters of the set at its two ends.
std::string Trim(const std::string& text, const std::string& set);
std::wstring Trim(const std::wstring& text, const std::wstring& set);
std::string TrimWhiteSpace(const std::string& text);
std::wstring TrimWhiteSpace(const std::wstring& text);

// The first `count` characters at or behind `start` that are no white space.
std::wstring SubStrNoSpaces(const std::wstring& text, std::size_t start, std::size_t count);

// The runs of characters that are not in the set. There are no empty pieces.
std::vector<std::wstring> StrTokenize(const std::wstring& text, const std::wstring& delimiters);

// Replaces from left to right; what was inserted is not searched again.
std::wstring StrReplaceOccurrences(const std::wstring& text, const std::wstring& search,
                                   const std::wstring& replacement);

// How many characters must be inserted, removed or exchanged to get from one text to the other.
std::uint32_t LevenshteinDistance(const std::wstring& a, const std::wstring& b);

// Order in the user's language, case ignored, accents not: below 0, 0 or above 0. Narrow texts that
// are not valid in the encoding come last, in the order of their bytes.
int CompareNoCase(const std::wstring& a, const std::wstring& b);
int CompareNoCase(const std::string& a, const std::string& b, unsigned int encoding);

// The order of CompareNoCase as function objects, for containers and searches.
struct WNoCaseLessThan_t {
    bool operator()(const std::wstring& a, const std::wstring& b) const;
};
struct WNoCaseEqualTo_t {
    bool operator()(const std::wstring& a, const std::wstring& b) const;
};
struct NoCaseLessThan_t {
    unsigned int encoding;
    bool operator()(const std::string& a, const std::string& b) const;
};
struct NoCaseEqualTo_t {
    unsigned int encoding;
    bool operator()(const std::string& a, const std::string& b) const;
};

// Looks at no more characters of the text than the beginning has. So in a sorted range it finds the
// texts that begin with it.
struct WNoCasePartialLessThan_t {
    bool operator()(const std::wstring& text, const std::wstring& beginning) const;
};
// True when one of the texts begins with the other.
struct WNoCasePartialEqualTo_t {
    bool operator()(const std::wstring& a, const std::wstring& b) const;
};
struct NoCasePartialEqualTo_t {
    unsigned int encoding;
    bool operator()(const std::string& a, const std::string& b) const;
};

// Shown where the selected things hold different values: "<Multiple>".
std::wstring multipleTokenString();
bool isMultipleTokenString(const std::wstring& text);

}  // namespace glo
