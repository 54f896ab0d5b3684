/*
 * Checks the shapes of links from the bits up to whole lines. The first tests decode one handmade
 * record and short Huffman streams, whose codes are spelled out beside the bytes. The later ones
 * have a small map written from a text description and compare the lines read from it, as text,
 * with the positions in that description. A star after a point shows its mark. Positions have 24
 * bits, so a step at 22 bits is worth 4 units and one at 20 bits 16.
 */
#include "UNT/road/links/link_shapes.h"

#include <gtest/gtest.h>

#include "UNT/road/links/link_records.h"
#include "UNT/road/links/shape_records.h"
#include "UNT/road/links/testing.h"
#include "UNT/tile/huffman_shapes.h"
#include "UNT/tile/regions/walk.h"

namespace unt::testing {
namespace {

// Without the second flag the marks are removed from the points, and the stars in the expected
// texts would be missing.
constexpr std::uint16_t cWithMarks = shape_mode::gcAllPoints | shape_mode::gcKeepExtraBits;

// The codes 0, 10, 110 and 111 stand for 0, 1, 2 and 5.
constexpr char cTable[] = "25 00030308 09 000100 040201 060302 00010205";

// A work area with a single link of three stretches, whose record has shapes for three levels and
// one split. The reader in `records` is already open and moves on with each stretch, so a test
// that needs a fresh start makes another object.
struct HandMadeLink_t : MDB_work_area_type {
    HandMadeLink_t() {
        std::string bytes = Hex(
            "23"
            // 10: four nodes; 00: three bits each; at the segment points 2, 3 and, with a record, 4
            "82 3c"
            // 1 1 1 10 0: flags and node bits, eastwards. 110 10 1 1 0: 2,-1 flagged. 10 0 0 1: the
            // node. 111 110 0 0 0: 5,2. Then zeros.
            "20 f0 d6 8f c0"
            // 0 1 0 11 10: groups, westwards and northwards. 110: two points, 10 10 and 111 0.
            "18 5c d5 c0"
            // The next level has one record, with varying signs. 10: one point, 10 0 110 1.
            "1a 40 a6 80"
            // The last level has no points.
            "0e 00"
            // The second stretch has a split.
            "00   20 01 02 80 07   00");
        // Records are read backwards from the link's id. The bytes above stand in reading order,
        // so they are turned round, and the id is the offset just past the byte that is read
        // first.
        std::ranges::reverse(bytes);
        link.lnk_id = bytes.size();
        link.lnk_attrs =
            lnk_attr::gcFirstStretchBends | lnk_attr::gcHasLevels | lnk_attr::gcHasSplits;
        // The extra byte makes the id an offset inside the file instead of its end.
        net_file = FileOf(bytes + '\0');
        lnk2_sz = net_file.Size();
        rgn_file = FileOf(Hex(cTable));
        huff_tbl_sz = rgn_file.Size();
        EXPECT_EQ(Status_t::Ok, records.Open(*this, link));
    }

    // The start is 100,100 for each stretch, so a result shows the steps of that stretch alone and
    // does not build on the one before.
    std::string NextStretch(unsigned bits) {
        std::vector<scposn_type> points;
        EXPECT_EQ(Status_t::Ok, records.NextStretch(*this, bits, At(100, 100), points));
        return Described(points);
    }

    MDB_rte_link_info_frmt2_type link;
    ShapeRecords_t records;
};

// The steps add up from 100,100: 2,-1 gives 102,99 and 5,2 gives 105,102. The third stretch goes
// west and north, first by 1,1 to 99,101 and then by 5,0 to 94,101.
TEST(ShapeRecords, TheMostDetailedLevel) {
    HandMadeLink_t made;
    EXPECT_EQ(3, made.records.Trailer().Stretches());
    EXPECT_EQ(4, made.records.Trailer().SegmentPoint(2));
    EXPECT_EQ("102,99*", made.NextStretch(24));
    EXPECT_EQ("105,102", made.NextStretch(24));
    EXPECT_EQ("99,101 94,101", made.NextStretch(24));
}

// One level up, the codes for 1 and -2 count in units of 4 at 22 bits, so the point is 100 + 4,
// 100 - 8. A level without points is still a level and gives Ok, while one past the last gives
// NotFound.
TEST(ShapeRecords, HigherLevels) {
    HandMadeLink_t first, second, third;
    ASSERT_EQ(Status_t::Ok, first.records.GoUp(1));
    EXPECT_EQ("104,92", first.NextStretch(22));
    EXPECT_EQ("", first.NextStretch(22));
    ASSERT_EQ(Status_t::Ok, second.records.GoUp(2));
    EXPECT_EQ("", second.NextStretch(20));
    EXPECT_EQ(Status_t::NotFound, third.records.GoUp(3));
}

TEST(ShapeRecords, Splits) {
    HandMadeLink_t without, with;
    FilePos_t pos = 0;
    // Starts as true, so that the check for false below shows that a narrow list really clears it.
    bool isWide = true;
    EXPECT_EQ(Status_t::NotFound, without.records.FindSplits(2, pos, isWide));
    ASSERT_EQ(Status_t::Ok, with.records.FindSplits(1, pos, isWide));
    EXPECT_FALSE(isWide);
    Splits_t splits;
    // The position can serve as the id as it stands, because the list is narrow and the section's
    // offset is not set here.
    ASSERT_EQ(Status_t::Ok, MDB_get_2d_line_splits(with, pos, splits));
    EXPECT_EQ((Splits_t{{2, 128, 7}}), splits);
}

// All three streams start from 8,8. In the first, -2 and 1 in units of 4 lead to 0,12, and the
// codes after the two zeros are not read. In the second, x grows and y falls by fixed signs: 5,2
// leads to 28,0. In the third, the first step 1,2 moves the start itself to 9,10, so 8,8 is not
// among the points.
TEST(HuffmanShape, OfAnExtendedFeature) {
    const struct {
        const char *what, *hex;
        std::uint8_t refinedBits;
        const char* points;
    } cases[] = {
        // 0 0 0; 0 0; 110 1 10 0; 0 0; 111 0 111 0
        {"two zeros end it, but not at once", "06 c3 b8", 0, "8,8 8,8 0,12"},
        // 10 11 1 1 0 000; 1; 111 110 0; 10 0 1
        {"fixed signs and extra bits", "bc 3f 24", 0, "8,8* 28,0 32,0*"},
        // 10 10 0; 10 110; 111 10
        {"refined", "a5 bc", 2, "9,10 14,11"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        MDB_work_area_type wa;
        // Table and stream share one file, so the stream begins where the table ends.
        wa.rgn_file = FileOf(Hex(cTable) + Hex(c.hex));
        wa.huff_tbl_sz = Hex(cTable).size();
        wa.rgn_flags = 1 << 1;
        wa.cur_rgn_bits = 22;
        // Two refined bits on top of the 22 make a step worth one unit instead of 4.
        wa.xres_bits = c.refinedBits;
        mdb_ual_type_tag shape;
        const Stream_t stream{wa.huff_tbl_sz, static_cast<std::uint32_t>(Hex(c.hex).size())};
        ASSERT_EQ(Status_t::Ok,
                  mdb_fetch_aux_huff_geo_frmt2(wa, At(8, 8), stream, cWithMarks, shape));
        EXPECT_EQ(c.points, Described(shape.points));
    }
}

TEST(HuffmanShape, AFurtherStreamGoesOnWithoutAHeader) {
    const std::string table = Hex(cTable);
    MDB_work_area_type wa;
    // The second case above; then 110 0 0: 2,0 without its extra bit; 0 0: the end; and 10 10 0.
    wa.rgn_file = FileOf(table + Hex("bc 3f 24  c1 40"));
    wa.huff_tbl_sz = table.size();
    wa.rgn_flags = 1 << 1;
    wa.cur_rgn_bits = 22;
    mdb_ual_type_tag shape;
    AuxShapeCoding_t coding;
    // Shape and coding outlive the loop, as the second stream needs the signs and extra bits set
    // by the first. It is given 8,8 too, yet goes on from the last point: 32 + 2 * 4 is 40.
    for (const Stream_t stream : {Stream_t{wa.huff_tbl_sz, 3}, Stream_t{wa.huff_tbl_sz + 3, 2}}) {
        ASSERT_EQ(Status_t::Ok,
                  mdb_fetch_aux_huff_geo_frmt2(wa, At(8, 8), stream, cWithMarks, shape, &coding));
    }
    EXPECT_EQ("8,8* 28,0 32,0* 40,0", Described(shape.points));
}

// The lines of a link as text, in the order in which they are visited. Lines reached through a
// link carry its id but no feature reference.
std::vector<std::string> LinesOf(Town_t& town, const std::string& name, bool reverse = false) {
    MDB_ulnk_hdr_type link;
    MDB_uline_type line;
    std::vector<std::string> lines;
    EXPECT_EQ(Status_t::Ok, ReadLink(town, town.Link(name), link, reverse));
    EXPECT_EQ(Status_t::Ok, ForEachLinkLine(town, link, line, cWithMarks, [&](int) {
                  EXPECT_EQ(link.lnk_id, line.net_ofs);
                  EXPECT_EQ(gcNone, line.shape.feature_ref);
                  lines.push_back(Described(line.shape.points));
                  return Status_t::Ok;
              }));
    return lines;
}

TEST(LinkLines, AreTheSameInEveryForm) {
    for (const char* form :
         {"format=1", "format=2", "format=2 compact container linkshift=2 coding=11"}) {
        SCOPED_TRACE(form);
        Town_t town(form, gcWindingRoad);
        std::vector<std::string> lines = {"0,0 100,0* 400,0 400,300*", "400,300 600,300 800,300*",
                                          "800,300 800,-200"};
        EXPECT_EQ(lines, LinesOf(town, "main"));
        // Going backwards changes the order of the lines, but the points within a line keep their
        // direction.
        std::ranges::reverse(lines);
        EXPECT_EQ(lines, LinesOf(town, "main", true));
        EXPECT_EQ(std::vector<std::string>{"400,300 400,600"}, LinesOf(town, "side"));
    }
}

// So many points need the longest lead of a record, and so many nodes their own count.
TEST(LinkLines, OfALongRoad) {
    // The road has 261 points, and from 210 on every tenth is a node, which makes six nodes of
    // this kind.
    std::string nodes, positions;
    for (int i = 0; i <= 260; ++i) {
        const std::string at = std::to_string(i * 40) + "," + std::to_string(i * i % 97);
        positions += (i > 0 ? " " : "") + at;
        nodes += i > 200 && i % 10 == 0 ? "node N" + std::to_string(i) + " " + at + "\n" : "";
    }
    for (const std::string options : {"", " nodebits"}) {
        Town_t town("format=2 blocknodes=2", nodes + "road 6 " + positions + options);
        MDB_uline_type line;
        ASSERT_EQ(Status_t::Ok, MDB_get_1st_line(town, line, shape_mode::gcEveryPoint));
        EXPECT_EQ(positions, Described(line.shape.points));

        MDB_uline_optional_info_type info;
        MDB_uline_optional_info_set_fetch_node_info(info);
        // The limit of 215 falls between N210 and N220. The stretch up to N220 is cut, and that
        // node is not listed, so the start of the road and N210 remain.
        ASSERT_EQ(Status_t::Ok, MDB_get_line_ex(town, line, 215, nullptr, &info));
        EXPECT_EQ(215, line.shape.points.size());
        ASSERT_EQ(2, info.count);
        EXPECT_EQ(town.Node("N210"), info.node_info->nodes[1].id);
        EXPECT_EQ(210, info.node_info->nodes[1].point);
    }
}

// The second road meets the first at 10, 20, 30 and 40, which cuts the first into five stretches.
// Each of these has its own reference, while the second road has one for the whole link.
TEST(LinkLines, RoadReferencesNameWholeLinksOrStretches) {
    Town_t town("format=2",
                "road 6 0,0 10,0 20,0 30,0 40,0 50,5 60,0 stretches one-way name=cut\n"
                "road 4 10,0 10,9 20,0 20,9 30,0 30,9 40,0 name=whole");
    const std::string cut = " one-way net" + std::to_string(town.Link("cut"));
    EXPECT_EQ((std::vector<std::string>{
                  "4.0 10,0 10,9 20,0 20,9 30,0 30,9 40,0 net" + std::to_string(town.Link("whole")),
                  "6.0 40,0 50,5 60,0" + cut, "6.0 0,0 10,0" + cut, "6.0 10,0 20,0" + cut,
                  "6.0 20,0 30,0" + cut, "6.0 30,0 40,0" + cut}),
              AllFeatures(town));
    MDB_ulnk_hdr_type link = town.Header("cut");
    std::uint32_t index = 0;
    EXPECT_EQ(Status_t::Ok,
              MDB_line_2_lnk_feat_ndx(town, link, FeatureRef(1, 2, gcRefRoad), index));
    // The second line in the list above runs from 40,0 to 60,0. It is the fifth stretch of its
    // link, so its index from zero is 4.
    EXPECT_EQ(4, index);

    // This filter lets type 4 through and hides the references of the first road, but it does not
    // apply to lines reached through the link.
    town.line_fltr = mpl::Filter_t(mpl::Filter_t::Inclusive);
    town.line_fltr.insert(4);
    EXPECT_EQ(1, AllFeatures(town).size());
    EXPECT_EQ(5, LinesOf(town, "cut").size());
}

// The attribute value is bit 25, gcHasSplits, without which the list would not be looked for.
TEST(LinkLines, LeadToTheSplitsOfTheirStretch) {
    // None for the first stretch; for the second, with two-byte segments, value 7 halfway along 1.
    Town_t town(
        "format=2",
        "node B 50,0\nroad 6 0,0 20,5 B 70,5 90,0 name=road attrs=0x2000000 splits=002a0101008007");
    MDB_ulnk_hdr_type link = town.Header("road");
    MDB_uline_type line;
    std::vector<Splits_t> splits;
    EXPECT_EQ(Status_t::Ok, ForEachLinkLine(town, link, line, cWithMarks, [&](int) {
                  return MDB_get_2d_line_splits(town, line.lnk_ref, splits.emplace_back());
              }));
    EXPECT_EQ((std::vector<Splits_t>{{}, {{1, 128, 7}}}), splits);
}

// The link ends at the node where it began, and the walk must stop there instead of going round
// again. The inner node is marked where the first line ends, not where the second begins.
TEST(LinkLines, ARingEnds) {
    Town_t town("format=2", "node B 90,0\n road 12 0,0 40,-40 B 40,40 0,0 name=ring");
    EXPECT_EQ((std::vector<std::string>{"0,0 40,-40 90,0*", "90,0 40,40 0,0"}),
              LinesOf(town, "ring"));
}

// The road with top=2 is drawn up to level 2, and the other one at level 0 alone.
TEST(LinkLines, OnHigherLevels) {
    for (const std::string format : {"1", "2"}) {
        SCOPED_TRACE(format);
        map_writer::Ids_t ids;
        FolderHost_t host(map_writer::MakeFiles("tile T format=" + format + R"(
            level 5 bits=14 inherited
            region
            level 4 bits=16
            region
            level 2 bits=20
            region
            level 0
            node B 640,0
            road 2 0,0 321,162 B 960,0 top=2 name=high
            road 6 B 640,100 name=low)",
                                                &ids),
                          3);
        MDB_work_area_type wa;
        ASSERT_EQ(Status_t::Ok, MDB_open(wa, "T", "", host));
        const auto isDrawn = [&](const char* name, std::uint8_t level) {
            MDB_ulnk_hdr_type link;
            bool answer = false;
            wa.cur_lvl = level;
            EXPECT_EQ(Status_t::Ok, ReadLink(wa, ids.at("T").links.at(name), link));
            EXPECT_EQ(Status_t::Ok, MDB_lnk_has_geo_at_lvl(wa, link, answer));
            return answer;
        };
        EXPECT_TRUE(isDrawn("low", 0) && isDrawn("high", 2));
        EXPECT_FALSE(isDrawn("low", 2) || isDrawn("high", 4));
        // The calls above leave another level in `cur_lvl`, so the one with 20 bits is chosen
        // again before a line is read.
        MDB_set_rsltn(wa, 20, 0);
        MDB_uline_type line;
        ASSERT_EQ(Status_t::Ok, MDB_get_1st_line(wa, line, shape_mode::gcAllPoints));
        // At 20 bits positions are multiples of 16, so 321,162 becomes 320,160, while 640 and 960
        // stay as they are.
        EXPECT_EQ("0,0 320,160 640,0 960,0", Described(line.shape.points));
    }
}

}  // namespace
}  // namespace unt::testing
