/*
 * Checks what the getters for places, finder records and prefectures answer on tiles small enough
 * to work out each expected value by hand. Three tests lay out tables as bytes and open the tile
 * only once it is filled; the test of names has its tile made from a text. What one getter
 * answers, such as a country's `ref`, is then handed to the next, so the tests also cover how the
 * tables refer to each other.
 */
#include "UNT/index/places/places.h"

#include <gtest/gtest.h>

#include "UNT/core/text/encoding.h"
#include "UNT/index/places/japanese_places.h"
#include "UNT/index/places/postal_finder.h"
#include "UNT/index/testing.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/testing.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;

// Returns the record after a failed call too, because the check of city 2 looks at what a Failure
// leaves in it.
mdb_csc_rec_type Place(const MDB_work_area_type& wa, PlaceKind_t kind, std::uint32_t number,
                       Status_t expected = Ok) {
    mdb_csc_rec_type record{.csc_rnum = number, .csc_kind = kind};
    EXPECT_EQ(expected, mdb_csc_get_rec(wa, record));
    return record;
}

TEST(Places, ReadsRecordsWithEveryOptionalField) {
    Tile_t tile;
    tile.lbl.Table(31, Hex("341240 85 03   351280 04 00"), Hex("0500 03000000"));
    tile.lbl.Table(45, Hex("0200 7856c0 07"), Hex("0600 01000000"));
    tile.lbl.Table(59, Hex("0a0300 0180 42a1 01   0a0300 0280 0010 00"), Hex("0800 03000000"));
    tile.lbl.Table(410, Hex("0000 01 250100 a4 4640 e0ea5f34"), Hex("04000000"));
    tile.lbl.Table(528, Hex("abcdef"), Hex("0300 00000000"));
    const OpenTile_t wa(tile);

    // Number 0x4001 has to reach the first of two records, so the bit 0x4000 must not count as
    // part of the record number.
    const mdb_csc_rec_type country = Place(wa, PlaceKind_t::Country, 0x4001);
    EXPECT_EQ(
        std::tuple(0x1234u, Chain_t::First, 5, 2, 2u),
        std::tuple(country.lbl_id, country.chain, country.lang, country.name_hi, country.ref));
    EXPECT_EQ(gcNone, Place(wa, PlaceKind_t::Country, 2).ref);
    const mdb_csc_rec_type state = Place(wa, PlaceKind_t::State, 1);
    EXPECT_EQ(std::tuple(2u, 0x5678u, Chain_t::Last, 7),
              std::tuple(state.ref, state.lbl_id, state.chain, state.lang));
    const mdb_csc_rec_type city = Place(wa, PlaceKind_t::City, 1);
    EXPECT_EQ(
        std::tuple(0x0003810Au, gcNone, 1u, 2, Chain_t::Inside, 1u),
        std::tuple(city.ref, city.lbl_id, city.city_flags, city.lang, city.chain, city.iso_ref));
    EXPECT_EQ(0x0003000Au, Place(wa, PlaceKind_t::City, 2, Failure).ref);  // an index of 13 bits
    // A number behind the last record is NotFound, but the kind None is a Failure even with number
    // 1.
    Place(wa, PlaceKind_t::City, 3, NotFound);
    Place(wa, PlaceKind_t::None, 1, Failure);

    MDB_cntry_info_type info;
    ASSERT_EQ(Ok, MDB_csc_get_cntry_info(wa, country.ref, info));
    EXPECT_EQ(std::tuple(5, 0x12u, 1, 0x235, true, 0x57, 0xF, 0x22F),
              std::tuple(info.ci_a, info.ci_lbl, info.ci_b, info.ci_c, info.ci_has_ext,
                         info.ci_ext1, info.ci_ext2, info.ci_num));
    EXPECT_EQ(NotFound, MDB_csc_get_cntry_info(wa, gcNone, info));
    MDB_region_iso_code_rec_type code;
    ASSERT_EQ(Ok, MDB_csc_get_region_iso_code(wa, city.iso_ref, code));
    EXPECT_EQ(std::tuple(0xCDAB, 0xEF), std::tuple(code.low, code.high));
    // Unlike a city number that is too high, a reference behind the only ISO code is a Failure.
    EXPECT_EQ(Failure, MDB_csc_get_region_iso_code(wa, 2, code));
}

TEST(Places, NamesACityWithItsStateAndCountryInALanguage) {
    MadeTile_t wa(R"(
        tile T
        point 4 indexed label=GENF 5,5
        nation SUISSE language=1
        nation SCHWEIZ alias language=2
        nation SWITZERLAND alias language=4
        state VALAIS nation=1 language=1
        state WALLIS alias nation=1 language=2
        town SION state=1 language=1
        town SITTEN alias state=1 language=2
        town - nation=1 point=0x10001 language=2
    )");
    const auto named = [&](std::uint32_t number, bool inUserLanguage) {
        MDB_ucity_type city{.city_ndx = number};
        EXPECT_EQ(Ok, MDB_get_city_info(wa, city, inUserLanguage));
        return wa.Label(city.city_lbl) + "/" + wa.Label(city.state_lbl) + "/" +
               wa.Label(city.cntry_lbl);
    };
    // Without the user's language the record's own decides: SITTEN has language 2, and so have
    // WALLIS and SCHWEIZ.
    EXPECT_EQ("SITTEN/WALLIS/SCHWEIZ", named(2, false));
    // SWITZERLAND is the name in language 4, which city and state lack, so these two go back to
    // the first names of their chains although record 2 was asked for.
    EXPECT_EQ("SION/VALAIS/SWITZERLAND", named(2, true));
    // Town 3 has neither label nor state: the point it refers to lends its name, the state stays
    // empty, and language 2 picks SCHWEIZ.
    EXPECT_EQ("GENF//SCHWEIZ", named(3, false));

    std::uint32_t country = 0, state = 0;
    // No language is matched here: state 2 refers to nation 1, so the answer mixes WALLIS with
    // SUISSE.
    EXPECT_EQ(Ok, mdb_get_st_cntry(wa, 2, country, state));
    EXPECT_EQ("WALLIS SUISSE", wa.Label(state) + " " + wa.Label(country));
    // There are only three nations, and the labels from the call before must not survive the
    // NotFound.
    EXPECT_EQ(NotFound, mdb_get_st_cntry(wa, gcRegionIsCountry | 4, country, state));
    EXPECT_EQ(std::tuple(gcNone, 0u), std::tuple(country, state));

    bool isMatch = false;
    // Town 1 refers to its state alone, so nation 1 is found only by way of VALAIS.
    EXPECT_EQ(Ok, mdb_city_has_csc(wa, 1, {1, PlaceKind_t::Country}, isMatch));
    EXPECT_TRUE(isMatch);
    // `isMatch` is still true from the call before, so a city without a state must clear it and
    // yet answer Ok.
    EXPECT_EQ(Ok, mdb_city_has_csc(wa, 3, {1, PlaceKind_t::State}, isMatch));
    EXPECT_FALSE(isMatch);
}

// The codes 00, 01, 10 and 11 stand for 0, 1, 2 and 5. The record has a label, two sub-entries and
// postal code 2; the suffixes A and B; 1,-2; longitudes that fall; then the steps 5 and -2.
TEST(PostalFinder, ReadsARecordHighestBitFirstAndNotBeyondItsSection) {
    // The record begins at byte 1 and takes nine bytes. A stored size of 10 just holds it, while 9
    // cuts off the byte with the signs and steps.
    for (const auto& [size, status] : {std::pair{11, Ok}, {10, Failure}}) {
        Tile_t tile;
        tile.rgn.Table(113, Hex("19 00020108 09 000200 00010205"));
        tile.lbl.Table(21, std::string("\0N1\0", 4), Hex("0009"));
        tile.lbl.Table(114, Hex("000000 010000"), Hex("0300"));
        tile.lbl.Table(334, Hex("ff   b0 42 000001 fffffe dd 00"), Hex("08000000"));
        tile.lbl.Put(338, Stored(size - 1, 4));
        OpenTile_t wa(tile);
        FinderEntry_t entry;
        std::array<char, 8> name;
        ASSERT_EQ(status, MDB_get_pcode_fndr_info(wa, 1, 1, entry, name, lbl_option::gcRaw));
        if (status == Ok) {
            // Sub-entry 1 takes the second suffix and one step on each axis: 1 - 5 = -4 and -2 - 2
            // = -4.
            EXPECT_EQ(
                std::tuple("N1B", "-4,-4", 2u, true),
                std::tuple(TextIn(name), Described(entry.posn), entry.pcode_ndx, entry.has_label));
            EXPECT_EQ(Failure, MDB_get_pcode_fndr_info(wa, 1, 2, entry));
        }
    }
}

// The second prefecture is an alias of the first. Its five cities have the sort keys 4, 0, 1, 3, 2.
TEST(JapanesePlaces, ShareChildrenAndRankThem) {
    Tile_t tile;
    tile.lbl.Table(236, Hex("110000 01 01   220080 01 00   330000 06 03"), Hex("0500 0a000000"));
    tile.lbl.Table(250, std::string(6 * 4, '\0'), Hex("0400 02000000"));
    tile.lbl.Table(346, Hex("ff 4426 00"));
    const OpenTile_t wa(tile);
    MDB_unpacked_prefecture_type prefecture;
    ASSERT_EQ(Ok, MDB_get_prefecture_rec(wa, 2, prefecture));
    // The alias keeps its own label 0x22 but takes its children from the first prefecture: cities
    // 1 to 5, as the third begins with city 6.
    EXPECT_EQ(std::tuple(0x22u, gcNone, RecordRun_t{1, 5}, 2u),
              std::tuple(prefecture.disp_lbl, prefecture.srch_lbl, prefecture.children,
                         prefecture.skey_len));
    std::string cities;
    // A key is looked up by rank and counts from the prefecture's first city: rank 0 has key 4,
    // which is city 1 + 4 = 5. Rank 5 has no city and ends the loop.
    for (std::uint32_t rank = 0, city = 0;
         MDB_get_pref_city_id_by_skey(wa, prefecture, rank, city) == Ok; ++rank) {
        cities += std::to_string(city);
    }
    EXPECT_EQ("51243", cities);
    EXPECT_EQ(NotFound, MDB_get_prefecture_rec(wa, 4, prefecture));
}

}  // namespace
}  // namespace unt
