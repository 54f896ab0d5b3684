/*
 * Feeds short hand-made byte strings to the decoders of house numbers, lists, label masks and
 * address headers, and looks up streets in a small generated map. Fields that straddle bytes are
 * joined by Packed(), and the rest is written in hex. Ranges() and Values() step a decoder on and
 * turn what it yields into text, so that one comparison covers values, order and end.
 */
#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "UNT/core/text/encoding.h"
#include "UNT/index/address/point_table.h"
#include "UNT/road/addresses/address_header.h"
#include "UNT/road/addresses/street_index.h"
#include "UNT/road/graph/testing.h"
#include "support/map_writer/bytes.h"

namespace unt::testing {
namespace {

// Fields of a value and a width, the lowest bit first.
using Fields_t = std::vector<std::pair<std::int64_t, int>>;

// Nothing is padded between the parts, so a command may begin in the middle of a byte, and what it
// means depends on those before it.
std::string Packed(std::initializer_list<Fields_t> parts) {
    map_writer::Bits_t bits;
    for (const Fields_t& fields : parts) {
        for (const auto& [value, width] : fields) {
            bits.LowestFirst(value, width);
        }
    }
    return bits.Bytes();
}

// "A/B" for each range, with a plus where its node goes on.
std::string Ranges(const std::string& bytes, bool extended, mdb_strm_state_type* last = nullptr,
                   std::uint8_t numberBits = 12) {
    NetFields_t net;
    net.net_anum_bits = numberBits;
    mdb_fbuf_type in{FileOf(bytes)};
    mdb_strm_state_type s{.data_left = static_cast<std::uint32_t>(bytes.size()), .lbl_width = 2};
    const auto side = [](Parity_t scheme, int start, int end) {
        return scheme == Parity_t::NoNumbers ? ""
                                             : std::to_string(start) + "-" + std::to_string(end);
    };
    std::string text;
    while (mdb_get_nxt_anum_rng(net, s, in, extended) == Status_t::Ok) {
        // The end is tested before the text and the copy, so `last` keeps the state of the last
        // real range. A failure leaves the loop instead, and "failed" then follows the ranges read
        // so far.
        if (s.ended) {
            return text;
        }
        text += side(s.rng_scheme_a, s.start_a, s.end_a) + "/" +
                side(s.rng_scheme_b, s.start_b, s.end_b) + (s.node_done ? " " : "+");
        if (last != nullptr) {
            *last = s;
        }
    }
    return text + "failed";
}

TEST(HouseNumbers, EveryCommandOfTheBasicStream) {
    EXPECT_EQ("1-21/2-20 ", Ranges(Hex("0003c25701"), false));
    // A stream without data ends at once and does not fail.
    EXPECT_EQ("", Ranges("", false));

    // Skips of 5 bits, lengths of 6 with a sign, from 1000 on.
    const Fields_t header{{0, 6}, {2, 2}, {3, 4}, {1, 1}, {1000, 12}};
    // A skip of 10 takes both sides from 1000 to 1010. A covers 11 numbers from there, of which
    // 1011 to 1019 are odd; B covers 21, of which 1010 to 1030 are even.
    const Fields_t ownSides{{1, 5}, {10, 5}, {11, 6}, {0, 2}, {10, 5}, {21, 6}};
    // The lengths stay and nothing is skipped: A goes on at 1021 for 11 numbers, B at 1031 for 21.
    const Fields_t sameAgain{{0b11101, 5}, {1, 1}};
    // Both sides start from B's next number, 1052, and -10 counts down to 1043.
    const Fields_t fromBDownwards{{0b011011, 6}, {-10, 6}};
    // Yields no range by itself, but silences A and gives B odd and even numbers from here on.
    const Fields_t onlyAllOnB{{0, 2}, {0, 2}, {3, 2}};
    // Goes back by 1000 from 1042, and the length of -10 still holds: 42 down to 33.
    const Fields_t wideSkip{{0b0010, 4}, {1, 2}, {5, 4}, {0b101, 3}, {1000, 10}};
    const Fields_t twoEmptyNodes{{0b110, 4}, {1, 5}};
    // The empty nodes have not moved the position, 32. Skipping 3 gives 35, and four numbers end
    // at 38.
    const Fields_t plainSkip{{1, 3}, {3, 5}, {4, 6}};
    EXPECT_EQ("1011-1019/1010-1030 1021-1031/1032-1050 1051-1043/1052-1044 /42-33 / / /35-38 ",
              Ranges(Packed({header, ownSides, sameAgain, fromBDownwards, onlyAllOnB, wideSkip,
                             twoEmptyNodes, plainSkip}),
                     false));
    // A number of 33 bits or of none is refused before the first range.
    EXPECT_EQ("failed", Ranges(Packed({header, ownSides}), false, nullptr, 33));
    EXPECT_EQ("failed", Ranges(Packed({header, ownSides}), false, nullptr, 0));
}

TEST(HouseNumbers, TheExtendedStreamHasFormatsAndSeveralRangesForANode) {
    const Fields_t header{{0, 2}, {2, 5}, {0, 2}, {3, 5}, {0, 1}, {3, 5}, {7, 3}};
    const Fields_t onlyOddOnA{{0, 2}, {2, 2}, {0, 2}, {0b101, 3}, {9, 8}, {2, 2}};
    const Fields_t goesOn{{0b011, 3}, {5, 3}, {0, 1}}, ends{{0b101, 3}, {3, 2}, {1, 1}};
    mdb_strm_state_type last;
    // The first range covers five numbers from 7, so the next would start at 12, and a skip of 3
    // makes that 15. The plus shows that both belong to one node.
    EXPECT_EQ("7-11/+15-19/ ", Ranges(Packed({header, onlyOddOnA, goesOn, ends}), true, &last));
    // The second range does not state formats or labels again; those of the first stay in force.
    EXPECT_EQ(std::tuple(9, 0, 2), std::tuple(last.fmt_a, last.fmt_b, last.lbl_mask));
}

// The list is a copy, so the caller's stays on its first node. Only the file of `in` matters, as
// the list has its own offset.
std::string Values(mdb_list_state_type list, const File_t& file, int nodes) {
    mdb_fbuf_type in{file};
    std::string text;
    while (nodes-- > 0 && mdb_get_nxt_list_item(list, in) == Status_t::Ok) {
        text += std::to_string(list.val_a) + "/" + std::to_string(list.val_b) + " ";
    }
    return text;
}

TEST(AddressLists, EveryKindOfRun) {
    const File_t file = FileOf(Hex("01 0001  20 0200  40 0300  a0  60 0400 0500  e0e0  c0  80"));
    // The first byte, 01, means two nodes with one value for both sides, 256. Runs for one side
    // leave the other's value alone, as in 2/256. After e0e0, whose second byte is of the kind
    // Longer too, both values stay. The tenth node lies behind the data and gets -1/-1.
    EXPECT_EQ("256/256 256/256 2/256 2/3 -1/3 4/5 4/5 4/-1 -1/-1 -1/-1 ",
              Values({.data_left = 19, .item_width = 2}, file, 10));
    // One byte is left behind the run's first, too few for a value of two.
    EXPECT_EQ("", Values({.data_left = 2, .item_width = 2}, file, 1));

    mdb_fbuf_type in{FileOf(Hex("e1 61 09  a0"))};
    mdb_list_state_type list{.data_left = 4, .item_width = 1};
    ASSERT_EQ(Status_t::Ok, get_defaulted_first_list_item(list, in, 7));
    // e1 gives 2 nodes and 61 adds 1 << 5, which makes 34. A gets the default, and B the stored 9.
    EXPECT_EQ(std::tuple(34, 7, 9), std::tuple(list.repeat, list.val_a, list.val_b));
    // a0 would keep B's earlier value, which a first run cannot have.
    EXPECT_EQ(Status_t::Failure, get_defaulted_first_list_item(list, in, 7));
}

TEST(AddressLists, LabelMasks) {
    mdb_fbuf_type in{FileOf(Hex("41 09  00  80 01"))};
    mdb_lbl_mask_state_type masks{.lbl_mask_len = 3};
    // 41 is a word of one byte for two nodes. 00 moves on to its next mask, 9 >> 2 = 2, and with
    // no bytes left all four labels apply.
    for (const unsigned expected : {9, 9, 2, 15}) {
        ASSERT_EQ(Status_t::Ok, mdb_get_nxt_lbl_mask(masks, in, 2));
        EXPECT_EQ(expected, masks.lbl_mask);
    }
    // 80 announces a word of two bytes, but only one remains.
    masks.lbl_mask_len = 2;
    EXPECT_EQ(Status_t::Failure, mdb_get_nxt_lbl_mask(masks, in, 2));
}

TEST(AddressHeader, AllPartsOfAClassicBlock) {
    MDB_work_area_type wa;
    // With 100 cities a single extra value needs two bytes, since 100 << 3 exceeds 256; so does a
    // tagged one, with 100 << 2.
    wa.city.cnt = 100;
    // Three nodes with one postal code, a list of cities and a stream. The pointer into NOD, a
    // single extra value, a tagged list, the extended block, label masks, the next link.
    wa.net_file =
        FileOf(Hex("0208 07 02 0205 01aa   c1 bbbb 1902 3e00 0180  0b 01 02cccc dd"
                   "03 ee   090000"));
    const MDB_ulnk_hdr_type link{
        .has_adr = true, .lnk_flag_c = true, .has_nod = true, .lbl_info = 0x08};
    mdb_uadr_hdr_type header;
    ASSERT_EQ(Status_t::Ok, mdb_get_adr_hdr(wa, link, header));
    EXPECT_EQ(std::tuple(3, 8, 2, 9),
              std::tuple(header.node_cnt, header.hdr_len, header.xlist_cnt, header.adr_id24));
    // The single code is good for the three nodes of the link, and the fourth has none.
    EXPECT_EQ("7/7 7/7 7/7 -1/-1 ", Values(header.pcode_list, wa.net_file, 4));
    EXPECT_EQ("5/5 ", Values(header.city_list, wa.net_file, 1));
    // 19 02 holds (2 << 5 | 3) + 1.
    EXPECT_EQ("68/68 ", Values(header.xlists[0].list, wa.net_file, 1));
    EXPECT_TRUE(header.xlists[1].tagged);
    EXPECT_EQ(std::tuple(15, 2, 2),
              std::tuple(header.xlists[1].list.data_ofs, header.xlists[1].list.data_left,
                         header.xlists[1].list.item_width));
    // The extended block ends where its size says, so the unread dd is passed over and the label
    // masks are found at 24.
    EXPECT_EQ(std::tuple(7, 20, 24),
              std::tuple(header.strm[0].data_ofs, header.strm[1].data_ofs, header.lbl_mask_ofs));
    // `lnk_flag_c` swaps the sides' schemes before anything is read.
    EXPECT_EQ(Parity_t::Even, header.strm[0].scheme_a);
}

TEST(AddressHeader, PointAddressesLieInTheLinkOrInATable) {
    // Two bytes of numbers, one of positions, and labels of 10 bits with languages.
    const std::string points = "13 03 05aaaa 03bb 0559cc";
    mdb_apt_adr_srch_wa_type table;
    table.file = FileOf(Hex("ff ff 01   ff 17 01" + points));
    table.key_entry_sz = 1;
    // Key 2 finds the offset 1 and so the block at 3 + 1, while key 0 finds ff, beyond the 13
    // bytes of data.
    table.data_ofs = 3;
    table.data_sz = 13;
    const struct {
        std::string hex;
        Status_t status;
        FilePos_t numbersAt;
    } cases[] = {{"19 80 01" + points, Status_t::Ok, 6},
                 {"07 80 02 02", Status_t::Ok, 9},
                 {"17 80 01" + points, Status_t::Failure, 0},  // longer than the block
                 {"07 80 02 00", Status_t::Failure, 0},        // beyond the table's data
                 {"0f 80 0a 0200000000", Status_t::Failure, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.hex);
        MDB_work_area_type wa;
        wa.net_file = FileOf(Hex(c.hex));
        // Any size but 0 selects format 2.
        wa.lnk2_sz = wa.net_file.Size();
        mdb_uadr_hdr_type header;
        ASSERT_EQ(c.status, mdb_get_adr_hdr(wa, {.has_adr = true}, header, nullptr, &table));
        if (c.status == Status_t::Ok) {
            // Numbers and trails walk the same bytes, each with a state of its own.
            EXPECT_EQ(c.numbersAt, header.strm[adr_stream::gcPointTrails].data_ofs);
            EXPECT_EQ(c.numbersAt + 2, header.pnt_next_ofs);
            // The low four bits of 59 are 9: 8 + 2 * 1 bits for a label, and the top bit for
            // languages.
            EXPECT_EQ(std::tuple(10, 6),
                      std::tuple(header.pnt_lbl.lbl_bits, header.pnt_lbl.lang_bits));
            std::uint32_t bits = 0;
            ASSERT_EQ(Status_t::Ok, mdb_fbitbuf_fetch(header.pnt_lbl_reader, bits, 12));
            // The reader stands behind those four bits, so cc59 without its lowest digit is left.
            EXPECT_EQ(0xCC5, bits);
        }
    }
}

TEST(StreetIndex, FindsNamesByTheirBodyOrWhole) {
    for (const char* form : {"format=1", "format=2"}) {
        SCOPED_TRACE(form);
        Town_t town(form, R"(
            road 6 0,0 0,9 label=WALL
            road 6 0,0 9,0 label="SOUTH\x1EELM\x1FST" name=south
            road 6 0,0 9,9 label=ASH label2="ELM\x1FAVE"
            road 6 9,0 20,0 label="SOUTH\x1EELM\x1FST" name=further
            road 6 9,9 20,9 label=ELMER)");
        const MDB_ulnk_hdr_type link = town.Header("further");
        mdb_street_srch_type search{town};
        ASSERT_EQ(Status_t::Ok, SetStreetLabel(search, link.lbl[0].lbl_ref));
        EXPECT_EQ("ELM", TextIn(search.body));
        std::int32_t first = 0;
        // ELM AVE and both SOUTH ELM ST share the body; ELMER must not match as a mere prefix.
        EXPECT_EQ(3, mdb_binary_search([&](int i) { return mdb_street_body_bscf(search, i); }, 0, 5,
                                       first));
        mdb_lnk_loc_type entry;
        ASSERT_EQ(Status_t::Ok, mdb_get_lnk_loc(town, town.net_file, first, entry));
        // The first match is the second label of the road called ASH.
        EXPECT_EQ(1, entry.lbl_ndx);
        EXPECT_EQ(2, mdb_binary_search([&](int i) { return mdb_street_lbl_bscf(search, i); }, 0, 5,
                                       first));
        ASSERT_EQ(Status_t::Ok, FindStreetEntry(town, link, entry));
        // Two roads bear the same whole name, so only the link's ID tells which entry is meant.
        EXPECT_EQ(link.lnk_id, entry.lnk_id);
        // The six labels have the entries 0 to 5, and 6 lies behind them.
        EXPECT_EQ(mdb_bscf_rslt_type::Stop, mdb_street_lbl_bscf(search, 6));
    }
}

}  // namespace
}  // namespace unt::testing
