/*
 * Checks the conversions between code pages and UTF-32, their cuts in tight buffers, and the
 * character classes. Expected texts are wide literals, so that they don't depend on the functions
 * under test.
 */
#include "UNT/core/text/encoding.h"

#include <gtest/gtest.h>

#include <array>

namespace unt {
namespace {

TEST(Encoding, ABadByteCostsOnlyItself) {
    const struct {
        std::uint16_t codePage;
        const char* bytes;
        // In "\x93 A", 0x93 and the space make no character, so 0x93 alone is replaced and the
        // space survives. 4711 is unknown and 1200 is UTF-16, so both fall back to ASCII.
        const wchar_t* text;
    } cases[] = {
        {1252, "Caf\xE9 \x80\x1F", L"Café €\x1F"},
        {1251, "\xCC\xE8\xF0", L"Мир"},
        {932, "\x93\x8C\x1C\x8B\x9E", L"東\x1C京"},
        {932, "\x93\x8C\x93 A\x93", L"東\uFFFD A\uFFFD"},
        {65001, "\xC3\xA9\xFF\xF0\x9F\x9A\xB2", L"é\uFFFD\U0001F6B2"},
        {4711, "A\xE9", L"A\uFFFD"},
        {1200, "A\xE9", L"A\uFFFD"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.text, Widened(c.bytes, c.codePage)) << c.bytes;
    }
}

TEST(Encoding, ConvertsInPlaceAndCutsBetweenCharacters) {
    std::array<char, 14> storage{"xA\x93\x8C\x8B\x9E"};
    // Starting at byte 1 makes the buffer unaligned. Its 13 bytes hold two characters and a zero,
    // so 京 is lost.
    const std::span buffer = std::span(storage).subspan(1);
    mdb_cnvt_str_to_sys_frmt(buffer, 932);
    // The text is marked as converted, so this must change nothing.
    mdb_cnvt_str_to_sys_frmt(buffer, gcCodePageWide);
    EXPECT_EQ(L"A東", SystemTextIn(buffer));
    EXPECT_EQ(12u, UNI_str_bytes_cp(buffer, gcCodePageWide));
    mdb_cnvt_str_from_sys_frmt(buffer, 932);
    EXPECT_EQ("A\x93\x8C", TextIn(buffer));

    EXPECT_EQ("A\x93\x8C", Narrowed(L"A東京", 932, 4));
    EXPECT_EQ("\xE9?", Narrowed(L"é東", 1252, 4));
    EXPECT_EQ("\x93\x8C", WholeCharacters("\x93\x8C\x8B\x9E", 3, 932));
    EXPECT_EQ("\x93\x8C\x8B", WholeCharacters("\x93\x8C\x8B\x9E", 3, 1252));
    EXPECT_EQ("é", WholeCharacters("éö", 3, gcCodePageUtf8));
    EXPECT_EQ("", WholeCharacters("東京", 2, gcCodePageUtf8));

    std::array<char, 3> tiny{"AB"};
    mdb_cnvt_str_to_sys_frmt(tiny, 1252);
    // Three bytes hold no wide character, so the buffer is just cleared.
    EXPECT_EQ((std::array<char, 3>{}), tiny);
    // The text fills the 12 bytes without a closing zero.
    EXPECT_EQ(12u, UNI_cnvrt_to_sys("ABCD", 1252, buffer.first(12)));
    EXPECT_EQ(L"ABC", SystemTextIn(buffer));
}

TEST(Encoding, ClassesAndCaseFollowTheCodePage) {
    // 0xD7 is the letter Ч in 1251 but the multiplication sign in 1252.
    EXPECT_TRUE(UNI_isalpha_cp('\xD7', 1251));
    EXPECT_FALSE(UNI_isalpha_cp('\xD7', 1252));
    EXPECT_FALSE(UNI_isalnum_cp('A', gcCodePageInvalid));
    EXPECT_EQ('\xC9', UNI_toupper_cp('\xE9', 1252));
    // ß must stay one character; as "SS" it would shift the place to 8.
    EXPECT_EQ(7u, ustrstr_ignorecase(L"Straße Émile", L"éMI"));
    EXPECT_EQ(std::wstring::npos, ustrstr_ignorecase(L"Straße", L"weg"));
}

}  // namespace
}  // namespace unt
