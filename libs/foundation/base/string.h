#pragma once

#include <string>
#include <string_view>
#include <vector>

// Texts. Those for users, names and paths are wide strings of whole Unicode characters; narrow ones
// are UTF-8 unless an encoding is named.
namespace base::string {

// Throws std::range_error for invalid UTF-8 and invalid code points; nothing is replaced or
// skipped.
std::wstring StrToWStr(std::string_view utf8);
std::string WStrToStr(std::wstring_view wide);

// Equal in the user's language when case is ignored; accents count. Narrow texts that are no UTF-8
// are compared byte by byte.
bool NoCaseEqual(const std::wstring& a, const std::wstring& b);
bool NoCaseEqual(const std::string& a, const std::string& b);

// Full Unicode mappings, the same in every locale, so a text may grow ("ß" becomes "SS"). Narrow
// texts that are no UTF-8 come back unchanged.
std::wstring ToUpper(const std::wstring& text);
std::wstring ToLower(const std::wstring& text);
std::string ToUpper(const std::string& text);
std::string ToLower(const std::string& text);

// Fills the places "{0}", "{1}" ... "{12}" of a text. What was inserted is not searched again. Logs
// a warning that names the caller's file and line when places and replacements do not match.
void Replace(std::wstring& text, const std::vector<std::wstring>& replacements,
             const char* sourceFile, unsigned short line);
void Replace(std::string& text, const std::vector<std::string>& replacements,
             const char* sourceFile, unsigned short line);

// A number with that many decimals, a "." before them, and no grouping, whatever the locale.
std::wstring FixedNumber(double number, int decimals);

// The runs of characters that are not in the set. There are no empty pieces.
std::vector<std::string> Split(const std::string& text, const std::string& delimiters);
std::vector<std::wstring> Split(const std::wstring& text, const std::wstring& delimiters);

// The text without line ends at its two ends.
std::wstring stringByTrimmingNewlineCharacters(const std::wstring& text);

// The HTML text with its tags removed. Paragraphs and <br> end a line; entities stay as they are.
std::wstring stringByStrippingHtml(const std::wstring& html);

}  // namespace base::string
