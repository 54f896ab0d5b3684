/*
 * Feeds short hand-written byte strings to the decoders of class fields, local fields and aliases,
 * and compares what comes out. A test places its bytes at the start of RGN in a work area of its
 * own, then sets the masks, size codes, widths or label data that those bytes rely on. Lists are
 * read as callers must read them: a first call fills a state or info object, and later calls take
 * it from there until the list ends. Lengths in the strings are mostly one byte, twice the length
 * plus 1, so 0f announces seven bytes.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "UNT/tile/extended/aliases.h"
#include "UNT/tile/extended/class_fields.h"
#include "UNT/tile/extended/field_values.h"
#include "UNT/tile/extended/local_fields.h"
#include "UNT/tile/extended/point_fields.h"
#include "support/folder_host.h"

namespace unt::testing {
namespace {

using ::testing::ElementsAre;
using ::testing::FieldsAre;
using enum FeatureKind_t;

MDB_work_area_type WithRgn(const char* hex) {
    MDB_work_area_type wa;
    wa.rgn_file = FileOf(Hex(hex));
    return wa;
}

// What a getter makes of the field at the start of RGN.
template <typename Result>
Result Got(Status_t (*get)(const MDB_work_area_type&, std::uint32_t, Result&), const char* hex) {
    Result result{};
    // EXPECT, because gtest's ASSERT needs a function that returns void. After a failure the
    // result still goes to the caller's matcher, and the hex tells which string it was.
    EXPECT_EQ(Status_t::Ok, get(WithRgn(hex), 0, result)) << hex;
    return result;
}

TEST(ClassFields, NumbersTakeTheirFormFromTheType) {
    const struct {
        FeatureKind_t kind;
        std::uint16_t type;
        std::uint8_t subtype;
        const char* bytes;
        int cls;
        std::uint32_t value;
    } cases[] = {
        {Area, 0x85, 8, "05", 12, 5},
        {Area, 0x85, 15, "8a34", 12, 0x0A34},
        {Area, 0x85, 7, "8a34", 1, 0},
        {Area, 0x85, 8, "e0 09 01020304", 1, 0},
        {Point, 0x109, 3, "a31000", 10, 515},
        {Point, 0x105, 0, "7e", 5, 14},
        {Point, 0x105, 0, "8000", 1, 0},
        {Area, 0x92, 0, "e0 05 0709", 18, 7},
        {Point, 0x13D, 1, "a03412", 20, 0x1234},
    };
    // An ASSERT that fails ends the whole test, so later rows are not tried; the trace names the
    // row by its bytes.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.bytes);
        FilePos_t pos = 0;
        MDB_aux_info_type aux;
        ASSERT_EQ(Status_t::Ok,
                  mdb_get_class_flds(WithRgn(c.bytes), c.kind, c.type, c.subtype, pos, &aux));
        // The place must end behind the whole field even where the value takes less: "e0 05 0709"
        // gives 7 from its first data byte, and the 09 still has to be crossed.
        EXPECT_EQ(Hex(c.bytes).size(), pos);
        EXPECT_EQ(c.cls, static_cast<int>(aux.cls_kind));
        const auto* const number = std::get_if<ClassNumber_t>(&aux.values);
        // A result that holds no number counts as 0, which is what the rows of class 1 expect.
        EXPECT_EQ(c.value, number ? number->value : 0);
    }
}

TEST(ClassFields, PhotosRegionsAndLabels) {
    MDB_aux_info_type aux;
    const auto read = [&](const char* hex, FeatureKind_t kind, int type, int subtype) {
        MDB_work_area_type wa = WithRgn(hex);
        wa.photo.cnt = 256;
        FilePos_t pos = 0;
        return mdb_get_class_flds(wa, kind, type, subtype, pos, &aux);
    };
    ASSERT_EQ(Status_t::Ok, read("c2 070809", Point, 0x107, 13));
    // std::get throws when the variant holds another type, so this also checks which kind of class
    // was stored.
    EXPECT_THAT(std::get<ClassPointPhoto_t>(aux.values),
                FieldsAre(false, true, 7, 0x09000000, 8, 4));
    // 23 announces 17 bytes: one, then four references of four bytes. The fifth slot of the result
    // stays 0.
    ASSERT_EQ(Status_t::Ok, read("ec 23 07 01000000 02000000 03000000 04000000", Area, 0x86, 19));
    EXPECT_THAT(std::get<ClassAreaPhoto_t>(aux.values),
                FieldsAre(27, 26, 7, ElementsAre(1, 2, 3, 4, 0)));
    ASSERT_EQ(Status_t::Ok, read("e2 0b 0b 1d 60 02 09", Area, 0x93, 7));
    EXPECT_THAT(std::get<ClassRegion_t>(aux.values), FieldsAre(1, 5, 3, 1, 2, 4, 0, 3, 1, 9));
    ASSERT_EQ(Status_t::Ok, read("8141", Line, 0x71, 0));
    EXPECT_EQ(0x80000001, std::get<ClassLabel_t>(aux.values).label_ref);
    EXPECT_EQ(Status_t::Failure, read("00", Point, 0x107, 13));
    EXPECT_EQ(Status_t::Failure, read("c0 000000", Point, 0x13D, 0));
}

TEST(LocalFields, OverridesContainersAndValues) {
    int known = 0;
    // An int, since a 16-bit counter would wrap from 0xFFFF to 0 and the loop would not end.
    for (int code = 0; code <= 0xFFFF; ++code) {
        known += mdb_is_type_override_known(code);
    }
    // The sum of the subtypes in cKnownOverrides; a change to that table has to change this number
    // too.
    EXPECT_EQ(199, known);

    // An unknown override, and a container whose first sub-field has a length.
    MDB_work_area_type wa = WithRgn("460c  11 03000000 05aabb cc");
    // Declares fields 5 and 15 without presence bits. Code 01 gives field 5 two bytes, code 11
    // gives field 15 a length, and the 0b0011 in word 4 gives the container's first sub-field a
    // length as well.
    wa.rgn_ext_pnt = {.lcl_mask = 1 << 5 | 1 << 15, .lcl_codes = {0b1101, 0, 0, 0, 0b0011}};
    MDB_lcl_field_type fields{.kind = Point};
    FilePos_t pos = 0;
    ASSERT_EQ(Status_t::Ok, mdb_get_lcl_flds(wa, wa.rgn_ext_pnt, pos, &fields));
    // Two bytes of override, one of length and eight of container. The mask 3 ends at 7, where the
    // first sub-field starts; its 05 announces two bytes, so the second lies at 10.
    EXPECT_EQ(11u, pos);
    EXPECT_EQ(0xFFFF, fields.type_override);
    EXPECT_EQ(7u, fields.cntr0_pos);
    EXPECT_EQ(10u, fields.name_info_pos);

    wa = WithRgn("07 341299  2a  0201");
    // Field 6 has a length, field 12 one byte and field 13 two. Of the three bytes of field 6 the
    // reference takes two, as the table size set below asks, and 99 is crossed unread.
    wa.rgn_ext_area = {.lcl_mask = 1 << 6 | 1 << 12 | 1 << 13, .lcl_codes = {0b010011}};
    wa.lcl_flds.sz = 256;
    // Also drops what the point left behind, since a block writes just the fields it holds.
    mdb_init_lcl_flds(fields, Area);
    ASSERT_EQ(Status_t::Ok, mdb_get_lcl_flds(wa, wa.rgn_ext_area, pos = 0, &fields));
    EXPECT_THAT(std::tie(fields.sect_ref, fields.fld12_val, fields.fld13_val),
                FieldsAre(0x1234, 42, 0x102));
}

TEST(LocalFields, Values) {
    EXPECT_THAT(Got(MDB_get_lcl_clear_info, "0f 02080000 07 0201"),
                FieldsAre(0x802, 7, 0, 0, 0x102));
    EXPECT_THAT(Got(MDB_get_lcl_txtfnt, "09 3e 93 04 07"), FieldsAre(3, 1, 2, 260, 0, 1, 7, 3));
    // The bytes 93 04 are the same as above, but here neither bit of `present` is set and the size
    // stays 0.
    EXPECT_THAT(Got(MDB_get_lcl_txtfnt, "07 05 93 04"), FieldsAre(8, 0, 0, 0, 1, 0, 0, 0));
    // Five bytes of value are stored and the lowest four are kept.
    EXPECT_THAT(Got(MDB_get_lcl_airptdat, "0f 42 01 0102030405"), FieldsAre(0x142, 0x04030201));
    EXPECT_THAT(Got(MDB_get_lcl_marine_restriction_info, "0d 2351b8 01 02 03"),
                FieldsAre(0x123, 5, 1, 2, 1, 3, 0, 7));
    EXPECT_THAT(Got(MDB_get_lcl_name_info, "0b 84 2a000000"), FieldsAre(0x84, 42));

    const struct {
        const char* bytes;
        std::uint32_t levels;
    } cases[] = {{"03 23", 8},          {"03 63", 0xFFFFFFF8},    {"03 03", 0xFFFFFFF7},
                 {"03 44", 0b111},      {"07 82 62 44", 0b11100}, {"07 82 42 45", 0xFFFFFFE3},
                 {"07 82 01 03", ~0xAu}};
    // As sets of resolutions: 8 is level 3 alone, 0xFFFFFFF8 is 3 and up, 0xFFFFFFF7 is all but 3.
    // Of the pairs, 0b11100 is 2 to 4, 0xFFFFFFE3 all but those, and ~0xA all but 1 and 3.
    for (const auto& c : cases) {
        EXPECT_EQ(c.levels, Got(MDB_get_lcl_resodisp, c.bytes).levels) << c.bytes;
    }

    // A length of 0: a field that is there but empty fails, while gcNone is Ok for a height and
    // NotFound for a name.
    const MDB_work_area_type wa = WithRgn("01");
    MDB_lcl_hgtdepth_type height;
    MDB_lcl_name_info_type name;
    EXPECT_EQ(Status_t::Failure, MDB_get_lcl_hgtdepth(wa, 0, height));
    EXPECT_EQ(Status_t::Ok, MDB_get_lcl_hgtdepth(wa, gcNone, height));
    EXPECT_EQ(Status_t::NotFound, MDB_get_lcl_name_info(wa, gcNone, name));
}

TEST(LocalFields, VerticesAndRestrictionsAreLists) {
    const char* const field = "0f 02 0102 03 0405 06";
    // One more than the field holds, to show that the last entry keeps its zeros.
    std::array<MDB_lcl_labelvertex_type, 3> vertices;
    EXPECT_EQ(2, Got(MDB_get_lcl_labelvertex_cnt, field));
    EXPECT_EQ(Status_t::Ok, MDB_get_lcl_labelvertex_recs(WithRgn(field), 0, vertices));
    EXPECT_THAT(vertices, ElementsAre(FieldsAre(0x201, 3), FieldsAre(0x504, 6), FieldsAre(0, 0)));

    for (const auto& [form, bytes] :
         {std::pair{1, "07 2a 08 2b"}, {2, "07 2a000000 08 2b000000"}}) {
        const MDB_work_area_type wa = WithRgn(bytes);
        // `pos` starts at 0 because these bytes are bare entries with no length in front.
        MDB_lcl_marine_restriction_sws_type state{.total = 2,
                                                  .form = static_cast<std::uint8_t>(form)};
        MDB_lcl_marine_restriction_type entry;
        EXPECT_EQ(Status_t::Ok, MDB_get_nxt_lcl_marine_restriction(wa, state, entry));
        EXPECT_EQ(Status_t::Ok, MDB_get_nxt_lcl_marine_restriction(wa, state, entry));
        // The second entry is the one compared, as it comes out right only if the first call moved
        // on by the width of its form.
        EXPECT_THAT(entry, FieldsAre(8, 43));
        EXPECT_EQ(Status_t::Failure, MDB_get_nxt_lcl_marine_restriction(wa, state, entry));
    }
}

TEST(LocalFields, ListsOfPoints) {
    // Header 11 means two records, kinds of four bits and a length before each. The kind is the
    // low half of the first byte behind the length, so f3 gives 3.
    MDB_work_area_type wa = WithRgn("0d 11 05f3ff 0307");  // two records with lengths
    MDB_external_info_sws_type state;
    ASSERT_EQ(Status_t::Ok, MDB_get_lcl_pnt_extrnal_info(wa, 0, state.info));
    ASSERT_EQ(Status_t::Ok, MDB_get_1st_external_record(wa, state));
    EXPECT_EQ(3, state.rec_kind);
    ASSERT_EQ(Status_t::Ok, MDB_get_nxt_external_record(wa, state));
    EXPECT_EQ(7, state.rec_kind);
    EXPECT_EQ(Status_t::NotFound, MDB_get_nxt_external_record(wa, state));

    wa = WithRgn("09 85 02 1a 2b");
    // Widths are stored less 1, so these are 4, 4 and 7 bits. In 85 the low seven bits are
    // category 5, to which the base of 100 is added, and the top bit is the flag.
    wa.yp_widths = 3 | 3 << 5 | 6 << 10;
    wa.yp_cat_base = 100;
    MDB_lcl_yellow_pages_wa_type pages;
    MDB_lcl_yellow_pages_poi_type poi;
    MDB_lcl_yellow_pages_desc_text_type text;
    ASSERT_EQ(Status_t::Ok, MDB_get_lcl_pnt_yellow_pages_init(wa, pages, 0));
    ASSERT_EQ(Status_t::Ok, MDB_get_lcl_pnt_yellow_pages_info(wa, pages, poi));
    EXPECT_THAT(poi, FieldsAre(105, 1));
    ASSERT_EQ(Status_t::Ok, MDB_get_lcl_pnt_yellow_text_info(wa, pages, 2, text));
    EXPECT_EQ(11u, text.text_ref);
    // No text has key 9, so the first one is given, from the low half of 1a.
    ASSERT_EQ(Status_t::Ok, MDB_get_lcl_pnt_yellow_text_info(wa, pages, 9, text));
    EXPECT_EQ(10u, text.text_ref);

    wa = WithRgn("ff 31 12 7698 5b");
    // The base of 1 passes over ff. The low half of 31 is the count, 1; the next 12 bits are
    // 0x123, then come 0x9876 and the flag, which lands in bit 15.
    wa.rgnx_w52 = {0, 3 << 5 | 2 << 10 | 3 << 15, 1};
    MDB_lcl_poi_to_poi_wa_type table;
    std::vector<MDB_lcl_poi_to_poi_rel_type> relations;
    ASSERT_EQ(Status_t::Ok, MDB_get_lcl_pnt_poi_to_poi_open_wa(wa, table, 0));
    ASSERT_EQ(Status_t::Ok, MDB_get_lcl_pnt_poi_to_poi_info(wa, table, relations));
    EXPECT_THAT(relations, ElementsAre(FieldsAre(0x98768123, 5, 5)));
}

TEST(Aliases, ComeAfterTheOwnNameAndAreFoundByLanguageOrText) {
    FolderHost_t host(FolderHost_t::Files_t{});
    MDB_work_area_type wa = WithRgn("1b 42 03008005 050040c5 07000004");
    wa.user_hndl = &host;
    // The length is given because the text holds zeros. Labels 1, 3, 5 and 7 are A, B, C and C
    // again, so the alias at 7 repeats the one at 5 and is not listed.
    wa.lbl_file = FileOf(std::string("\0A\0B\0C\0C\0", 9));
    wa.lbl_data.sz = 9;
    wa.lbl_coding = 9;

    mdb_lcl_alias_info_type info;
    std::array<mdb_lcl_alias_type, 4> names;
    std::size_t count = 0;
    ASSERT_EQ(Status_t::Ok, mdb_get_lcl_alias_info(wa, 0, 1, info));
    ASSERT_EQ(Status_t::Ok, mdb_get_lcl_aliases(wa, info, names, count));
    EXPECT_THAT(
        std::span(names).first(count),
        ElementsAre(FieldsAre(2, 0, 1, 0), FieldsAre(5, 2, 3, 0), FieldsAre(5, 1, 5, 0xFF)));
    wa.rgn_ext_pnt.sect_misc = 0x109;
    ASSERT_EQ(Status_t::Ok, mdb_get_lcl_ha_types(wa, names[2], {}));
    EXPECT_EQ(9, names[2].alias_type);
    // `info` remembers how far the list was read, so a second call finds nothing more.
    EXPECT_EQ(Status_t::NotFound, mdb_get_lcl_aliases(wa, info, names, count));

    std::uint32_t label = 0;
    std::uint8_t index = 0;
    // No alias has language 4, so the own name, label 1, is the answer.
    for (const auto& [language, expected] : {std::pair{5, 5u}, {4, 1u}}) {
        host.language = language;
        EXPECT_EQ(Status_t::Ok, mdb_get_alias_lang_idx(wa, 0, 1, label, index));
        EXPECT_EQ(expected, label);
    }
    EXPECT_EQ(Status_t::NotFound, MDB_get_alias_id(wa, 0, 1, label, 3));
    EXPECT_EQ(1, mdb_get_alias_idx(wa, 0, 1, 3));
    // Label 7 is found by its text, which is that of label 5 at index 2.
    EXPECT_EQ(2, mdb_get_alias_idx(wa, 0, 1, 7));
}

}  // namespace
}  // namespace unt::testing
