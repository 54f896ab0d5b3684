#include "UNT/tile/extended/extended_records.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "UNT/tile/extended/field_values.h"
#include "UNT/tile/testing.h"

namespace unt::testing {
namespace {

using mpl::Filter_t;
using ::testing::ElementsAre;
using ::testing::FieldsAre;
using ::testing::StartsWith;

TEST(ExtendedFeatures, AreIteratedThroughAnyBuffer) {
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        OpenTile_t wa(ExtendedTile(), pageSize);
        EXPECT_THAT(AllFeatures(wa),
                    ElementsAre("135.1 #27 1,2", "133.0 #0 3,4", "68.3 #0 5,6",
                                StartsWith("267.19 poi"), "309.12 #0 2,2", "269.22 #0 4,4"));
    }
}

TEST(ExtendedFeatures, BringTheirFields) {
    OpenTile_t wa(ExtendedTile());
    MDB_aux_info_type aux;
    mdb_ual_type_tag area;
    MDB_init_area(area, 0x18003);
    EXPECT_EQ(Status_t::NotFound, MDB_get_area(wa, area, shape_mode::gcNoPoints, &aux));
    MDB_init_area(area, 0x18001);
    ASSERT_EQ(Status_t::Ok, MDB_get_area(wa, area, shape_mode::gcNoPoints, &aux));
    EXPECT_EQ(0x0A34u, std::get<ClassNumber_t>(aux.values).value);
    EXPECT_EQ(gcNone, area.local_fields.fill_style_pos);

    wa.bldg_hgt_fltr_on = true;  // it is ten metres high
    wa.bldg_hgt_min = 1070;
    EXPECT_EQ(Status_t::Ok, MDB_get_area(wa, area, shape_mode::gcNoPoints));
    wa.bldg_hgt_min = 1071;
    EXPECT_EQ(Status_t::NotFound, MDB_get_area(wa, area, shape_mode::gcNoPoints));

    MDB_uline_type line;
    MDB_init_line(line, 0x18001);
    ASSERT_EQ(Status_t::Ok, MDB_get_line(wa, line, shape_mode::gcNoPoints));
    const MDB_lcl_field_type& fields = line.shape.local_fields;
    MDB_lcl_hgtdepth_type height;
    std::uint8_t colour = 0, style = 0;
    EXPECT_EQ(Status_t::Ok, MDB_get_lcl_hgtdepth(wa, fields.hgt_depth_pos, height));
    EXPECT_THAT(height, FieldsAre(9, 300));
    EXPECT_EQ(Status_t::Ok, MDB_get_lcl_color_style(wa, fields.style_pos, colour, style));
    EXPECT_THAT(std::pair(colour, style), FieldsAre(5, 5));
    EXPECT_EQ(fields.hgt_depth_pos + 4, fields.fld9_pos);

    MDB_upnt_type point;
    MDB_init_pnt(point, 0x18001);
    ASSERT_EQ(Status_t::Ok, MDB_get_pnt(wa, point, &aux));
    EXPECT_EQ(0x22u, point.label_ref);
    MDB_init_pnt(point, 0x18002);
    ASSERT_EQ(Status_t::Ok, MDB_get_pnt_at_offset(wa, point, nullptr, 13));
    EXPECT_EQ(0x10B, point.ext_type_orig);
}

TEST(ExtendedFeatures, FiltersSeeOverridesAndWhatAStadiumStandsFor) {
    OpenTile_t wa(ExtendedTile());
    wa.area_fltr = wa.line_fltr = Filter_t(Filter_t::Inclusive, 1, 1);
    wa.pnt_fltr = Filter_t(Filter_t::Inclusive, {{0x10B, 0}, {0x10D, 0x18}, {0x139, 0}});
    EXPECT_THAT(AllFeatures(wa), ElementsAre());
    wa.pnt_fltr.insert(0x135, 12);
    wa.pnt_fltr.insert(0x10D, 0x19);
    wa.map_func_flags = 1;
    EXPECT_THAT(AllFeatures(wa), ElementsAre("309.12 #0 2,2", "313.0 #0 3,3", "269.22 #0 4,4"));

    MDB_upnt_type point;
    std::uint32_t confidence = 0;
    MDB_init_pnt(point, 0x18004);
    ASSERT_EQ(Status_t::Ok, MDB_get_pnt(wa, point));
    EXPECT_EQ(Status_t::Ok, mdb_pnt_get_confidence(wa, point, confidence));
    EXPECT_EQ(7u, confidence);
}

// Two extra bits in fields of fixed width. Reading without points must not lose the place.
TEST(ExtendedFeatures, AreRefinedInStep) {
    Tile_t tile = ExtendedTile();
    tile.rgn.Table(Tile_t::cExtension + 2, Hex("0301 0308  400000"), Hex("01"));
    const std::string sizes = tile.tre.bytes.substr(tile.tre.bytes.size() - 12);
    tile.tre.Table(124,
                   std::string(20, '\0') + Stored(4, 4) + sizes + Hex("04000000 00000000 07000000"),
                   Hex("1800") + Stored(7 | 2 << 11, 4));
    OpenTile_t wa(tile);
    mdb_ual_type_tag area;
    MDB_init_area(area, 0x18001);
    ASSERT_EQ(Status_t::Ok, MDB_get_area(wa, area, shape_mode::gcNoPoints));
    MDB_init_area(area, 0x18002);
    ASSERT_EQ(Status_t::Ok, MDB_get_area(wa, area, shape_mode::gcAllPoints));
    EXPECT_THAT(area.points, ElementsAre(scposn_type{4 * 256 + 64, 3 * 256}));
    MDB_upnt_type point;
    MDB_init_pnt(point, 0x18002);
    ASSERT_EQ(Status_t::Ok, MDB_get_pnt(wa, point));
    EXPECT_EQ((scposn_type{512, 512 + 64}), point.posn);
}

}  // namespace
}  // namespace unt::testing
