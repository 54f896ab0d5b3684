/*
 * Runs address and crossing searches on small maps written out as text recipes. MadeTile_t and
 * MadeIndex_t turn a recipe into map data, a search reads it, and Shown, Listed or a local lambda
 * boils the results down to one string, so that order, number, side and position are compared at
 * once. The roads lie on round coordinates, which lets an expected position be worked out by hand
 * from a number's place in its range. Tests built on BothFormats run with two tile formats and
 * expect the same answers from both. The last test needs no map and covers text helpers.
 */
#include <gtest/gtest.h>

#include "UNT/index/address/fuzzy.h"
#include "UNT/index/address/link_cache.h"
#include "UNT/index/address/point_addresses.h"
#include "UNT/index/address/point_table.h"
#include "UNT/index/address/product_search.h"
#include "UNT/index/spell/streets.h"
#include "UNT/index/testing.h"
#include "UNT/nearest/address/house_numbers.h"
#include "UNT/road/addresses/street_index.h"

namespace unt {
namespace {

using namespace testing;
using namespace adr_key;
using enum Status_t;

// The key of an exact number when the request gives no point, postal code or place and does not
// ask for the full label. A further bit in an expected key is then one the test provokes on
// purpose.
constexpr std::uint32_t cPlainKey = gcNoPoint | gcNoPostalCode | gcNoPlace | gcOtherLabel;

// In units of 256 semicircles, rounded.
std::string At(const scposn_type& position) {
    // Half a unit is added before the low bits are cut off, so a position a few semicircles short
    // of 700 units still reads 700 and not 699.
    return Described(scposn_type{position.lat + 128, position.lon + 128});
}

// Takes the first entry whose text matches, so a name on several roads gives the label of the
// earliest one. An entry that can't be read is passed over like one with another name. A missing
// name fails the test but does not stop it, and the search then runs with gcNone.
std::uint32_t LabelOf(MadeTile_t& wa, const std::string& name) {
    for (std::uint32_t entry = 0; entry < wa.lnk_loc.cnt; ++entry) {
        NamedLink_t link;
        if (ReadNamedLink(wa, entry, link) == Ok && wa.Label(link.Label()) == name) {
            return link.Label();
        }
    }
    ADD_FAILURE() << "no street " << name;
    return gcNone;
}

std::vector<MDB_ainfo_type> Houses(MadeTile_t& wa, const MDB_dsrd_adr_type& request,
                                   FoundPairs_t* pairs = nullptr) {
    // Four slots are the most a test can see through this helper. A search that finds nothing is
    // still expected to return Ok with its slots empty, which is why the empty ones are dropped
    // here and an empty vector stands for no match.
    std::vector<MDB_ainfo_type> results(4);
    EXPECT_EQ(Ok, MDB_adr_srch(wa, request, results, false, pairs));
    std::erase_if(results, std::mem_fn(&MDB_ainfo_type::IsEmpty));
    return results;
}

// "15A@700,0", with a ~ before a number that is inexact.
std::string Shown(const std::vector<MDB_ainfo_type>& results) {
    std::string shown;
    for (const MDB_ainfo_type& result : results) {
        // The side indexes the literal, so 0 shows as A and 1 as B.
        shown += (shown.empty() ? "" : " ") + std::string(result.IsExact() ? "" : "~") +
                 std::to_string(result.number) + "AB"[result.side] + "@" + At(result.posn);
    }
    return shown;
}

class BothFormats : public ::testing::TestWithParam<std::string> {
protected:
    // The format comes from the test parameter. The line break at the end lets a recipe carry
    // straight on with its first road.
    std::string Tile(const std::string& name = "T", int id = 1) const {
        return "tile " + name + " id=" + std::to_string(id) + " format=" + GetParam() + "\n";
    }
};
INSTANTIATE_TEST_SUITE_P(OfRoads, BothFormats, ::testing::Values("1", "2"));

// A number is placed in proportion to its range. On MAIN ST, 15 is 14/20 of the way from 1 to 21
// and lands at 700 of 1000; 28 on side B is a quarter of the way from 30 down to 22 and lands at
// 200 of 800. A number outside the range goes to the nearest end, as 28 does with 19 on MAIN RD.
// PATH has no numbers, so it answers with 0 at its middle, and it has no town, so asking for one
// leaves nothing.
TEST_P(BothFormats, RankHouseNumbersAndPlaceThem) {
    MadeTile_t wa(Tile() + R"(
        nation LAND
        state NORTH nation=1
        town ALBA state=1
        town BERN nation=1
        town OLDTOWN nation=1
        code 1000
        code 2000
        road 6 label="MAIN\x1fST" numbers=1-21/2-20,23-31/30-22 towns=1,1/2 codes=1,2 marks=2 0,0 400,0 1000,0 1000,800
        road 6 label="MAIN\x1fRD" numbers=11-19/none towns=2 lists=1100 0,2000 800,2000
        road 6 label=PATH 0,3000 100,3000
    )");
    const std::uint32_t main = LabelOf(wa, "MAIN ST");
    const MDB_csc_type alba{1, PlaceKind_t::City}, bern{2, PlaceKind_t::City};
    const struct {
        MDB_dsrd_adr_type request;
        const char* expected;
    } cases[] = {
        {{.nmbr_txt = "15", .lbl_id = main, .full_lbl = true}, "15A@700,0 15A@400,2000"},
        {{.nmbr_txt = "28", .lbl_id = main, .csc_list = {bern}}, "28B@1000,200 ~19A@800,2000"},
        {{.nmbr_txt = "28", .lbl_id = main, .csc_list = {{1, PlaceKind_t::State}}},
         "~27A@1000,400"},
        {{.nmbr_txt = "40", .lbl_id = main, .pcode_idx = 1}, "~21A@1000,0"},
        {{.nmbr_txt = "13", .lbl_id = main, .csc_list = {{3, PlaceKind_t::City}}}, "13A@200,2000"},
        {{.nmbr_txt = "15", .lbl_id = main, .csc_list = {bern}, .pcode_idx = 1}, ""},
        {{.nmbr_txt = "7", .lbl_id = LabelOf(wa, "PATH")}, "~0A@50,3000"},
        {{.nmbr_txt = "7", .lbl_id = LabelOf(wa, "PATH"), .csc_list = {alba}}, ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.expected, Shown(Houses(wa, c.request))) << c.request.nmbr_txt;
    }

    const auto keyOf = [&](const char* number) {
        return Houses(wa, {.nmbr_txt = number, .lbl_id = main}).at(0).skey;
    };
    // The four keys differ only in how well the number fits. The letter in N2 costs a format bit,
    // while an inexact number carries its distance in the low bits: 40 is 9 away from 31, the
    // highest number of the street. The distance stops at 0xFFFFFF, so that a huge number can't
    // spill into the bits above it.
    EXPECT_EQ(cPlainKey, keyOf("2"));
    EXPECT_EQ(cPlainKey | gcOtherFormat, keyOf("N2"));
    EXPECT_EQ(cPlainKey | gcInexact | 9, keyOf("40"));
    EXPECT_EQ(cPlainKey | gcInexact | 0xFFFFFF, keyOf("2000000000"));

    FoundPairs_t pairs{1};
    const auto found =
        Houses(wa, {.nmbr_txt = "15", .lbl_id = main, .csc_list = {alba, bern}}, &pairs);
    // Both towns give a result, yet only one pair is kept for the limit of 1 set above.
    EXPECT_EQ(std::tuple(2u, 1u), std::tuple(found.size(), pairs.pairs.size()));

    // A list of links has one pass, unless the control asks for both.
    MDB_dsrd_adr_type ofLink{.nmbr_txt = "99", .lnk_list = {found[0].lnk_ndx}};
    // 99 lies outside all the ranges, so it can only be answered inexactly, and that answer
    // appears only once the second pass is asked for.
    EXPECT_EQ("", Shown(Houses(wa, ofLink)));
    const AddressCacheControl_t twoPasses;
    ofLink.cache_ctl = &twoPasses;
    EXPECT_NE("", Shown(Houses(wa, ofLink)));
}

TEST_P(BothFormats, WidenASearchInRings) {
    MadeTile_t wa(Tile() +
                  "road 6 label=HIGH numbers=1-9/none 0,0 100,0\nroad 6 label=HIGH "
                  "numbers=1-9/none 2000,0 2100,0");
    Mdb::AddressLinkCache cache({0, 0}, true, std::array{1.0, -1.0, 1e9, 5.0});
    AddressCacheControl_t control{&cache};
    MDB_dsrd_adr_type request{
        .nmbr_txt = "5", .lbl_id = LabelOf(wa, "HIGH"), .cache_ctl = &control};
    // Both roads are called HIGH and have a 5 at their middle, but the first search shows only the
    // one near the centre at 0,0. The other is left to a later ring.
    EXPECT_EQ("5A@50,0", Shown(Houses(wa, request)));

    std::vector<std::uint32_t> maps;
    cache.setSearchIteration(1);  // 2000 units are three miles
    // The links of a ring can't be asked for until the cache is marked as filled. Two flags must
    // agree on that, the cache's own and the one in the control, and the next line sets both.
    EXPECT_EQ(NotFound, MDB_getMapIdsForIteration(&cache, maps));
    cache.setIsCacheFilled(control.filled = true);
    ASSERT_EQ(Ok, MDB_getMapIdsForIteration(&cache, maps));
    Mdb::AddressLinkCache::MapIdCacheInfo ring;
    ASSERT_EQ(Ok, MDB_getDesiredAddressForMap(&cache, maps.at(0), ring));
    // The second search goes by the links the cache kept for this map and gives no label. It must
    // reach the far road without finding the near one again.
    EXPECT_EQ("5A@2050,0",
              Shown(Houses(wa, {.nmbr_txt = "5", .lnk_list = ring.links, .cache_ctl = &control})));
    EXPECT_EQ(2u, cache.getSearchIterationForDistance(2'000'000'000));
}

// The masks give the first segment to the second name only. The extended stream has the odd numbers
// 101 to 109 on side A there, in the format N101.
TEST(HouseSearch, FollowsLabelMasksAndExtendedRanges) {
    MadeTile_t wa(
        "tile T\nroad 6 label=ONE label2=TWO numbers=1-9/none,11-19/none masks=40024001 "
        "extended=1c0e80a420e544 marks=1 0,0 800,0 1600,0");
    // TWO has the first segment, where 5 is halfway from 1 to 9 and lands at 400 of 800. ONE has
    // only the second segment, so the closest it can offer is 11, at that segment's start.
    EXPECT_EQ("5A@400,0", Shown(Houses(wa, {.nmbr_txt = "5", .lbl_id = LabelOf(wa, "TWO")})));
    EXPECT_EQ("~11A@800,0", Shown(Houses(wa, {.nmbr_txt = "5", .lbl_id = LabelOf(wa, "ONE")})));
    // 103 is a quarter of the way from 101 to 109 and lands at 200 of 800. The request says S
    // where the tile says N, which costs the variant bit but does not make the number inexact. The
    // range index of 1 shows that the extended range was used and not the plain one.
    const auto found = Houses(wa, {.nmbr_txt = "S103", .lbl_id = LabelOf(wa, "TWO")});
    ASSERT_EQ("103A@200,0", Shown(found));
    EXPECT_EQ(std::tuple(cPlainKey | gcOtherVariant, 1),
              std::tuple(found[0].skey, found[0].rng_ndx));
    MDB_uline_type line;
    MDB_nrst_adrs_type address;
    // The indexes in a result must be enough to read the same address again from the tile, without
    // another search.
    EXPECT_EQ(Ok, mdb_extract_adr(wa, line, shape_mode::gcAllPoints, AddressMode_t::Match,
                                  {.lnk_ndx = found[0].lnk_ndx,
                                   .along = found[0].along,
                                   .node_ndx = found[0].node_ndx,
                                   .lbl_slot = found[0].lbl_slot,
                                   .rng_ndx = found[0].rng_ndx},
                                  address));
    EXPECT_EQ(103, address.side[found[0].side].number);
}

TEST(PointAddresses, KeepLabelsTrailsAndPositionsInStep) {
    // The same houses are expected with and without the separate house table, so both ways of
    // storing them have to decode alike.
    for (const std::string where : {"", "house-table coding=11"}) {
        SCOPED_TRACE(where);
        MadeTile_t wa("tile T format=2 " + where + R"(
            road 6 label=LANE numbers=1-99/none marks=1,2 0,0 400,0 600,0 1000,0
            house 3 along=10,20,30
            house 12 trail=1 along=35
            house 12 trail=77 variant=2 B along=38
            house 40 segment=2 suffix=BIS english=TWO along=70 ahead=0 left=20
            house 1300 segment=2 variant=4 B along=80,85
            house 60 segment=2 along=90 ahead=-10 direction=128
            road 6 label=ROW 0,500 1000,500
            house 2600 variant=4 count=1000000000 along=50
        )");
        const auto houses = [&](const char* number) {
            // Each house is found by a search and then read again through its indexes. Number and
            // trail must agree in both, and the text is built from the search result while the
            // position comes from the second reading. A slip in counting labels, trails or
            // positions therefore shows up in the string.
            std::string shown;
            for (const MDB_ainfo_type& found :
                 Houses(wa, {.nmbr_txt = number, .lbl_id = LabelOf(wa, "LANE")})) {
                // LANE also has the plain range 1-99, which answers most of these numbers too.
                // Only exact point addresses are of interest here.
                if (!found.IsPointAddress() || !found.IsExact()) {
                    continue;
                }
                MDB_uline_type line;
                MDB_nrst_adrs_type address;
                // For a point address the field along holds the index of the point and is passed
                // as pnt_ndx. For a number from a range the same field is passed on as along.
                EXPECT_EQ(Ok,
                          mdb_extract_adr(wa, line, shape_mode::gcAllPoints, AddressMode_t::Match,
                                          {.lnk_ndx = found.lnk_ndx,
                                           .node_ndx = found.node_ndx,
                                           .pnt_ndx = found.along},
                                          address));
                const MDB_nrst_adr_tag_type& side = address.side[found.side];
                EXPECT_EQ(std::tuple(found.number, found.trail_number),
                          std::tuple(side.number, side.trail_number));
                std::array<char, 20> text;
                MDB_bld_adr_nmbr_str_ex(
                    text, found.number, found.nmbr_fmt, found.trail_number, found.trail_fmt,
                    found.pnt_lbl_id != gcNone ? wa.Label(found.pnt_lbl_id) : "");
                shown += std::string(TextIn(text)) + "@" + At(side.pnt_posn) + " ";
            }
            return shown;
        };
        // A list of positions stands for consecutive houses: 3, 4 and 5 lie at 10, 20 and 30
        // percent of the road, which puts 4 at 200 of 1000.
        EXPECT_EQ("4@200,0 ", houses("4"));
        EXPECT_EQ("12/1@350,0 12/77@380,0 ", houses("12"));
        // A trailing number can be searched for by itself: 77 leads to 12/77.
        EXPECT_EQ("12/77@380,0 ", houses("77"));
        EXPECT_EQ("40TWO@700,20 ", houses("40"));
        // With variant=4 a stored value holds number and letter together, 26 letters to a number.
        // 1300 is 50 times 26 with 0 left over, so it reads 50A, and the next value reads 50B. A
        // letter in the request, in either case, moves its house to the front but keeps the other.
        EXPECT_EQ("50A@800,0 50B@850,0 ", houses("50"));
        EXPECT_EQ("50B@850,0 50A@800,0 ", houses("50b"));
        // With direction=128 the ahead of -10 counts across the road, so the house stays at 900
        // and moves sideways.
        EXPECT_EQ("60@900,-10 ", houses("60"));
        // 2600 is 100 times 26, so the first house is 100A. A count of a thousand million must not
        // keep the search from ending with the four results there is room for.
        EXPECT_EQ(4u, Houses(wa, {.nmbr_txt = "100", .lbl_id = LabelOf(wa, "ROW")}).size());
        // Each table file taken from the host while reading must have been given back by now.
        EXPECT_EQ(0u, wa.host.LentSidFiles());
    }
}

// The point address for 5 must not hide the range around it. The numbers tried are both ends of
// the range, the house itself, its neighbour and one just past the middle. The three ways add a
// point in the middle and turn the road round, since either could upset the choice between range
// and point.
TEST(HouseSearch, FindsExactNumbersBesideAPointAddress) {
    for (const std::string way :
         {"0,0 1000,0", "marks=1 0,0 500,0 1000,0", "marks=1 1000,0 500,0 0,0"}) {
        SCOPED_TRACE(way);
        MadeTile_t wa("tile T format=2\nroad 6 label=LANE numbers=1-99/none " + way +
                      "\nhouse 5 along=10\n");
        for (const int number : {1, 5, 7, 51, 99}) {
            const auto found =
                Houses(wa, {.nmbr_txt = std::to_string(number), .lbl_id = LabelOf(wa, "LANE")});
            ASSERT_FALSE(found.empty());
            EXPECT_EQ(std::pair(number, true), std::pair(found[0].number, found[0].IsExact()));
            EXPECT_EQ(number == 5, found[0].IsPointAddress());
        }
    }
}

TEST(HouseSearch, ReadsASlashAndAHyphenAsTheyAreShown) {
    MadeTile_t wa(R"(tile T format=2
        road 6 label=LANE numbers=1-99/none 0,0 1000,0
        house 12 trail=1 along=10
        house 12 trail=2 along=20
        house 12 trail=3 along=30
        road 6 label=PLAIN numbers=1-99/none 0,500 1000,500
        road 6 label=LONG numbers=1-199/none 0,900 1000,900
        house 1 along=1
        house 103 along=52
    )");
    const auto lane = Houses(wa, {.nmbr_txt = "12/3", .lbl_id = LabelOf(wa, "LANE")});
    // All three houses numbered 12 are still offered, but the one whose trail is 3 comes first.
    ASSERT_GE(lane.size(), 3u);
    EXPECT_EQ(std::pair(12, 3), std::pair(lane[0].number, lane[0].trail_number));
    const auto plain = Houses(wa, {.nmbr_txt = "15-17", .lbl_id = LabelOf(wa, "PLAIN")});
    ASSERT_FALSE(plain.empty());
    // PLAIN has no point addresses, so 15-17 can only be met by its range and counts as an exact
    // 15.
    EXPECT_EQ(std::pair(15, true), std::pair(plain[0].number, plain[0].IsExact()));
    // Read as one hyphenated number, 1-3 would be 103, and LONG has such a house. The first part
    // has to win.
    const auto longer = Houses(wa, {.nmbr_txt = "1-3", .lbl_id = LabelOf(wa, "LONG")});
    ASSERT_FALSE(longer.empty());
    EXPECT_EQ(1, longer[0].number);
}

// The nearest numbers of the other towns are those of point addresses.
TEST(HouseSearch, PutsTheExactNumberFirst) {
    MadeTile_t wa(R"(tile T format=2
        town ALBA
        town BERN
        town CORK
        road 6 label=MAIN numbers=101-199/none towns=1 0,0 1000,0
        house 105 along=10
        road 6 label=MAIN numbers=1-99/none towns=2 0,500 1000,500
        road 6 label=MAIN numbers=201-299/none towns=3 0,900 1000,900
        house 205 along=10
    )");
    const auto found = Houses(wa, {.nmbr_txt = "51", .lbl_id = LabelOf(wa, "MAIN")});
    // Each town gives one result. 101 and 201 are nearer to 51 than the houses 105 and 205, yet
    // the houses are what their towns offer. Neither may come before the exact 51, although that
    // is only a number from a range.
    ASSERT_EQ(3u, found.size());
    EXPECT_EQ(std::tuple(51, 105, 205),
              std::tuple(found[0].number, found[1].number, found[2].number));
}

// One range has the points 1, 3, 5 on side A and 2, 4 on side B. Their steps have 7 bits and are
// 16, 16, 16, -40 and 48, of which 64 are the whole road. The table lists the maps 1 and 9, and the
// keys of the second can't be used.
TEST(PointAddresses, AreReadFromLiteralBytesInTheTileOrInATable) {
    const std::string points = "012701131008802d36364421130f920080202c0600";
    const std::string table =
        "BRELKO SID" +
        Hex("1c000000 0100 00000000000000000000 01 0000000000000000000000 2a000000") +
        Hex("20000000 00000000 01000000 00000000 4e000000 00000000 66000000 18000000 88000000") +
        Hex("01000000 00000000 00000000   09000000 12000000 00000000") +
        Hex("0c000000 03000000 00000000 02000000 ff 00   0c000000 02000000 00000000 02000000") +
        Hex("ffff 2b" + points);
    // In the first case the road holds the points itself; in the other two it holds only a short
    // entry and the points come from P.SID. Map 9 is listed there too, but since its keys can't be
    // used the read must fail and leave number and position at zero.
    for (const auto& [id, stored, expected] :
         {std::tuple<int, std::string, std::string>{1, points, "3@400,0 4@700,0"},
          {1, "0201", "3@400,0 4@700,0"},
          {9, "0201", "0@0,0 0@0,0"}}) {
        SCOPED_TRACE(stored);
        auto files = map_writer::MakeFiles("tile T format=2 coding=11 id=" + std::to_string(id) +
                                           "\nroad 6 label=LANE points=" + stored + " 0,0 800,0");
        files["P.SID"] = table;
        MadeTile_t wa(files);
        NamedLink_t link;
        mdb_uadr_hdr_type header;
        const AddressPointTable_t opened(&wa.host, wa.map_id);
        ASSERT_EQ(Ok, ReadNamedLink(wa, 0, link));
        ASSERT_EQ(Ok, mdb_get_adr_hdr(wa, link, header, nullptr, opened.Get()));
        MDB_uline_type line;
        // Asks for the points nearest to 450. By the steps, side A has its points at 200, 400 and
        // 600, so 3 at 400 wins. On side B the step back of 40 from 48 puts 2 at 8/64, which is
        // 100, and 4 at 56/64, which is 700 and the nearer of the two.
        MDB_nrst_adrs_type address{.line_posn = {0, 450 << 8}};
        EXPECT_EQ(
            id == 1 ? Ok : Failure,
            mdb_extract_point_addr(wa, link, header, line, shape_mode::gcAllPoints, {}, address));
        const auto& [a, b] = address.side;
        EXPECT_EQ(expected, std::to_string(a.number) + "@" + At(a.pnt_posn) + " " +
                                std::to_string(b.number) + "@" + At(b.pnt_posn));
    }
}

// Two labels that differ only in case.
TEST(HouseSearch, TellsFullLabelsApartWhereTheTileSortsByThem) {
    MadeTile_t wa(cSortRecipe + R"(tile T
        road 6 label="MAIN\x1fRD" numbers=1-9/none 0,0 800,0
        road 6 label="MAIN\x1fST" numbers=1-9/none 0,100 800,100
        road 6 label="MAIN\x1fSt" numbers=1-9/none 0,200 800,200)");
    const MDB_dsrd_adr_type request{
        .nmbr_txt = "5", .lbl_id = LabelOf(wa, "MAIN St"), .full_lbl = true};
    // Case counts at first, so only St matches in full and comes before RD and ST. With the flag
    // set below, ST and St are equal and keep the order of the tile, and RD falls behind both.
    EXPECT_EQ("5A@400,200 5A@400,0 5A@400,100", Shown(Houses(wa, request)));
    wa.lbl_ex_flags = 1;
    EXPECT_EQ("5A@400,100 5A@400,200 5A@400,0", Shown(Houses(wa, request)));
    std::array<MDB_ainfo_type, 3> results;
    // With this argument true, the road that does not match the full label is left out instead of
    // being ranked last.
    EXPECT_EQ(Ok, MDB_adr_srch(wa, request, results, true));
    EXPECT_TRUE(!results[1].IsEmpty() && results[2].IsEmpty());
}

TEST_P(BothFormats, FindWhereTwoStreetsMeet) {
    MadeTile_t wa(Tile() + R"(
        town ALBA
        town BERN
        road 6 label=MAIN label2=ROUTE towns=1,2/1 one-way 0,0 100,0 200,0 300,0
        road 6 label=LOOP towns=1/2 100,0 150,50 200,0
        road 6 label=BRIDGE 250,-50 250,50
    )");
    const auto crossings = [&](MDB_dsrd_int_type request, const char* other) {
        request.lbl_id1 = LabelOf(wa, "MAIN");
        request.lbl_id2 = LabelOf(wa, other);
        std::array<MDB_iinfo_type, 3> results;
        EXPECT_EQ(Ok, MDB_intrsctn_srch(wa, request, results));
        std::string shown;
        for (const MDB_iinfo_type& found : results) {
            shown += found.IsEmpty()
                         ? ""
                         : At(found.posn) + " key " + std::to_string(found.skey) + " city " +
                               std::to_string(found.city_idx) + " dir " +
                               std::to_string(found.dir1) + "," + std::to_string(found.dir2) + ";";
        }
        return shown;
    };
    // The key of 7 adds up three marks: no place was asked for, and neither label was asked for
    // exactly. Naming a town and an exact first label takes away two of them and leaves 1. The
    // directions differ because MAIN is one-way and LOOP is not.
    EXPECT_EQ("100,0 key 7 city 1 dir 4,10;200,0 key 7 city 2 dir 4,10;", crossings({}, "LOOP"));
    EXPECT_EQ("100,0 key 1 city 2 dir 4,10;200,0 key 1 city 2 dir 4,10;",
              crossings({.csc_list = {{2, PlaceKind_t::City}}, .exact1 = true}, "LOOP"));
    // ROUTE is a second name of the same road, so its shared points are no crossings. BRIDGE
    // passes over MAIN at 250, where neither road has a point, and is found only if the request
    // allows crossings between points.
    EXPECT_EQ("", crossings({}, "ROUTE"));
    EXPECT_EQ("", crossings({}, "BRIDGE"));
    EXPECT_EQ("250,0 key 7 city 2 dir 4,10;", crossings({.between_points = true}, "BRIDGE"));
}

TEST_P(BothFormats, FindCrossingsWithACacheOfAnySize) {
    MadeTile_t wa(Tile() + R"(
        road 6 label=MAIN 0,0 100,0
        road 6 label=MAIN 200,0 300,0
        road 6 label=MAIN 400,0 500,0
        road 6 label=SIDE 100,0 100,50
        road 6 label=SIDE 300,0 300,50
        road 6 label=SIDE 500,0 500,50
    )");
    // Both streets have three links, so the sizes stand for no cache, one that is too small, one
    // that fits and one with room to spare.
    for (const std::size_t size : {0, 1, 3, 9}) {
        SCOPED_TRACE(size);
        // What an earlier search left in it does not count.
        std::vector<CachedLink_t> cache(size, {true, MDB_invalid_bbox});
        std::array<MDB_iinfo_type, 4> results;
        ASSERT_EQ(
            Ok, MDB_intrsctn_srch(wa, {LabelOf(wa, "MAIN"), LabelOf(wa, "SIDE")}, results, cache));
        // Three crossings in four slots leave one empty. If the old entries with their invalid
        // boxes were believed, links would be skipped and more slots would stay empty.
        EXPECT_EQ(1, std::ranges::count_if(results, &MDB_iinfo_type::IsEmpty));
    }
}

TEST(PointAddresses, TakeTheFirstReadingThatSuitsThem) {
    const std::uint8_t plainPoint = NumberCode(NumberKind_t::Point, point_number::gcPlain);
    const mdb_adr_fmt_nmbr_type ways[] = {
        {NumberCode(NumberKind_t::Hyphenated), 1203}, {plainPoint, 0}, {0, 12}, {plainPoint, 3}};
    // The text 12-03 can be read as 1203 or as 12 followed by 3. For a plain point the hyphenated
    // reading does not fit and the 0 does not count as a number, so 12 is the first that suits. A
    // kind of point that no reading fits gets no number at all.
    EXPECT_EQ(12, mdb_get_best_adr_num_to_match_with_point_adr(plainPoint, ways));
    EXPECT_EQ(1203, mdb_get_best_adr_num_to_match_with_point_adr(ways[0].code, ways));
    EXPECT_FALSE(
        mdb_get_best_adr_num_to_match_with_point_adr(NumberCode(NumberKind_t::Point, 7), ways));
}

// MAIN lies in three maps and two countries. In the last map the city is only a postal code.
class Product : public BothFormats {
protected:
    // The form sets how the index is stored and must not change an answer. The zone joins EAST and
    // WEST, the nations of the first two maps, and leaves out FAR.
    std::string Recipe(const std::string& form) const {
        return cSortRecipe + Tile("A", 10) + R"(
            nation EAST
            state NORTH nation=1
            town ALBA state=1
            code 1000
            finder A B code=1 state=1 labelled=1 300,20 300,200
            road 6 label=MAIN numbers=1-21/none towns=1 codes=1 0,0 1000,0
        )" + Tile("B", 20) +
               R"(
            nation WEST
            state SOUTH nation=1
            town BERN state=1
            road 6 label=MAIN numbers=1-41/none towns=1 0,0 500,0 1000,0
            road 6 label=SIDE towns=1 500,0 500,100
        )" + Tile("C", 30) +
               R"(
            nation FAR
            state DEEP nation=1
            town CORK state=1 postal=2
            code 3000
            code 3001
            road 6 label="MAIN\x1fST" numbers=1-9/11-19 towns=1 codes=1/2 0,0 1000,0
            index I )" +
               form + "\nzone ZONE EAST WEST";
    }

    // The place is needed twice, for finding the first record and for filtering those that follow.
    // The limit of 3 is just enough for MAIN in all three maps.
    static StreetMatches_t Matches(MadeIndex_t& index, const std::string& name,
                                   MDB_csc_type place = {}) {
        MDB_mdr_street_sws_type street;
        street.txt_elem_cnt = name.size();
        street.loc = place;
        StreetMatches_t matches;
        EXPECT_EQ(Ok, MDB_mdr_splfnd_nrst_street(index, name, street));
        EXPECT_EQ(
            Ok, MDB_mdr_get_street_mtch_list(index, street.rec_idx, {.place = place}, 3, matches));
        return matches;
    }

    static std::string Listed(std::span<const MDB_mdr_ainfo_type> results) {
        std::string shown;
        for (const MDB_mdr_ainfo_type& result : results) {
            // A map number of 0 marks an empty slot, so the numbers of maps start at 1.
            shown += result.map_rnum != 0
                         ? std::to_string(result.map_rnum) + ":" + Shown({result.ainfo}) + " "
                         : "";
        }
        return shown;
    }

    std::array<MDB_mdr_ainfo_type, 5> mResults;
};
INSTANTIATE_TEST_SUITE_P(OfRoads, Product, ::testing::Values("1", "2"));

TEST_P(Product, RanksTheAddressesOfItsMaps) {
    for (const char* form :
         {"groups accelerator=2", "labels=tiles lists=regions", "groups lists=blocks"}) {
        SCOPED_TRACE(form);
        MadeIndex_t index(Recipe(form));
        const auto addresses = [&](MDB_csc_type place, std::uint32_t code = gcNone) {
            EXPECT_EQ(Ok, MDB_mdr_adr_srch(index, Matches(index, "MAIN", place), "11", place, code,
                                           mResults));
            return Listed(mResults);
        };
        // In map 2, 11 is a quarter of the way from 1 to 41 and lands at 125, because the range
        // ends at 500, where SIDE begins. As mResults is shared by all these searches, the shorter
        // lists below also show that old results are cleared.
        EXPECT_EQ("2:11A@125,0 1:11A@500,0 3:11B@0,0 ", addresses({}));
        EXPECT_EQ("2:11A@125,0 ", addresses({2, PlaceKind_t::City}));
        EXPECT_EQ("3:11B@0,0 ", addresses({3, PlaceKind_t::City}));
        // Places are numbered across the whole index in order of name: DEEP, NORTH, SOUTH. State 2
        // is therefore NORTH in map 1, not the state of map 2.
        EXPECT_EQ("1:11A@500,0 ", addresses({2, PlaceKind_t::State}));
        EXPECT_EQ("2:11A@125,0 1:11A@500,0 ", addresses({4, PlaceKind_t::Country}));
        // Code 2 of the index is 3000, which only side A of the road in map 3 has. The exact 11 is
        // on side B under 3001, so the nearest number on side A, 9, is given instead.
        EXPECT_EQ("3:~9A@1000,0 ", addresses({}, 2));

        EXPECT_EQ(Ok, MDB_mdr_pcode_fndr_adr_srch(index, "3", 1, mResults));
        EXPECT_EQ("1:3A@100,0 ", Listed(mResults));
        EXPECT_EQ(NotFound, MDB_mdr_pcode_fndr_adr_srch(index, "3", 2, mResults));

        std::array<MDB_mdr_iinfo_type, 2> crossings;
        EXPECT_EQ(Ok, MDB_mdr_intrsctn_srch(index, Matches(index, "MAIN"), Matches(index, "SIDE"),
                                            {}, gcNone, crossings));
        EXPECT_EQ(
            std::tuple(2u, "500,0", 0u),
            std::tuple(crossings[0].map_rnum, At(crossings[0].iinfo.posn), crossings[1].map_rnum));
    }
}

TEST_P(Product, APostalCodeLeadsToItsOwnStreetAmongThoseThatSortAlike) {
    const auto tile = [&](const std::string& name, int id, const std::string& road) {
        return Tile(name, id) + "\nstate NORTH\ntown ALBA state=1\ncode 1000\nfinder " + name +
               " code=1 state=1 labelled=1 300,20\nroad 6 label=" + road +
               " numbers=1-21/none towns=1 codes=1 0,0 1000,0\n";
    };
    MadeIndex_t index(cSortRecipe + tile("A", 10, "MAIN") + tile("B", 20, "Main") +
                      "index I groups");
    // MAIN and Main sort alike, so the sort order can't tell which street a finder means. Each
    // finder has to end up in its own map.
    for (const std::uint32_t finder : {1, 2}) {
        EXPECT_EQ(Ok, MDB_mdr_pcode_fndr_adr_srch(index, "3", finder, mResults));
        EXPECT_EQ(std::to_string(finder) + ":3A@100,0 ", Listed(mResults));
    }
}

TEST_P(Product, ListsACrossingOnTheBorderOnceAndThoseBehindIt) {
    MadeIndex_t index(cSortRecipe + Tile("A", 10) + R"(
            road 6 label=MAIN 0,0 500,0
            road 6 label=SIDE 500,0 500,100
        )" + Tile("B", 20) +
                      R"(
            road 6 label=MAIN 500,0 900,0
            road 6 label=SIDE 500,0 500,100
            road 6 label=SIDE 900,0 900,100
            index I)");
    std::array<MDB_mdr_iinfo_type, 4> crossings;
    ASSERT_EQ(Ok, MDB_mdr_intrsctn_srch(index, Matches(index, "MAIN"), Matches(index, "SIDE"), {},
                                        gcNone, crossings));
    std::string shown;
    for (const MDB_mdr_iinfo_type& crossing : crossings) {
        shown += std::to_string(crossing.map_rnum) + ":" + At(crossing.iinfo.posn) + " ";
    }
    // Both maps hold the crossing at 500. It is kept for map 1 only, and the repeat must not stop
    // the search from going on to the one at 900.
    EXPECT_EQ("1:500,0 2:900,0 0:0,0 0:0,0 ", shown);
}

TEST_P(Product, KeepsWhatItHasWhenItIsFullOrCancelled) {
    MadeIndex_t index(Recipe(""));
    StreetMatches_t matches;
    // A full list is reported as Full, but the two matches that fitted stay usable.
    EXPECT_EQ(Full, MDB_mdr_get_street_mtch_list(index, 1, {}, 2, matches));
    EXPECT_EQ(2u, matches.size());

    matches = Matches(index, "MAIN");
    std::vector<int> reports;
    MDB_mdr_set_srch_prg_cb(
        index,
        [](std::uint8_t, std::uint8_t percent, void* data) {
            static_cast<std::vector<int>*>(data)->push_back(percent);
            return percent < 50;
        },
        &reports);
    EXPECT_EQ(Cancelled, MDB_mdr_adr_srch(index, matches, "11", {}, gcNone, mResults));
    // Three maps give steps of a third. 33 lets the search go on, 67 makes the callback return
    // false, and what map 1 had given by then stays in the results.
    EXPECT_EQ((std::vector{33, 67}), reports);
    EXPECT_EQ("1:11A@500,0 ", Listed(mResults));
}

TEST(Fuzzy, MeasuresAndFindsMisspeltNames) {
    EXPECT_EQ(3u, mdb_fzy_get_edit_distance("kitten", false, "sitting", false, 5));
    // The real distance is 2, but counting stops once the limit is passed, so the answer is the
    // limit plus one.
    EXPECT_EQ(1u, mdb_fzy_get_edit_distance("abc", false, "abcde", false, 0));
    // The flag after a text makes the comparison pass over its spaces and punctuation.
    EXPECT_EQ(0u, mdb_fzy_get_edit_distance("St. Mary's-Rd", true, "StMarysRd", false, 2));
    // Only the first 255 characters are compared, so the longer text counts as equal.
    EXPECT_EQ(0u, mdb_fzy_get_edit_distance(std::string(255, 'a'), false, std::string(400, 'a'),
                                            false, 2));

    EXPECT_EQ((FuzzyMatch_t{4, 0}), mdb_fzy_grep("old main st", "main", 0));
    EXPECT_EQ((FuzzyMatch_t{4, 1}), mdb_fzy_grep("old mein st", "main", 1));
    EXPECT_EQ((FuzzyMatch_t{0, 1}), mdb_fzy_grep("ain st", "main", 1));
    // Two swapped letters cost more than one error. Further down, the pattern may have at most 31
    // characters: one of 32 is not found even in a text that contains it.
    EXPECT_FALSE(mdb_fzy_grep("old mien st", "main", 1));
    EXPECT_TRUE(mdb_fzy_grep(std::string(40, 'a'), std::string(31, 'a'), 0));
    EXPECT_FALSE(mdb_fzy_grep(std::string(40, 'a'), std::string(32, 'a'), 0));

    EXPECT_EQ((std::vector<std::string_view>{"1", "Main", "St"}),
              mdb_fzy_tokenize_string(" 1,; Main St"));
    EXPECT_EQ(std::tuple("a b", ""),
              std::tuple(mdb_fzy_trim_string("  a b "), mdb_fzy_trim_string("  ")));

    // The literal is split because a hex escape takes in every hex digit after it. Written in one
    // piece, 66 and E would become part of the control bytes.
    std::string label =
        "\x02"
        "66\x1F"
        "E";
    mdb_lbl2sortkey(label);
    // The leading 2 moves to the end and becomes U, the second shield letter, and the separator
    // becomes a space.
    EXPECT_EQ("66 EU", label);
}

}  // namespace
}  // namespace unt
