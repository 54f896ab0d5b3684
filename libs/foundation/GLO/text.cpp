/*
 * Converts, classifies, edits and compares texts. Case changes, character classes and comparisons
 * of narrow texts decode the bytes and hand over to the wide function, so the rules stand in one
 * place. Where invalid bytes must be told from an empty text, the code calls win::DecodedText and
 * looks at the optional, since `wstring` gives "" for both. The function objects rest on
 * CompareNoCase, whose collator is the one piece of state kept between calls.
 */
#include "GLO/text.h"

#include <unicode/coll.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cstdio>
#include <numeric>

#include "GLO/utf16.h"
#include "WIN/resource.h"
#include "base/log.h"
#include "base/string.h"
#include "plat/locale.h"
#include "plat/utf8.h"

namespace glo {

namespace {

template <typename Text>
Text Trimmed(const Text& text, const Text& set) {
    const auto first = text.find_first_not_of(set);
    // Once a first character outside the set is found, a last one exists too, so the second search
    // cannot fail. In " ab " they are at 1 and 2, which makes a length of 2.
    return first == text.npos ? Text() : text.substr(first, text.find_last_not_of(set) - first + 1);
}

template <typename Text, typename Character>
void CopyInto(const Text& text, Character* first, Character* last) {
    // A longer text is cut at the end of the range; a shorter one leaves the rest of the range as
    // it was.
    std::copy_n(text.begin(), std::min<std::size_t>(text.size(), last - first), first);
}

void LogUnconverted(const std::wstring& text) {
    std::wstring message = L"glo::toupperstr failed to convert: ";
    for (const wchar_t character : text) {
        // The width of 10 includes the "0x": 0xD800 becomes "0x0000d800 ", 11 characters and the
        // closing zero, which fit into 16.
        wchar_t code[16];
        std::swprintf(code, std::size(code), L"%#010x ", static_cast<unsigned>(character));
        message += code;
    }
    base::system::Log(base::system::LogLevel::Error, message);
}

// The one character that the byte holds in the encoding, 0 when it holds none.
wchar_t Decoded(char byte, unsigned int encoding) {
    // In Latin-1 the byte E9 is "é"; in UTF-8 it is no character by itself, so the text is empty.
    // The 0 returned then is a control character and falls into none of the classes below.
    const std::wstring text = wstring(std::string(1, byte), encoding);
    return text.empty() ? L'\0' : text[0];
}

// Whether the character is of one of the general categories of Unicode.
bool IsOfCategory(wchar_t character, std::uint32_t categories) {
    // The macro gives a mask with the single bit of the character's category, so one test covers a
    // whole union of categories.
    return character <= 0xFFFF && (U_GET_GC_MASK(character) & categories) != 0;
}

// The caller owns the collator. Null, not `error`, is the sign of failure that CompareNoCase looks
// at.
const icu::Collator* CreateCollator() {
    UErrorCode error = U_ZERO_ERROR;
    icu::Collator* collator =
        icu::Collator::createInstance(icu::Locale(plat::UserLocale().c_str()), error);
    if (collator != nullptr) {
        // Some languages would pass over punctuation: "a-b" and "ab" would be the same name.
        collator->setAttribute(UCOL_ALTERNATE_HANDLING, UCOL_NON_IGNORABLE, error);
    }
    return collator;
}

}  // namespace

std::string string(const std::wstring& text, unsigned int encoding) {
    // Stops at the first zero character, as `wstring` does: L"ab\0cd" gives "ab". Without one,
    // `find` returns npos and `substr` takes the whole text.
    return win::EncodedText(text.substr(0, text.find(L'\0')), encoding).value_or(std::string());
}

std::wstring wstring(const std::string& text, unsigned int encoding) {
    const std::string_view bytes = text;
    return win::DecodedText(bytes.substr(0, bytes.find('\0')), encoding).value_or(std::wstring());
}

std::size_t SizeInBytes(const std::wstring& text, unsigned int encoding) {
    return string(text, encoding).size();
}

std::wstring TrimToByteLength(const std::wstring& text, unsigned int encoding, std::size_t limit) {
    // Takes a character to need at least one byte, so more than `limit` of them need not be tried.
    // For "aé" and 2 bytes in UTF-8, both characters take 3 bytes, one is dropped, and "a"
    // remains. The loop ends at the latest with the empty text, whose size is 0.
    std::wstring beginning = text.substr(0, limit);
    while (SizeInBytes(beginning, encoding) > limit) {
        beginning.pop_back();
    }
    return beginning;
}

std::wstring tolowerstr(const std::wstring& text) {
    return base::string::ToLower(text);
}

std::wstring toupperstr(const std::wstring& text) {
    // The check decides about the log entry alone; the text goes on to the conversion either way.
    if (!plat::IsText(text)) {
        LogUnconverted(text);
    }
    return base::string::ToUpper(text);
}

std::string tolowerstr(const std::string& text, unsigned int encoding) {
    const auto wide = win::DecodedText(text, encoding);
    // Bytes that are not valid in the encoding come back unchanged, where `string(wstring(...))`
    // would lose them.
    return wide ? string(tolowerstr(*wide), encoding) : text;
}

std::string toupperstr(const std::string& text, unsigned int encoding) {
    const auto wide = win::DecodedText(text, encoding);
    return wide ? string(toupperstr(*wide), encoding) : text;
}

wchar_t to_lower(wchar_t character) {
    return tolowerstr(std::wstring(1, character))[0];
}

wchar_t to_upper(wchar_t character) {
    return toupperstr(std::wstring(1, character))[0];
}

char to_lower(char character, unsigned int encoding) {
    // A zero byte is safe to index here: if the result is empty, [0] of an empty string is its
    // closing zero.
    return tolowerstr(std::string(1, character), encoding)[0];
}

char to_upper(char character, unsigned int encoding) {
    return toupperstr(std::string(1, character), encoding)[0];
}

void to_lower(wchar_t* first, wchar_t* last) {
    CopyInto(tolowerstr(std::wstring(first, last)), first, last);
}

void to_lower(char* first, char* last, unsigned int encoding) {
    CopyInto(tolowerstr(std::string(first, last), encoding), first, last);
}

bool IsAlpha(wchar_t character) {
    // Marks count as letters, so an "é" written as "e" and a combining accent is alphabetic
    // throughout.
    return IsOfCategory(character, U_GC_L_MASK | U_GC_M_MASK);
}

bool IsAlpha(char character, unsigned int encoding) {
    return IsAlpha(Decoded(character, encoding));
}

bool IsNumeric(wchar_t character) {
    return IsOfCategory(character, U_GC_ND_MASK);
}

bool IsNumeric(char character, unsigned int encoding) {
    return IsNumeric(Decoded(character, encoding));
}

bool IsAlphaNumeric(wchar_t character) {
    return IsOfCategory(character, U_GC_L_MASK | U_GC_M_MASK | U_GC_N_MASK);
}

bool IsAlphaNumeric(char character, unsigned int encoding) {
    return IsAlphaNumeric(Decoded(character, encoding));
}

bool IsPrintable(wchar_t character) {
    // Symbols are a general category of their own, apart from punctuation, which is why "+" and
    // "$" fail here while "," passes.
    return IsAlphaNumeric(character) || IsOfCategory(character, U_GC_P_MASK);
}

bool IsPrintable(char character, unsigned int encoding) {
    return IsPrintable(Decoded(character, encoding));
}

bool IsWhitespace(wchar_t character) {
    // Tab to carriage return and U+0085 are control characters in Unicode, not separators, so the
    // category test alone would miss them.
    const bool isControl = (character >= L'\t' && character <= L'\r') || character == 0x85;
    return isControl || IsOfCategory(character, U_GC_Z_MASK);
}

bool IsWhitespace(char character, unsigned int encoding) {
    return IsWhitespace(Decoded(character, encoding));
}

std::string Trim(const std::string& text, const std::string& set) {
    return Trimmed(text, set);
}

std::wstring Trim(const std::wstring& text, const std::wstring& set) {
    return Trimmed(text, set);
}

std::string TrimWhiteSpace(const std::string& text) {
    // A narrower set than IsWhitespace has: a vertical tab or a no-break space stays.
    return Trim(text, " \r\n\t");
}

std::wstring TrimWhiteSpace(const std::wstring& text) {
    return Trim(text, L" \r\n\t");
}

std::wstring SubStrNoSpaces(const std::wstring& text, std::size_t start, std::size_t count) {
    std::wstring result;
    // `count` limits what is kept, not what is read: from 1, two characters of "a b c d" are "bc".
    // A start behind the end gives "".
    for (std::size_t i = start; i < text.size() && result.size() < count; ++i) {
        if (!IsWhitespace(text[i])) {
            result += text[i];
        }
    }
    return result;
}

std::vector<std::wstring> StrTokenize(const std::wstring& text, const std::wstring& delimiters) {
    return base::string::Split(text, delimiters);
}

std::wstring StrReplaceOccurrences(const std::wstring& text, const std::wstring& search,
                                   const std::wstring& replacement) {
    // An empty text is found everywhere and would never move `start` on, so the loop would not
    // end.
    if (search.empty()) {
        return text;
    }
    std::wstring result;
    std::size_t start = 0;
    for (auto found = text.find(search); found != text.npos; found = text.find(search, start)) {
        // For "aaa" with "aa" replaced by "b": found at 0, `start` becomes 2, nothing more is
        // found, and the remaining "a" makes "ba".
        result.append(text, start, found - start).append(replacement);
        start = found + search.size();
    }
    return result.append(text, start);
}

std::uint32_t LevenshteinDistance(const std::wstring& a, const std::wstring& b) {
    // Row i holds the distances between the first i characters of `a` and every beginning of `b`.
    std::vector<std::uint32_t> row(b.size() + 1);
    // From no characters of `a`, each beginning of `b` is reached by as many insertions as it is
    // long.
    std::iota(row.begin(), row.end(), 0);
    for (std::size_t i = 0; i < a.size(); ++i) {
        // Before the inner loop overwrites it, `diagonal` saves the value for one character less
        // of both texts.
        std::uint32_t diagonal = row[0]++;
        for (std::size_t j = 0; j < b.size(); ++j) {
            const std::uint32_t exchanged = diagonal + (a[i] == b[j] ? 0 : 1);
            diagonal = row[j + 1];
            // Here row[j] is already of the new row, so adding 1 means an insertion; `diagonal`
            // now holds the old row[j + 1], so adding 1 means a removal. For "A" and "a" the
            // choices are 2, 2 and 1, hence 1.
            row[j + 1] = std::min({row[j] + 1, diagonal + 1, exchanged});
        }
    }
    return row.back();
}

int CompareNoCase(const std::wstring& a, const std::wstring& b) {
    // Folding first, in place of a collator that passes over case, keeps everything else apart that
    // such a collator passes over too (the two kana scripts), and makes "IMG" equal to "img" also
    // in Turkish.
    const icu::UnicodeString foldedA = Utf16FromWide(a).foldCase();
    const icu::UnicodeString foldedB = Utf16FromWide(b).foldCase();
    // Made once, at the first comparison in the process; a later change of the user's language has
    // no effect on the order.
    static const icu::Collator* const collator = CreateCollator();
    if (collator == nullptr) {  // no data for any language
        return foldedA.compare(foldedB);
    }
    return collator->compare(foldedA, foldedB);
}

int CompareNoCase(const std::string& a, const std::string& b, unsigned int encoding) {
    const auto wideA = win::DecodedText(a, encoding);
    const auto wideB = win::DecodedText(b, encoding);
    if (wideA && wideB) {
        return CompareNoCase(*wideA, *wideB);
    }
    // Valid texts come before invalid ones whichever side they are on, which keeps this a
    // consistent order for sorting. Two invalid texts are equal only if their bytes are, case
    // included.
    return wideA ? -1 : wideB ? 1 : a.compare(b);
}

bool WNoCaseLessThan_t::operator()(const std::wstring& a, const std::wstring& b) const {
    return CompareNoCase(a, b) < 0;
}

bool WNoCaseEqualTo_t::operator()(const std::wstring& a, const std::wstring& b) const {
    return CompareNoCase(a, b) == 0;
}

bool NoCaseLessThan_t::operator()(const std::string& a, const std::string& b) const {
    return CompareNoCase(a, b, encoding) < 0;
}

bool NoCaseEqualTo_t::operator()(const std::string& a, const std::string& b) const {
    return CompareNoCase(a, b, encoding) == 0;
}

bool WNoCasePartialLessThan_t::operator()(const std::wstring& text,
                                          const std::wstring& beginning) const {
    // Only the first argument is cut, so the two cannot be swapped: std::lower_bound passes the
    // element first and the searched beginning second, as needed here.
    return CompareNoCase(text.substr(0, beginning.size()), beginning) < 0;
}

bool WNoCasePartialEqualTo_t::operator()(const std::wstring& a, const std::wstring& b) const {
    // An empty text matches everything. The relation does not carry over: "a" matches "ab" and
    // "ac", which do not match each other, so it cannot serve as the equality of a container.
    const std::size_t length = std::min(a.size(), b.size());
    return CompareNoCase(a.substr(0, length), b.substr(0, length)) == 0;
}

bool NoCasePartialEqualTo_t::operator()(const std::string& a, const std::string& b) const {
    // Decoded before the cut, so that lengths count characters and no character of several bytes
    // is split. If either text is invalid, the bytes themselves are compared, with case.
    const auto wideA = win::DecodedText(a, encoding);
    const auto wideB = win::DecodedText(b, encoding);
    return wideA && wideB ? WNoCasePartialEqualTo_t()(*wideA, *wideB)
                          : a.starts_with(b) || b.starts_with(a);
}

std::wstring multipleTokenString() {
    return L"<" + win::ResourceString(L"glo", L"IDS_GLO_MULTIPLE", __FILE__, __LINE__) + L">";
}

bool isMultipleTokenString(const std::wstring& text) {
    // Compared exactly, brackets and case included, with the text as the resources give it now.
    return text == multipleTokenString();
}

}  // namespace glo
