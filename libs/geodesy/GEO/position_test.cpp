/*
 * Pins down how angles become semicircles and how these turn into vectors, distances and stored
 * bytes. Positions are compared as whole semicircles, so being off by one unit fails. The refusal
 * and stream tests put one position through several failures and then compare it, which shows that
 * a failed change leaves it alone.
 */
#include "GEO/position.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "BIN/stringstream.h"
#include "GEO/testing.h"
#include "THR/stack.h"

namespace {

using geo::Position_t;
using geo::testing::At;

TEST(Position, HoldsDegreesAsSemicircles) {
    // A turn is 2^32 semicircles, so 180° would be 2^31, one more than an int holds; both signs of
    // it share the smallest int. 179.99999999° falls 0.12 short and rounds there too.
    constexpr int cHalfCircle = std::numeric_limits<int>::min();
    const struct {
        double degrees;
        int semicircles;
    } cases[] = {
        {0, 0},
        {1e-9, 0},
        {1, 11930465},
        {-45, -536870912},
        {90, 1 << 30},
        {-270, 1 << 30},
        {350, -119304647},
        {180, cHalfCircle},
        {-180, cHalfCircle},
        {540, cHalfCircle},
        {179.99999999, cHalfCircle},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.degrees);
        Position_t position;
        position.LonDegrees(c.degrees);
        EXPECT_EQ(c.semicircles, position.Lon());
        // As a latitude the half circle lies beyond the poles and would throw, while -270° passes
        // because it turns into 90°.
        if (c.semicircles != cHalfCircle) {
            position.LatDegrees(c.degrees);
            EXPECT_EQ(c.semicircles, position.Lat());
        }
    }
    geo::FloatPosition_t radians{M_PI / 2, M_PI};
    EXPECT_EQ(Position_t(1 << 30, cHalfCircle), radians.RadToSemi());
}

TEST(Position, RefusesWhatIsNoPlace) {
    Position_t position = At(10, 20);
    // 90° is 2^30 semicircles and 0.0000001° is 1.2, so the first value rounds to one past the
    // pole.
    for (const double latitude : {90.0000001, 100.0, -91.0, double(INFINITY), double(NAN)}) {
        SCOPED_TRACE(latitude);
        EXPECT_THROW(position.LatDegrees(latitude), base::except::OutOfRange_t);
    }
    EXPECT_THROW(position.LonDegrees(NAN), base::except::OutOfRange_t);
    EXPECT_THROW(position.LonRadians(-INFINITY), base::except::OutOfRange_t);
    EXPECT_THROW(position.Lat((1 << 30) + 1), base::except::OutOfRange_t);
    EXPECT_EQ(At(10, 20), position);
}

// Halves go away from zero, and the rounded value must fit: 2147483647.4 gives the largest int,
// 2147483647.5 gives 2^31, which needs a long long.
TEST(Position, RoundsOnlyWhatFits) {
    EXPECT_EQ(3, geo::Rounded(2.5));
    EXPECT_EQ(-3, geo::Rounded(-2.5));
    EXPECT_EQ(2147483647, geo::Rounded(2147483647.4));
    EXPECT_EQ(std::numeric_limits<int>::min(), geo::Rounded(-2147483648.4));
    EXPECT_THROW(geo::Rounded(2147483647.5), base::except::OutOfRange_t);
    EXPECT_THROW(geo::Rounded(-2147483648.5), base::except::OutOfRange_t);
    EXPECT_EQ(2147483648, geo::Rounded<long long>(2147483647.5));
}

TEST(Position, IsAVectorToo) {
    EXPECT_EQ(At(90, 0), Position_t(glo::Vector3_t{0, 0, 1}));
    EXPECT_EQ(At(0, 0), Position_t(glo::Vector3_t{0, 0, 0}));
    EXPECT_EQ(At(45, -90), Position_t(glo::Vector3_t{0, -7, 7}));
    const Position_t position = At(-33.8568, 151.2153);
    EXPECT_EQ(position, Position_t(position.Cartesian()));

    glo::Vector3_t north;
    glo::Vector3_t east;
    geo::NorthEast(At(0, 90).Cartesian(), north, east);
    EXPECT_NEAR(1, north.z, 1e-12);
    EXPECT_NEAR(-1, east.x, 1e-12);
    // Each direction is north from here, so the pair is a convention: the one that the meridian of
    // -90° gives.
    geo::NorthEast({0, 0, -1}, north, east);
    EXPECT_EQ(1, east.x);
    EXPECT_EQ(-1, north.y);
}

// The lengths of geodesics on the WGS 84 ellipsoid, as GeographicLib gives them.
TEST(Position, KnowsHowFarAwayItIs) {
    const struct {
        Position_t a;
        Position_t b;
        double meters;
        double tolerance;
    } cases[] = {
        {At(47, 8), At(47, 8), 0, 0},
        {At(0, 0), At(0, 1), 111319.49, 0.01},
        {At(0, 0), At(60, 0), 6654072.82, 15},
        {At(0, 179.5), At(0, -179.5), 111319.49, 0.01},
        {At(48.8583, 2.2945), At(40.6892, -74.0445), 5853107.81, 60},
        {At(51.4779, -0.0015), At(-33.8568, 151.2153), 16982636.77, 400},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.meters);
        EXPECT_NEAR(c.meters, geo::Distance(c.a, c.b), c.tolerance);
        EXPECT_NEAR(c.meters, geo::Semidiff_t(c.a, c.b).Meters(), c.tolerance + 0.01);
    }
    // Holds the approximation itself, 9.87 m above the geodesic, so that a change within the 15 m
    // allowed above shows.
    EXPECT_NEAR(6654082.69, geo::Distance(At(0, 0), At(60, 0)), 0.01);
}

TEST(Position, TravelsInStreams) {
    bin::stringstream stream;
    stream << At(1, -1);
    // Latitude first, low byte first: 1° is 0x00B60B61, -1° is 0xFF49F49F.
    EXPECT_EQ((std::vector<char>{'\x61', '\x0b', '\xb6', 0, '\x9f', '\xf4', '\x49', '\xff'}),
              stream.Buffer());
    Position_t position;
    stream >> position;
    EXPECT_EQ(At(1, -1), position);
    EXPECT_FALSE(stream.fail());

    bin::stringstream beyondThePole;
    beyondThePole << 0x40000001 << 5;
    beyondThePole >> position;
    EXPECT_TRUE(beyondThePole.bad());
    // Five bytes hold the latitude and a quarter of the longitude; the latitude must not be taken
    // over alone.
    bin::stringstream cut({1, 0, 0, 0, 1});
    cut >> position;
    EXPECT_TRUE(cut.fail());
    EXPECT_EQ(At(1, -1), position);

    thr::Stack_t stack;
    stack << At(3, 4) << geo::Semidiff_t(77);
    geo::Semidiff_t distance;
    stack >> distance >> position;
    EXPECT_EQ(77u, distance.Semicircles());
    EXPECT_EQ(At(3, 4), position);
}

}  // namespace
