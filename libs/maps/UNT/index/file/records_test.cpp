/*
 * The tests build small index images byte by byte, put tables and records at fixed header
 * positions, open the image and compare what the readers decode with values worked out by hand.
 * Most use LiteralIndex_t for raw bytes and pass its files to MadeIndex_t; a few describe tiles
 * and index in text instead. Each test builds its own index, so none depends on another's state.
 * The expected values follow from the hex strings, so a changed byte usually means changed
 * expectations too.
 */
#include "UNT/index/file/records.h"

#include <gtest/gtest.h>

#include "UNT/index/file/accelerators.h"
#include "UNT/index/file/street_lists.h"
#include "UNT/index/testing.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;

// Hands back the status instead of an opened index, so that a test can expect a refusal. The host
// lives only as long as the call.
Status_t Open(const LiteralIndex_t& file, MDB_mdr_work_area_type& index) {
    FolderHost_t host(file.Files());
    return MDB_mdr_open(index, "I", "", host);
}

TEST(IndexHeader, TakesOnlyWhatItsLengthCovers) {
    // A table counts only once the header length reaches the end of its description. The zones
    // start at 644, yet lengths 659 and 700 still give none and 701 gives both. A length of 0x8000
    // gives neither table, although it is the largest.
    for (const auto& [length, maps, zones] : {std::tuple{42, 0u, 0u},
                                              {43, 1, 0},
                                              {659, 1, 0},
                                              {700, 1, 0},
                                              {701, 1, 2},
                                              {0x8000, 0, 0}}) {
        SCOPED_TRACE(length);
        LiteralIndex_t file(length);
        file.Table(644, Hex("0102 0103"), Hex("02000000 03000000"));
        const MadeIndex_t index(file.Files());
        EXPECT_EQ(std::tuple(maps, zones), std::tuple(index.maps.cnt, index.cntry_zones.cnt));
    }
    // The width of a map number follows the number of maps: 255 still fits in one byte, 256 needs
    // two.
    EXPECT_EQ(1, MadeIndex_t(LiteralIndex_t(784, 255).Files()).map_rnum_sz);
    EXPECT_EQ(2, MadeIndex_t(LiteralIndex_t(784, 256).Files()).map_rnum_sz);
}

TEST(IndexHeader, RefusesOtherFilesAndAHuffmanTableBeyondTheEnd) {
    // The last case describes a table at 0x310 = 784 with a length of 0x10000 bytes, far more than
    // the file holds.
    for (const auto& [at, field] : {std::pair<int, std::string>{9, "SRT"},
                                    {12, Hex("02")},
                                    {232, Hex("10030000 00000100 0100")}}) {
        LiteralIndex_t file;
        file.Put(at, field);
        MDB_mdr_work_area_type index;
        EXPECT_EQ(Failure, Open(file, index));
        EXPECT_FALSE(index.IsOpen());
    }
}

TEST(IndexRecords, OfCitiesAndPostalCodes) {
    LiteralIndex_t file;
    // The ten bytes divide into map 01, city 85, label reference 341200, region 0240 and index
    // label 100000, low byte first. In 85 the top bit is ndx_flag and the rest is city 5. No byte
    // is left for base_city, which still reads as 1.
    file.Records(85, Hex("01853412000240100000"), 10, 0x20C);
    file.Records(99, Hex("01 3412 100000"), 6, 0x5);
    MadeIndex_t index(file.Files());
    MDB_mdr_ucity_type city;
    ASSERT_EQ(Ok, MDB_mdr_get_city(index, city, 1));
    EXPECT_EQ(std::tuple(1u, 5u, true, 0x1234u, 0x4002u, 16u, 1u),
              std::tuple(city.map_rnum, city.city_ndx, city.ndx_flag, city.lbl_ref, city.region,
                         city.mdr_lbl, city.base_city));
    std::array<char, 64> text;
    ASSERT_EQ(Ok, MDB_mdr_get_lbl(index, city, text, 0));
    EXPECT_EQ(L"HELLO", SystemTextIn(text));
    // A number past the last record fails and also resets the record, so the values of city 1
    // don't linger.
    EXPECT_EQ(Failure, MDB_mdr_get_city(index, city, 2));
    EXPECT_EQ(std::tuple(0u, gcNone), std::tuple(city.map_rnum, city.mdr_lbl));

    MDB_mdr_upcode_type code;
    ASSERT_EQ(Ok, MDB_mdr_get_pcode(index, code, 1));
    EXPECT_EQ(std::tuple(0x1234u, 16u), std::tuple(code.pcode_ndx, code.mdr_lbl));

    std::uint32_t map = 0;
    EXPECT_EQ(Ok, MDB_mdr_map_id_to_rnum(index, 4711, map));
    EXPECT_EQ(NotFound, MDB_mdr_map_id_to_rnum(index, 4712, map));
    EXPECT_EQ(gcNone, map);

    index.cities.flags |= city_flag::gcNameForm;  // for which the record has no room
    EXPECT_EQ(Failure, MDB_mdr_get_city(index, city, 1));
}

TEST(IndexRecords, NameAnAddressFormatOnlyAmongSeveral) {
    // The town has format 2 in all three runs. Without formats in the index the answer is 0, with
    // a single one it is 1 whatever the town says, and only with two does the 2 come through.
    for (const auto& [formats, expected] :
         {std::pair{"", 0u}, {"format 7", 1}, {"format 7\nformat 8", 2}}) {
        const MadeIndex_t index("tile T\ntown A format=2\nindex I city-flags=0x2000\n" +
                                std::string(formats));
        MDB_mdr_ucity_type city;
        EXPECT_EQ(Ok, MDB_mdr_get_city(index, city, 1));
        EXPECT_EQ(expected, city.addr_frmt);
    }
}

TEST(IndexRecords, OfStreetsInEveryForm) {
    LiteralIndex_t file;
    // In the last byte, 5b or 0101 1011, the lowest bit is ext_flag, the next three hold ext_lo 5
    // and the bits above them ext_hi 5.
    file.Records(113, Hex("01 341280 100000 02 5b"), 9, 0x1 | 0x20 | 1 << 6 | 3 << 9);
    file.Records(300, Hex("0700"), 2, 0x31000);
    file.Records(314, Hex("01 050000 03"), 5, 1 << 3 | 1 << 6);
    file.Table(286, Hex("ff d108"), Hex("0000 00000600"));
    MadeIndex_t index(file.Files());
    MDB_mdr_ustreet_type street;
    ASSERT_EQ(Ok, MDB_mdr_get_street(index, street, 1));
    EXPECT_EQ(
        std::tuple(0x801234u, 2, true, 5u, 5u),
        std::tuple(street.lbl_ref, street.pfx_len, street.ext_flag, street.ext_lo, street.ext_hi));
    std::string name;
    // The prefix length 2 cuts the label HELLO into HE and LLO.
    EXPECT_EQ(Ok, ReadName(index, TrimmedStreet_t{street}, name, street_form::gcBody));
    EXPECT_EQ("LLO", name);
    EXPECT_EQ(Ok, ReadName(index, TrimmedStreet_t{street}, name, street_form::gcPrefix));
    EXPECT_EQ("HE", name);

    ASSERT_EQ(Ok, MDB_mdr_get_state_lloc(index, street, 1));
    // The three set bits of 0x0007 are shared out as packed_val 1 and packed_flags 3.
    EXPECT_EQ(std::tuple(1u, 3u), std::tuple(street.packed_val, street.packed_flags));
    ASSERT_EQ(Ok, MDB_mdr_get_cntry_lloc(index, street, 1));
    EXPECT_EQ(std::tuple(5u, gcNone, 1u),
              std::tuple(street.lbl_ref, street.mdr_lbl, street.ext_lo));
    std::uint32_t entry = 0;
    // The bytes d108 are 0x08d1, which read three bits at a time from the lowest gives 1, 2, 3, 4.
    // Position 2, counted from zero, is therefore 3. Position 5 would need bits 15 to 17, beyond
    // the sixteen there are.
    EXPECT_EQ(Ok, MDB_mdr_get_bit_pckd_city_lloc_sc_ndx(index, entry, 1, 3, 2));
    EXPECT_EQ(3u, entry);
    EXPECT_EQ(Failure, MDB_mdr_get_bit_pckd_city_lloc_sc_ndx(index, entry, 1, 3, 5));
}

TEST(IndexRecords, OfSpellingsWhoseFormChangesAnEarlierField) {
    LiteralIndex_t file;
    // In the records at 412 the second byte is base_spl 2 in the first and lloc_rnum 7 in the
    // second. The byte after it, 05 or c4, decides which, so it has to be known before the earlier
    // one can be interpreted.
    file.Records(342, Hex("01 0300 341200"), 6);
    file.Records(412, Hex("01 02 05 000000000000   01 07 c4 020000ff1122"), 9,
                 0x2 | 0x80 | 6 << 10);
    file.Records(398, Hex("01 100000 2100 3412 03"), 9, 0x1 | 2 << 3 | 0x20 | 0x100 | 1 << 9);
    file.Table(624, Hex("01000000 02000000"), Hex("08000000 03000000"));
    const MadeIndex_t index(file.Files());
    MDB_mdr_ucntry_alpha_spl_type country;
    ASSERT_EQ(Ok, MDB_mdr_get_cntry_alpha_spl(index, country, 1));
    EXPECT_EQ(std::tuple(2u, 0u, 5, false),
              std::tuple(country.base_spl, country.lloc_rnum, country.name_code, country.is_base));
    // Record 1 is not a base spelling, so this goes on to its base, record 2.
    ASSERT_EQ(Ok, mdb_mdr_get_base_cntry(index, country, 1));
    EXPECT_EQ(std::tuple(7u, 0xFF000002u), std::tuple(country.lloc_rnum, country.content));
    // Both start as the opposite of what is expected, so the check fails if a call leaves its
    // output alone.
    bool hasCities = true, hasCodes = false;
    EXPECT_EQ(Ok, MDB_mdr_cntry_has_city(index, 1, hasCities));
    EXPECT_EQ(Ok, MDB_mdr_cntry_has_pcode(index, 1, hasCodes));
    EXPECT_TRUE(!hasCities && hasCodes);

    MDB_mdr_ustate_alpha_spl_type state;
    ASSERT_EQ(Ok, MDB_mdr_get_state_alpha_spl(index, state, 1));
    EXPECT_EQ(
        std::tuple(16u, 0x21u, 0x1234, 1u, 3u),
        std::tuple(state.mdr_lbl, state.spl_val, state.spl_u16, state.addr_frmt, state.content));
    EXPECT_EQ(Ok, MDB_mdr_state_has_city(index, 1, hasCities));
    EXPECT_EQ(Ok, MDB_mdr_state_has_pcode(index, 1, hasCodes));
    EXPECT_TRUE(hasCities && hasCodes);
    std::uint64_t format = 0;
    EXPECT_EQ(Ok, MDB_mdr_get_addr_frmt_info(index, state.addr_frmt, format));
    // The eight bytes of format 1 form one little-endian number: 1 in the low half, 2 in the high
    // half.
    EXPECT_EQ(0x200000001u, format);
    EXPECT_EQ(NotFound, MDB_mdr_get_addr_frmt_info(index, 2, format));
}

TEST(IndexRecords, OfFeaturesWithExtensionsChainsAndGroups) {
    LiteralIndex_t file;
    // Each record is map, three key bytes, three label bytes and the number of a base record.
    // Record 3 names record 1 and so takes its key and label. Records 4 and 5 name each other.
    // Labels 0x400001 and 0x400002 point to extensions 1 and 2, of which only the first exists.
    file.Records(167,
                 Hex("01 563412 452381 00   01 000000 010040 00   01 000000 000000 01"
                     "01 000000 000000 05   01 000000 000000 04   01 000000 020040 00"),
                 8, 0x800 | 1 << 14);
    file.Records(498, Hex("770000 45"), 4);
    file.Records(141, Hex("0201 0503"), 2);
    file.Table(155, Hex("0a81 0b84   0c82 0d03 0e85 0f86"));
    const MadeIndex_t index(file.Files());
    MDB_mdr_ufeat_type feature;
    ASSERT_EQ(Ok, MDB_mdr_get_feat(index, feature, 3));
    // Key 0x123456 keeps its low byte and moves 0x1234 to the top half; label 0x812345 moves its
    // bit 23 to bit 31.
    EXPECT_EQ(std::tuple(0x12340056u, 0x80012345u), std::tuple(feature.feat_key, feature.lbl_ref));
    ASSERT_EQ(Ok, MDB_mdr_get_feat(index, feature, 2));
    EXPECT_EQ(std::tuple(0x77u, 5, false),
              std::tuple(feature.lbl_ref, feature.name_code, feature.is_base));
    EXPECT_EQ(Failure, MDB_mdr_get_feat(index, feature, 4));  // a ring
    EXPECT_EQ(Failure, MDB_mdr_get_feat(index, feature, 6));  // no such extension
    EXPECT_EQ(0x12348567u, FeatureRefOfWideKey(0x81234567));

    std::uint8_t kind = 0, subtype = 0;
    std::uint32_t record = 0;
    // The second group, kind 5, starts at entry 3. Entry 4, 0d03, holds feature 3 with subtype 13.
    ASSERT_EQ(Ok, MDB_mdr_get_grp_stype_for_feat_id(index, 3, kind, subtype, record));
    EXPECT_EQ(std::tuple(5, 13, 4u), std::tuple(kind, subtype, record));
}

// Two blocks of 7 bits: map 1 with ids 5 and 9, states 1 and 2. Three finders of 10 bits.
TEST(IndexRecords, OfTheFinderArePacked) {
    LiteralIndex_t file;
    file.Records(398, Hex("01 01"), 1);
    file.Put(526, Stored(file.bytes.size(), 4) + Hex("0e000000 0700 03000000"));
    // As 0x29ab, the low seven bits 0101011 read from the right as map 1, id 5, state 1, and the
    // next seven, 1010011, as map 1, id 9, state 2.
    file.bytes += Hex("ab29");
    file.Put(512, Stored(file.bytes.size(), 4) + Hex("1e000000 0a00 02000000"));
    // Finder 2 is bits 10 to 19 and leads to the second block, hence id 9 and state 2.
    file.bytes += Hex("00 1c08 00");
    const MadeIndex_t index(file.Files());
    MDB_mdr_upcode_fndr_type finder;
    ASSERT_EQ(Ok, MDB_mdr_get_pcode_fndr(index, finder, 2));
    EXPECT_EQ(std::tuple(1u, 9u, 3u, 2u, true),
              std::tuple(finder.map_rnum, finder.fndr_id, finder.sub_val, finder.spl_rnum,
                         finder.fndr_flag));
    EXPECT_EQ(Failure, MDB_mdr_get_pcode_fndr(index, finder, 4));
}

TEST(Accelerator, CountsRightAtItsEnd) {
    LiteralIndex_t file;
    file.Table(246, Hex("05 0000   17 0901") + "AL\x01" + "BE\x03" + "ZU\x07");
    const MadeIndex_t index(file.Files());
    MDB_mdr_splfnd_tbl_type table;
    ASSERT_EQ(Ok, mdb_mdr_get_splfnd_tbl(index, 2, 9, table));
    // Runs are first record and count. BE starts at 3 and ends before ZU at 7, so it has 4; ZU
    // runs to the last record, 9, and has 3. BERN is longer than the two-letter keys and matches
    // on BE. A text without a match gives an empty run where it would belong: 7 for YY, 10 for ZZ.
    for (const auto& [text, expected] : {std::pair<std::string, RecordRun_t>{"BE", {3, 4}},
                                         {"BERN", {3, 4}},
                                         {"A", {1, 2}},
                                         {"ZU", {7, 3}},
                                         {"YY", {7, 0}},
                                         {"ZZ", {10, 0}}}) {
        RecordRun_t records;
        EXPECT_EQ(Ok, mdb_mdr_accel_srch(index, table, text, text.size(), records));
        EXPECT_EQ(expected, records) << text;
    }
    EXPECT_EQ(Failure, mdb_mdr_get_splfnd_tbl(index, 3, 9, table));
}

TEST(IndexNames, EndBeforeACutCharacterAndShowNoWordBytes) {
    const MadeIndex_t index(
        std::string("tile T codepage=65001\ntown \"A\\x09ÄÖ\"\nindex I labels=huffman "
                    "codepage=65001 delimiters=-."));
    // With its end mark the whole name needs seven bytes, so the two-byte Ö is dropped whole. The
    // byte 0x09 in the name comes out as a space.
    std::array<char, 6> text;
    ASSERT_EQ(Ok, get_mdr_lbl(index, 1, text, lbl_option::gcRaw));
    EXPECT_EQ("A Ä", TextIn(text));
    EXPECT_EQ(Ok, MDB_mdr_get_delims(index, text));
    EXPECT_EQ("-.", TextIn(text));
    // Two delimiters and the end mark need three bytes.
    EXPECT_EQ(Full, MDB_mdr_get_delims(index, std::span(text).first(2)));

    const MadeIndex_t doubleByte("tile T codepage=932\ntown A東京\nindex I codepage=932");
    // At size 5 one byte is free after the first double-byte character, but half of the second
    // must not be written, so the result equals that of size 4.
    for (const auto& [size, shown] :
         {std::pair{4, "A\x93\x8C"}, {5, "A\x93\x8C"}, {6, "A\x93\x8C\x8B\x9E"}}) {
        ASSERT_EQ(Ok, get_mdr_lbl(doubleByte, 1, std::span(text).first(size), lbl_option::gcRaw));
        EXPECT_EQ(std::string_view(shown), TextIn(text));
    }
}

}  // namespace
}  // namespace unt
