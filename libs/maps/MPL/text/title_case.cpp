/*
 * Turns labels in capitals into title case. The wide string form does the work: it copies what
 * lies between words unchanged and passes the words to Cased. The two buffer forms convert their
 * text to a wide string, call that form and write the result back within the old length.
 */
#include "MPL/text/title_case.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "GLO/text.h"
#include "WIN/encoding.h"

namespace mpl {
namespace {

constexpr std::wstring_view cTrivialWords[] = {L"A", L"AND", L"OF", L"THE", L"TO",
                                               L"O", L"AT",  L"DE", L"LE",  L"LA"};
constexpr std::wstring_view cAcronyms[] = {
    L"AAA", L"AMC", L"KFC",  L"AFB", L"AAF",  L"NAS",  L"NW",  L"NE",  L"SW",  L"SE",
    L"US",  L"USA", L"MCAS", L"AF",  L"EAFF", L"NAWS", L"TGI", L"NAF", L"EAF", L"MCAGCC"};

bool IsOneOf(std::span<const std::wstring_view> table, std::wstring_view word) {
    return std::ranges::find(table, word) != table.end();
}

// The apostrophe counts as part of a word, or the S of MCDONALD'S would become a word of its own
// and get a capital.
bool IsInWord(wchar_t character) {
    return character == L'\'' || glo::IsAlphaNumeric(character);
}

// By Unicode's rule the small letter of a dotted capital I has a second dot above its own.
std::wstring Lowered(std::wstring word) {
    std::ranges::replace(word, L'\u0130', L'i');
    return glo::tolowerstr(word);
}

// The whole word is lowered in one piece, because the form of a letter may depend on its place.
std::wstring Capitalised(const std::wstring& word) {
    // What is cut from the lowered word is the length of the lowered first letter, not of the
    // capital one: "ßE" gives "SS" and then "e".
    const std::wstring first = word.substr(0, 1);
    return glo::toupperstr(first) + Lowered(word).substr(Lowered(first).size());
}

std::wstring Cased(const std::wstring& word, bool isFirst) {
    if (!isFirst && IsOneOf(cTrivialWords, word)) {
        return Lowered(word);
    }
    // Acronyms have to be tested before the MC prefix, or MCAS would become McAs.
    if (IsOneOf(cAcronyms, word)) {
        return word;
    }
    if (word.starts_with(L"MC")) {
        return L"Mc" + Capitalised(word.substr(2));
    }
    return glo::IsAlpha(word.front()) ? Capitalised(word) : Lowered(word);
}

// Fills the rest with zeros when the new text is shorter. The zero that ends the text, at
// text[length], is not touched.
template <typename Character>
void Overwrite(Character* text, std::size_t length, const std::basic_string<Character>& with) {
    std::fill(text + with.copy(text, length), text + length, Character());
}

}  // namespace

void TitleCase(std::wstring& text) {
    std::wstring result;
    bool isFirst = true;
    bool hasCased = false;  // single letters before the first longer word stay as they are
    // Separators before a word are skipped in the same round, so in " (THE" the word still counts
    // as the first.
    for (auto rest = text.cbegin(); rest != text.cend(); isFirst = false) {
        const auto start = std::find_if(rest, text.cend(), IsInWord);
        result.append(rest, start);
        rest = std::find_if_not(start, text.cend(), IsInWord);
        const std::wstring word(start, rest);
        hasCased = hasCased || word.size() > 1;
        // The word is empty when the text ends in separators, and Cased would then call front() on
        // an empty string.
        result += hasCased && !word.empty() ? Cased(word, isFirst) : word;
    }
    text = std::move(result);
}

void TitleCase(wchar_t* text) {
    std::wstring cased = text;
    const std::size_t length = cased.size();
    TitleCase(cased);
    Overwrite(text, length, cased);
}

void TitleCase(char* text, unsigned int encoding) {
    if (encoding != win::gcEncodingUtf8 && encoding != win::gcEncodingWindowsLatin1) {
        return;
    }
    const std::string_view bytes = text;
    // Bytes that cannot be decoded leave the text as it was.
    if (std::optional<std::wstring> cased = win::DecodedText(bytes, encoding)) {
        TitleCase(*cased);
        const std::wstring fitting = glo::TrimToByteLength(*cased, encoding, bytes.size());
        Overwrite(text, bytes.size(), glo::string(fitting, encoding));
    }
}

}  // namespace mpl
