/*
 * Tests regions and the polygon functions below them. Small helpers turn vertex lists into
 * contours, and results are judged by area, by whether points lie inside, or by comparison with a
 * region built another way. One test compares many random places with the answer worked out from
 * the operands, while the others use shapes whose results can be checked by hand.
 */
#include "GLO/region.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "base/except.h"

namespace {

using glo::RegionBase_t;
using testing::DoubleEq;
using Vertices_t = std::vector<gpc_vertex>;

// Takes the vertices by value since gpc_vertex_list wants a pointer to non-const. The polygon
// copies them, so the vector may go afterwards.
void Add(gpc_polygon& polygon, Vertices_t vertices, int hole = 0) {
    const gpc_vertex_list contour{static_cast<int>(vertices.size()), vertices.data()};
    gpc_add_contour(&polygon, &contour, hole);
}

RegionBase_t Region(Vertices_t vertices) {
    RegionBase_t region;
    region.AddContour({static_cast<int>(vertices.size()), vertices.data()});
    return region;
}

RegionBase_t Square(double from, double to) {
    return Region({{from, from}, {to, from}, {to, to}, {from, to}});
}

// Sums the cross products of neighbouring vertices, which gives twice the area with a sign for the
// direction. std::abs drops that sign, and holes are then subtracted. For Square(0, 4) the sum is
// 0 + 0 + 16 + 16 = 32, so the area is 16.
double Area(const RegionBase_t& region) {
    double area = 0;
    for (auto contour = region.begin(); !contour.Equals(region.end()); ++contour) {
        double twice = 0;
        // Each contour needs at least one vertex, as the last one is read before the loop.
        gpc_vertex last = contour->vertices[contour.VertexListSize() - 1];
        for (const gpc_vertex& vertex : *contour) {
            twice += last.x * vertex.y - vertex.x * last.y;
            last = vertex;
        }
        area += std::abs(twice) / (contour.Positive() ? 2 : -2);
    }
    return area;
}

// Squares around one centre, added and taken away in turn, make holes with islands in them.
TEST(Region, APlaceIsInADifferenceWhenItIsInTheFirstAlone) {
    // A fixed seed, so that a failing run can be repeated.
    std::mt19937 random(1);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution(low, high)(random);
    };
    const auto rings = [&] {
        RegionBase_t region;
        const double centre = between(-2, 2);
        // With reaches 8, 5 and 2, a place 3 to the right of the centre lies in two squares and so
        // in a hole, and one 1 to the right lies in three and so on an island. Each step is at
        // least 0.5, which ends the loop.
        for (double reach = between(6, 10); reach > 0; reach -= between(0.5, 4)) {
            region.ExclusiveOr(Square(centre - reach, centre + reach));
        }
        return region;
    };
    for (int run = 0; run < 200; ++run) {
        const RegionBase_t a = rings();
        const RegionBase_t b = rings();
        const RegionBase_t difference(a, b, RegionBase_t::RegionDifference);
        for (int i = 0; i < 50; ++i) {
            // The centre is at most 2 off the origin and the reach at most 10, so this range
            // covers the shapes and some space around them.
            const gpc_vertex place{between(-12, 12), between(-12, 12)};
            ASSERT_EQ(a.Contains(place) && !b.Contains(place), difference.Contains(place))
                << "run " << run << " at " << place.x << "," << place.y;
        }
    }
}

}  // namespace

TEST(Region, JoinsAndCuts) {
    const RegionBase_t a = Square(0, 4);
    const RegionBase_t b = Square(2, 6);
    const RegionBase_t both(a, b, RegionBase_t::RegionUnion);
    // The squares have 16 each and share 4: joined 16 + 16 - 4 = 28, cut 16 - 4 = 12, exclusive-or
    // 28 - 4 = 24.
    EXPECT_THAT(Area(both), DoubleEq(28));
    EXPECT_THAT(Area({a, b, RegionBase_t::RegionIntersection}), DoubleEq(4));
    EXPECT_THAT(Area({a, b, RegionBase_t::RegionDifference}), DoubleEq(12));
    EXPECT_THAT(Area({a, b, RegionBase_t::RegionExclusiveOr}), DoubleEq(24));
    // Swapping the operands may change where contours start, but not the area.
    EXPECT_TRUE(both.IsEqual({b, a, RegionBase_t::RegionUnion}));
    EXPECT_FALSE(both.IsEqual(a));

    RegionBase_t frame = Square(0, 6);
    frame.Subtract(Square(1, 5));
    EXPECT_THAT(Area(frame), DoubleEq(20));
    EXPECT_FALSE(frame.Contains({3, 3}));
    // Filling the hole with a square of its exact size must leave no seam along the shared edges.
    frame.Union(Square(1, 5));
    EXPECT_TRUE(frame.IsEqual(Square(0, 6)));
}

// The edge from (4,0) to (-2,4) crosses the one from (0,4) to (2,1) at (1.6, 1.6). No grid of
// power-of-two steps holds 1.6, so the corner is rounded, and the cut edges no longer fit exactly
// when the parts are joined again.
TEST(Region, IsEqualToItsPartsAcrossRoundedCorners) {
    const RegionBase_t a = Region({{4, 0}, {-2, 4}, {-4, 0}, {-2, -4}, {2, -4}});
    const RegionBase_t b = Region({{8, 4}, {5, 6}, {1, 8}, {0, 4}, {2, 1}, {6, 0}});
    RegionBase_t joined(a, b, RegionBase_t::RegionDifference);
    joined.Union(b);
    EXPECT_TRUE(joined.IsEqual({a, b, RegionBase_t::RegionUnion}));
}

TEST(Region, KeepsGivenCoordinates) {
    const gpc_vertex corner{0.1, 1e-7 / 3};
    RegionBase_t region = Region({corner, {2147483647, 0}, {0, 0.7}});
    region.Intersect(Square(-1, 2147483647));
    gpc_vertex maximum{};
    gpc_vertex minimum{};
    region.Extents(maximum, minimum);
    EXPECT_EQ(2147483647, maximum.x);
    EXPECT_EQ(0.7, maximum.y);
}

TEST(Region, EmptyOnesAreEqual) {
    const RegionBase_t nothing;
    EXPECT_TRUE(nothing.IsEqual(RegionBase_t()));
    EXPECT_FALSE(nothing.IsEqual(Square(0, 1)));
    EXPECT_FALSE(nothing.Contains({0, 0}));
    // These squares touch at the corner (1,1) alone, which has no area.
    EXPECT_TRUE(
        RegionBase_t(Square(0, 1), Square(1, 2), RegionBase_t::RegionIntersection).IsNull());
}

TEST(Region, RefusesVerticesThatLieNowhere) {
    const double infinity = std::numeric_limits<double>::infinity();
    for (const double number : {infinity, -infinity, std::nan("")}) {
        // Adding the contour does not look at the numbers; the exception comes from the clipping
        // in Union.
        EXPECT_THROW(Square(0, 1).Union(Region({{0, 0}, {1, number}, {1, 1}})),
                     base::except::OutOfRange_t);
    }
}

// The hole is listed first in one run, where the depth starts at -1 and must still end at 0 within
// the hole. These are bare polygons without a destructor, so each is freed by hand.
TEST(Polygon, HolesCountInAnyOrder) {
    const Vertices_t square = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const Vertices_t hole = {{0.25, 0.25}, {0.75, 0.25}, {0.75, 0.75}, {0.25, 0.75}};
    for (const bool holeFirst : {false, true}) {
        SCOPED_TRACE(holeFirst);
        gpc_polygon polygon{};
        Add(polygon, holeFirst ? hole : square, holeFirst);
        Add(polygon, holeFirst ? square : hole, !holeFirst);
        EXPECT_EQ(8, gpc_polygon_vertex_count(&polygon));
        const gpc_vertex inHole{0.5, 0.5};
        const gpc_vertex inside{0.1, 0.1};
        const gpc_vertex outside{1.5, 0.5};
        EXPECT_FALSE(gpc_pnt_in_polygon(&polygon, &inHole));
        EXPECT_TRUE(gpc_pnt_in_polygon(&polygon, &inside));
        EXPECT_FALSE(gpc_pnt_in_polygon(&polygon, &outside));
        gpc_free_polygon(&polygon);
    }
}

// The cases lie on both sides of the tolerance of about 2.2e-16: a first vertex moved by 1e-17
// still matches, one moved by 1e-15 does not. The last has the same vertices but is marked as a
// hole.
TEST(Polygon, ComparesVertexByVertex) {
    const Vertices_t triangle = {{0, 0}, {1e-16, 0}, {0, 1e-16}};
    const struct {
        Vertices_t vertices;
        int hole;
        bool equal;
    } cases[] = {
        {{{1e-17, 0}, {1e-16, 0}, {0, 1e-16}}, 0, true},
        {{{1e-15, 0}, {1e-16, 0}, {0, 1e-16}}, 0, false},
        {{{1e-16, 0}, {0, 1}, {0, 0}}, 0, false},  // the same area
        {triangle, 1, false},
    };
    gpc_polygon polygon{};
    Add(polygon, triangle);
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        gpc_polygon other{};
        Add(other, c.vertices, c.hole);
        EXPECT_EQ(c.equal, gpc_polygon_equals(&polygon, &other));
        gpc_free_polygon(&other);
    }
    gpc_free_polygon(&polygon);
}
