/*
 * Tests the readers of Japanese addresses and of the survey grid on two kinds of made index.
 * Recipes in text describe records by their meaning and serve to test searches and the walk from
 * parents to children. Literal bytes fix the packed layout, so that a wrong width or order of
 * fields shows in the values.
 */
#include <gtest/gtest.h>

#include "UNT/index/special/japanese_addresses.h"
#include "UNT/index/special/survey_grid.h"
#include "UNT/index/testing.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;

TEST(SurveyGrid, LeadsFromAStateDownToItsAreas) {
    const MadeIndex_t index(std::string(R"(
        tile T
        point 4 0,0
        index I
        survey IOWA code=19 area=7
        township 81 direction=1
        range 6 half kind=2
        section 1
        tract area=5 -20,10 30,40
        section 36
        tract 0,0 1,1
        tract area=4000 1,1 2,2
        township 82
        range 7
        section 2
    )"));
    RecordRun_t townships, ranges, sections, objects;
    ASSERT_EQ(Ok, MDB_mdr_get_pls_state_range(index, 1, townships));
    ASSERT_EQ(Ok, MDB_mdr_get_pls_township_range(index, 1, ranges));
    ASSERT_EQ(Ok, MDB_mdr_get_pls_range_range(index, 1, sections));
    ASSERT_EQ(Ok, MDB_mdr_get_pls_section_range(index, 1, objects));
    using Run_t = RecordRun_t;
    // Runs are first record and count. The state has townships 81 and 82, the first of them only
    // range 6, that range sections 1 and 36, and section 1 a single tract.
    EXPECT_EQ(std::tuple(Run_t{1, 2}, Run_t{1, 1}, Run_t{1, 2}, Run_t{1, 1}),
              std::tuple(townships, ranges, sections, objects));
    MDB_mdr_pls_urange_type range;
    ASSERT_EQ(Ok, MDB_mdr_get_pls_range(index, 1, range));
    EXPECT_EQ(std::tuple(6u, 2, 1), std::tuple(range.number, range.kind, range.half));
    MDB_mdr_pls_uobj_type object;
    ASSERT_EQ(Ok, MDB_mdr_get_pls_obj(index, 1, object));
    EXPECT_EQ(std::tuple(5u, "-20,10", "30,40"),
              std::tuple(object.area_id, Described(object.bbox.SW()), Described(object.bbox.NE())));
    // The recipe makes three tracts, so 4 is the first number that does not exist.
    EXPECT_EQ(Failure, MDB_mdr_get_pls_obj(index, 4, object));
}

// A block that tells of two tables only. Every reference has one bit, and so has an area.
TEST(SurveyGrid, HasPackedRecords) {
    LiteralIndex_t file;
    const std::size_t at = file.bytes.size();
    // Bits are taken from the lowest up. 0x0393 holds 19 in seven bits and then three ones, ten
    // bits in all; 0x128D holds 1, 2 and 81 in one, two and nine bits and then a one, thirteen in
    // all.
    file.bytes += Hex("9303 8d12");
    file.Table(660, Hex("1e00") + Stored(at, 4) + Hex("01000000 0a00 00000000") +
                        Stored(at + 2, 4) + Hex("01000000 0d00 00000000"));
    const MadeIndex_t index(file.Files());
    MDB_mdr_pls_ustate_type state;
    ASSERT_EQ(Ok, MDB_mdr_get_pls_state(index, 1, state));
    EXPECT_EQ(std::tuple(gcNone, 19u, 1u, 1u, 1u),
              std::tuple(state.mdr_lbl, state.pls_code, state.map_rnum, state.area_id,
                         state.first_twnshp));
    MDB_mdr_pls_utownship_type township;
    ASSERT_EQ(Ok, MDB_mdr_get_pls_township(index, 1, township));
    EXPECT_EQ(std::tuple(1, 2, 81, 1u),
              std::tuple(township.dir, township.kind, township.number, township.first_range));
}

TEST(JapaneseAddresses, AreFoundInNaturalOrderAndFiltered) {
    MadeIndex_t index(cSortRecipe + R"(
        tile T
        point 4 0,0
        address 2 pois=0x20005,0x30001 3,-4
        address 007 type=0x10
        address 10
        address 10A type=0x20 code=5 link=3
        address B type=0x20 code=6 link=99
        index I natural
    )");
    MDB_mdr_japan_addr_sws_type search;
    ASSERT_EQ(Ok, MDB_mdr_init_japan_addr_sws(index, search));
    search.lvl = 1;
    search.range = {1, 5};
    const auto nearest = [&](const char* key) {
        search.key = key;
        return MDB_mdr_find_nrst_japan_addr(search) == Ok ? search.cur : 0;
    };
    // Finds "007", whose type has the skipped flag. The step back from record 3 below passes over
    // it to record 1.
    EXPECT_EQ(2u, nearest("7"));
    EXPECT_EQ(3u, nearest("10"));
    // "10" and also "10A", though the filter would refuse the latter.
    EXPECT_EQ(2u, search.mtch_cnt);
    EXPECT_EQ(Ok, MDB_mdr_find_prev_japan_addr(search));
    EXPECT_EQ(1u, search.cur);
    // Record 5 is refused, nothing follows it, and going back refuses 4 as well, which leaves 3.
    EXPECT_EQ(3u, nearest("b"));  // no housing area is accepted
    search.ha_fltr = true;
    // Record 4 is accepted now and gives way to its link, 3.
    EXPECT_EQ(3u, nearest("10a"));
    EXPECT_EQ(5u, nearest("b"));  // its link leaves the range
    search.ha_types = {6};
    // Record 4 has code 5 and is refused, so the search moves ahead to record 5.
    EXPECT_EQ(5u, nearest("10a"));
    // Only record 4 is left and it is refused, with no neighbour on either side.
    search.range = {4, 1};
    EXPECT_EQ(0u, nearest("10a"));

    MDB_mdr_japan_addr_type address;
    ASSERT_EQ(Ok, MDB_mdr_get_japan_addr_rec(search, 1, 1, address));
    EXPECT_EQ("3,-4", Described(scposn_type{address.lat, address.lon}));
    std::uint32_t feature = 0;
    EXPECT_EQ(Ok, MDB_mdr_get_japan_addr_to_poi_id(search, address.poi_ofs, 2, feature));
    EXPECT_EQ(0x30001u, feature);
    EXPECT_EQ(NotFound, MDB_mdr_get_japan_addr_to_poi_id(search, address.poi_ofs, 3, feature));
    EXPECT_EQ(NotFound, MDB_mdr_get_japan_addr_rec(search, 1, 2, address));

    // Needs no open sort table, as only digits are compared before the key ends. The order starts
    // at 1 to show that it is written.
    MDB_srt_wa_tag_type utf8;
    utf8.code_page = gcCodePageUtf8;
    int order = 1;
    EXPECT_EQ(Ok, japan_addr_compare_natural(utf8, "０７", "7-1", order));
    EXPECT_EQ(0, order);
}

// Thirteen levels alike, with one record: two labels of 3 bits, of which the first is none, and a
// type of 10 bits.
TEST(JapaneseAddresses, HavePackedRecordsAndLanguages) {
    // The top bit of the last word decides about the gap in types: clear, 0x201 is read as 0x2001;
    // set, it stays. The low bits are 1 in both, which makes the second language the default.
    for (const auto& [lastWord, type] : {std::pair{"01000000", 0x2001u}, {"01000080", 0x201u}}) {
        LiteralIndex_t file;
        std::string levels;
        // Records of 16 bytes lack the fifth word, so there are no bits for points of interest and
        // their offset is gcNone.
        while (levels.size() < 13 * 16) {
            levels += Stored(file.bytes.size(), 4) + Hex("02000000 10000000 c00000ca");
        }
        // 0x806F from the lowest bit up: 7, which is none, then 5, then 0x201.
        file.bytes += Hex("6f80");
        file.Table(600, levels, Hex("10000000 00000000"));
        file.Put(772, Stored(file.bytes.size(), 4) + Hex("0c00 0200") + Hex(lastWord));
        file.bytes += Hex("04000000 0a000000 0b000000   09000000 0c000000 0d000000");
        MadeIndex_t index(file.Files());
        MDB_mdr_japan_addr_sws_type search;
        ASSERT_EQ(Ok, MDB_mdr_init_japan_addr_sws(index, search));
        // The thirteenth level is left out.
        EXPECT_EQ(12u, search.levels.size());
        MDB_mdr_japan_addr_type address;
        ASSERT_EQ(Ok, MDB_mdr_get_japan_addr_rec(search, 1, 12, address));
        EXPECT_EQ(
            std::tuple(gcNone, 5u, type, gcNone),
            std::tuple(address.lbl_ref2, address.lbl_ref1, address.addr_type, address.poi_ofs));
        JapaneseLanguage_t english, other;
        EXPECT_EQ(Ok, MDB_mdr_init_japan_addr_multi_language(index, 4, english));
        EXPECT_EQ(Ok, MDB_mdr_init_japan_addr_multi_language(index, 5, other));
        // Code 4 is the first record. Code 5 is not there, so the second record stands in with 13.
        EXPECT_EQ(std::tuple(11u, 13u), std::tuple(english.value_b, other.value_b));
    }
}

}  // namespace
}  // namespace unt
