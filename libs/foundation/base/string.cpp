/*
 * Converts, compares, case-maps, fills, splits and trims texts, mostly in a wide and a narrow
 * form. Filling and splitting are templates over the string type, so both forms run the same code.
 * Narrow case mapping goes to wide text and back instead, because it works on whole characters.
 * The two conversions throw on malformed input, while case mapping hands such input back as it
 * came.
 */
#include "base/string.h"

#include <unicode/locid.h>

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "GLO/text.h"
#include "GLO/utf16.h"
#include "base/log.h"
#include "plat/utf8.h"

namespace base::string {

namespace {

// An empty set of delimiters makes the whole text one piece, and a text of delimiters alone gives
// none. For ",,a,,b," and "," start is 2 and end 3, which gives "a"; then 5 and 6 give "b"; the
// next search finds nothing and ends the loop.
template <typename Text>
std::vector<Text> SplitText(const Text& text, const Text& delimiters) {
    std::vector<Text> pieces;
    for (auto start = text.find_first_not_of(delimiters); start != text.npos;) {
        // When no delimiter follows, npos becomes the text's length, so the last piece ends there.
        const auto end = std::min(text.find_first_of(delimiters, start), text.size());
        pieces.push_back(text.substr(start, end - start));
        start = text.find_first_not_of(delimiters, end);
    }
    return pieces;
}

// A place "{12}" of a text.
struct Place_t {
    std::size_t index = 0;
    std::size_t length = 0;  // with its braces; 0 when there is no place
};

// The place that may begin with the given brace. The character behind the digits is always its
// closing brace and not looked at.
template <typename Text>
Place_t PlaceAt(const Text& text, std::size_t brace) {
    constexpr std::size_t cBeyondAny = 1'000'000;
    Place_t place;
    std::size_t end = brace + 1;
    for (; end < text.size() && text[end] >= '0' && text[end] <= '9'; ++end) {
        const std::size_t digit = text[end] - '0';
        // The cap keeps a long row of digits from wrapping round to a small, valid index. "{12}"
        // gives 1, then 1 * 10 + 2 = 12.
        place.index = std::min(place.index * 10 + digit, cBeyondAny);
    }
    // For "{12}" at 0, end is 3 and the length 4. A brace without digits leaves end at brace + 1
    // and gets 0.
    place.length = end == brace + 1 ? 0 : end + 1 - brace;
    return place;
}

template <typename Text>
void Fill(Text& text, const std::vector<Text>& replacements, const char* sourceFile,
          unsigned short line) {
    // Fills are counted, not the replacements used: "{0}{0}" with one replacement counts 2 and so
    // warns.
    std::size_t count = 0;
    bool isPlaceLeft = false;
    for (auto brace = text.find('{'); brace != text.npos;) {
        const Place_t place = PlaceAt(text, brace);
        if (place.length > 0 && place.index < replacements.size()) {
            const Text& replacement = replacements[place.index];
            text.replace(brace, place.length, replacement);
            // The search goes on behind the inserted text, so braces in a replacement stay as they
            // are: "{1}{0}" with "{1}" and "x" becomes "x{1}".
            brace = text.find('{', brace + replacement.size());
            ++count;
        } else {
            // A place whose index has no replacement stays in the text. A brace without digits is
            // plain text and causes no warning.
            isPlaceLeft |= place.length > 0;
            brace = text.find('{', brace + 1);
        }
    }
    if (count != replacements.size() || isPlaceLeft) {
        system::Log(system::LogLevel::Warning, L"Wrong number of replacements for string at " +
                                                   plat::ReadableWide(sourceFile) + L": " +
                                                   std::to_wstring(line));
    }
}

std::wstring ReplacementOfTag(const std::wstring& tag) {
    if (tag == L"<>") {  // no tag
        return tag;
    }
    // Tags are compared in lower case, so "<BR>" ends a line too.
    const std::wstring name = ToLower(tag);
    return name == L"</p>" || name == L"<br>" || name == L"<br/>" ? L"\n" : L"";
}

template <typename Mapping>
std::string Mapped(const std::string& utf8, Mapping mapping) {
    std::wstring wide;
    return plat::WideFromUtf8(utf8, wide) ? plat::ReadableUtf8(mapping(wide)) : utf8;
}

}  // namespace

std::wstring StrToWStr(std::string_view utf8) {
    std::wstring wide;
    if (!plat::WideFromUtf8(utf8, wide)) {
        throw std::range_error("wstring_convert: from_bytes error");
    }
    return wide;
}

std::string WStrToStr(std::wstring_view wide) {
    std::string utf8;
    if (!plat::Utf8FromWide(wide, utf8)) {
        throw std::range_error("wstring_convert: to_bytes error");
    }
    return utf8;
}

bool NoCaseEqual(const std::wstring& a, const std::wstring& b) {
    return glo::CompareNoCase(a, b) == 0;
}

bool NoCaseEqual(const std::string& a, const std::string& b) {
    return glo::CompareNoCase(a, b, win::gcEncodingUtf8) == 0;
}

std::wstring ToUpper(const std::wstring& text) {
    // What IsText refuses skips the round trip through UTF-16 and comes back unchanged.
    if (!plat::IsText(text)) {
        return text;
    }
    // The root locale keeps language-specific rules out: "i" becomes "I" even for a Turkish user.
    return glo::WideFromUtf16(glo::Utf16FromWide(text).toUpper(icu::Locale::getRoot()));
}

std::wstring ToLower(const std::wstring& text) {
    if (!plat::IsText(text)) {
        return text;
    }
    return glo::WideFromUtf16(glo::Utf16FromWide(text).toLower(icu::Locale::getRoot()));
}

std::string ToUpper(const std::string& text) {
    // The lambda picks the wide overload; a template argument can't be deduced from the overloaded
    // name alone.
    return Mapped(text, [](const std::wstring& wide) { return ToUpper(wide); });
}

std::string ToLower(const std::string& text) {
    return Mapped(text, [](const std::wstring& wide) { return ToLower(wide); });
}

void Replace(std::wstring& text, const std::vector<std::wstring>& replacements,
             const char* sourceFile, unsigned short line) {
    Fill(text, replacements, sourceFile, line);
}

void Replace(std::string& text, const std::vector<std::string>& replacements,
             const char* sourceFile, unsigned short line) {
    Fill(text, replacements, sourceFile, line);
}

std::wstring FixedNumber(double number, int decimals) {
    char text[512];  // the largest number has 309 digits
    // With a sign and the point that makes 311 characters, which leaves room for 201 decimals.
    const auto end =
        std::to_chars(text, text + sizeof text, number, std::chars_format::fixed, decimals);
    return std::wstring(text, end.ptr);
}

std::vector<std::string> Split(const std::string& text, const std::string& delimiters) {
    return SplitText(text, delimiters);
}

std::vector<std::wstring> Split(const std::wstring& text, const std::wstring& delimiters) {
    return SplitText(text, delimiters);
}

std::wstring stringByTrimmingNewlineCharacters(const std::wstring& text) {
    return glo::Trim(text, L"\n\v\f\r\u0085");
}

std::wstring stringByStrippingHtml(const std::wstring& html) {
    std::wstring text;
    std::size_t start = 0;
    for (auto tag = html.find(L'<'); tag != html.npos; tag = html.find(L'<', start)) {
        const auto end = html.find(L'>', tag);
        // A "<" with no ">" behind it is text, and so is all that follows; it is appended after
        // the loop.
        if (end == html.npos) {
            break;
        }
        text.append(html, start, tag - start);
        text += ReplacementOfTag(html.substr(tag, end + 1 - tag));
        start = end + 1;
    }
    return text.append(html, start);
}

}  // namespace base::string
