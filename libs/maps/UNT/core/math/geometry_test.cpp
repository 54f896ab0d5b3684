/*
 * Checks the geometry with right triangles and boxes whose results can be worked out by hand. A
 * cosine of 1/2, given directly or reached at 60° of latitude, makes the east part visible:
 * leaving out the shrinking or the widening changes the result. Tolerances of a few units allow
 * for the rounding of cosines and roots. The remaining cases cover the 180° meridian, the poles,
 * segments without length, and points on one line.
 */
#include "UNT/core/math/geometry.h"

#include <gtest/gtest.h>

namespace unt {
namespace {

// Where a step east counts half.
constexpr std::int32_t cLat60 = 0x2AAAAAAB;
constexpr std::int32_t cHalf = 0x40000000;

TEST(Geometry, DistancesShrinkLongitudesAndCrossThe180thMeridian) {
    // 4000 north and 6000 east, which shrinks to 3000.
    EXPECT_NEAR(5000, MDB_flat_dist({cLat60 - 2000, 0}, {cLat60 + 2000, 6000}), 1);
    // The same triangle near the equator, with 3000 units of longitude taken across the meridian.
    EXPECT_NEAR(5000, MDB_flat_dist({-2000, gcEastmost - 999}, {2000, gcWestmost + 2000}), 1);
    EXPECT_EQ((scposn_type{0, gcWestmost + 499}),
              MDB_find_point_along_segment({0, gcEastmost - 999}, {0, gcWestmost + 2000}, 1499));
    // One unit more than the length of 50 stops at the end point.
    EXPECT_EQ((scposn_type{30, 40}), MDB_find_point_along_segment({0, 0}, {30, 40}, 51));
}

TEST(Geometry, DistancesToABox) {
    const MDB_bbox_type box{1000, 3000, -1000, 0};
    // Inside the box, 1200 from the west edge and 1800 from the east edge.
    EXPECT_NEAR(1200, MDB_min_dst_to_bbx({0, 1200}, box), 1);
    EXPECT_NEAR(500, MDB_min_dst_to_bbx({0, 3500}, box), 1);
    EXPECT_EQ(700u, MDB_min_dst_to_bbx({-1700, 5}, box));
    // Measured to the north-west corner, 300 down and 400 across.
    EXPECT_NEAR(500, MDB_min_dst_to_bbx({1300, -400}, box), 1);
    EXPECT_NEAR(5000, MDB_max_dst_to_bbx({2000, -1000}, box), 1);
    // The box runs from 90° east across the meridian to 90° west, so the position lies over its
    // north edge.
    EXPECT_EQ(700u, MDB_min_dst_to_bbx({1700, gcWestmost}, {1000, -cHalf, 0, cHalf}));
}

TEST(Geometry, BoxesAroundCirclesEndAtThePolesAndWrapInLongitude) {
    EXPECT_EQ((MDB_bbox_type{1100, gcWestmost + 199, 900, gcEastmost - 200}),
              MDB_calc_srch_bbox({1000, gcEastmost}, 100, cHalf));
    // The last two radii would be negative as signed 32-bit numbers.
    for (const std::uint32_t radius : {0x7FFFFFFFu, 0x80000000u, 0xC0000000u}) {
        EXPECT_EQ((MDB_bbox_type{gcNorthPole, gcEastmost, gcSouthPole, -gcEastmost}),
                  MDB_calc_srch_bbox({cLat60, 0}, radius, cHalf));
    }

    MDB_bbox_type box{150, 150, -500, -500};
    // With a cosine of 1 even this radius takes a quarter turn, so the box stays as it was.
    MDB_tighten_bbx(box, {0, 0}, 1, 100);
    EXPECT_EQ((MDB_bbox_type{150, 150, -500, -500}), box);
    // The box around the circle is 100 high and 200 wide to each side; only the east edge at 150
    // was already inside it.
    MDB_tighten_bbx(box, {0, 0}, cHalf, 100);
    EXPECT_EQ((MDB_bbox_type{100, 150, -100, -200}), box);
    MDB_expand_bbox(10, box);
    EXPECT_EQ((MDB_bbox_type{110, 160, -110, -210}), box);
}

TEST(Geometry, CorridorIsTheBoxOfAnEllipse) {
    const scposn_type p{cLat60, -6000}, q{cLat60, 6000};
    // The points are 6000 apart at this latitude, more than the 5000 allowed.
    EXPECT_EQ((MDB_bbox_type{cLat60, 6000, cLat60, -6000}), MDB_calc_rough_bbox(q, p, 5000));
    // Foci 6000 apart and ways of 10000: the half axes are 5000 and 4000.
    const MDB_bbox_type box = MDB_calc_rough_bbox(p, q, 10000);
    EXPECT_NEAR(cLat60 + 4512, box.north, 2);
    EXPECT_NEAR(cLat60 - 4512, box.south, 2);
    // The half axis of 5000 becomes 10000 units of longitude, and the margin of 512 is added to
    // that.
    EXPECT_NEAR(10512, box.east, 3);
    EXPECT_NEAR(-10512, box.west, 3);
    // Equal points give a circle of radius 500, plus the margin.
    EXPECT_EQ((MDB_bbox_type{1012, 1012, -1012, -1012}), MDB_calc_rough_bbox({}, {}, 1000));
}

TEST(Geometry, NearestPointOfASegment) {
    const scposn_type a{0, 0}, b{400, 600};
    const struct {
        scposn_type position, nearest;
        std::uint32_t distance;
    } cases[] = {{{230, 220}, {200, 300}, 50}, {{-40, -60}, a, 50}, {{500, 600}, b, 100}};
    for (const auto& c : cases) {
        scposn_type nearest;
        EXPECT_EQ(c.distance, mdb_nearest_segpnt(a, b, c.position, nearest, cHalf));
        EXPECT_EQ(c.nearest, nearest);
    }
    scposn_type nearest;
    // A segment without length must answer with its only point and not divide by 0.
    EXPECT_EQ(7u, mdb_nearest_segpnt(a, a, {7, 0}, nearest, cHalf));
    // Both ends are far outside the circle, so only the nearest point, 50 away, can decide.
    EXPECT_TRUE(MDB_do_circle_and_line_intersect({-900, 0}, {900, 0}, {0, 50}, 60));
    EXPECT_FALSE(MDB_do_circle_and_line_intersect({-900, 0}, {900, 0}, {0, 50}, 40));
}

TEST(Geometry, SidesCrossingsAndDirections) {
    const scposn_type origin{0, 0}, north{100, 0};
    EXPECT_EQ(Rotation_t::Left, FindRotationDirection(origin, north, {100, -5}));
    EXPECT_TRUE(MDB_get_side(origin, north, {50, 1}));
    EXPECT_FALSE(MDB_get_side(origin, north, {50, -1}));
    // The first pair crosses, the second meets only the prolonged line, and the third overlaps on
    // one line.
    EXPECT_TRUE(mdb_line_segment_intersect(origin, north, {50, -5}, {60, 5}));
    EXPECT_FALSE(mdb_line_segment_intersect(origin, north, {150, -5}, {160, 5}));
    EXPECT_FALSE(mdb_line_segment_intersect(origin, north, {50, 0}, {150, 0}));

    // In the order of the enumerators of Direction_t, from None = 1. The 9 against 90 is about 6°
    // off the axis, well within the 22.5° of its sector.
    const scposn_type moves[] = {{0, 0},    {90, 9},    {90, 90}, {-9, 90}, {-90, 90},
                                 {-90, -9}, {-90, -90}, {0, -90}, {90, -90}};
    int code = 1;
    for (const scposn_type& to : moves) {
        EXPECT_EQ(code++, static_cast<int>(mdb_determine_1way_dir(origin, to)));
    }
}

}  // namespace
}  // namespace unt
