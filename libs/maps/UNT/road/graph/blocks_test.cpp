// Blocks and nodes out of literal bytes.
#include "UNT/road/graph/blocks.h"

#include "UNT/core/testing.h"
#include "UNT/road/graph/node_extras.h"
#include "UNT/road/graph/testing.h"

namespace unt::testing {
namespace {

// Sets just the length that belongs to `format`, while the other keeps its default, and puts the
// section at the very start of the file. Places in the file therefore equal indexes into
// `section`, so a test can compare the two directly.
MDB_rte_nod_wa_type MapOf(int format, const std::string& section) {
    MDB_rte_nod_wa_type map;
    map.nod_wa.nod_file = FileOf(section);
    (format == 1 ? map.nod_wa.nod1_len : map.nod_wa.nod2_len) = section.size();
    map.nod_wa.lnk_rec_sz = 5;
    map.nod_wa.lnk_type_rec_sz = 2;
    return map;
}

TEST(NodeBlock, Format1WithEveryPartAndItsNodes) {
    MDB_rte_nod_wa_type map = MapOf(1, Hex("01 13 ff1f00 0000 00"  // -1, +1
                                           "00 62 0180 ff7f 0000"  // -32767, +32767
                                           "1d 000100 ffff7f 01 02 0700002300 0a0000 0b0c0d"
                                           "02 eeee 01 02 03"));
    // Makes units of 8 bytes. The header of block 2 starts at byte 16, behind both nodes, and the
    // first byte of a node counts the units in between: node 0 has 1, so 0 + 1 + 1 gives block 2,
    // and node 8 has 0, so 1 + 0 + 1 gives it again.
    map.nod_wa.blk_shift = 3;
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node{.node_id = 0};
    ASSERT_EQ(Status_t::Ok, MDB_get_node_info(map, block, node));
    // Latitude comes first in the bytes: 0x000100 times 256 plus the low byte 01 is 0x10001, and
    // -1 times 256 plus 02 is the longitude -254.
    EXPECT_EQ((scposn_type{-256 + 2, 0x10000 + 1}), block.posn);
    EXPECT_EQ(std::tuple(2, 3, 37u, 2u), std::tuple(block.blk_id, block.frmt1_attr,
                                                    block.restr_area_pos, block.restr_area_len));
    // Adding +1 and -1 times 256 to the block's position makes 2 and 0xFF01, of which the low
    // eight bits are dropped.
    EXPECT_EQ((scposn_type{0, 0xFF00}), node.posn);
    EXPECT_EQ(std::tuple(0x13, 0), std::tuple(node.flags, node.hdr_len));

    // Rounds to multiples of 0x10000, so 0x7FFE00 becomes 0x800000, while `posn` keeps the finer
    // place.
    map.rsltn = 16;
    node.node_id = 8;
    ASSERT_EQ(Status_t::Ok, MDB_get_node_info(map, block, node));
    EXPECT_EQ((scposn_type{0x7FFE00, -0x7EFF00}), node.posn);
    EXPECT_EQ((scposn_type{0x800000, -0x7F0000}), node.posn_rounded);
    EXPECT_EQ(6, node.hdr_len);

    std::uint32_t external = 0;
    EXPECT_EQ(Status_t::Ok, MDB_rte_get_external_node_id(map, block, 1, external, nullptr));
    EXPECT_EQ(0x0D0C0Bu, external);
    EXPECT_EQ(Status_t::Failure, MDB_rte_get_external_node_id(map, block, 2, external, nullptr));
    // The section is 42 bytes long, so this is the first place outside it.
    node.node_id = 42;
    EXPECT_EQ(Status_t::Failure, MDB_get_node_info(map, block, node));
}

TEST(NodeBlock, Format2WithEveryPart) {
    const std::string header =
        Hex("0298 00000001 00000002 e8030000 1400 01 01 01 01"  // flags to the count of classes
            "237000 0a0000 0600 4100"                           // the four tables
            "0300 eeeeee 81"                                    // restrictions, first mask
            "c1 01 02 12000080 1d 42"     // two masks of three bits, second mask
            "bd 02 dddd 02 03 0a00 d108"  // restrictions, modifiers 1 2, 3 4
            "e803 fb 18fc"                // elevations
            "12 1fcc 0d 01 04 0100 09");  // tail, and a marker
    const MDB_rte_nod_wa_type map = MapOf(2, header);
    const MDB_nod_wa_type& nod = map.nod_wa;
    MDB_rte_node_block_type block{.blk_id = 0};
    ASSERT_EQ(Status_t::Ok, MDB_rte_get_node_block_header(map, block, nullptr));
    EXPECT_EQ((scposn_type{1 << 25, 1 << 24}), block.posn);
    EXPECT_EQ(std::tuple(1000u, 32u, 3u, 0x81, 0x42, 5),
              std::tuple(block.lnk_base, block.restr_area_pos, block.restr_area_len,
                         block.lnk_opt_mask1, block.lnk_opt_mask2, block.blk_attr3));
    EXPECT_TRUE(block.blk_bool1 && block.blk_bool2 && block.blk_restr_flag && block.blk_bool4);
    EXPECT_EQ((std::array<std::int16_t, 3>{1000, -5, -1000}), block.elev_base);
    FilePos_t pos = 0;
    EXPECT_EQ(Status_t::Ok, mdb_rte_get_blk_block_restr_offset_frmt2(nod, block, pos));
    EXPECT_EQ(header.find("\xdd\xdd"), pos);

    // The block stores 0x80000012 once, with bits 1, 4 and 31 set, and then three bits for each
    // entry that tell which of these it has. In 0x1d, entry 1 has 101, which gives bits 1 and 31,
    // and entry 2 has 011, which gives bits 1 and 4.
    const std::uint32_t masks[] = {0, 0x80000002, 0x12, 0};
    for (std::uint32_t entry = 0; entry < std::size(masks); ++entry) {
        EXPECT_EQ(masks[entry], mdb_get_node_block_prfrd_mask_from_ndx_frmt2(nod, block, entry));
    }
    // The 99 tells a slot that is not stored from a failure, which becomes gcNone. The mask 0x000a
    // stores slots 1 and 3, and 0x08d1 packs 1, 2, 3 and 4 in three bits each, lowest first.
    const auto modifier = [&](std::uint8_t entry, std::uint8_t slot) {
        std::uint32_t value = 99;
        const Status_t status = mdb_get_node_block_veh_mod_frmt2(nod, block, entry, slot, value);
        return status == Status_t::Ok ? value : gcNone;
    };
    EXPECT_EQ((std::vector{1u, 2u, 3u, 4u, 99u, gcNone}),
              (std::vector{modifier(1, 1), modifier(1, 3), modifier(2, 1), modifier(2, 3),
                           modifier(2, 2), modifier(3, 1)}));
    // Markers are packed like the modifiers: one entry, four bits wide, whose mask 0x0001 stores
    // slot 0 alone.
    std::uint32_t marker = 0;
    EXPECT_EQ(Status_t::Ok, mdb_get_node_block_act_marker_frmt2(nod, block, 1, 0, marker));
    EXPECT_EQ(9u, marker);

    // Even a cut that takes just the last marker byte has to fail, so reading the header must
    // already check that its tables fit in the section.
    for (std::size_t length = 1; length < header.size(); ++length) {
        EXPECT_EQ(Status_t::Failure, MDB_rte_get_node_block_header(
                                         MapOf(2, header.substr(0, length)), block, nullptr));
    }
}

TEST(NodeBlock, IsFoundByThePlaceOfANode) {
    MDB_nod_wa_type nod = MapOf(2, Hex("0100ee 0300ee 0400ee 0900ee 0a00ee 0001ee")).nod_wa;
    // With this shift, the header of a block lies at its `blk_id` times 16. The ids are the first
    // two bytes of each record, in ascending order.
    nod.blk_shift = 4;
    nod.blk_lctn_len = 18;
    nod.blk_lctn_rec_sz = 3;
    nod.blk_lctn_flags = 1;
    // A place belongs to the first block whose header is not before it: 48 is 3 times 16 and still
    // in block 3, but 49 goes to block 4. Nothing reaches beyond 256 times 16, so 4097 has no
    // block.
    const std::pair<FilePos_t, std::int32_t> cases[] = {
        {17, 3}, {16, 1}, {0, 1}, {48, 3}, {49, 4}, {145, 10}, {144, 9}, {4096, 256}, {4097, -1}};
    for (int round = 0; round < 2; ++round) {  // the cache has an entry less than there are blocks
        for (const auto& [offset, id] : cases) {
            EXPECT_EQ(id, mdb_get_offset_blk_id_frmt2(nod, offset)) << offset;
        }
    }
    BlockLocation_t location;
    // The 18 bytes hold six records, counted from 0, so index 6 is one past the last.
    EXPECT_EQ(Status_t::Failure, mdb_get_blk_lctn_type_frmt2(nod, location, 6));
}

TEST(Node, Format2HasSevenWidthsAndFinerBits) {
    const struct {
        // The low three bits of the first byte choose the widths, and latitude takes the low bits
        // of what follows. For 04, 0xfffff001 splits into 12 bits of latitude, 1, and 20 bits of
        // longitude, -1.
        const char* bytes;
        // A step is 256, or 128 with 0x0400. Bit 0x08 of the first byte adds a byte with the bits
        // below the step, in units of 16: 5a gives 0x50 and 0xA0, and in the finer map 39 has
        // three bits for each, 7 and 1. With 0x1000 the step is 16 and no such byte follows.
        std::uint32_t nodFlags;
        scposn_type position;
        int length;
    } cases[] = {
        {"00 ff2f00", 0, {512, -256}, 4},
        {"01 80 ff7f", 0, {0x7FFF00, -0x8000}, 4},
        {"02 0080 7f", 0, {0x7F00, -0x800000}, 4},
        {"03 0100 0200", 0x0400, {256, 128}, 5},
        {"04 01 f0ffff", 0, {-256, 256}, 5},
        {"05 ffff1f 00", 0, {256, -256}, 5},
        {"06 0000 18 0000", 0, {256, -0x8000000}, 6},
        {"08 011000 5a", 0, {256 + 0x50, 256 + 0xA0}, 5},
        {"08 011000 39", 0x0400, {128 + 0x70, 128 + 0x10}, 5},
        {"08 011000", 0x1000, {16, 16}, 4},
    };
    const MDB_rte_node_block_type block{.posn = {0, 0}};
    MDB_rte_node_info_type node{.node_id = 0};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.bytes);
        MDB_nod_wa_type nod = MapOf(2, Hex(c.bytes)).nod_wa;
        nod.nod_flags = c.nodFlags;
        ASSERT_EQ(Status_t::Ok, mdb_rte_get_node_info_frmt2(nod, block, node, 0));
        EXPECT_EQ(c.position, node.posn);
        EXPECT_EQ(c.length, node.hdr_len);
    }
    EXPECT_EQ(Status_t::Failure,
              mdb_rte_get_node_info_frmt2(MapOf(2, Hex("07 0000000000")).nod_wa, block, node, 0));
}

TEST(NodeElevation, LiesBehindRestrictionsAndEntrances) {
    // A compact list, two references, 31 + 2 entrances of two bytes, and the offsets 0, -5, 2047.
    MDB_rte_nod_wa_type map = MapOf(
        2, Hex("b0 000000 c200401b0d10 01 82 ff 02") + std::string(66, '\xEE') + Hex("01 b4 fb3f"));
    // Bits 25 and 27 go with kinds 0 and 2. Kind 1 is NotFound for MDB_get_node_elev(), although
    // the extended info below still reads it from the same bytes.
    map.nod_wa.nod_flags = 0b101 << 25;
    map.nod_wa.access_rec_sz = 2;
    map.nod_wa.access_len = 512;
    // An elevation is the base of its kind plus the node's offset: 20 - 5 is 15, and 1 + 2047 is
    // 2048.
    const MDB_rte_node_block_type block{.blk_flags3 = 0b11100, .elev_base = {100, 20, 1}};
    MDB_rte_node_ext_info_type info{.want_elev = true, .elev_kind = 1};
    ASSERT_EQ(Status_t::Ok,
              MDB_rte_get_node_ext_info_frmt2(map, 0, &block, nullptr, info, nullptr));
    EXPECT_EQ(std::tuple(0xB0, 0xFF, 1, 15),
              std::tuple(info.ext_flags, info.ext_byte_x, info.ext_byte_y, info.elev));
    std::int16_t elevation = 0;
    EXPECT_EQ(Status_t::Ok, MDB_get_node_elev(map, 0, 0, elevation, &block));
    EXPECT_EQ(100, elevation);
    EXPECT_EQ(Status_t::Ok, MDB_get_node_elev(map, 0, 2, elevation, &block));
    EXPECT_EQ(2048, elevation);
    EXPECT_EQ(Status_t::NotFound, MDB_get_node_elev(map, 0, 1, elevation, &block));
    EXPECT_EQ(Status_t::NotFound, MDB_get_node_elev(map, 0, 3, elevation, &block));
}

TEST(NodeElevation, OfAMadeTown) {
    const std::string roads = R"(node A 0,0 height0=500 height2=-3
                                 node B 90,0 height0=380 height1=300
                                 node C 180,0
                                 node D 270,0 new-block height1=7
                                 road 6 A B C D)";
    for (const std::string form : gcGraphForms) {
        const Town_t town(form, roads);
        std::string heights;
        for (const char* name : {"A", "B", "C", "D"}) {
            for (std::uint8_t kind = 0; kind < 3; ++kind) {
                std::int16_t height = 0;
                const Status_t status = MDB_get_node_elev(town.map, town.Node(name), kind, height);
                // A height that a node lacks is an ordinary answer and shows as a dot, so it must
                // not come back as Failure.
                EXPECT_NE(Status_t::Failure, status);
                heights += status == Status_t::Ok ? std::to_string(height) + " " : ". ";
            }
        }
        EXPECT_EQ(
            form == "format=1" ? ". . . . . . . . . . . . " : "500 . -3 380 300 . . . . . 7 . ",
            heights);
    }
}

}  // namespace
}  // namespace unt::testing
