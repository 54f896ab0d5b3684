/*
 * Checks that texts survive the way to UTF-16 and back, where they end, and that none stays
 * distinct from empty.
 */
#include "XML/string.h"

#include <gtest/gtest.h>

namespace {

using xml::WideToXerces;
using xml::XercesToWide;

TEST(XercesString, HoldsEveryCharacter) {
    EXPECT_EQ(u"a\U0001F600", WideToXerces(L"a\U0001F600"));
    for (const std::wstring text : {L"", L"a\U0001F600\u00e4", L"\U0010FFFF"}) {
        EXPECT_EQ(text, XercesToWide(WideToXerces(text)));
    }
    const std::wstring half(1, wchar_t{0xD83D});
    EXPECT_EQ(half + L"a", XercesToWide(WideToXerces(half + L"a")));
    // One past the last code point, U+10FFFF, so UTF-16 has no form for it.
    EXPECT_EQ(u"\uFFFD", WideToXerces(std::wstring(1, wchar_t{0x110000})));
}

TEST(XercesString, EndsAtItsFirstZero) {
    // The length of 3 keeps the zero and the b in the string.
    EXPECT_EQ(u"a", WideToXerces(std::wstring(L"a\0b", 3)));
    EXPECT_EQ(L"a", XercesToWide(xml::XercesString_t(u"a\0b", 3)));
    EXPECT_EQ(u"", WideToXerces(nullptr));
    EXPECT_EQ(L"", XercesToWide(static_cast<const XMLCh*>(nullptr)));
}

TEST(XercesString, TellsNoneFromEmpty) {
    EXPECT_FALSE(xml::OptXercesString_t(nullptr).IsKnown());
    EXPECT_TRUE(xml::OptXercesString_t(u"").IsKnown());
}

}  // namespace
