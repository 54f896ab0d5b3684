/*
 * Checks boxes in degrees, with expected results as text in the order north, east, south, west.
 * Tables of cases cover joining, cutting, sorting and growing, with the 180° meridian, touching
 * edges and ties among them. A random test then holds the operations against single places, and
 * the last one sends boxes through a byte stream and a stack and back.
 */
#include "GEO/box.h"

#include <gtest/gtest.h>

#include <random>

#include "BIN/stringstream.h"
#include "GEO/testing.h"
#include "THR/stack.h"

namespace {

using geo::Box_t;
using geo::testing::At;
using geo::testing::Degrees;
using geo::testing::Of;

// Spans the latitudes -1° to 1° and takes the west edge first, while Of() takes the east edge
// before the west one.
constexpr Box_t (*cArc)(double, double) = [](double west, double east) {
    return Of(1, east, -1, west);
};

TEST(Box, RunsEastwardAcrossTheDateLine) {
    const Box_t box = cArc(170, -170);
    EXPECT_TRUE(box.Contains(At(0, 180)));
    EXPECT_TRUE(box.Contains(At(1, 175)));
    EXPECT_TRUE(box.Contains(At(-1, -170)));
    EXPECT_FALSE(box.Contains(At(0, 0)));
    EXPECT_FALSE(box.Contains(At(1.1, 175)));
    EXPECT_EQ(At(0, 180), box.Center());
    EXPECT_TRUE(box.Overlaps(cArc(-175, 0)));
    // This one runs the long way, over 0°, and stays 10° clear of the box on both sides.
    EXPECT_FALSE(box.Overlaps(cArc(-160, 160)));
    EXPECT_FALSE(box.Overlaps(Of(3, 180, 2, 180)));
}

TEST(Box, HasNothingWhenItIsEmpty) {
    const Box_t empty;
    const Box_t box = cArc(0, 1);
    EXPECT_FALSE(empty.Equals(empty));
    EXPECT_FALSE(box.Contains(empty) || empty.Contains(box) || box.Overlaps(empty));
    EXPECT_FALSE(empty.Contains(At(0, 0)));
    EXPECT_TRUE(empty.Intersect(box).empty());
    EXPECT_TRUE(empty.Union(box).Equals(box));
    EXPECT_TRUE(box.Union(empty).Equals(box));
    EXPECT_THROW(empty.NE(), base::except::OutOfRange_t);
    EXPECT_THROW(empty.Center(), base::except::OutOfRange_t);
    EXPECT_THROW(Box_t().Expand(1, 1), base::except::OutOfRange_t);
}

TEST(Box, JoinsAndCuts) {
    // In the date line case the gap from 10° to -170° is 180° and that from -160° to 0° is 160°,
    // so the union takes the second. With two gaps of 90° it starts at b's west edge. Boxes that
    // touch share one meridian, as edges count as inside.
    const struct {
        const char* what;
        Box_t a;
        Box_t b;
        const char* both;
        const char* common;
    } cases[] = {
        {"overlapping", cArc(0, 20), cArc(10, 30), "1,30,-1,0", "1,20,-1,10"},
        {"one within the other", cArc(0, 30), cArc(10, 20), "1,30,-1,0", "1,20,-1,10"},
        {"touching", cArc(0, 10), cArc(10, 20), "1,20,-1,0", "1,10,-1,10"},
        {"apart", cArc(0, 10), cArc(20, 30), "1,30,-1,0", "empty"},
        {"nearer across the date line", cArc(0, 10), cArc(-170, -160), "1,10,-1,-170", "empty"},
        {"equally far", cArc(0, 90), cArc(180, -90), "1,90,-1,-180", "empty"},
        {"the same", cArc(170, -170), cArc(170, -170), "1,-170,-1,170", "1,-170,-1,170"},
        {"meeting on both sides", cArc(-100, 100), cArc(90, -90), "1,180,-1,-180", "1,100,-1,-100"},
        {"above each other", Of(3, 10, 1, 0), Of(-1, 10, -3, 0), "3,10,-3,0", "empty"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(c.both, Degrees(c.a.Union(c.b)));
        EXPECT_EQ(c.common, Degrees(c.a.Intersect(c.b)));
    }
    EXPECT_EQ(geo::gcMaxLon, cArc(-100, 100).Union(cArc(90, -90)).East());
}

TEST(Box, TakesCornersInAnyOrder) {
    // In the first row both pairs are swapped: the width is 340° and the other way 20°. The last
    // two rows are 180° either way, so their longitudes stay.
    const struct {
        Box_t box;
        const char* minimized;
    } cases[] = {
        {Of(0, 170, 5, -170), "5,-170,0,170"},
        {Of(5, -170, 0, 170), "5,-170,0,170"},
        {Of(5, 90, 0, -90), "5,90,0,-90"},
        {Of(5, -90, 0, 90), "5,-90,0,90"},
    };
    for (const auto& c : cases) {
        Box_t box = c.box;
        box.Minimize();
        EXPECT_EQ(c.minimized, Degrees(box));
    }
    Box_t empty;
    empty.Minimize();
    EXPECT_TRUE(empty.empty());
}

TEST(Box, GrowsToThePolesAndOnceAround) {
    const auto degrees = [](double angle) {
        return geo::Semidiff_t(static_cast<std::uint32_t>(angle * geo::gcSemicirclesPerDegree));
    };
    // In the second row 89° and 2° stop at 90°, while 179° and 2° go on to -179°. The row with
    // 350° would be 720° wide and is cut to one turn.
    const struct {
        Box_t box;
        double byLatitude;
        double byLongitude;
        const char* grown;
    } cases[] = {
        {Of(10, 10, -10, -10), 1, 2, "11,12,-11,-12"},
        {Of(89, 179, -89, 178), 2, 2, "90,-179,-90,176"},
        {Of(10, 10, -10, -10), 0, 170, "10,180,-10,-180"},
        {Of(10, 10, -10, -10), 0, 350, "10,180,-10,-180"},
        // A single meridian, which has no width to lose its direction with.
        {Of(1, 100, 0, 100), 0, 170, "1,-90,0,-70"},
    };
    for (const auto& c : cases) {
        Box_t box = c.box;
        box.Expand(degrees(c.byLatitude), degrees(c.byLongitude));
        EXPECT_EQ(c.grown, Degrees(box));
    }
    EXPECT_EQ("90,9,87,7", Degrees(Box_t(At(89, 8), degrees(1), degrees(2))));
    EXPECT_EQ(geo::gcMaxLat, Box_t(At(89, 8), degrees(1), degrees(2)).North());
}

// Of boxes small enough to have one way round, the union holds every place of both, and the
// intersection the places of both and no others.
TEST(Box, AgreesWithItsPlaces) {
    // A fixed seed, so that a failing round comes up again.
    std::mt19937 random(14);
    const auto within = [&](int least, int most) {
        return std::uniform_int_distribution<int>(least, most)(random);
    };
    for (int round = 0; round < 20000; ++round) {
        // At most 80° wide, so two of them cannot meet on both sides of the earth.
        const auto box = [&] {
            const int south = within(-80, 70);
            const int west = within(-180, 179);
            return Of(south + within(0, 10), west + within(0, 80), south, west);
        };
        const Box_t a = box();
        const Box_t b = box();
        const Box_t both = a.Union(b);
        const Box_t common = a.Intersect(b);
        EXPECT_TRUE(both.Contains(a) && both.Contains(b));
        EXPECT_EQ(a.Overlaps(b), !common.empty());
        EXPECT_EQ(a.Overlaps(b), b.Overlaps(a));
        // Whole degrees, like the boxes, so that places often fall right on an edge.
        const auto place = At(within(-90, 90), within(-180, 179));
        EXPECT_EQ(a.Contains(place) && b.Contains(place), common.Contains(place));
    }
}

TEST(Box, TravelsInStreams) {
    bin::stringstream stream;
    stream << Box_t() << cArc(170, -170);
    // One byte for the empty box; for the other a flag and four numbers of four bytes.
    EXPECT_EQ(1u + 17u, stream.Buffer().size());
    Box_t box = cArc(0, 1);
    stream >> box;
    EXPECT_TRUE(box.empty());
    stream >> box;
    EXPECT_TRUE(box.Equals(cArc(170, -170)));
    EXPECT_FALSE(stream.fail());

    // A flag of 0 promises two corners, 16 bytes, of which only 9 are there. The box must keep its
    // old value.
    bin::stringstream cut(std::vector<char>(10, 0));
    cut >> box;
    EXPECT_TRUE(cut.fail());
    EXPECT_TRUE(box.Equals(cArc(170, -170)));

    thr::Stack_t stack;
    // The empty box is pushed last and comes off first.
    stack << box << Box_t();
    stack >> box;
    EXPECT_TRUE(box.empty());
    stack >> box;
    EXPECT_TRUE(box.Equals(cArc(170, -170)));
}

}  // namespace
