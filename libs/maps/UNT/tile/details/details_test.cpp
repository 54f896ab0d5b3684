/*
 * Compares what the detail readers return with what went into the data. Some tests hand a recipe
 * to ExpectDetails: MakeFiles turns it into the files of a tile, AllDetails opens them and walks
 * the points, and Described puts each point into one line of text. Others open a Town_t and look
 * at single fields. The rarer fields are laid out by hand as bytes or bits in a bare work area,
 * where the test itself must set the masks, counts and widths that the readers look up.
 */
#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/graph/testing.h"
#include "UNT/tile/details/address_line.h"
#include "UNT/tile/details/embedded_details.h"
#include "UNT/tile/details/phone_numbers.h"
#include "UNT/tile/details/point_details.h"
#include "UNT/tile/extended/point_lists.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/names/feature_names.h"
#include "support/damaged_input.h"
#include "support/map_writer/bytes.h"

namespace unt {
namespace {

using enum Status_t;
using testing::FileOf;
using testing::Hex;
using testing::Town_t;
using Texts_t = std::vector<std::string>;

// An index that is not there becomes an empty column, so it cannot be mistaken for index 0.
std::string Shown(std::uint32_t number) {
    return number != gcNone ? std::to_string(number) : "";
}

// "name|address|city|postal code|phone|formatted phone|brand", or the status.
std::string Described(MDB_work_area_type& wa, MDB_upnt_type point) {
    MDB_upinfo_tag_type info;
    // A failed read ends here, so a point without details has its status as its whole line, such
    // as "!3", and the walk in AllDetails goes on to the next point.
    if (const Status_t status = MDB_get_pinfo(wa, info, point); status != Ok) {
        return "!" + std::to_string(static_cast<int>(status));
    }
    std::array<char, 40> name{};
    std::uint32_t brand = 0;
    std::ignore = MDB_get_lbl_id_ex(wa, point, name, lbl_option::gcRaw);
    std::ignore = MDB_get_brand_id(wa, point, brand);
    // The brand is read a second time by itself, and must equal the one that came with all the
    // details.
    EXPECT_EQ(info.brand_id, brand);
    // The texts are read up to their first zero below. A zero in the last place shows that even a
    // text that fills its array has an end inside it.
    EXPECT_TRUE(info.street_txt.back() == 0 && info.phone_txt.back() == 0);
    return std::string(name.data()) + "|" + info.street_txt.data() + "|" + Shown(info.city_idx) +
           "|" + Shown(info.zip_idx) + "|" + info.phone_txt.data() + "|" +
           Narrowed(SystemTextIn(info.phone_fmt_txt), 1252, 99) + "|" + Shown(brand);
}

Texts_t AllDetails(const map_writer::Files_t& files, unsigned page) {
    FolderHost_t host(files, page);
    MDB_work_area_type wa;
    MDB_upnt_type point;
    Texts_t all;
    // If the tile does not open, the list stays empty. `point` is kept from step to step, since
    // each call goes on from the point before.
    for (Status_t status = MDB_open(wa, "T", "", host);
         status == Ok && MDB_get_nxt_pnt(wa, point) == Ok;) {
        all.push_back(Described(wa, point));
    }
    return all;
}

// Through pages of every size. Damaged files only have to come to an end.
void ExpectDetails(const std::string& recipe, const Texts_t& expected) {
    const map_writer::Files_t files = map_writer::MakeFiles(recipe);
    for (const unsigned page : {1, 3, 512, 4096}) {
        // A mismatch leaves this function only: the damaged files are then skipped, but the
        // calling test goes on.
        ASSERT_EQ(expected, AllDetails(files, page));
    }
    ForEachDamagedFile(files, [](const NamedFiles_t& damaged) { AllDetails(damaged, 512); },
                       {.cuts = 60, .mutations = 400, .places = {}});
}

MDB_upinfo_tag_type InfoOf(MDB_work_area_type& wa, std::uint32_t ref, std::uint32_t options) {
    MDB_upnt_type point;
    MDB_upinfo_tag_type info;
    MDB_init_pnt(point, ref);
    // ASSERT_EQ needs a function that returns nothing, so a failure here is noted and the caller
    // still gets `info` to compare.
    EXPECT_EQ(Ok, MDB_get_pnt(wa, point));
    EXPECT_EQ(Ok, MDB_get_pinfo_with_opts(wa, info, point, options));
    return info;
}

TEST(Details, PackedNumbers) {
    MDB_work_area_type wa;
    for (const auto& [hex, text] : {std::pair{"988b", "2210"},
                                    {"8d25c1", "12345"},
                                    {"a18a", "300"},
                                    {"8c 79 0c 8c", "11"},
                                    {"8c 0c 0c 0c 8c", "1111111"}}) {
        // The text behind the number must stay unread: the position afterwards has to equal the
        // size of the packed bytes alone.
        mdb_fbuf_type in{FileOf(Hex(hex) + "rest")};
        std::string number;
        EXPECT_EQ(Ok, get_bcd_plus(wa, in, 8, number));
        EXPECT_EQ(text, number);
        EXPECT_EQ(Hex(hex).size(), in.fbuf_pos);
    }
}

// A dash parts the house number from the unit, whose first digit picks a word: 12-3B gives "12"
// and "DEPT B", 7-9X gives "# X". A doubled dash stands for a plain one, so 4--5 stays whole. In
// the last point the line is cut at 151 characters, which are "1", a space and 149 of the street's
// 151 letters, and no room is left for the unit.
TEST(Details, OfStandardPoints) {
    ExpectDetails(
        R"(tile T
        town A
        town B
        code 1
        point 0x2A label=INN number=12-3B street="MAIN ST" town=2 code=1 phone=555-0100 brand=300 0,0
        point 0x2A label=BAR number=4--5 town=1 1,0
        point 0x2A label=HUT number=7-9X street=LANE phone="CALL US" 2,0
        point 0x2A label=PLAIN 3,0
        point 0x2A label=LONG number=1-7A street=)" +
            std::string(151, 'S') + " 4,0",
        {"INN|12 MAIN ST DEPT B|2|1|555-0100||300", "BAR|4-5 |1||||", "HUT|7 LANE # X|||CALL US||",
         "!3", "LONG|1 " + std::string(149, 'S') + "|||||"});
}

TEST(Details, ExitsPhotosAndConvertedTexts) {
    Town_t tile("", R"(road 1 0,0 9,9
        highway I-5
        photo aabb
        photo ccddee
        point 0x20 label=X number=12-3B street=ÖD exit=7A categories=2 photos=65537,65538 0,0)");
    const MDB_upinfo_tag_type info = InfoOf(tile, 0x10001, 0);
    EXPECT_EQ(L"12 ÖD DEPT B", SystemTextIn(info.street_txt));
    EXPECT_EQ(std::tuple(2, 2, 12), std::tuple(+info.num_len, +info.street_len, +info.unit_len));
    EXPECT_EQ(std::tuple(PoiClass_t::Exit, 1u, 2u, 2u),
              std::tuple(info.poi_class, info.exit_hwy, info.blk6_flags, info.PhotoCount()));
    const std::string& lbl = tile.files.at("T.LBL");
    // Four bytes for each photo, lowest first: 65537 is 0x10001 and so 01 00 01 00.
    EXPECT_EQ(Hex("01000100 02000100"), lbl.substr(info.photo_list_pos, 8));

    MDB_photo_info_type photo;
    for (const auto& [index, hex] : {std::pair{0, "aabb"}, {1, "ccddee"}}) {
        EXPECT_EQ(Ok, MDB_get_photo_info(tile, index, photo));
        EXPECT_EQ(Hex(hex), lbl.substr(photo.photo_pos, photo.photo_sz));
    }
    EXPECT_EQ(Failure, MDB_get_photo_info(tile, 2, photo));
    // This changes the open tile, so it has to come after the lookups that should succeed.
    tile.photo_w18 = 1;
    EXPECT_EQ(Failure, MDB_get_photo_info(tile, 1, photo)) << "it ends before it begins";
}

TEST(Details, TheRarerFieldsOfAStandardRecord) {
    MDB_work_area_type wa;
    wa.lbl_file = FileOf(Hex("010000 0200c0 03 0400 41a1 ee" + std::string(26, 'e') +
                             "070809 1d ff 010000 020000 03 04 05000000 08 05 09ee 060000"));
    wa.poi_props.sz = wa.lbl_file.Size();
    wa.exit.cnt = 256;
    wa.poi_glbl_mask = 0x21E0;
    MDB_upinfo_tag_type i;
    ASSERT_EQ(Ok, MDB_get_pinfo(wa, i, {.type = 0x1D, .local_fields = {}, .poi_ref = 0}));
    EXPECT_EQ(std::tuple(true, 2u, 3u, 4u),
              std::tuple(i.exit_flag, i.exit_lbl, i.exit_hwy, i.exit_idx));
    // The tail shows the byte order: 07 08 09 in the file is 0x090807.
    EXPECT_EQ(std::tuple(17, 20u, 0x090807u), std::tuple(+i.blk6_len, i.blk6_flags, i.blk6_tail));
    EXPECT_EQ(std::tuple(1u, 2u, 3, 4, 5u),
              std::tuple(i.biz_a, i.biz_b, +i.biz_d, +i.biz_e, i.biz_c));
    EXPECT_EQ(std::tuple(43u, 9, 45u, 6u),
              std::tuple(i.list2_pos, +i.blk8_byte, i.blk8_pos, i.alt_lbl));
}

// The first two numbers of `dial` pick a country and an area, counted from 0. So 0,1 gives 49 and
// 89, and 1,0 gives 1 and 555, followed by 42 filled up to the 11 digits of the tile. Of the
// translations, the last one in the user's language wins, so NEW replaces OLD and Y is passed
// over. Formats count from 1, and 7 names no pattern, which fails the whole point.
TEST(Details, OfExtendedPoints) {
    ExpectDetails(R"(tile T digits=11
        town A
        town B
        town C
        code 1
        dialling 49 30 89 221
        dialling 1 555
        pattern "+2 (2) 99"
        pattern 3-09!
        point 0x10B.3 label=INN number=12-5A street="MAIN ST" town=3 code=1 brand=9 dial=0,1,98765432109 format=1 0,0
        point 0x10C label=BAR inline number=12-9A dial=1,0,42 street=X translated=4:OLD,9:Y,4:NEW 1,0
        point 0x10C label=HUT number=A7-1B phone="123/456" format=2 2,0
        point 0x10C label=ODD phone=1 format=7 3,0
        point 0x10C label=PLAIN 4,0)",
                  {"INN|12 MAIN ST RM A|3|1|498998765432109|+49 (89) 98765432109|9",
                   "BAR|12 NEW|||155500000000042|155500000000042|",
                   "HUT|A7 APT B|||123/456|123-456!|", "!1", "!3"});
    // A digit in a pattern says how many digits of the number to put there. Once the number is
    // used up, the rest of the pattern is copied as it stands, hence the 4 in the second result.
    EXPECT_EQ("(123) 456", FormattedPhoneNumber({}, "(3) 3", "123456"));
    EXPECT_EQ("123 4", FormattedPhoneNumber({}, "3 4", "123"));
}

TEST(Details, TheRarerFieldsOfAnEmbeddedRecord) {
    map_writer::Bits_t bits;
    for (const auto& [value, width] : {std::pair{7, 22},
                                       {0, 5},
                                       {0, 1},  // name, no more
                                       {1, 1},
                                       {2 << 1 | 1, 8},
                                       {0xEE5A, 16},  // block
                                       {1, 1},
                                       {0xABCDEF, 24},  // value
                                       {1, 1},
                                       {1 << 1 | 1, 8},
                                       {0xEE, 8},  // opening times
                                       {1, 1},
                                       {1, 2},
                                       {0x11C, 16}}) {  // flags
        bits.LowestFirst(value, width);
    }
    // The width 3 in the header means 4 bits, and the fifth bit marks the last value. There are 12
    // values for 10 places, so the last two are read but dropped, and `back()` is 10. They must
    // still be read, or the fields behind them would shift.
    for (int value = 1; value <= 12; ++value) {
        bits.LowestFirst(value | (value == 12) << 4, 5);
    }
    // Widths of 3, 1 and 10 bits, from the 2, 0 and 9 set below. The first two values are stored
    // plus one: 5 becomes 4, and 0 wraps round to gcNone.
    bits.LowestFirst(5 | 0 << 3 | 2 << 4, 3 + 1 + 10);
    MDB_work_area_type wa;
    wa.rgn_file = FileOf("\xF0" + map_writer::WithLength(bits.Bytes()));
    wa.poi_glbl_mask = 0x7000100;
    wa.rgnx_w74[6] = 3 << 14;
    wa.rgnx_w146 = 1 | 2 << 15;
    wa.biz_width_c = 9;
    MDB_upinfo_tag_type i;
    ASSERT_EQ(Ok, mdb_get_embedded_business_info(wa, 0, gcNone, i, 0));
    EXPECT_EQ(std::tuple(7u, 0x5A, 7u, 13),
              std::tuple(i.name_lbl, +i.blk8_byte, i.blk8_pos, +i.blk8_bit));
    // The opening times begin 22+5+1+1+8+16+1+24+1+8 = 87 bits into the field, which is 10 bytes
    // and 7 bits. The lead and the size take two bytes before that, so they lie at byte 12, bit 7.
    EXPECT_EQ(std::tuple(0xABCDEFu, 12u, 7u), std::tuple(i.val24, i.hours_pos, i.hours_bit));
    EXPECT_EQ(std::tuple(0x11Cu, 10u, 4u, gcNone, 2u),
              std::tuple(i.ext_flags, i.ext_list.back(), i.ext_a, i.ext_b, i.ext_c));
    // The same bits behind a lead below 0xF0 are refused before the name is read.
    wa.rgn_file = FileOf("\xE0" + map_writer::WithLength(bits.Bytes()));
    EXPECT_EQ(Failure, mdb_get_embedded_business_info(wa, 0, gcNone, i, 0));
}

// An offset counts from the start of the range in the range's direction: 100+20 is 120 on one
// side, 100-20 is 80 on the other. It is not held to the range's end, so 5000 gives 5100. One hop
// leads to the road FAR, which has no addresses: NAMED brings its number as a label and merely
// lacks city and postal code, but LOST has an offset and fails.
TEST(Details, OfListItemsComeFromTheirRoad) {
    ExpectDetails(
        R"(tile T format=2 huffman
        town A
        town B
        code 1
        node M 100,0
        road 6 label="MAIN ST" label2=HIGH stretches numbers=1-9/2-10,100-200/100-20 towns=1,2/1 codes=1 next=ON 0,0 M 200,0
        road 6 name=ON label=FAR 200,0 300,0
        point 0x10B label=FIRST list=2 offset=4 phone=5 brand=3 10,5
        point 0x10D.5 label=UP list=3 offset=20 value=9 110,5
        point 0x10D label=DOWN list=3 offset=20 side=1 slot=1 inline value=6 120,-5
        point 0x10D label=FARUP list=3 offset=5000 130,5
        point 0x10D label=NAMED list=3 number=9-4X hops=1 140,5
        point 0x10D label=NONE list=3 150,5
        point 0x10D label=LOST list=3 offset=1 hops=1 160,5)",
        {"FIRST|5 MAIN ST|1|1|5|5|3", "UP|120 MAIN ST|2|1|||", "DOWN|80 HIGH|1|1|||",
         "FARUP|5100 MAIN ST|2|1|||", "NAMED|9 FAR FL X|||||", "NONE|MAIN ST|2|1|||", "!1"});
}

// The label lies right behind the size, whose spare bits and then its own begin what follows.
TEST(Details, AValueBeginsInTheSpareBitsOfItsItemsSizeAndLabel) {
    const struct {
        std::string_view bytes;
        std::uint32_t widthCode, label;
        int value;
        std::uint32_t spare;
        unsigned spareBits;
    } cases[] = {
        {"f903 3412c0", 1, 0x1234, 63, 0, 0},
        {"24 341240 d6", 0, 0x1234, 9, 0b110101, 6},
        {"5b3c00 341280", 3, 0x1234, 709, 0, 0},
        {"26 414200 a9", 0, 0x80000001, 9, 0xA, 4},
    };
    Town_t tile("format=2", "road 6 0,0 200,0");
    for (const auto& c : cases) {
        SCOPED_TRACE(c.bytes);
        // The file holds nothing but the segment, which therefore begins at position 0.
        tile.rgn_file = FileOf(Hex(c.bytes));
        NameSegment_t segment;
        ASSERT_EQ(Ok, get_aseg_lbl_and_skip(tile, 0, {c.widthCode << 17}, segment));
        EXPECT_EQ(std::tuple(c.label, c.value), std::tuple(segment.label, +segment.value));
        // An item's details start with these bits, put in front of those at `rest`. A wrong count
        // would shift each field behind the name.
        EXPECT_EQ(std::tuple(c.spare, c.spareBits), std::tuple(segment.spare, segment.spare_bits));
        EXPECT_EQ(segment.end, segment.rest);
    }
}

// The first 100 points are items of a list and the last five stand alone, yet references count
// through both.
TEST(Details, EachItemOfAListHasAReference) {
    std::string recipe = "road 6 0,0 200,0\n";
    for (int i = 0; i < 105; ++i) {
        recipe += "point 0x10B." + std::to_string(i % 32) + (i < 100 ? " list=1 " : " ") +
                  std::to_string(i * 7 % 50) + "," + std::to_string(-i) + "\n";
    }
    Town_t tile("format=2 huffman", recipe);
    // Goes back, on by one, to the same item twice and over the end of the list, so a result must
    // not depend on the item read before.
    for (const int i : {104, 50, 51, 99, 99, 100, 0, 3}) {
        MDB_upnt_type point;
        MDB_init_pnt(point, FeatureRef(1, i + 1, gcRefExtended));
        ASSERT_EQ(Ok, MDB_get_pnt(tile, point));
        EXPECT_EQ(std::tuple(i % 32, i * 7 % 50 * 256, -i * 256),
                  std::tuple(+point.subtype, point.posn.lon, point.posn.lat));
    }
    // Subtype 4 belongs to i = 4, 36, 68 and 100, and references count from 1. Points that the
    // filter leaves out still use up their numbers, and 101 lies outside the list.
    tile.pnt_fltr = {mpl::Filter_t::Inclusive, mpl::FilterElement_t(0x10B, 4)};
    std::vector<int> found;
    MDB_upnt_type point;
    for (auto step = MDB_get_1st_pnt; step(tile, point, nullptr) == Ok; step = MDB_get_nxt_pnt) {
        found.push_back(RefIndex(point.feature_ref));
    }
    EXPECT_EQ((std::vector{5, 37, 69, 101}), found);
}

}  // namespace
}  // namespace unt
