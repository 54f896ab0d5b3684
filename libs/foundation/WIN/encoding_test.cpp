/*
 * Compares encoded and decoded texts with fixed bytes for a choice of code pages. Besides plain
 * round trips it covers the one-way cases: replaced characters, characters with two codes, and
 * input that must be refused.
 */
#include "WIN/encoding.h"

#include <gtest/gtest.h>

namespace {

unsigned int Encoding(unsigned int codePage) {
    // A page missing from the table makes value() throw, which fails the test.
    return win::EncodingFromCodePage(codePage).value();
}

TEST(Encoding, ReadsAndWritesCodePages) {
    // The two Japanese rows with control characters take different paths when read: the first is
    // plain ASCII and skips the converter, the second has a kanji and needs the exchange. The last
    // row gives its length because its bytes contain zeros.
    const struct {
        unsigned int codePage;
        const wchar_t* text;
        std::string bytes;
    } cases[] = {
        {1252, L"\u20ac", "\x80"},
        {1250, L"\u010d", "\xE8"},
        {1251, L"\u0416", "\xC6"},
        {932, L"\u65e5 \u2252 \uff5e", "\x93\xFA \x81\xE0 \x81\x60"},
        {932, L"\x1A\x1C\x7F\\~", "\x1A\x1C\x7F\\~"},
        {932, L"\x1A\x1C\x7F\\~\u65e5", "\x1A\x1C\x7F\\~\x93\xFA"},
        {936, L"\u65e5", "\xC8\xD5"},
        {950, L"\u65e5", "\xA4\xE9"},
        {949, L"\ud55c", "\xC7\xD1"},
        {65001, L"\U0001F600", "\xF0\x9F\x98\x80"},
        {1200, L"A\U0001F600", std::string("A\0\x3D\xD8\x00\xDE", 6)},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.bytes, win::EncodedText(c.text, Encoding(c.codePage))) << c.codePage;
        EXPECT_EQ(c.text, win::DecodedText(c.bytes, Encoding(c.codePage))) << c.codePage;
    }
}

TEST(Encoding, ReplacesWhatItLacks) {
    EXPECT_EQ("a?b", win::EncodedText(L"a\u0416b", Encoding(1252)));
    EXPECT_EQ("\x81\x60", win::EncodedText(L"\u301c", Encoding(932))) << "the wave dash of others";
    EXPECT_EQ(std::nullopt, win::EncodedText(std::wstring(1, wchar_t{0xD800}), Encoding(1252)));
}

TEST(Encoding, ChoosesBetweenTwoCodes) {
    const struct {
        unsigned int codePage;
        const wchar_t* text;
        const char* bytes;
        // Valid bytes for the same character that must be readable but never written.
        const char* otherBytes;
    } cases[] = {
        {932, L"\u9ad9", "\xEE\xE0", "\xFB\xFC"},
        {950, L"\u2550", "\xA2\xA4", "\xF9\xF9"},
        {950, L"\u5341", "\xA4\x51", "\xA2\xCC"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.bytes, win::EncodedText(c.text, Encoding(c.codePage)));
        EXPECT_EQ(c.text, win::DecodedText(c.otherBytes, Encoding(c.codePage)));
    }
}

TEST(Encoding, TakesOnlyValidBytes) {
    // 93 starts a two-byte character and C3 a UTF-8 sequence; both end too early.
    EXPECT_EQ(std::nullopt, win::DecodedText("a\x93", Encoding(932)));
    EXPECT_EQ(std::nullopt, win::DecodedText("\xC3", win::gcEncodingUtf8));
    EXPECT_EQ(std::nullopt, win::EncodingFromCodePage(77));
}

}  // namespace
