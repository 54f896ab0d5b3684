/*
 * Covers conversion, searching, number reading, editing and formatting by text number. Most checks
 * compare the wide form, which does not depend on the system encoding. The formatting test writes
 * its own table of texts into a test folder and opens that as a bundle.
 */
#include "WIN/tx_string.h"

#include <gtest/gtest.h>

#include "plat/bundle.h"
#include "support/test_folder.h"

namespace {

TEST(TXString, ReadsNarrowTextAsLatin1AndWideTextWhole) {
    EXPECT_EQ(L"\u00c3\u00a9", TXString("\xC3\xA9").GetAsWide());
    const TXString face(L"\U0001F600");
    // One character beyond FFFF counts as two UTF-16 units.
    EXPECT_EQ(2, face.GetLength());
    EXPECT_EQ(L"\U0001F600", face.GetAsWide());
    EXPECT_STREQ("\xF0\x9F\x98\x80", face.GetAsChars());
}

TEST(TXString, Searches) {
    const TXString text("a/b/c");
    EXPECT_EQ(1, text.Find("/"));
    EXPECT_EQ(3, text.Find("/", 2));
    EXPECT_EQ(3, text.ReverseFind("/"));
    // Starting at 2 leaves out the slash at 3.
    EXPECT_EQ(1, text.ReverseFind("/", 2));
    EXPECT_EQ(0, TXString("Settings").FindNoCase("SETTINGS"));
    EXPECT_EQ(-1, TXString("Settings").Find("SETTINGS"));
    EXPECT_EQ(-1, TXString().Find("x"));
    EXPECT_EQ(1, text.FindOneNotOf("a"));
    EXPECT_EQ(3, text.ReverseFindOneOf("/b"));
}

TEST(TXString, ReadsTheNumberThatItBeginsWith) {
    const struct {
        const char* text;
        long whole;
        double fraction;
    } cases[] = {
        {" -12abc", -12, -12}, {"+7", 7, 7},    {"2.5east", 2, 2.5}, {"east", 0, 0},
        {"Nancy", 0, 0},       {"-info", 0, 0}, {"", 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        // Both start at 1, so an expected 0 shows that the call has written it.
        long whole = 1;
        double fraction = 1;
        EXPECT_TRUE(TXString(c.text).GetAs(whole) && TXString(c.text).GetAs(fraction));
        EXPECT_EQ(c.whole, whole);
        EXPECT_EQ(c.fraction, fraction);
    }
}

TEST(TXString, Edits) {
    TXString text("a\\b\\c//");
    EXPECT_EQ(2, text.Replace("\\", "/"));
    text.TrimRight("/");
    EXPECT_EQ(L"a/b/c", text.GetAsWide());
    // Nothing remains outside the set here, which is the case where the backward search gives -1.
    text = TXString("///");
    text.TrimRight("/");
    EXPECT_TRUE(text.IsEmpty());
    text.SetFrom(0.5);
    EXPECT_EQ(L"0.500000", text.GetAsWide());
    // The result is far longer than the format, so its size has to be measured first.
    text.Format("%02000d", 7);
    EXPECT_EQ(2000, text.GetLength());
    char buffer[5] = {};
    // Five bytes hold two units of 2 bytes; the second begins at index 2, and the last byte keeps
    // its 0.
    TXString("abc").FillBuffer(buffer, sizeof buffer, 2);
    EXPECT_EQ('b', buffer[2]);
    EXPECT_EQ(0, buffer[4]);
}

using TXStringResources = TestFolder_t;

TEST_F(TXStringResources, FormatsByTheNumberOfAText) {
    Put(L"en.lproj/Localizable.strings", "\"7\" = \"%d\u00b0 in %s\";");
    const plat::Bundle bundle({Narrow(mFolder)});
    TXString text;
    text.Format(7, &bundle, 21, "K\u00f6ln");
    EXPECT_EQ(L"21\u00b0 in K\u00f6ln", text.GetAsWide());
    text.FormatMessage(7, nullptr, 21, "K\u00f6ln");  // the program has no such text
    EXPECT_EQ(L"7", text.GetAsWide());
}

}  // namespace
