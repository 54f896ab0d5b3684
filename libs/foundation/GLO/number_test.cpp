/*
 * Checks which texts StringToNum accepts, where it stops reading, and what its error reports.
 */
#include "GLO/number.h"

#include <gtest/gtest.h>

namespace {

template <typename Number>
Number Read(const wchar_t* text) {
    return glo::StringToNum<Number>(text, "exif.cpp", 12);
}

TEST(StringToNum, ReadsTheNumberInFront) {
    // Reading is decimal despite the leading zero, and stops at the colon.
    EXPECT_EQ(7, Read<unsigned short>(L"  07:30"));
    EXPECT_EQ(0x1F, Read<unsigned short>(L"0x1F"));
    EXPECT_EQ(-12, Read<int>(L"-12"));
    EXPECT_EQ(0.5, Read<double>(L"0.5 m"));
}

TEST(StringToNum, RefusesWhatIsNoneOrDoesNotFit) {
    // 65536 is one too many for 16 bits; "-1" is refused by its sign, before the stream reads it.
    for (const wchar_t* text : {L"", L" ", L"x1", L"0x", L"65536", L"-1"}) {
        EXPECT_THROW(Read<unsigned short>(text), glo::BadNumberFormat_t) << text;
    }
    try {
        Read<int>(L"noon");
    } catch (const glo::BadNumberFormat_t& error) {
        EXPECT_STREQ("glo::BadNumberFormat_t File: exif.cpp Line: 12, noon", error.what());
    }
}

}  // namespace
