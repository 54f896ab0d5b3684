/*
 * Checks that LookupColor maps 0, 14 and 20 to fixed colours and dies on 21, and that AlphaColor
 * overwrites the alpha byte of a colour without touching the rest.
 */
#include "MAP/colors/colors.h"

#include <gtest/gtest.h>

namespace {

TEST(Colors, ChartsNameThemByNumber) {
    EXPECT_EQ(gdi::Color_t(0xFFC8C8C8), map::LookupColor(0));
    EXPECT_EQ(gdi::Color_t(0xFFDCD494), map::LookupColor(14));
    EXPECT_EQ(map::gcWhite, map::LookupColor(20));
    EXPECT_DEATH(map::LookupColor(21), "");
}

TEST(Colors, AlphaIsReplaced) {
    EXPECT_EQ(gdi::Color_t(0x80FF0000), map::AlphaColor(128, map::gcRed));
    EXPECT_EQ(map::gcBlack, map::AlphaColor(255, map::gcSelectionGray));
    EXPECT_EQ(gdi::Color_t(0xE1FF9000), map::gcSubselectionColor);
}

}  // namespace
