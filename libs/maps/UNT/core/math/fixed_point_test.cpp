/*
 * Pins down the fixed-point functions in two ways: by exact results for chosen inputs, and by
 * comparing the trigonometry with the C library over many pseudo-random ones. The exact values fix
 * the rounding down to the last bit, so a more accurate formula would fail them too. The other
 * cases go for the edges: zero divisors, the lowest number, and roots next to a rounding boundary.
 */
#include "UNT/core/math/fixed_point.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

namespace unt {
namespace {

constexpr std::int32_t cLowest = gcQ31MinusOne;

TEST(FixedPoint, TrigonometryGivesTheKnownBits) {
    // 0x15555555 is 30°. The result is 2 below 2^30, the exact half.
    EXPECT_EQ(1073741822, mdb_fxd_sin_s32(0x15555555));
    EXPECT_EQ(1859775394, mdb_fxd_cos_s32(0x15555555));
    EXPECT_EQ(0x7FFFFFFF, mdb_fxd_sin_s32(0x40000000));
    EXPECT_EQ(0, mdb_fxd_sin_s32(cLowest));
    EXPECT_EQ(0x25C80A3B, mdb_fxd_atan2_s32(3, 4));
    EXPECT_EQ(0xFFF591D4, static_cast<std::uint32_t>(mdb_fxd_atan2_s32(1000, -1)));
    EXPECT_EQ(0, mdb_fxd_atan2_s32(1, 0));
    EXPECT_EQ(cLowest + 1, mdb_fxd_atan2_s32(-1, 0));
    EXPECT_EQ(0x40000000, mdb_fxd_atan2_s32(0, 0));
    // Both sides are cut to the same size, which gives 45°; the two signs make it -135°, or -3/8
    // of a turn.
    EXPECT_EQ(-0x60000000, mdb_fxd_atan2_s32(cLowest, cLowest));
}

TEST(FixedPoint, TrigonometryStaysWithinThreeUnitsOfTheCLibrary) {
    constexpr double cUnit = 1u << 31;
    // The fixed seed makes each run test the same numbers.
    std::mt19937 random(1);
    for (int i = 0; i < 200'000; ++i) {
        const auto x = static_cast<std::int32_t>(random());
        // The growing shift makes y small against x, so that angles close to the x axis come up as
        // well.
        const auto y = static_cast<std::int32_t>(random()) >> i % 24;
        const double radians = x / cUnit * std::numbers::pi;
        ASSERT_NEAR(std::round(std::sin(radians) * cUnit), mdb_fxd_sin_s32(x), 3) << x;
        ASSERT_NEAR(std::round(std::cos(radians) * cUnit), mdb_fxd_cos_s32(x), 3) << x;
        const double angle = std::round(std::atan2(y, x) / std::numbers::pi * cUnit);
        // The remainder by a full turn lets half a turn and minus half a turn count as equal.
        ASSERT_NEAR(0, std::remainder(angle - mdb_fxd_atan2_s32(x, y), 2 * cUnit), 3)
            << x << " " << y;
    }
}

TEST(FixedPoint, DivisionsRoundAndNeverTrap) {
    EXPECT_EQ(0x40000000, mdb_fxd_div_s32(1, 2));
    EXPECT_EQ(0x7FFFFFFF, mdb_fxd_div_s32(5, 0));
    EXPECT_EQ(cLowest, mdb_fxd_div_s32(-5, 0));
    EXPECT_EQ(0x7FFFFFFF, mdb_fxd_div_s32(cLowest, -1));
    EXPECT_EQ(3, MDB_scale_s32(5, 1, 2));
    EXPECT_EQ(-2, MDB_scale_s32(-5, 1, 2));
    EXPECT_EQ(0, MDB_scale_s32(5, 1, 0));
    EXPECT_EQ(0, MDB_scale_s32(cLowest, cLowest, -1));
}

TEST(FixedPoint, RootsRoundExactlyAlsoBeyondThePrecisionOfADouble) {
    // 94906267 is just above the root of 2^53, where a double stops holding every whole number.
    // root² + root is the last value that rounds down, and root² + 2 root the last before the next
    // square.
    for (const std::uint64_t root : {1u, 4u, 94906267u, 0x80000001u, 0xFFFFFFFEu}) {
        EXPECT_EQ(root, mdb_fxd_sqrt_u64(root * root));
        EXPECT_EQ(root, mdb_fxd_sqrt_u64(root * root + root));
        EXPECT_EQ(root + 1, mdb_fxd_sqrt_u64(root * root + root + 1));
        EXPECT_EQ(root + 1, mdb_fxd_sqrt_u64(root * root + 2 * root));
    }
}

TEST(FixedPoint, TurnsAnOffsetAndWidensItsEastPart) {
    // (50, 100) turned by the angle of (3, 4) is (-50, 100); at 60° a step east counts twice.
    EXPECT_EQ((scposn_type{1100, 1900}),
              mdb_fxd_rot_to_latlon({1000, 2000}, 50, 100, 3, 4, 5, 0x40000000));
}

}  // namespace
}  // namespace unt
