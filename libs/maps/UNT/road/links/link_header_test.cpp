/*
 * Checks how links are read from hand-written bytes and from small towns described in text.
 * Section_t wraps a bare section of links; ReadLink() fills in a header from it, and the functions
 * for lines then go on from that header and move its position, so the order of calls within a test
 * matters. The later tests turn to the routing graph: one spells out a block and a single record
 * bit by bit, another compares the activities of two roads in a built tile.
 */
#include "UNT/road/links/link_header.h"

#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "UNT/road/graph/testing.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/link_records.h"
#include "UNT/tile/features/records.h"

namespace unt::testing {
namespace {

using Four_t = std::array<std::uint8_t, 4>;
using Labels_t = std::array<std::uint32_t, 4>;

// Nothing but a section of links, in a tile with the levels 0, 2 and 3.
struct Section_t : MDB_work_area_type {
    // The format decides which of the two sizes is set. The other keeps its default, and
    // MDB_get_lnk_lines() serves a tile only when `lnk2_sz` is 0.
    explicit Section_t(const std::string& hex, int format = 1) {
        net_file = FileOf(Hex(hex));
        (format == 1 ? lnk_sz : lnk2_sz) = net_file.Size();
        min_lvl = 0;
        lvl_bits = {24, 0, 20, 18};
        // Level 1 is missing, so levels 2 and 3 get the ranks 1 and 2. The second line count of a
        // classic record is therefore that of level 2.
        net_lvl_rank = {0, gcNoLevelRank, 1, 2};
    }
};

TEST(LinkHeader, ThePlainestClassicRecord) {
    Section_t wa("0100800415010081010200");
    MDB_ulnk_hdr_type link;
    ASSERT_EQ(Status_t::Ok, ReadLink(wa, 0, link));
    EXPECT_EQ(1, link.lbl[0].lbl_ref);
    EXPECT_EQ(1, link.LabelCount());
    EXPECT_EQ(70912, link.lnk_len);
    EXPECT_EQ(0xF0, link.lbl_info);
    std::uint32_t ref = 0;
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_lines(wa, link, {&ref, 1}));
    EXPECT_EQ(0x20001, ref);
    EXPECT_EQ(Status_t::NotFound, MDB_get_lnk_lines(wa, link, {&ref, 1}));
    // The section has 11 bytes, so this id lies just past its end.
    EXPECT_EQ(Status_t::NotFound, ReadLink(wa, 11, link));
    EXPECT_EQ(Status_t::NotFound, ReadLink(wa, gcNone, link));
}

TEST(LinkHeader, AClassicRecordWithPreambleAndLevels) {
    // Extras of 6 bits, nibbles, further flags, label info; three labels, one with a net id; wide
    // counts of 3 and 1 lines.
    Section_t wa(
        "85f003 2103 0f 52   070000 080040090000 0a0080 a3 010000 0300 0180"
        "010500 020500 010600 040200");
    MDB_ulnk_hdr_type link;
    ASSERT_EQ(Status_t::Ok, ReadLink(wa, 7, link, true));
    // The bytes 85 f0 03 are the number 0x03F085, whose parts of 6 bits are 5, 2 and 63 from the
    // lowest up. Likewise 0x0321 gives the nibbles 1, 2 and 3.
    EXPECT_EQ((Four_t{1, 2, 3, 0}), link.lbl_nibble);
    EXPECT_EQ((Four_t{5, 2, 63, 0}), link.lbl_extra);
    EXPECT_TRUE(link.rte_flag_a && link.lnk_flag_c && link.lnk_flag_d);
    EXPECT_EQ(2, link.lnk_lvl);
    // The counts announce 3 + 1 = 4 lines, and their 12 bytes reach the end of the section.
    EXPECT_EQ(wa.lnk_sz, link.adr_pos);
    std::array<std::uint32_t, 2> refs{};
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_lines(wa, link, refs));
    // In reverse the walk starts at index 2, the last line of level 0, and goes down. One line is
    // left after that, too few for the two asked for next.
    EXPECT_EQ((std::array<std::uint32_t, 2>{0x60001, 0x50002}), refs);
    EXPECT_EQ(Status_t::NotFound, MDB_get_lnk_lines(wa, link, refs));
    std::uint32_t index = 0;
    EXPECT_EQ(Status_t::Ok, MDB_line_2_lnk_feat_ndx(wa, link, 0x60001, index));
    EXPECT_EQ(2, index);
    EXPECT_EQ(Status_t::Failure, MDB_line_2_lnk_feat_ndx(wa, link, 0x20004, index));

    // Level 1 has no rank, and the record has no third count for level 3, so both have no lines.
    for (const auto& [level, lines] : {std::pair{1, 0}, {2, 1}, {3, 0}}) {
        wa.cur_lvl = level;
        ASSERT_EQ(Status_t::Ok, ReadLink(wa, 7, link));
        EXPECT_EQ(lines, link.lvl_line_cnt);
    }

    Labels_t found{};
    std::uint16_t kind = 0;
    EXPECT_EQ(Status_t::Ok, mdb_lnk2lbl_id(wa, 7, gcNone, gcAllLinkLabels, found, &kind));
    EXPECT_EQ((Labels_t{7, 8, 10, gcNone}), found);
    EXPECT_EQ(2 + 8, kind);
    // Net id 9 picks the second label, the one that carries it.
    EXPECT_EQ(Status_t::Ok, mdb_lnk2lbl_id(wa, 7, 9, 0, found));
    EXPECT_EQ(8, found[0]);
    EXPECT_EQ(Status_t::NotFound, mdb_lnk2lbl_id(wa, 7, gcNone, 3, found));
    EXPECT_EQ(Status_t::Ok, mdb_lnk2net_id(wa, 7, gcNone, gcAllLinkLabels, found));
    // 0x3FFFFF marks a label without a net id, gcNone a label that the record does not have.
    EXPECT_EQ((Labels_t{0x3FFFFF, 9, 0x3FFFFF, gcNone}), found);
    // The loop left the current level at 3, where the link has no lines, yet the record's first
    // line is found.
    EXPECT_EQ(Status_t::Ok, mdb_lnk2line_id(wa, 7, index));
    EXPECT_EQ(0x50001, index);
}

TEST(LinkHeader, RefusesDamagedClassicRecords) {
    for (const char* hex : {"010080 04 150100 00000000000000000081",  // ten levels
                            "010080 04 150100 01",                    // no last level
                            "010080 00 150100 81 010200"}) {          // no room for its preamble
        // The third record differs from the plainest one only in its flags, 00 for 04. They call
        // for bytes in front of the record, and at offset 0 there are none.
        Section_t wa(hex);
        MDB_ulnk_hdr_type link;
        EXPECT_EQ(Status_t::Failure, ReadLink(wa, 0, link)) << hex;
    }
}

TEST(LinkHeader, RecordsOfFormat2) {
    // One without anything. Then two labels, addresses, nibbles, extras of 2 bits, the next link,
    // signs, extra data and guidance.
    Section_t wa("00   6f 050040 060080 05aaaa bb 21 0e 090000 03aa 01 cccc", 2);
    wa.net_lnk_flags = net_lnk_flag::gcHasDirectionKind;
    MDB_ulnk_hdr_type link;
    ASSERT_EQ(Status_t::Ok, ReadLink(wa, 0, link));
    EXPECT_EQ(0, link.lbl[0].lbl_ref);
    EXPECT_EQ(0xF0, link.lbl_info);
    EXPECT_EQ(2, link.lnk_dir_kind);

    ASSERT_EQ(Status_t::Ok, ReadLink(wa, 1, link));
    EXPECT_EQ(6, link.lbl[1].lbl_ref);
    EXPECT_EQ(0xFA, link.lbl_info);
    EXPECT_EQ((Four_t{1, 2}), link.lbl_nibble);
    // 0x0E is 1110 in binary: 2 in the lower two bits, 3 in the next two.
    EXPECT_EQ((Four_t{2, 3}), link.lbl_extra);
    EXPECT_EQ(9, link.rel_lnk_id);
    // Positions count from the start of the section, not of the record, which begins at 1.
    EXPECT_EQ(std::tuple(8, 17, 19, 20, 2, 1),
              std::tuple(link.adr_pos, link.sign_pos, link.ext_pos, link.guid_pos, link.guid_kind,
                         link.lnk_dir_kind));
    // An id at the end of the section is a Failure in format 2, where the classic reader answers
    // NotFound.
    EXPECT_EQ(Status_t::Failure, ReadLink(wa, 22, link));
}

TEST(LinkHeader, TheBoxHoldsAllLines) {
    Town_t town("",
                "road 6 0,0 100,300 200,-50 300,0 lines=1,2 name=cut\n"
                "road 6 0,0 -40,70 name=whole");
    MDB_uline_type line;
    MDB_ulnk_hdr_type link{.lnk_id = town.Link("whole")};
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_hdr(town, link, false, &line, shape_mode::gcAllPoints));
    // The road runs from 0,0 to -40,70, and the box goes one unit further on each side: 71, 1, -1
    // and -41.
    EXPECT_EQ((MDB_bbox_type{71 * 256, 256, -256, -41 * 256}), link.lnk_bbox);
    link.lnk_id = town.Link("cut");
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_hdr(town, link, false, &line, shape_mode::gcAllPoints));
    // Positions have the latitude first, the town's text the longitude, so this is the road's
    // point 100,300.
    EXPECT_TRUE(link.lnk_bbox.Contains({300 * 256, 100 * 256}));
    EXPECT_FALSE(link.lnk_bbox.Contains({600 * 256, 100 * 256}));
}

TEST(LinkHeader, ALinkBelongsToTheFirstBlockWithTheLastKeyNotAboveIt) {
    // Six keys of 2 bytes: 3, 3, 10, 10, 10 and 20. Link 1 would need a key of at most 2 and so
    // has no block. Links 8 and 18 are the last ones before the next key takes over.
    Section_t wa("0300 0300 0a00 0a00 0a00 1400", 2);
    wa.lnk_blk_ndx = {.sz = 12, .rec_sz = 2, .cnt = 6, .flags = 1};
    for (const auto& [link, block] :
         {std::pair{1u, gcNone}, {2, 0}, {8, 0}, {9, 2}, {18, 2}, {99, 5}}) {
        std::uint32_t found = 0;
        EXPECT_EQ(block != gcNone ? Status_t::Ok : Status_t::Failure,
                  mdb_find_link_node_block_ndx(wa, link, found));
        EXPECT_EQ(block, found) << link;
    }
}

TEST(LinkRecord, EveryFieldOfFormat2) {
    // From the lowest bit: head 0x1A5, id 5 (4 bits), back 6 (4), class entry 1 (1), rush hours
    // (6), limit 5 (3), first group 1 (1), second group 3 (2), modifier 2 (2), attrs2 1 (2), byte
    // 0x77 (8), third group 1 (1), marker 1 (1), extra 9 (4), unused (3), popularity 2 (2). Then
    // the table of classes.
    MDB_nod_wa_type nod;
    nod.nod_file = FileOf(Hex("a55116e8edee84 3412"));
    nod.nod_flags = graph_flag::gcRushHours;
    nod.lnk_ext_flags = 4 << 4 | 1 << 13;
    nod.popularity_hdr[0] = 1;
    nod.blk_shift = 4;
    nod.node_shift = 1;
    MDB_rte_node_block_type block{.blk_id = 1, .lnk_info_cnt = 1};
    // The id has the least width, 8 bits, of which 4 go to the distance of the first node. Form 2
    // of the speed limit adds 8 to the stored 5.
    block.blk_flags = 4 << 7 | blk_flag::gcLinkClasses | 2 << 13;
    block.blk_flags2 = blk_flag2::gcLinkByte;
    block.blk_flags3 = blk_flag3::gcLinkAttrs2;
    block.lnk_class_pos = 7;
    block.lnk_class_cnt = block.act_mrk.cnt = block.blk_attr3 = 1;
    block.lnk_base = 1000;
    block.lnk_opt_mask1 = 0x20;
    block.lnk_opt_mask2 = 0x84;
    block.veh_mod.cnt = 2;
    block.blk_bool2 = block.blk_bool4 = true;

    MDB_rte_link_info_frmt2_type link{.lnk_ndx = 0};
    ASSERT_EQ(Status_t::Ok, mdb_get_link_info_frmt2(nod, block, link, true, true));
    EXPECT_EQ(std::tuple(1005, 5, 0x1234),
              std::tuple(link.lnk_id, link.lnk_other_node, link.lnk_class));
    // The head gives 0xA5 and bit 16, the limit 13 stands at bit 8, the first group gives bits 21
    // and 22, and the second gives bit 29.
    EXPECT_EQ(0x20610DA5, link.lnk_attrs);
    // Bit 7 of the second group arrives as 2 in `lnk_flags2`. In `lnk_attrs2` the stored 1 is
    // joined by bit 3 from the third group.
    EXPECT_EQ(std::tuple(2, 2, 0b1001, 0x77, 1, 9, 2),
              std::tuple(link.lnk_flags2, link.veh_mod_ndx, link.lnk_attrs2, link.lnk_byte,
                         link.act_mrk_ndx, link.lnk_extra, link.popularity_no));
    ASSERT_EQ(Status_t::Ok, mdb_get_link_info_frmt2(nod, block, link, false, false));
    // Bits 21 and 22 are gone, as drawing does not need them; bit 29 stays.
    EXPECT_EQ(0x20010DA5, link.lnk_attrs);

    block.blk_id = 0;  // its first node would lie before the section
    EXPECT_EQ(Status_t::Failure, mdb_get_link_info_frmt2(nod, block, link, true, true));
    // The block has one record, so index 1 fails even though the other node is not asked for.
    link.lnk_ndx = 1;
    EXPECT_EQ(Status_t::Failure, mdb_get_link_info_frmt2(nod, block, link, true, false));
}

TEST(LinkRecord, Activities) {
    const std::string roads =
        "road 6 0,0 90,0 name=trail barred=5,2 unmarked=5,6\n"
        "road 6 0,0 0,90 name=street";
    Town_t town("format=2", roads), classic("format=1", roads);
    MDB_rte_link_activity_info_type found;
    EXPECT_EQ(Status_t::NotFound, MDB_rte_get_link_activities(classic, 0, found));
    ASSERT_EQ(Status_t::Ok, MDB_rte_get_link_activities(town, town.Link("trail"), found));
    // The slots of vehicle 5 begin at 3. Its mask 2 bars the second of them, slot 4, and its mask
    // 6 leaves only the first marked, slot 3.
    EXPECT_EQ((std::array<bool, 11>{1, 1, 1, 1, 0, 1, 1, 1, 1, 1, 1}), found.allowed);
    EXPECT_EQ((std::array<bool, 11>{0, 0, 0, 1}), found.marked);
    ASSERT_EQ(Status_t::Ok, MDB_rte_get_link_activities(town, town.Link("street"), found));
    EXPECT_EQ(11, std::ranges::count(found.allowed, true));
}

}  // namespace
}  // namespace unt::testing
