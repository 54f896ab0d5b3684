/*
 * Checks the restriction readers against records written out byte by byte, and against small
 * graphs built from a text in the forms of `gcGraphForms`. The handmade bytes pin down the layout:
 * a block with lists of offsets, single records read through a shared fixture, and an area of the
 * map with two records in a row. The last test goes the way of a real caller: node info, then
 * adjacencies, whose end is where the offsets begin, then the walk over all levels.
 */
#include "UNT/road/restrictions/reader.h"

#include <gmock/gmock.h>

#include "UNT/core/testing.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/testing.h"
#include "UNT/road/restrictions/payloads.h"

namespace unt {
namespace {

using enum Status_t;
using ::testing::ElementsAre;
using testing::FileOf;
using testing::Hex;
using Restriction_t = MDB_rte_restriction_type;

constexpr auto& gcAll = MDB_rte_restr_type_mask_all;

TEST(Restrictions, ATurnBanComesWithItsNodesAndLinks) {
    // References at 1 and 4, and at 64 a block with two links, an external node and 16 bytes of
    // rules: a toll booth on one node, and the ban.
    std::string bytes = Hex("00 0085 00 90");
    // The header of block 1 must lie at 1 << `blk_shift`, which is 64. Stored nodes count back
    // from there.
    bytes.resize(64);
    bytes += Hex("01 000000 000000 02 01  0b00000000 0c00000000  341200  10");
    // The toll booth takes offsets 0 to 4, the ban 5 to 15. In the ban's head, 0x004005, bits 0-3
    // give type 5 and bits 13-17 give 2, so three nodes. 0x8010 is 64 - 16 = 48, 0x8020 is 64 - 32
    // = 32, and 0x0000 lacks bit 15, so it is external node 0. Link indices 1 and 0 lead to 12 and
    // 11.
    bytes += Hex("000000 1080  054000 1080 2080 0000 01 00");
    MDB_rte_nod_wa_type map;
    map.nod_wa.nod_file = FileOf(bytes);
    map.nod_wa.nod1_len = bytes.size();
    map.nod_wa.blk_shift = 6;
    map.nod_wa.lnk_rec_sz = 5;
    MDB_rte_node_block_type block{.blk_id = 1};
    ASSERT_EQ(Ok, MDB_rte_get_node_block_header(map, block, nullptr));

    LinkRestrictionWalk_t walk;
    Restriction_t r;
    constexpr auto cBans = MDB_rte_restr_type_mask_create_for_single_type(5);
    ASSERT_EQ(Ok, MDB_rte_get_first_restr(map, 1, block, walk, r, nullptr, cBans));
    EXPECT_EQ(3, r.restr_node_cnt);
    EXPECT_THAT(std::vector(&r.restr_nodes[0], &r.restr_nodes[3]), ElementsAre(48, 32, 0x1234));
    EXPECT_THAT(std::vector(&r.restr_links[0], &r.restr_links[2]), ElementsAre(12, 11));
    EXPECT_EQ(NotFound, MDB_rte_get_next_restr(map, walk, r, cBans));
    // The toll booth at offset 0 is outside the mask, so its nodes are left unread.
    EXPECT_EQ(Ok, MDB_rte_get_restr(map, block, r, 0, nullptr, cBans));
    EXPECT_EQ(0, r.restr_node_cnt);

    std::array<std::uint32_t, 3> offsets{};
    std::size_t count = 0;
    // The bytes 00 and 85 are offsets 0 and 5; the top bit marks the last.
    EXPECT_EQ(Ok, MDB_get_restriction_offsets(map, 1, block, offsets, count));
    EXPECT_EQ(2, count);
    EXPECT_EQ(5, offsets[1]);
    // 0x90 is the offset 16, one beyond an area of 16 bytes.
    EXPECT_EQ(Failure, MDB_get_restriction_offsets(map, 4, block, offsets, count));
    EXPECT_EQ(Failure, MDB_rte_get_first_restr(map, 4, block, walk, r, nullptr, gcAll));

    // From 1, the bytes 00 80 end the list at 3, whether taken singly or as one value of two
    // bytes. From 2, single bytes would end it at 3 too; references of three bytes, 80 00 00 and
    // 00 00 80, end it at 8.
    for (const auto& [areaLength, end] :
         {std::pair{127, 3U}, {128, 3U}, {32766, 3U}, {32767, 8U}}) {
        map.nod_wa.nod_file = FileOf(Hex("00 0080 00 00 00 00 80"));
        block.restr_area_len = areaLength;
        FilePos_t pos = areaLength == 32767 ? 2 : 1;
        EXPECT_EQ(Ok, mdb_move_past_restrictions(map, block, pos));
        EXPECT_EQ(end, pos) << areaLength;
    }
}

// Records on one node, in a block that stores the flag byte. They begin at 1, and their data at 6.
class OneRecord : public ::testing::Test {
protected:
    // Puts one node, 0x8000, behind the head, which in block 0 is node 0. A `head` with a class
    // byte is a byte longer and moves the data to 7. The area is 1 long, so that only offset 0
    // passes the check.
    Status_t Read(const std::string& head, const std::string& rest) {
        map.nod_wa.nod_file = FileOf(Hex("00" + head + "0080" + rest));
        const MDB_rte_node_block_type block{.blk_id = 0,
                                            .posn = {1000, 2000},
                                            .restr_area_pos = 1,
                                            .restr_area_len = 1,
                                            .blk_bool1 = true};
        return MDB_rte_get_restr(map, block, r, 0, nullptr, gcAll);
    }

    std::vector<LaneConnection_t> Lanes() {
        std::vector<LaneConnection_t> lanes(64);
        std::size_t count = 0;
        EXPECT_EQ(Ok, MDB_get_lane_cons_from_restriction(map.nod_wa, r, lanes, count));
        lanes.resize(count);
        return lanes;
    }

    MDB_rte_nod_wa_type map;
    Restriction_t r;
};

// Covers data in front of the flag byte. Types 27, 29, 32 and 33 keep theirs behind it and are
// tested below.
TEST_F(OneRecord, TheFlagByteIsFoundBehindTheDataOfEveryType) {
    const struct {
        const char *head, *data;
    } cases[] = {{"050000", ""},
                 {"050100", "000101 408d3e07891e"},
                 {"0a001c", "44332211"},
                 {"0a0018", "44332211"},
                 {"1c0008", "e400"},
                 {"2c0008", "00000000"},
                 {"1f0000", "08 000000 000000"},
                 {"1f0074", "00 000000 000000 000000"},
                 {"3f0004", "10 010a00 0700 051000"},
                 {"5f0000", "14"},
                 {"9f0000", "3412"},
                 {"af0000", "05 e4"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.head);
        // 05 sets bit 0, in a group, and bit 2, access class 12. Data taken as too long or too
        // short would put another byte, or the end of the file, in its place.
        ASSERT_EQ(Ok, Read(c.head, std::string(c.data) + "05"));
        EXPECT_TRUE(r.restr_last_flag);
        EXPECT_EQ(1 << 12, r.restr_flags);
        EXPECT_EQ(Failure, Read(c.head, c.data));
    }
}

TEST_F(OneRecord, HasTheDataOfItsType) {
    ASSERT_EQ(Ok, Read("0a011c", "0080 44332211 00"));
    EXPECT_EQ(6, r.restr_dtm_pos);
    EXPECT_EQ(0x11223344, r.restr_val1);

    // Stored as 0x301. Classes 4 and 8 differ, so they change places: 0x301 ^ 0x110 = 0x211.
    ASSERT_EQ(Ok, Read("050e00 01", "00"));  // stored classes 0, 8 and 9
    EXPECT_EQ(0x211, r.restr_flags);

    map.nod_wa.lnk_ext_flags = 1 << 12;
    // The value's word is 0x3FFDE247. Bit 0 says it is there, and the rest is 0x1FFEF123: 0x123
    // stays low, 0xFFEF goes to the upper half and bit 28 becomes bit 15.
    ASSERT_EQ(Ok, Read("ff0004", "00 2a 47e2fd3f"));
    EXPECT_EQ(33, r.restr_type);
    EXPECT_EQ(42, MDB_get_nearby_poi_category_from_restriction(r));
    EXPECT_EQ(0xFFEF8123, r.restr_val4);

    // Ids of 3 and 4 bits, and coordinates of 8 with a resolution of 24.
    map.nod_wa.restr_fmt_bits = 2 | 3 << 4 | 7 << 9 | 24 << 14;
    // The flag 02 says that the cue goes on, and 0x2400 that it has ids and a position. From the
    // lowest bit of 4d come 5 in three bits, 9 in four, and a 0 for no value. The coordinates ff
    // and 02 are -1 and 2, shifted by 32 - 24 = 8.
    ASSERT_EQ(Ok, Read("bf0000", "02 0024 07000000 4d ff 02"));
    EXPECT_EQ(std::tuple(7U, 5, 9U, gcNone),
              std::tuple(r.restr_w2, r.restr_w3, r.restr_w4, r.restr_val4));
    EXPECT_EQ((scposn_type{1000 - 256, 2000 + 512}), r.restr_posn);
    // The bit fields fill bytes 13 to 15, so what follows begins at 16.
    EXPECT_EQ(16, r.restr_w5_pos);

    // Even `gcAll` leaves this type out, so the read ends behind the head and doesn't miss the
    // flag byte.
    ASSERT_EQ(Ok, Read("ff0010", ""));  // type 36
    EXPECT_EQ(0, r.restr_node_cnt);
    EXPECT_EQ(Failure, Read("ff0000", "00 02 04"));  // propane, cut short
}

TEST_F(OneRecord, LeadsToItsLanes) {
    using Lanes_t = std::vector<LaneConnection_t>;
    // Fields of two bits, lowest first, hold lanes less one: e4 is 0 1 2 3, and 01 is 1 0.
    ASSERT_EQ(Ok, Read("1c0008", "e401 00"));
    EXPECT_EQ((Lanes_t{{1, 2}, {3, 4}, {2, 1}}), Lanes());
    // The same with five bits: 31 1 3 2.
    ASSERT_EQ(Ok, Read("af0000", "06 3f0c01 00"));
    EXPECT_EQ((Lanes_t{{32, 2}, {4, 3}}), Lanes());

    LaneConnectionReader_t reader;
    LaneConnection_t one;
    std::size_t count = 0;
    ASSERT_EQ(Ok, mdb_init_lane_con_read(r, reader));
    // Full means that pairs are left. The reader keeps its place, so the next call goes on with
    // the second pair.
    EXPECT_EQ(Full, mdb_get_lane_cons(map.nod_wa, reader, {&one, 1}, count));
    EXPECT_EQ(Ok, mdb_get_lane_cons(map.nod_wa, reader, {&one, 1}, count));
    EXPECT_EQ(4, one.from);

    // The only byte is the flag byte: these lanes come without stored data.
    ASSERT_EQ(Ok, Read("0c0004", "00"));
    EXPECT_EQ((Lanes_t{{1, 1}, {2, 2}}), Lanes());
    ASSERT_EQ(Ok, Read("3c0004", "00"));
    EXPECT_EQ(NotFound, mdb_init_lane_con_read(r, reader));

    // Reading the record also opens its markings, so a marking byte that can't be opened fails
    // here and not at the caller's later use.
    EXPECT_EQ(Failure, Read("df0000", "00 c0"));
    ASSERT_EQ(Ok, Read("df0000", "00 02 0708"));
    std::array<std::uint8_t, 2> markings;
    // Where traffic drives on the left, the markings come out in reverse order.
    map.nod_wa.nod_flags = graph_flag::gcDrivesOnLeft;
    EXPECT_EQ(Full, MDB_get_lane_markings_from_restriction(map.nod_wa, r, {markings.data(), 1}));
    EXPECT_EQ(Ok, MDB_get_lane_markings_from_restriction(map.nod_wa, r, markings));
    EXPECT_THAT(markings, ElementsAre(8, 7));
}

TEST_F(OneRecord, LeadsToItsTransportLimit) {
    const struct {
        const char *head, *subtype, *values;
        std::tuple<int, int, int, int, int> expected;  // type, flag, value, value2, flag2
    } cases[] = {
        {"1f0040", "00", "2103", {0, 1, 400, 0, 0}},   {"1f0044", "00", "0e80", {1, 0, 7, 0, 0}},
        {"1f0054", "10", "fb", {5, 0, 12, 0, 0}},      {"1f0064", "00", "a1", {9, 1, 80, 0, 0}},
        {"1f0068", "12", "f4", {10, 0, 244, 0, 0}},    {"1f0068", "13", "", {10, 0, 0, 0, 0}},
        {"1f0074", "00", "450208", {13, 1, 2, 18, 1}}, {"1f000c", "00", "", {3, 0, 0, 0, 0}}};
    for (const auto& c : cases) {
        // Behind the subtype come latitude and longitude in 24 bits with a sign, 1 and -1, in
        // units of 256. In the first case 0x0321 has bit 0 as the flag and 400 above it. The
        // closing 00 is the flag byte.
        ASSERT_EQ(Ok, Read(c.head, c.subtype + std::string("010000 ffffff") + c.values + "00"));
        MDB_rte_transport_type t;
        ASSERT_EQ(Ok, MDB_rte_get_transport_info(map.nod_wa.nod_file, r, t));
        EXPECT_EQ(c.expected, std::tuple(t.type, t.flag, t.value, t.value2, t.flag2)) << c.head;
        EXPECT_EQ(std::pair(256, -256), std::pair(t.lat, t.lon));
    }
}

TEST(Restrictions, ThoseOfAMapAreAsLongAsTheySay) {
    // A timed speed with a modifier and two unknown bytes, and a rule on propane.
    const std::string area = Hex("3f197e 02 0080 15 30 011300 070000 04 aabb  ff0000 07 00 0108");
    MDB_rte_nod_wa_type map;
    map.nod_wa.nod_file = FileOf("x" + area);
    map.nod_wa.nod_restr_ofs = map.nod_wa.nod_restr_flags = 1;
    map.nod_wa.nod_restr_len = area.size();
    AreaRestrictionWalk_t walk;
    Restriction_t r;
    ASSERT_EQ(Ok, MDB_rte_get_first_nod_restr(map, walk, r));
    EXPECT_EQ(
        std::tuple(19, 0x7E10, 0x1002, 0x30, 5U),
        std::tuple(r.restr_type, r.restr_subtype, r.restr_flags, r.restr_byte1, r.restr_dtm_pos));
    MDB_rte_trans_mod_type modifier;
    ASSERT_EQ(Ok, MDB_rte_get_trans_mod(r.restr_mod_pos, map.nod_wa.nod_file, modifier));
    EXPECT_EQ(7, modifier.value);
    ASSERT_EQ(Ok, MDB_rte_get_next_nod_restr(map, walk, r));
    // The place of the length byte 01, not of the data behind it.
    EXPECT_EQ(23, r.restr_propane_pos);
    EXPECT_EQ(RestrictionLevel_t::Map, r.restr_level);
    EXPECT_EQ(NotFound, MDB_rte_get_next_nod_restr(map, walk, r));

    EXPECT_EQ(NotFound, MDB_rte_get_first_block_restr(map, {}, walk, r));
    // A walk that found nothing can't be continued: this is a Failure, not another NotFound.
    EXPECT_EQ(Failure, MDB_rte_get_next_block_restr(map, walk, r));
}

// The ban must be found from each of its four nodes, though they lie in different blocks. Rule 28
// names no nodes and must follow at each of them, while the mask hides the many rules of type 21.
TEST(Restrictions, ReachOverBlocksInEveryFormOfTheGraph) {
    std::string roads = R"(
        node A 0,0
        node B 100,0
        node C 200,0 new-block height0=7
        node D 200,100 new-block
        road 6 A B name=ab
        road 5 B C D name=bcd
        rule 5 A B C D exempt=0x110
        rule 28
    )";
    for (int i = 0; i < 40; ++i) {  // so that references take two bytes
        roads += "rule 21 C B data=14\n";
    }
    for (const std::string form : testing::gcGraphForms) {
        const testing::Town_t town(form + " nodeshift=1", roads);
        for (const char* const node : {"A", "B", "C", "D"}) {
            SCOPED_TRACE(form + " " + node);
            MDB_rte_node_block_type block;
            MDB_rte_node_info_type info{.node_id = town.Node(node)};
            std::array<MDB_adj_node_info_type, 3> adjs;
            std::uint8_t count = 0;
            FilePos_t pos = 0;
            ASSERT_EQ(Ok, MDB_get_node_info(town.map, block, info));
            // `pos` comes out behind the adjacencies, where the walk expects the node's offsets.
            ASSERT_EQ(Ok, RTE_get_node_adj_list(town.map, info, block, adjs, count, &pos));
            constexpr auto& cMask = MDB_rte_restr_type_mask_calc_only;
            RestrictionWalk_t walk;
            Restriction_t r;
            ASSERT_EQ(Ok, MDB_rte_get_first_restr_all_levels(town.map, pos, block, walk, r, nullptr,
                                                             cMask, true));
            std::string path = town.NodeName(r.restr_nodes[0]);
            for (int i = 1; i < r.restr_node_cnt; ++i) {
                path += " " + town.LinkName(r.restr_links[i - 1]) + " " +
                        town.NodeName(r.restr_nodes[i]);
            }
            EXPECT_EQ("A ab B bcd C bcd D", path);
            EXPECT_EQ(0x110, r.restr_flags);
            ASSERT_EQ(Ok, MDB_rte_get_next_restr_all_levels(town.map, walk, r, cMask));
            EXPECT_EQ(28, r.restr_type);
            EXPECT_EQ(NotFound, MDB_rte_get_next_restr_all_levels(town.map, walk, r, cMask));
        }
    }
}

}  // namespace
}  // namespace unt
