/*
 * Checks the reading of areas, lines and points, and of road references, type lists and the index
 * of point types. Tile_t holds a small village unless a test gives other data or replaces tables,
 * and OpenTile_t opens it as a work area. Features are mostly compared as text, with type and
 * subtype in decimal and longitude before latitude, whereas scposn_type has latitude first.
 * Feature references carry the region above the low 16 bits, 0x8000 for extended types, and a
 * number that counts from 1.
 */
#include "UNT/tile/features/features.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "UNT/tile/features/point_type_index.h"
#include "UNT/tile/features/road_refs.h"
#include "UNT/tile/features/type_lists.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/region.h"
#include "UNT/tile/testing.h"

namespace unt::testing {
namespace {

using mpl::Filter_t;
using mpl::FilterElement_t;
using ::testing::ElementsAre;

constexpr const char* cArea = "80.0 #27 400,100 700,100 700,400 400,400";
constexpr const char* cLine = "6.0 -200,-100 -50,-60 100,0 200,-30 net1";

// Gives either the point's text or the number of the status, so one comparison covers both. It
// reads into a point of its own and leaves the caller's alone.
std::string PointAt(MDB_work_area_type& wa, std::uint32_t ref) {
    MDB_upnt_type point;
    MDB_init_pnt(point, ref);
    const Status_t status = MDB_get_pnt(wa, point);
    return status == Status_t::Ok ? Described(point) : std::to_string(static_cast<int>(status));
}

// Variable points with a subtype and with details, and behind them one indexed point.
Tile_t ThreePoints() {
    // The leading 0x0013 is 19, where the indexed point starts: 2 bytes for this offset, 9 for the
    // first record with its subtype byte c7, and 8 for the second. So the second record is at
    // offset 11.
    return Tile_t(Hex("1300  2f050080 0100 0200 c7  30060040 0300 0400  040700c0 0500 0600"), 0x3);
}

TEST(Features, ReadsAVillageThroughAnyBuffer) {
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        OpenTile_t wa(Tile_t(), pageSize);
        EXPECT_THAT(AllFeatures(wa), ElementsAre(cArea, cLine, "4.0 #9 0,0", "42.0 #17 -90,-60"));
    }
}

TEST(Features, ADirectReadStopsAtTheEndOfItsSection) {
    OpenTile_t wa{Tile_t()};
    MDB_uline_type line;
    // Number 2 is one past the only line, 0 is no number, and 0x18001 asks for an extended line.
    // Regions 2 and 0 do not exist, which is a failure and not just an absence. The valid
    // reference comes last because its line is examined after the loop.
    const struct {
        std::uint32_t ref;
        Status_t status;
    } cases[] = {{0x10002, Status_t::NotFound}, {0x10000, Status_t::NotFound},
                 {0x18001, Status_t::NotFound}, {0x20001, Status_t::Failure},
                 {0x00001, Status_t::Failure},  {0x10001, Status_t::Ok}};
    for (const auto& c : cases) {
        MDB_init_line(line, c.ref);
        EXPECT_EQ(c.status, MDB_get_line(wa, line, shape_mode::gcFirstPoint)) << c.ref;
    }
    EXPECT_EQ("6.0 -200,-100 net1", Described(line));
}

TEST(Features, IndexedPointsCountFirstAndDirectReadsDoNotDisturb) {
    OpenTile_t wa(ThreePoints());
    MDB_upnt_type point;
    std::vector<std::string> found;
    for (Status_t status = MDB_get_1st_pnt(wa, point); status == Status_t::Ok;
         status = MDB_get_nxt_pnt(wa, point)) {
        found.push_back(Described(point));
        // Number 4 is one past the last point and gives status 3, while region 2 does not exist
        // and gives 1. None of these reads may shift the iteration around them.
        EXPECT_EQ("48.0 poi6 3,4", PointAt(wa, 0x10003));
        EXPECT_EQ("3", PointAt(wa, 0x10004));
        EXPECT_EQ("1", PointAt(wa, 0x20001));
    }
    EXPECT_THAT(found, ElementsAre("4.0 #7 5,6", "47.7 #5 1,2", "48.0 poi6 3,4"));

    MDB_init_pnt(point, 0x10003);
    ASSERT_EQ(Status_t::Ok, MDB_get_pnt_at_offset(wa, point, nullptr, 11));
    EXPECT_EQ("48.0 poi6 3,4", Described(point));
}

TEST(Features, ASectionEndsAfter4095Records) {
    for (const std::uint32_t kind : {0x1, 0x2}) {
        // The data has 5,000 records of 8 bytes, so the last 905 must be left unread.
        OpenTile_t wa(Tile_t(std::string(5000 * 8, '\0'), kind), 4096);
        EXPECT_EQ(4095u, AllFeatures(wa).size());
    }
}

TEST(Features, TheSearchBoxMayCrossTheDateLine) {
    constexpr int cDateLine = -0x800000;
    OpenTile_t wa(Tile_t(VillageData(), 0xE, cDateLine));
    // The village now lies on the date line, so west is greater than east in both boxes. Longitude
    // -200 becomes -8388608 - 200, which wraps to 8388408. The skip box drops the point at the
    // village's centre but not the line, which reaches out of it.
    wa.srch_bbox = {10 * 256, gcWestmost + 10 * 256, -70 * 256, gcEastmost - 100 * 256};
    wa.skip_bbox = {256, gcWestmost + 256, -256, gcEastmost - 256};
    EXPECT_THAT(AllFeatures(wa),
                ElementsAre("6.0 8388408,-100 8388558,-60 -8388508,0 -8388408,-30 net1",
                            "42.0 #17 8388518,-60"));
}

TEST(Features, FiltersAndSuppressionSeeTheAlias) {
    std::string data = VillageData();
    data[20] = 0x46;  // the line is one-way
    Tile_t tile(data);
    tile.ExtendRgn();
    tile.rgn.Table(Tile_t::cExtension + 138, Hex("00060001 01990000 04000000"  // of another class
                                                 "00060001 03480000 03000000"
                                                 "00040002 00050000 00000000"));
    // Point type 5 is suppressed, which removes the village's point 4 only because that has been
    // renamed to 5.
    tile.rgn.Table(Tile_t::cExtension + 130, Hex("00050002 00000000  00500000 04000000"));
    tile.tre.Table(74, Hex("4600"), Hex("0200"));
    OpenTile_t wa(tile);
    wa.line_fltr = Filter_t(Filter_t::Inclusive, FilterElement_t(0x48, 3));
    EXPECT_THAT(AllFeatures(wa),
                ElementsAre(cArea, "72.3 -200,-100 -50,-60 100,0 200,-30 one-way net1",
                            "42.0 #17 -90,-60"));
    // The original type no longer finds the line, which now counts as 72.
    wa.line_fltr = Filter_t(Filter_t::Inclusive, 6, 6);
    wa.area_fltr = Filter_t(Filter_t::Exclusive, 80, 80);
    EXPECT_THAT(AllFeatures(wa), ElementsAre("42.0 #17 -90,-60"));
}

// Two extra bits: a step is 64 semicircles. The area's stream ends it after two points.
TEST(Features, ExtraResolutionRefinesTheMostDetailedLevel) {
    for (const std::uint8_t coding : {0, 1, 2}) {
        Tile_t tile;
        tile.ExtendRgn();
        const std::string area = coding == 0 ? Hex("07 00 9501") : Hex("05 7940");
        // The bytes b9 00 refine two points by 3-bit fields, taken from the low end: 1 and -1 for
        // the first, 2 and 0 for the second. In steps of 64 that is 64 east and 64 south, then 128
        // east.
        tile.rgn.Table(Tile_t::cExtension + 2, Hex("b900") + area, Stored(coding, 1));
        tile.tre.Table(124, Hex("02000000 00000000  06000000 02000000"),
                       Hex("0800") + Stored(2 << 11 | 1 << 14 | 1 << 16, 4));
        OpenTile_t wa(tile);

        MDB_upnt_type point;
        MDB_init_pnt(point, 0x10001);
        ASSERT_EQ(Status_t::Ok, MDB_get_pnt(wa, point));
        EXPECT_EQ((scposn_type{-64, 64}), point.posn);
        MDB_init_pnt(point, 0x10002);
        ASSERT_EQ(Status_t::Ok, MDB_get_pnt(wa, point));
        EXPECT_EQ((scposn_type{-60 * 256, -90 * 256 + 128}), point.posn);

        mdb_ual_type_tag shape;
        MDB_init_area(shape, 0x10001);
        // Coding 2 is unknown and fails the area. The points above were refined all the same, as
        // theirs does not depend on the coding.
        ASSERT_EQ(coding == 2 ? Status_t::Failure : Status_t::Ok,
                  MDB_get_area(wa, shape, shape_mode::gcAllPoints));
        if (coding == 0) {
            EXPECT_EQ((scposn_type{100 * 256 + 128, 400 * 256 + 64}), shape.points[0]);
        } else if (coding == 1) {
            EXPECT_THAT(shape.points, ElementsAre(scposn_type{100 * 256 - 64, 400 * 256 + 64},
                                                  scposn_type{100 * 256, 700 * 256 + 64}));
        }
    }
}

TEST(RoadReferences, AreFoundInAnyOrderAcrossGroups) {
    // Block 7: one of 8 bits, one of 16, two of 10. Block 9: two of 8 bits.
    const std::string data = Hex("15 15 07 1000 0a 0b02 0c350c   0b 01 09 01 2122");
    Tile_t tile(data, 0);
    tile.tre.Table(41, Region(0, 0, 0, cLastChild | 9, 0x8000 | 9) + Stored(data.size(), 4));
    OpenTile_t wa(tile);
    ASSERT_EQ(Status_t::Ok, LoadRegionSections(wa, 1, false));
    EXPECT_EQ(Status_t::Failure, mdb_get_road_ref(wa, 1));  // no routing graph

    // Set by hand so that the work area appears to have a routing graph, without which the lookup
    // fails.
    wa.nod_wa.blk_lctn_len = 256;
    wa.nod_wa.blk_lctn_rec_sz = 1;
    // The numbers go from the second group back to the first and on again, so a lookup cannot
    // count on where the last one ended. The two 10-bit fields are 0x10c and 0x30d: links 12 and
    // 13, with stretches 2 and 4, one more than the upper two bits.
    const struct {
        std::uint32_t number, block;
        int link, stretch;
    } cases[] = {{6, 9, 0x22, 0}, {1, 7, 10, 0}, {2, 7, 11, 2},
                 {3, 7, 12, 2},   {4, 7, 13, 4}, {5, 9, 0x21, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.number);
        ASSERT_EQ(Status_t::Ok, mdb_get_road_ref(wa, c.number));
        EXPECT_EQ(c.block, wa.rr_base);
        EXPECT_EQ(c.link, wa.rr_lo);
        EXPECT_EQ(c.stretch, wa.rr_hi);
    }
    EXPECT_EQ(Status_t::NotFound, mdb_get_road_ref(wa, 0));
    EXPECT_EQ(Status_t::NotFound, mdb_get_road_ref(wa, 7));
    EXPECT_TRUE(AllFeatures(wa).empty());
}

TEST(TypeLists, MergeStandardAndExtendedTypesOfTheLevel) {
    Tile_t tile;
    tile.ExtendRgn();
    tile.rgn.Put(Tile_t::cExtension + 14, Hex("05"));
    tile.tre.Table(74, Hex("7f01 0600"), Hex("0200"));
    tile.tre.Table(102, Hex("2a0001 040100 2a0003"), Hex("0300"));
    tile.tre.Table(138, Hex("050102 0d0016"), Hex("0300 0100 0000 0100"));
    OpenTile_t wa(tile);
    TypeList_t list;
    ASSERT_EQ(Status_t::Ok, MDB_get_pnt_flist(wa, list));
    EXPECT_THAT(list.types, ElementsAre(4, 0x2A, 0x10D));
    // The two records of 0x2A, with subtypes 1 and 3, share one entry whose mask is 0b1010.
    EXPECT_THAT(list.sub_masks, ElementsAre(1, 0b1010, 0x5400000));
    EXPECT_EQ(Status_t::Full, MDB_get_pnt_flist(wa, list, {.types = 1}));
    EXPECT_EQ(Status_t::NotFound, MDB_get_area_flist(wa, list));

    const auto mayOccur = [&](FeatureKind_t kind, const Filter_t& filter) {
        return mdb_filter_in_flist(wa, kind, filter,
                                   kind == FeatureKind_t::Line ? wa.line_flist : wa.area_flist);
    };
    EXPECT_TRUE(mayOccur(FeatureKind_t::Area, Filter_t(Filter_t::Inclusive, 6, 6)));  // no list
    EXPECT_TRUE(mayOccur(FeatureKind_t::Line, Filter_t(Filter_t::Inclusive, 6, 6)));
    // Level 1 has only the line types 0x3F and 0x45, the latter with subtype 2. Type 6 is gone,
    // and excluding both leaves nothing, whereas excluding subtype 1 of 0x45 lets subtype 2
    // through.
    wa.cur_lvl = 1;
    EXPECT_FALSE(mayOccur(FeatureKind_t::Line, Filter_t(Filter_t::Inclusive, 6, 6)));
    EXPECT_FALSE(
        mayOccur(FeatureKind_t::Line, Filter_t(Filter_t::Exclusive, {{0x3F, 0}, {0x45, 2}})));
    EXPECT_TRUE(
        mayOccur(FeatureKind_t::Line, Filter_t(Filter_t::Exclusive, {{0x3F, 0}, {0x45, 1}})));
}

// The region claims only class 1, although it holds a point of class 0 too.
TEST(TypeLists, ClassesSpareRegions) {
    Tile_t tile;
    tile.tre.Table(102, Hex("04000001 2a000002 2b000000"), Hex("0400"));
    tile.tre.Table(124, Hex("02 00"), Hex("0100") + Stored(1 << 8 | 1 << 10, 4));
    OpenTile_t wa(tile);
    MDB_upnt_type point;
    // Type 4 needs class 0, which the region does not claim, so the region is passed over with the
    // point in it.
    wa.pnt_fltr = Filter_t(Filter_t::Inclusive, 4, 4);
    EXPECT_EQ(Status_t::NotFound, MDB_get_1st_pnt(wa, point));
    wa.pnt_fltr.insert(0x2A);
    EXPECT_EQ(Status_t::Ok, MDB_get_1st_pnt(wa, point));
    EXPECT_EQ(0b11u, wa.rgn_fltr_mask);
    wa.pnt_fltr.insert(0x2B);  // which has no class
    EXPECT_EQ(Status_t::Ok, MDB_get_1st_pnt(wa, point));
    // A wanted type without a class brings the mask to 0, and then no region is passed over.
    EXPECT_EQ(0u, wa.rgn_fltr_mask);
}

// Type 5 of class 0 is renamed to 4, which has class 1 as the village has. Its parent has no
// record.
TEST(TypeLists, ClassesSpareNoRegionThatMayHoldTheType) {
    Tile_t tile;
    tile.ExtendRgn();
    tile.rgn.Table(Tile_t::cExtension + 138, Hex("00050002 00040000 00000000"));
    tile.tre.Table(33, Hex("8110 0100  0018 0100"));
    tile.tre.Table(41, Region(0, 0, 0, 9 | cLastChild, 9, 2) +
                           Region(0xE0000000, 0, 0, 1000 | cLastChild, 1000) +
                           Stored(VillageData().size(), 4));
    tile.tre.Table(102, Hex("05000001 04000002"), Hex("0400"));
    tile.tre.Table(124, Hex("02 00"), Hex("0100") + Stored(1 << 8 | 1 << 10, 4));
    OpenTile_t wa(tile);
    wa.pnt_fltr = Filter_t(Filter_t::Inclusive, 4, 4);
    MDB_upnt_type point;
    EXPECT_EQ(Status_t::Ok, MDB_get_1st_pnt(wa, point));
    // Bit 1 comes from type 4 itself and bit 0 from type 5, which is read as 4.
    EXPECT_EQ(0b11u, wa.rgn_fltr_mask);
}

// Ten bits of offset, four of index and four of count. Ten records are searched by halving.
TEST(PointTypeIndex, GivesTypesAndRanges) {
    // Three records are scanned and ten are bisected, and both ways must give the same ranges.
    for (const int fillers : {0, 7}) {
        // In 2f 8400 12 the top bit of 84 marks the extended type 0x12F. Then follow subtype 1,
        // offset 0, first number 1 and count 2.
        std::string records = Hex("04 0013 11   2f 1c02 23   2f 8400 12");
        for (int i = 0; i < fillers; ++i) {
            records += Hex("30 000b 31");
        }
        Tile_t tile = ThreePoints();
        tile.ExtendRgn();
        tile.rgn.Table(Tile_t::cExtension + 22, records,
                       Hex("0400") + Stored(9 | 3 << 5 | 3 << 9, 4));
        tile.tre.Table(124, Stored(1, 4) + Stored(4 + fillers, 4),
                       Hex("0400") + Stored(1 << 17, 4));
        OpenTile_t wa(tile);

        TypeList_t list;
        MDB_bbox_type covered;
        // The capacity of 3 keeps the fillers' type 0x30 out of the list.
        ASSERT_EQ(Status_t::Ok, MDB_pti_get_types_in_bbox(wa, list, 3, gcWorldBox, &covered));
        EXPECT_THAT(list.types, ElementsAre(4, 0x2F, 0x12F));
        EXPECT_THAT(list.sub_masks, ElementsAre(1, 0x80, 2));
        EXPECT_EQ(256000, covered.north);

        const Filter_t filter(Filter_t::Inclusive, {{4, 1}, {0x2F, 7}, {0x12F, 1}});
        MDB_pti_sws_type state;
        PointRange_t range;
        ASSERT_EQ(Status_t::Ok, mdb_pti_get_next_point_range(wa, filter, state, range));
        EXPECT_THAT(range, ::testing::FieldsAre(0x10002, 0x10004, 2));
        ASSERT_EQ(Status_t::Ok, mdb_pti_get_next_point_range(wa, filter, state, range));
        EXPECT_THAT(range, ::testing::FieldsAre(0x18001, 0x18002, 0));
        EXPECT_EQ(Status_t::NotFound, mdb_pti_get_next_point_range(wa, filter, state, range));
    }
}

}  // namespace
}  // namespace unt::testing
