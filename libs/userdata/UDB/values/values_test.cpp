#include "UDB/testing.h"
#include "UDB/values/color.h"
#include "UDB/values/links.h"
#include "UDB/values/name.h"
#include "UDB/values/string.h"

using namespace udb;
using namespace udb::testing;

TEST(String, IsStoredInUtf8AndMayBeAbsent) {
    ExpectStoredAs(String_t(L"Tür"), Bytes("54 c3bc 72 00"));
    ExpectStoredAs(OptionalString_t(std::wstring()), Bytes("01 ''"));
    ExpectStoredAs(OptionalString_t(), Bytes("00"));
    ExpectStoredAs(OptionalString_t(), Bytes("00 ''"), {.headerVersion = 101});
    EXPECT_TRUE(Read<OptionalString_t>(Bytes("01 ''")).IsKnown());
}

TEST(Name, LosesOnlyTrailingAsciiWhiteSpace) {
    EXPECT_EQ(Name_t(L" Home \t\n\v\f\r").Str(), L" Home");
    EXPECT_EQ(Name_t(L"Home\u00a0\u2003").Str(), L"Home\u00a0\u2003");
    EXPECT_EQ(Name_t(L"  ").Str(), L"");
    EXPECT_EQ(Read<Name_t>(Bytes("'Hütte\t '")).UpperStr(), L"HÜTTE");
    ExpectStoredAs(Name_t(L"Home"), Bytes("'Home'"));
}

TEST(Name, IgnoresCaseOnlyAsAKey) {
    EXPECT_TRUE(Name_t(L"abc").LessThan(Name_t(L"ABD")));
    EXPECT_TRUE(Name_t(L"AB").LessThan(Name_t(L"abc")));
    EXPECT_TRUE(Name_t(L"Z").LessThan(Name_t(L"ä")));  // by code, in every language
    EXPECT_TRUE(Name_t(L"straße").Compare(Name_t(L"STRASSE")) == 0);
    EXPECT_FALSE(Name_t(L"abc").Equals(Name_t(L"ABC")));
    EXPECT_TRUE(Name_t(L"\uff21").LessThan(Name_t(L"\U0001f3d5")));
    const Name_t broken(std::wstring{L'a', wchar_t{0xD83C}});
    EXPECT_EQ(broken.Str(), L"a\uFFFD");
    EXPECT_TRUE(broken.Compare(Name_t(broken.Str())) == 0);
}

TEST(Links, OldVersionsHoldOneOrNone) {
    const Links_t links({L"a", L"b"});
    ExpectStoredAs(links, Bytes("02000000 'a' 'b'"), {109});
    ExpectStoredAs(links, Bytes("'a'"), {108});
    ExpectStoredAs(links, Bytes("'a'"), {106});
    ExpectStoredAs(links, "", {105});
    EXPECT_TRUE(Read<Links_t>(Bytes("''"), {107}).empty());

    Links_t target = links;
    EXPECT_FALSE(ReadInto(target, Bytes("ffffffff 'c'")));
    EXPECT_EQ(target, links);
}

TEST(Color, IsStoredAsOneThatTheReaderKnows) {
    ExpectStoredAs(Color_t::Magenta, Bytes("0e000000"));
    ExpectStoredAs(Color_t::None, Bytes("09000000"));
    ExpectStoredAs(Color_t::Transparent, Bytes("09000000"), {105});
    ExpectStoredAs(Color_t::Transparent, Bytes("11000000"), {106});
    EXPECT_EQ(Read<Color_t>(Bytes("00000000")), Color_t::DarkGrey);
    for (const char* bad : {"12000000", "ffffffff"}) {
        Color_t color = Color_t::Red;
        EXPECT_FALSE(ReadInto(color, Bytes(bad)));
        EXPECT_EQ(color, Color_t::Red);
    }
}

TEST(Color, HasAValueAndAName) {
    EXPECT_EQ(Colors().size(), 17u);
    EXPECT_EQ(ColorValue(Color_t{14}), 0xFE01FEu);
    EXPECT_EQ(Colors().at(Color_t{9}).name, L"Dark Grey");
    EXPECT_EQ(Colors().at(Color_t{17}).name, L"Transparent");
    EXPECT_THROW(ColorValue(Color_t{0}), base::except::OutOfRange_t);
    EXPECT_THROW(ColorValue(Color_t{18}), base::except::OutOfRange_t);
}
