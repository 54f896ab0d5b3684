#include "UNT/core/math/angles.h"

#include <gtest/gtest.h>

#include <cmath>

#include "UNT/core/box.h"

namespace unt {
namespace {

using geo::gcPi;

TEST(Angles, HalfATurnIsAlwaysThePositiveOne) {
    EXPECT_EQ(gcPi, MTH_atan4_d(-0.0, -1));
    EXPECT_EQ(gcPi, MTH_mod_d(-gcPi));
    EXPECT_EQ(gcPi / 2, MTH_mod_pi2_d(-gcPi / 2));
    EXPECT_EQ(gcPi, utl_cnvt_sc_drad(gcWestmost));
    EXPECT_EQ(3.1415927410125732f, utl_cnvt_sc(gcWestmost));
}

TEST(Angles, EveryQuadrantAndSeveralTurns) {
    for (const double y : {-3, 0, 2}) {
        for (const double x : {-1, 0, 5}) {
            EXPECT_NEAR(std::atan2(y, x), MTH_atan4_d(y, x), 1e-13);
            EXPECT_NEAR(std::atan2(y, x), MTH_atan4_s(y, x), 1e-6);
        }
    }
    std::int32_t turns = 0;
    EXPECT_NEAR(1.84956, MTH_mod_s(-17, &turns), 1e-5);
    EXPECT_EQ(-3, turns);
}

TEST(Angles, SemicirclesAreCutAndWrap) {
    EXPECT_EQ((scposn_type{-683565275, -1560706194}), utl_cnvt_posn(RadianPosition_t{-1, 4}));
    EXPECT_EQ(683565248, utl_cnvt_sc(1.0f));
    EXPECT_EQ(0, utl_cnvt_sc(std::nanf("")));
}

}  // namespace
}  // namespace unt
