// The nearest areas, points and crossings.
#include <gtest/gtest.h>

#include "UNT/nearest/areas.h"
#include "UNT/nearest/crossings.h"
#include "UNT/nearest/points.h"
#include "UNT/nearest/segment_crossing.h"
#include "UNT/nearest/testing.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using enum PointSearch_t;

// The polygon is a square with a notch cut down from its north edge to 5,4. So 5,8 is outside
// although it is in the box, and 5,2 below the notch is inside. The points 10,5 and 0,5 lie on the
// east and west edges: the first counts as inside, the second as outside, because an edge through
// the position counts as east of it.
TEST(NearestAreas, PointInPolygon) {
    // From the second start, x = 4 is the largest longitude and x = 5 wraps to the smallest, so
    // the same shape is tested across the seam, where the box has its east below its west.
    for (const std::uint32_t east : {0u, 0x7FFFFFFBu}) {
        const auto at = [=](int x, int y) { return scposn_type{y, static_cast<int>(east + x)}; };
        const std::vector notched{at(0, 0), at(10, 0), at(10, 10), at(5, 4), at(0, 10)};
        const MDB_bbox_type box{10, at(10, 0).lon, 0, at(0, 0).lon};
        for (const auto& [x, y, isInside] : {std::tuple{5, 2, true},
                                             {5, 8, false},
                                             {9, 7, true},
                                             {10, 5, true},
                                             {0, 5, false},
                                             {11, 5, false}}) {
            EXPECT_EQ(isInside, MDB_pnt_in_polygon(notched, box, at(x, y))) << x << "," << y;
        }
        EXPECT_FALSE(MDB_pnt_in_polygon({}, box, at(1, 1)));
    }
}

// Covers the ways to ask for areas on one tile of overlapping triangles: several at once, by
// distance, one at a time, and the clip polygon.
TEST(NearestAreas, ContainingOrByDistance) {
    Town_t tile("", R"(road 6 0,0 9,0
        area 3 20,0 30,0 30,10
        area 3 0,0 10,0 10,10
        area 4 -20,0 -14,0 -14,10
        area 3 0,0 9,0 9,9
        area 3 50,50
        area 141.0 -90,-90 90,-90 0,90
        area 141.1 -99,-99 99,-99 0,99)");
    tile.area_fltr = {mpl::Filter_t::Inclusive, 3, 4};
    const Unchanged_t unchanged(tile);
    mdb_ual_type_tag area;
    std::vector<std::uint32_t> ids(3);
    std::vector<MDB_aux_info_type> aux(3);
    EXPECT_EQ(Ok, MDB_get_nrst_areas(tile, At(3, 0.5), area, gcAll, ids, aux));
    // Two triangles hold the position, so the third slot keeps its defaults.
    EXPECT_EQ((std::vector{0x10002u, 0x10004u, gcNone}), ids);
    EXPECT_EQ(gcNoArea, aux[2].cls_kind);
    EXPECT_EQ(Ok, MDB_get_nrst_areas(tile, At(15, 0), area, gcAll | gcByDistance, ids));
    // The first two are both 5 away, at 20 and at 10, and come in the order of the walk; the third
    // is 6 away, at 9.
    EXPECT_EQ((std::vector{0x10001u, 0x10002u, 0x10004u}), ids);
    // In the boxes of two triangles but north of their slanted edges, so the box alone must not
    // decide.
    EXPECT_EQ(NotFound, MDB_get_nrst_area(tile, At(1, 8), area, gcAll));

    EXPECT_EQ(Ok, MDB_get_1st_nrst_area(tile, At(3, 1), area, gcAll));
    EXPECT_EQ(Ok, MDB_get_nxt_nrst_area(tile, At(3, 1), area, gcAll));
    EXPECT_EQ(0x10004u, area.feature_ref);
    EXPECT_EQ(NotFound, MDB_get_nxt_nrst_area(tile, At(3, 1), area, gcAll));
    EXPECT_EQ(Ok, MDB_get_nrst_clip_poly(tile, At(3, 1), area, gcAll));
    // Types 3 and 4 are all that the tile's filter lets through, yet the 141.1 area is found, as
    // the clip search sets its own filter. The 141.0 area also holds the position and has to be
    // passed over.
    EXPECT_EQ(0x18002u, area.feature_ref);
    tile.prg_cb = Cancel;
    // The cancel ends the walk with no slot taken, which reads as NotFound here.
    EXPECT_EQ(NotFound, MDB_get_nrst_area(tile, At(3, 1), area, gcAll));
}

// Each case lists the names expected in the three result slots, in order, and an empty text stands
// for NotFound. A further match beyond the third doesn't show, so a case proves the order and the
// nearest three, not the full set.
TEST(NearestPoints, EachKindHasItsTests) {
    Town_t tile("", R"(road 6 0,0 9,0
        highway I-5
        highway I-9
        point 0x2A label=SOUTH phone=1 categories=1 0,-40
        point 0x2A label=HERE 0,0
        point 0x20 label=EXIT exit=7 highway=2 30,1
        point 0x2A label=SHOP second=STORE brand=7 categories=2 -2,20
        point 0x10B label=WIRT aliases=1:AUBERGE 12,-10
        point 0x10B label=KRUG aliases=4:TAVERN typed 50,5
        point 0x2B 60,-9)");
    tile.rgn_ext_pnt.sect_misc = 3;
    const std::uint32_t brands[] = {5, 7};
    const std::uint8_t types[] = {3};
    // The second numbers are distances along the route, at 256 units for each step of At(): 40
    // steps make 10240 and 69 make 17664.
    const MDB_rte_pnt_info_type route[] = {{At(60, 0), 0}, {At(20, 0), 10240}, {At(-9, 0), 17664}};
    const MDB_rte_pnt_info_type south[] = {{At(-9, -11)}, {At(20, -11)}};
    // The same line as `south`, but with its first point moved by one unit of latitude. That is
    // enough for WIRT to be found again.
    const MDB_rte_pnt_info_type gap[] = {{{At(-9, -11).lat + 1, At(-9, -11).lon}}, {At(20, -11)}};
    const struct {
        MDB_nrst_pnt_input_type input;
        const char* found;
    } cases[] = {
        {{}, "HERE WIRT SHOP "},
        {{.kind = Ahead, .heading = 1 << 30, .tolerance = 1 << 28}, "HERE [32]EXIT KRUG "},
        {{.kind = Ahead, .tolerance = 1 << 30, .exit_name = "I-9"}, "HERE [32]EXIT KRUG "},
        {{.kind = Ahead, .tolerance = 1 << 30, .exit_name = "I-5"}, "HERE KRUG "},
        {{.kind = Category, .cat_mask = 2}, "SHOP "},
        {{.kind = Category, .pattern = "S"}, "SHOP SOUTH "},
        {{.kind = Name, .pattern = "STO"}, "SHOP "},
        {{.kind = Name, .pattern = "BERG"}, "WIRT "},
        {{.kind = Name, .pattern = "TAV"}, ""},
        {{.kind = Name, .pattern = "TAV", .alias_types = types, .alias_type_test = true}, "KRUG "},
        {{.kind = Name, .pattern = "point 43"}, " "},
        {{.kind = Name, .pattern = "SUH", .partial = true}, "SOUTH "},
        {{.kind = Name, .pattern = "HERE", .brands = brands}, "HERE SHOP "},
        {{.kind = Phone, .need_phone = true}, "SOUTH "},
        {{.kind = AlongRoute, .route = route, .max_route_dist = 3000}, "KRUG [32]EXIT WIRT "},
        {{.kind = AlongRoute, .route = route, .excl = south, .max_route_dist = 3000},
         "KRUG [32]EXIT HERE "},
        {{.kind = AlongRoute, .route = route, .excl = gap, .max_route_dist = 3000},
         "KRUG [32]EXIT WIRT "},
        {{.kind = AlongRoute, .route = route, .max_route_dist = 3000, .reverse = true},
         " KRUG [32]EXIT "},
        {{.kind = Unranked}, ""}};
    const Unchanged_t unchanged(tile);
    MDB_upnt_type best;
    std::array<MDB_nrst_pinfo_type, 3> results;
    for (const auto& c : cases) {
        const Status_t status = MDB_get_nrst_pnts(tile, At(0, 0), best, results, &c.input);
        std::string found;
        for (const MDB_nrst_pinfo_type& result : results) {
            MDB_upnt_type point;
            MDB_init_pnt(point, result.pnt_ref);
            // A reference of 0 marks a free slot. The blank tells a point without a name from such
            // a slot.
            found += result.pnt_ref != 0 ? NameOf(tile, point) + " " : "";
        }
        EXPECT_EQ(c.found, found) << &c - cases;
        EXPECT_EQ(found.empty() ? NotFound : Ok, status);
        EXPECT_TRUE(found.empty() || best.feature_ref == results[0].pnt_ref);
    }
    tile.prg_cb = Cancel;
    // Unlike the search for areas, this one reports the cancel itself.
    EXPECT_EQ(Cancelled, MDB_get_nrst_pnts(tile, At(0, 0), best, results));
}

// Checks one segment from 0,0 to 2000,2000 against others. Crossings come back rounded: the exact
// 1000,1000 is expected as 1024,1024, and 500,500 as 512,512. No crossing is expected for a
// segment through the far end, for one that lies along the first, and for one that would meet it
// only at 4500,4500. In these cases the output is set to the unset position, not left alone.
TEST(NearestCrossing, Segments) {
    const struct {
        std::array<scposn_type, 2> b;
        scposn_type crossing;
    } cases[] = {{{{{0, 2000}, {2000, 0}}}, {1024, 1024}},
                 {{{{500, 500}, {0, 2000}}}, {512, 512}},
                 {{{{2001, 2000}, {0, 2000}}}, {gcUnsetLat, 0}},
                 {{{{500, 500}, {900, 900}}}, {gcUnsetLat, 0}},
                 {{{{0, 9000}, {9000, 0}}}, {gcUnsetLat, 0}}};
    const std::array<scposn_type, 2> a{{{0, 0}, {2000, 2000}}};
    for (const auto& c : cases) {
        scposn_type crossing{};
        EXPECT_EQ(c.crossing.lat != gcUnsetLat, mdb_segx_chk(a, c.b, crossing));
        EXPECT_EQ(c.crossing, crossing) << &c - cases;
    }
}

// BASE shares its end at 100,0 with MAIN and SIDE, while BRIDGE crosses it at 70 without a shared
// point. ALONE meets nothing. In the expected texts, the number after a name is the region of the
// reference: 1 for level 1 and 2 for level 0.
TEST(NearestCrossing, InEveryMode) {
    FolderHost_t host(map_writer::MakeFiles(R"(tile T
        level 1
        region
        level 0
        region
        road 6 label=BASE top=1 lines=1 0,0 40,0 100,0
        road 6 label=BRIDGE 70,-9 70,9
        road 7 label=SIDE one-way 100,9 100,0
        road 5 label=MAIN top=1 100,-9 100,0
        road 6 label=ALONE lines=1 0,500 40,500 100,500)"));
    MDB_work_area_type wa;
    ASSERT_EQ(Ok, MDB_open(wa, "T", "", host));
    MDB_uline_type base, other;
    MDB_nrst_xinfo_type x;
    const auto find = [&](const scposn_type& position, CrossingMode_t how, int most = 9) {
        const Unchanged_t unchanged(wa);
        if (MDB_get_nrst_xlines(wa, position, base, other, gcAll, x, most, how) != Ok) {
            return std::string("none");
        }
        std::string found = std::to_string(x.xpnt.lon / 256);
        for (const MDB_nrst_xline_type& line : x.lines) {
            found += " " + NameOf(wa, MDB_nrst_linfo_type{.net_ofs = line.net_ofs}) +
                     std::to_string(RefRegion(line.feature_ref));
        }
        return found;
    };
    using enum CrossingMode_t;
    EXPECT_EQ("100 MAIN2 BASE2 SIDE2", find(At(80, 1), SharedPoints));
    // SIDE ends at the crossing, so it has a point before it and none after. Its direction is
    // taken from 100,9 to 100,0.
    EXPECT_EQ(std::tuple(At(100, 9), gcUnsetLat, 6),
              std::tuple(x.lines[2].prev_pnt, x.lines[2].next_pnt.lat, +x.lines[2].one_way));
    // The limit applies while lines are being gathered, before they are sorted, so MAIN is left
    // out even though it would sort first.
    EXPECT_EQ("100 BASE2 SIDE2", find(At(80, 1), SharedPoints, 2));
    EXPECT_EQ("70 BASE2 BRIDGE2", find(At(80, 1), InsideSegments));
    // ALONE is nearer to this position, but `base` still holds BASE from the call before.
    EXPECT_EQ("100 MAIN2 BASE2 SIDE2", find(At(100, 400), GivenBaseLine));
    EXPECT_EQ("none", find(At(30, 499), SharedPoints));
    wa.cur_lvl = 1;
    EXPECT_EQ("100 MAIN1 BASE1", find(At(80, 1), SharedPoints));
    // The references are now those of level 0, but SIDE stays out, because the first pass at level
    // 1 didn't find its road.
    EXPECT_EQ("100 MAIN2 BASE2", find(At(80, 1), SecondPass));
    wa.prg_cb = Cancel;
    // With a given base line there is no search for the nearest one, so the cancel is noticed in
    // the walk over the other lines.
    EXPECT_EQ(Cancelled,
              MDB_get_nrst_xlines(wa, At(0, 0), base, other, gcAll, x, 9, GivenBaseLine));
}

}  // namespace
}  // namespace unt
