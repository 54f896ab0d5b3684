/*
 * Converts, compares, changes case, splits and fills in placeholders, for wide text and for UTF-8.
 * Splitting and filling share one template for both widths, while case mapping of UTF-8 takes a
 * detour through wide text. Malformed input is treated in two ways: the plain conversions throw
 * std::range_error, whereas the case functions hand the text back unchanged.
 */
#include "base/string.h"

#include <unicode/locid.h>

#include <stdexcept>

#include "GLO/text.h"
#include "GLO/units.h"
#include "base/log.h"
#include "plat/utf8.h"

namespace base::string {

namespace {

// Each character of the delimiters separates on its own, and a run of them counts as one, so no
// piece is ever empty: "a,;b;" split at ",;" gives "a" and "b". Text that is empty or holds
// nothing but delimiters gives no pieces.
template <typename Text>
std::vector<Text> SplitText(const Text& text, const Text& delimiters) {
    std::vector<Text> pieces;
    for (auto start = text.find_first_not_of(delimiters); start != text.npos;) {
        // After the last piece no delimiter is found and npos comes back; limited to the text's
        // size, it makes the next search fail and so ends the loop.
        const auto end = std::min(text.find_first_of(delimiters, start), text.size());
        pieces.push_back(text.substr(start, end - start));
        start = text.find_first_not_of(delimiters, end);
    }
    return pieces;
}

// The index that a text names after the brace at the given place, -1 when it names none. The third
// character of a place is always its closing brace and not looked at.
template <typename Text>
int PlaceIndex(const Text& text, std::size_t brace) {
    if (brace + 1 >= text.size()) {
        return -1;
    }
    const auto digit = text[brace + 1];
    return digit >= '0' && digit <= '9' ? digit - '0' : -1;
}

// Replaces the places {0} to {9} in the text itself. A place without a replacement stays as it is
// and is logged. Places are counted, not distinct indices: "{0} {0}" with one replacement is
// filled twice, but 2 differs from 1 and a warning is logged as well.
template <typename Text>
void Fill(Text& text, const std::vector<Text>& replacements, const char* sourceFile,
          unsigned short line) {
    std::size_t count = 0;
    bool isPlaceLeft = false;
    for (auto brace = text.find('{'); brace != text.npos;) {
        const int index = PlaceIndex(text, brace);
        if (index >= 0 && static_cast<std::size_t>(index) < replacements.size()) {
            text.replace(brace, 3, replacements[index]);
            // The search goes on behind the inserted text, so a brace within a replacement is not
            // taken for a place.
            brace = text.find('{', brace + replacements[index].size());
            ++count;
        } else {
            isPlaceLeft |= index >= 0;
            brace = text.find('{', brace + 1);
        }
    }
    if (count != replacements.size() || isPlaceLeft) {
        system::Log(system::LogLevel::Warning, L"Wrong number of replacements for string at " +
                                                   plat::ReadableWide(sourceFile) + L": " +
                                                   std::to_wstring(line));
    }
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
    if (!plat::IsText(text)) {
        return text;
    }
    // The root locale makes the result independent of the user's language; Turkish rules, for one,
    // would turn "i" into a dotted capital. The text may grow, as a German sharp s becomes "SS".
    return glo::WideFromUnits(glo::UnitsFromWide(text).toUpper(icu::Locale::getRoot()));
}

std::wstring ToLower(const std::wstring& text) {
    if (!plat::IsText(text)) {
        return text;
    }
    return glo::WideFromUnits(glo::UnitsFromWide(text).toLower(icu::Locale::getRoot()));
}

std::string ToUpper(const std::string& text) {
    // The lambda picks the wide overload; the bare name ToUpper would be ambiguous as a template
    // argument.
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

std::vector<std::string> Split(const std::string& text, const std::string& delimiters) {
    return SplitText(text, delimiters);
}

std::vector<std::wstring> Split(const std::wstring& text, const std::wstring& delimiters) {
    return SplitText(text, delimiters);
}

}  // namespace base::string
