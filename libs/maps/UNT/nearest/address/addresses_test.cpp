/*
 * Checks house numbers in both directions, typed text to coded integers and codes back to text,
 * and road addresses at given places. The house number tests are tables with one text or one code
 * in each row. The address tests build a small town from a written description, run a search or a
 * direct extraction on it, and compare numbers, street names, cities and places. Calls within an
 * address test share one `address`, so a later check may build on what an earlier call left there.
 */
#include <gtest/gtest.h>

#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/testing.h"
#include "support/map_writer/bytes.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using Ways_t = std::vector<std::pair<int, int>>;

TEST(HouseNumbers, AreReadInEveryWayThatAMapMayHaveThem) {
    // Each row lists the expected ways in order, as code and number. `12a5` gives 312005 under
    // kind 15, because (12 * 26 + 0) * 1000 + 5 packs the A between the numbers. `N1S2` falls back
    // to plain 1, since NS is no grid pair. `3000000-1` loses its wider forms, as 3000000001 does
    // not fit.
    const std::pair<const char*, Ways_t> cases[] = {
        {"0123", {{0, 123}, {14, 123}}},
        {"12-05", {{11, 1205}, {12, 12005}, {13, 120005}, {0, 12}}},
        {"12-345", {{12, 12345}, {13, 120345}, {0, 12}}},
        {"12/3", {{0, 12}}},
        {"AB12", {{16, 1012}, {16 | 1 << 5, 1012}}},
        {"abc-12", {{16 | 3 << 5, 28012}, {16 | 2 << 5, 28012}}},
        {"W 7", {{3 | 6 << 5, 7}, {5 | 3 << 5, 7}}},
        {"7W", {{6 | 1 << 5, 7}}},
        {"12a5", {{15, 312005}}},
        {"1S2", {{15, 44002}, {7 | 1 << 5, 1002}}},
        {"N12W345", {{8, 12345}, {9, 120345}, {10, 1200345}}},
        {"E1N2345", {{9 | 5 << 5, 12345}, {10 | 5 << 5, 102345}}},
        {"N1S2", {{0, 1}}},
        {"12B", {{0, 12}}},
        {"99999999999", {{0, 2147483647}}},
        {"3000000-1", {{11, 300000001}, {0, 3000000}}},
        {"", {{0, 0}}}};
    for (const auto& [text, expected] : cases) {
        std::array<mdb_adr_fmt_nmbr_type, 4> room;
        Ways_t ways;
        for (const auto& way : std::span(room).first(mdb_decode_address_number(text, room))) {
            ways.emplace_back(way.code, way.number);
        }
        EXPECT_EQ(expected, ways) << text;
    }
}

TEST(HouseNumbers, AreWrittenInEveryFormat) {
    const struct {
        int kind, variant, number;
        const char* text;
        int trailVariant = 0;
    } cases[] = {{0, 0, 12, "12"},         {1, 1, 5, "B5"},          {2, 0, 5, "I5"},
                 {3, 6, 5, "W5"},          {4, 1, 5, "Z5"},          {5, 2, 5, "E5"},
                 {5, 4, 5, " 5"},          {6, 1, 5, "5W"},          {7, 1, 1002, "1S002"},
                 {8, 0, 12345, "N12W345"}, {9, 4, 12345, "E1S2345"}, {10, 7, 100002, "W1S00002"},
                 {11, 0, 1205, "12-05"},   {12, 0, 1205, "1-205"},   {13, 0, 10005, "1-0005"},
                 {14, 0, 7, "007"},        {14, 0, 123, "0123"},     {15, 0, 312045, "12A45"},
                 {16, 0, 1012, "AB12"},    {16, 3, 12, "AAA-12"},    {16, 4, 12, ""},
                 {17, 0, 12, "12/55", 1},  {17, 0, 12, "12/2D", 3},  {17, 4, 53, "2B"},
                 {17, 5, 12, "12"},        {17, 6, 12, "12 BIS"},    {17, 2, 12, ""},
                 {18, 0, 12, ""}};
    for (const auto& c : cases) {
        // The x shows whether an empty result is really written: a call that left the array alone
        // would give "x" where "" is expected. Nine characters just hold `W1S00002` and its
        // terminator.
        std::array<char, 9> text{'x'};
        // Every row gets the trail 55 and the same suffix, which only variants of kind 17 use.
        // With a letter, 55 is 2 * 26 + 3 and so reads 2D.
        MDB_bld_adr_nmbr_str_ex(text, c.number, c.kind | c.variant << 5, 55,
                                17 | c.trailVariant << 5, " BIS");
        EXPECT_STREQ(c.text, text.data());
    }
}

TEST(NearestAddress, FollowsTheNodesAlongTheRoad) {
    for (const char* format : {"format=1", "format=2"}) {
        SCOPED_TRACE(format);
        Town_t town(format, R"(town A
            town B
            code 1
            node M 100,0
            road 6 name=R label=SR-9 label2=ELM lines=1 marks=3 numbers=1-21/2-20,none,/60-20 towns=1,1,2/1 codes=1 0,0 50,0 M 200,0 200,40 200,100
            road 6 label=BARE 0,300 100,300
            line 6 0,600 100,600)");
        MDB_uline_type line;
        MDB_nrst_linfo_type nearest;
        MDB_nrst_adrs_type address;
        auto& [a, b] = address.side;
        // One call fills the line, the nearest record and the address. `address` stays filled for
        // the checks that follow.
        const auto numbersAt = [&](const scposn_type& position) {
            EXPECT_EQ(Ok, MDB_get_nrst_lines(town, position, line, gcAll, {&nearest, 1}, &address));
            EXPECT_EQ(nearest.feature_ref, line.shape.feature_ref);
            return std::pair(a.number, b.number);
        };
        EXPECT_EQ(std::pair(1, 2), numbersAt(At(-5, 0)));
        // The place is 80 along a stretch of 100. Side A has ten steps of two from 1 to 21, and
        // eight of them give 17. Side B has nine from 2 to 20, and seven give 16.
        EXPECT_EQ(std::pair(17, 16), numbersAt(At(80, 3)));
        EXPECT_EQ("ELM", NameOf(town, b.lbl_id));
        // Having no numbers is no error: the search gives Ok for a stretch without any, for a road
        // without addresses and for a line without a road.
        EXPECT_EQ(std::pair(0, 0), numbersAt(At(150, 3)));
        EXPECT_EQ(std::pair(0, 0), numbersAt(At(50, 290)));
        EXPECT_EQ(std::pair(0, 0), numbersAt(At(50, 590)));
        // Side B falls from 60 to 20 here, so 25 of 100 along is 75 up from the low end: 20 + 2 *
        // 15 = 50.
        EXPECT_EQ(std::pair(0, 50), numbersAt(At(205, 25)));
        EXPECT_EQ(std::tuple(2, 2u, 1u, 1u),
                  std::tuple(+address.node_ndx, a.city_idx, b.city_idx, b.pcode_idx));

        // The next call takes its place from `address`, whose node is still 2 from the last
        // search. At the full length side B reaches the end of its range.
        address.node_dist = address.seg_len;
        EXPECT_EQ(Ok, MDB_extract_nrst_adr(town, town.Link("R"), address));
        EXPECT_EQ(20, b.number);
        // The match leaves the node at 0. One unit of the description is 256 map units, and the
        // expected heading of 2^30 is a quarter turn, which is east.
        const mdb_extract_adr_type match{.lnk_ndx = town.Link("R"), .along = 80 * 256};
        EXPECT_EQ(Ok, mdb_extract_adr(town, line, gcAll, AddressMode_t::Match, match, address));
        EXPECT_EQ(17, a.number);
        EXPECT_NEAR(80 * 256, address.line_posn.lon, 3);
        EXPECT_NEAR(1 << 30, address.heading, 1 << 16);
    }
}

TEST(NearestAddress, NumbersBelongToSomeOfTheNames) {
    // The basic range is that of the second name. The extended one has 30 to 39 on both sides.
    map_writer::Bits_t extended;
    for (const auto& [value, width] : {std::pair{5 << 2 | 5 << 9 | 5 << 15, 20},
                                       {30, 5},  // header
                                       {0b111100, 6},
                                       {0b011, 3},
                                       {0x0E0E, 16},  // all, in format 14
                                       {0b011111, 6},
                                       {10, 5},
                                       {1, 1}}) {  // one range
        extended.LowestFirst(value, width);
    }
    std::string hex;
    // The byte is unsigned, so its upper half is an index from 0 to 15 even above 127.
    for (const unsigned char byte : extended.Bytes()) {
        hex += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    }
    Town_t town("",
                "road 6 name=R label=ELM label2=OAK numbers=1-9/2-8 masks=4002 0,0 100,0\n"
                "road 6 name=X label=ELM label2=OAK numbers=1-9/2-8 masks=4002 extended=" +
                    hex + " 0,9 100,9");
    MDB_uline_type line;
    MDB_nrst_adrs_type address;
    // The request leaves `along` at 0, so a match gives the first number of the range that was
    // chosen.
    const auto sideA = [&](const char* road, AddressMode_t how, std::uint8_t slot) {
        const mdb_extract_adr_type request{.lnk_ndx = town.Link(road), .lbl_slot = slot};
        EXPECT_EQ(Ok, mdb_extract_adr(town, line, gcAll, how, request, address));
        return std::tuple(address.side[0].number, +address.side[0].nmbr_fmt,
                          NameOf(town, address.side[0].lbl_id));
    };
    using Side_t = std::tuple<int, int, std::string>;
    // The numbers of R are for OAK alone, so a match on ELM has none. X serves ELM from its
    // extended range, while OAK keeps the basic one.
    EXPECT_EQ(Side_t(0, 0, "ELM"), sideA("R", AddressMode_t::Match, 0));
    EXPECT_EQ(Side_t(1, 0, "OAK"), sideA("R", AddressMode_t::Match, 1));
    EXPECT_EQ(Side_t(30, 14, "ELM"), sideA("X", AddressMode_t::Match, 0));
    EXPECT_EQ(Side_t(1, 0, "OAK"), sideA("X", AddressMode_t::Match, 1));
    // A nearest address takes the name that its numbers belong to, so here OAK comes without being
    // asked for.
    EXPECT_EQ(Side_t(1, 0, "OAK"), sideA("R", AddressMode_t::Nearest, 0));
}

}  // namespace
}  // namespace unt
