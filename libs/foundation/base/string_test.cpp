/*
 * Checks the text functions against fixed inputs, with the weight on edge cases: malformed UTF-8,
 * texts that grow, places without a replacement, empty pieces and stray angle brackets. The
 * warnings of Replace are read from the standard error stream, so their wording and destination
 * are tested too.
 */
#include "base/string.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

using namespace base::string;

TEST(String, TakesOnlyWellFormedUtf8) {
    for (const char* bytes :
         {"\xC3", "\xC0\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xF8\x88\x80\x80\x80", "a\x80",
          "\xE2\x82", "\xE0\x9F\x80", "\xF0\x8F\xBF\xBF"}) {
        try {
            StrToWStr(bytes);
            // Reached only when the bytes were accepted. PrintToString escapes them, so the report
            // stays readable.
            ADD_FAILURE() << testing::PrintToString(bytes);
        } catch (const std::range_error& error) {
            EXPECT_STREQ("wstring_convert: from_bytes error", error.what());
        }
    }
    // The literal is in two parts because "A" is a hexadecimal digit and would otherwise join the
    // escape before it.
    EXPECT_EQ(L"\uFEFFA", StrToWStr("\xEF\xBB\xBF"
                                    "A"));
    EXPECT_EQ("\xF0\x9F\x98\x80", WStrToStr(L"\U0001F600"));
    // The length is given because a string made from the pointer alone would end at the null
    // character.
    EXPECT_EQ(std::wstring(L"\0a", 2), StrToWStr(std::string("\0a", 2)));
    // The characters are made from numbers, since a literal can't name a surrogate or a code point
    // beyond the last one.
    EXPECT_THROW(WStrToStr(std::wstring(1, wchar_t{0xD800})), std::range_error);
    EXPECT_THROW(WStrToStr(std::wstring(1, wchar_t{0x110000})), std::range_error);
}

TEST(String, MapsCaseInFull) {
    EXPECT_EQ(L"STRASSE \U00010400", ToUpper(std::wstring(L"stra\u00dfe \U00010428")));
    EXPECT_EQ("\u00e4", ToLower(std::string("\u00c4")));
    // Malformed narrow text takes the fallback of Mapped, so nothing is thrown here.
    EXPECT_EQ("\xC3", ToUpper(std::string("\xC3")));
    EXPECT_TRUE(NoCaseEqual(std::wstring(L"\u00c4b"), std::wstring(L"\u00e4B")));
    EXPECT_FALSE(NoCaseEqual(std::wstring(L"ab"), std::wstring(L"\u00e4b")));
}

TEST(String, FillsPlacesOnce) {
    const struct {
        const char* text;
        std::vector<std::string> replacements;
        const char* expected;
        bool warns;
    } cases[] = {
        {"{0} of {1}", {"A", "B"}, "A of B", false},
        {"{0} of {1}", {"A"}, "A of {1}", true},
        {"{0}{0}", {"A"}, "AA", true},
        {"{1}{0}", {"{1}", "x"}, "x{1}", false},
        {"{x} { {", {}, "{x} { {", false},
        {"{1} {10} {99999999999999999999}",
         {"0", "1", "2", "3", "4", "5", "6", "7", "8", "9", "ten"},
         "1 ten {99999999999999999999}",
         true},
    };
    for (const auto& c : cases) {
        std::string text = c.text;
        // Capturing has to start before Replace, which logs while it runs. A case without a
        // warning must leave the stream empty.
        testing::internal::CaptureStderr();
        Replace(text, c.replacements, "f.cpp", 9);
        EXPECT_EQ(c.expected, text);
        EXPECT_EQ(c.warns ? "Wrong number of replacements for string at f.cpp: 9\n" : "",
                  testing::internal::GetCapturedStderr());
    }
}

TEST(String, SplitsIntoPiecesWithoutEmptyOnes) {
    EXPECT_EQ((std::vector<std::string>{"a", "b"}),
              Split(std::string(",,a,,b,"), std::string(",")));
    // Without delimiters nothing separates, so the comma and the space stay in the one piece.
    EXPECT_EQ((std::vector<std::string>{"a, b"}), Split(std::string("a, b"), std::string()));
    EXPECT_TRUE(Split(std::string(), std::string(",")).empty());
}

TEST(String, ReadsHtmlAsPlainText) {
    EXPECT_EQ(L"ab\nc\nd", stringByStrippingHtml(L"a<p class='x'>b</p>c<BR>d"));
    // Neither "<>" nor a "<" that is never closed counts as a tag.
    EXPECT_EQ(L"1 <> 2 < 3", stringByStrippingHtml(L"1 <> 2 < 3"));
    EXPECT_EQ(L"a\nb", stringByTrimmingNewlineCharacters(L"\r\na\nb\u0085\n"));
}

}  // namespace
