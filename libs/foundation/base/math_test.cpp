/*
 * Compares checksums, angles, ranges and positions with fixed results, chiefly at the borders
 * where a rule changes.
 */
#include "base/math.h"

#include <gtest/gtest.h>

#include "base/angle.h"
#include "base/crc.h"
#include "base/location.h"

namespace {

using namespace base::math;

TEST(Crc, GivesTheStandardSums) {
    // The digits 1 to 9 are the customary check text for CRCs, so the sums can be compared with
    // other implementations.
    const char text[] = "123456789";
    std::uint32_t sum = Crc_t::gcStartCrc32;
    // Nine steps leave out the closing zero of the literal.
    for (int i = 0; i < 9; ++i) {
        sum = Crc_t::UpdateCrc32Byte(sum, text[i]);
    }
    EXPECT_EQ(0xCBF43926, Crc_t::CompleteCrc32Byte(sum));
    EXPECT_EQ(0x2189, Crc_t::UpdateCrc16(0, text, 9));
    EXPECT_EQ(0x6F91, Crc_t::UpdateCrc16(0xFFFF, text, 9));
    EXPECT_EQ(0x5E51, Crc_t::UpdateCrc16(0, text, 9, 2));
}

TEST(Angles, AreBroughtIntoOneTurn) {
    EXPECT_DOUBLE_EQ(1.5 * gcPi, NormalizeRadians(-gcPi / 2));
    // 7π is three turns of 2π and a remainder of π.
    EXPECT_DOUBLE_EQ(gcPi, NormalizeRadians(7 * gcPi));
    EXPECT_EQ(330, NormalizeAngle(-30));
    EXPECT_EQ(40, NormalizeAngle(400));
    // A full turn stays 360 and is not folded to 0.
    EXPECT_EQ(360, NormalizeAngle(360));
}

TEST(Ranges, MayBeOpen) {
    EXPECT_EQ(10, AdjustToRange(5, 10, {}));
    EXPECT_EQ(3, AdjustToRange(5, {}, 3));
    EXPECT_EQ(5, AdjustToRange(5, {}, {}));
    EXPECT_EQ(10, AdjustToRange(5, 10, 3));
}

TEST(Position, StaysBetweenThePoles) {
    using namespace base::location;
    // As a latitude, 2^31 - 1 lies far beyond the pole at 2^30.
    EXPECT_EQ(1 << 30, Position_t(gcMaxLon, 0).Lat());
    EXPECT_EQ(-(1 << 30), Position_t(gcMinLon, 0).Lat());
    // The latitude decides although 5 is above -5; the longitude counts only when latitudes are
    // equal, as below.
    EXPECT_TRUE(Position_t(0, 5).LessThan(Position_t(1, -5)));
    EXPECT_FALSE(Position_t(1, -5).LessThan(Position_t(1, -6)));
}

}  // namespace
