/*
 * Checks conversions, character classes, editing and the order of texts, with expected values
 * written out as bytes or code points. The tests of the order set LANG before they compare,
 * through ExpectOrder. As CompareNoCase keeps the collator of its first call, a test for another
 * language needs a process of its own.
 */
#include "GLO/text.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>

namespace {

using namespace glo;

constexpr unsigned int cUtf8 = win::gcEncodingUtf8;
constexpr unsigned int cLatin1 = win::gcEncodingWindowsLatin1;

TEST(Text, CutsToWholeCharacters) {
    // "é" takes two bytes in UTF-8 and one in Latin-1, so a limit of 2 falls inside the character
    // in the first case and behind it in the last.
    EXPECT_EQ(L"a", TrimToByteLength(L"a\u00e9", cUtf8, 2));
    EXPECT_EQ(L"a\u00e9", TrimToByteLength(L"a\u00e9", cUtf8, 3));
    EXPECT_EQ(L"a\u00e9", TrimToByteLength(L"a\u00e9", cLatin1, 2));
}

TEST(Text, ChangesCaseInItsEncoding) {
    // In Latin-1 E9 is "é" and DF is "ß", which grows to "SS".
    EXPECT_EQ("\xC9SS", toupperstr(std::string("\xE9\xDF"), cLatin1));
    EXPECT_EQ("\xE9", toupperstr(std::string("\xE9"), cUtf8)) << "no character, so left alone";
    EXPECT_EQ('\xE9', to_lower('\xC9', cLatin1));
    // The full mapping gives "SS", of which the first character is returned.
    EXPECT_EQ(L'S', to_upper(L'\u00df'));
    EXPECT_EQ(L'\0', to_upper(L'\0'));
    // Half of a surrogate pair is no code point of a valid text. It is given as a number because a
    // literal may not name it.
    const std::wstring broken{L'a', wchar_t{0xD800}};
    EXPECT_EQ(broken, toupperstr(broken));

    std::wstring grows = L"A\u0130B";  // the lower case of the middle one has two characters
    to_lower(grows.data(), grows.data() + grows.size());
    // The full result would have four characters; the range has room for three, so the "b" is
    // lost.
    EXPECT_EQ(L"ai\u0307", grows);
}

TEST(Text, KnowsTheClassesOfCharacters) {
    const struct {
        wchar_t character;
        const char* classes;  // Alpha, Numeric, alphanuMeric, Printable, Whitespace
    } cases[] = {
        {L'\u00e9', "AMP"}, {L'\u0301', "AMP"}, {L'7', "NMP"}, {L'\u00bd', "MP"},   {L',', "P"},
        {L'+', ""},         {L'$', ""},         {L' ', "W"},   {L'\u00a0', "W"},    {L'\v', "W"},
        {L'\u0085', "W"},   {L'\x1F', ""},      {L'\0', ""},   {L'\U00010400', ""},
    };
    // The letters are appended in a fixed order, so the expected strings have to keep it. "½"
    // shows the difference between the numeric classes: it is a number but no decimal digit.
    for (const auto& c : cases) {
        std::string classes;
        classes += IsAlpha(c.character) ? "A" : "";
        classes += IsNumeric(c.character) ? "N" : "";
        classes += IsAlphaNumeric(c.character) ? "M" : "";
        classes += IsPrintable(c.character) ? "P" : "";
        classes += IsWhitespace(c.character) ? "W" : "";
        EXPECT_EQ(c.classes, classes) << static_cast<unsigned>(c.character);
    }
    EXPECT_TRUE(IsAlpha('\xE9', cLatin1));
    // Alone, this byte is the unfinished start of a longer UTF-8 sequence.
    EXPECT_FALSE(IsAlpha('\xE9', cUtf8));
}

TEST(Text, TrimsAndReplaces) {
    EXPECT_EQ("a b", TrimWhiteSpace(std::string(" \t a b \r\n")));
    EXPECT_EQ(L"", TrimWhiteSpace(std::wstring(L" \r\n")));
    EXPECT_EQ(L"bc", SubStrNoSpaces(L"a b c d", 1, 2));
    // Starting behind the end is allowed.
    EXPECT_EQ(L"", SubStrNoSpaces(L"a", 5, 2));
    EXPECT_EQ(L"ba", StrReplaceOccurrences(L"aaa", L"aa", L"b"));
    // Each inserted "aa" is skipped by the next search; otherwise this would never end.
    EXPECT_EQ(L"aaaaaa", StrReplaceOccurrences(L"aaa", L"a", L"aa"));
    EXPECT_EQ(L"aaa", StrReplaceOccurrences(L"aaa", L"", L"b"));
}

TEST(Text, CountsEdits) {
    const struct {
        const wchar_t* a;
        const wchar_t* b;
        unsigned distance;
    } cases[] = {
        {L"flaw", L"lawn", 2}, {L"kitten", L"sitting", 3}, {L"", L"abc", 3},
        {L"abc", L"", 3},      {L"abc", L"abc", 0},        {L"A", L"a", 1},
    };
    // "flaw" becomes "lawn" by removing the "f" and adding an "n". Case counts as a difference
    // here, unlike in the comparisons.
    for (const auto& c : cases) {
        EXPECT_EQ(c.distance, LevenshteinDistance(c.a, c.b)) << c.a << " " << c.b;
    }
}

// `order` is the expected sign: -1 when `a` comes first, 0 when they are equal, 1 when `b` comes
// first.
struct Comparison_t {
    const wchar_t* a;
    const wchar_t* b;
    int order;
};

void ExpectOrder(const char* language, std::initializer_list<Comparison_t> comparisons) {
    setenv("LANG", language, 1);
    for (const auto& [a, b, order] : comparisons) {
        const int result = CompareNoCase(std::wstring(a), std::wstring(b));
        // Reduces the result to its sign, since CompareNoCase promises no particular size.
        EXPECT_EQ(order, (result > 0) - (result < 0)) << language << ": " << a << " " << b;
    }
}

TEST(TextOrder, IgnoresOnlyCase) {
    ExpectOrder("en_US.UTF-8", {{L"img", L"IMG", 0},
                                {L"stra\u00dfe", L"STRASSE", 0},
                                {L"\u00e9", L"e\u0301", 0},  // two ways to write one character
                                {L"a", L"\u00e4", -1},
                                {L"\u00e4", L"B", -1},
                                {L"\u304b", L"\u30ab", -1},  // one sound in two scripts
                                {L"a-b", L"ab", -1}});
}

TEST(TextOrder, FollowsTheUser) {
    // Swedish has "ä" as a letter of its own behind "z"; English sorts it next to "a".
    ExpectOrder("sv_SE.UTF-8", {{L"\u00e4", L"z", 1}});
}

TEST(TextOrder, KnowsCaseWithoutALanguage) {
    ExpectOrder("C", {{L"img", L"IMG", 0}, {L"b", L"A", 1}});
}

TEST(TextOrder, TakesFileNamesAsEqualInTurkish) {
    // Turkish pairs "I" with the dotless "ı", so its own case rules would tell these names apart.
    // The second pair shows that the two letters still differ.
    ExpectOrder("tr_TR.UTF-8", {{L"map.img", L"MAP.IMG", 0}, {L"\u0131", L"i", -1}});
}

TEST(TextOrder, KeepsPunctuationInThai) {
    // Thai collation passes over punctuation unless told otherwise; with the hyphen counted, it
    // comes before the "b".
    ExpectOrder("th_TH.UTF-8", {{L"a-b", L"ab", -1}});
}

TEST(TextOrder, PutsUnreadableTextsLast) {
    // C4 and C3 alone are unfinished UTF-8, while C3 A4 is "ä". The two invalid texts end up last,
    // C3 before C4 by their bytes.
    std::vector<std::string> texts{"\xC4", "b", "\xC3\xA4", "C", "\xC3", "A"};
    std::sort(texts.begin(), texts.end(), NoCaseLessThan_t{cUtf8});
    EXPECT_EQ((std::vector<std::string>{"A", "\xC3\xA4", "b", "C", "\xC3", "\xC4"}), texts);
    EXPECT_FALSE(NoCaseEqualTo_t{cUtf8}("\xC3", "\xE3"));
    // The same bytes are "Ã" and "ã" in Latin-1, a pair that differs in case alone.
    EXPECT_TRUE(NoCaseEqualTo_t{cLatin1}("\xC3", "\xE3"));
}

TEST(TextOrder, FindsWhatBeginsWithAText) {
    EXPECT_TRUE(WNoCasePartialEqualTo_t()(L"Abc", L"aBCdef"));
    EXPECT_FALSE(WNoCasePartialEqualTo_t()(L"abd", L"abc"));
    // The literal is in two pieces because "b" is a hexadecimal digit and would be read as part of
    // the escape.
    EXPECT_TRUE(
        NoCasePartialEqualTo_t{cLatin1}("\xC4"
                                        "b",
                                        "\xE4"));

    const std::vector<std::wstring> names{L"Aachen", L"Berlin", L"BERN", L"Bonn"};
    // Cut to three characters, "Aachen" is below "ber" and "Berlin" is equal to it, so the search
    // stops at "Berlin".
    const auto first = std::lower_bound(names.begin(), names.end(), std::wstring(L"ber"),
                                        WNoCasePartialLessThan_t());
    EXPECT_EQ(L"Berlin", *first);
    EXPECT_FALSE(WNoCasePartialLessThan_t()(L"ABC", L"ab"));
    // A text shorter than the beginning is compared whole, and "ab" comes before "ABC".
    EXPECT_TRUE(WNoCasePartialLessThan_t()(L"ab", L"ABC"));
}

}  // namespace
