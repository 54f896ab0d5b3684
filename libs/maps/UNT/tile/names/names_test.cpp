/*
 * Checks which name a feature gets and how the options shape it, on small towns built from
 * recipes. NameOf() takes its record by value, so the labels filled in by one call don't influence
 * the next. Records mostly start with just a reference or a link, which makes the code under test
 * find the rest itself.
 */
#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/graph/testing.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/names/feature_names.h"
#include "UNT/tile/names/label_text.h"
#include "UNT/tile/names/road_names.h"

namespace unt {
namespace {

using namespace lbl_option;
using enum Status_t;
using testing::Town_t;

template <typename Record>
std::string NameOf(MDB_work_area_type& wa, Record record, std::uint32_t options = 0) {
    // The first character is set so that a form which leaves the buffer untouched is noticed where
    // "" is expected.
    std::array<char, 200> text{'x'};
    EXPECT_EQ(Ok, MDB_get_lbl_id_ex(wa, record, text, options));
    return Narrowed(SystemTextIn(text), 1252, 99);
}

// A line of which only the link is known, as a route would have it.
MDB_uline_type LineOfLink(std::uint32_t link) {
    MDB_uline_type line;
    line.net_ofs = link;
    return line;
}

TEST(Names, ARoadGoesByItsLocalName) {
    // All four labels are road numbers with a shield code, so R has no local name of its own. The
    // search then goes on to the next road: to ON, which gives FAR, or with next=R back to R
    // itself, where it must end and settle for the first label.
    const std::string numbers = R"(label=\x021 label2=\x022 label3=\x023 label4=\x024 )";
    const struct {
        std::string road;
        std::uint32_t options;
        const char* name;
    } cases[] = {
        {"label=SR-9 label2=ELM label3=OAK", 0, "SR-9"},
        {"label=SR-9 label2=ELM label3=OAK", gcLocalName, "ELM"},
        {R"(label=\x0195 label2=ELM)", gcLocalName | gcShieldAsIcon, "[1]95"},
        {R"(label=\x01I-95 label2=ELM)", gcLocalName, "ELM"},
        {"label=SR-9 label2=ELM local=1", gcLocalName, "SR-9"},
        {"label=ORME label2=ELM languages=1,4", gcUserLanguage, "ELM"},
        {"label=ORME label2=ELM languages=1,4", 0, "ORME"},
        {"label=SR-9 label2=ORME label3=ULME languages=4,1,2", gcLocalName, "ORME"},
        {R"(label=\x027 label2=ELM languages=1,4)", gcUserLanguage | gcShieldAsIcon, "[2]7"},
        {numbers + "next=ON", gcLocalName, "FAR"},
        {numbers + "next=R", gcLocalName | gcShieldAsIcon, "[2]1"},
        {"label=SR-9 label2=ELM directions=1,3", gcLocalName | gcDirectionSuffix | gcTitleCase,
         "Elm E"},
        {"label=ELM directions=13", gcDirectionSuffix, "ELM"}};
    // Both formats must agree, although a line known by its link is read through the link only
    // outside format 2.
    for (const char* format : {"format=1", "format=2"}) {
        for (const auto& c : cases) {
            Town_t town(format,
                        "road 6 name=R " + c.road + " 0,0 9,0\nroad 6 name=ON label=FAR 9,0 9,9");
            EXPECT_EQ(c.name, NameOf(town, LineOfLink(town.Link("R")), c.options))
                << format << " " << c.road;
        }
    }
}

TEST(Names, AreFilledInWithoutABuffer) {
    // The two names have different languages, so the result shows whether the language was taken
    // into account.
    Town_t town("", "road 6 name=R label=ORME label2=ELM languages=1,4 directions=8 0,0 9,0");
    MDB_uline_type line;
    ASSERT_EQ(Ok, MDB_get_1st_line(town, line, shape_mode::gcAllPoints));
    // With an empty span only the record is filled in. The label found is decoded by the next
    // call, and the two points must have survived the search.
    EXPECT_EQ(Ok, MDB_get_lbl_id_ex(town, line, {}, 0));
    EXPECT_EQ("ORME", NameOf(town, line.shape.label_ref));
    EXPECT_EQ(2u, line.shape.points.size());
    // This record gives ELM where the line above gave ORME, as it goes by language without being
    // asked to.
    EXPECT_EQ("ELM", NameOf(town, MDB_nrst_linfo_type{.net_ofs = town.Link("R")}));

    std::array<char, 32> text{};
    PutSystemText(text, L"ORME");
    EXPECT_TRUE(MDB_append_direction(town, line, text, gcCodePageWide));
    EXPECT_EQ(L"ORME O", SystemTextIn(text));
    // The text already ends in a direction here. A further one is refused and not cut, which is
    // the case that WriteName() passes over.
    EXPECT_FALSE(MDB_append_direction(town, line, text, gcCodePageWide)) << "no room";
}

TEST(Names, OfAreasPointsAndTables) {
    Town_t tile("", R"(road 9 name=RAMP 0,0 9,0
        code 12345
        highway I-5
        area 3 0,0 9,0 9,9
        area 0x87.1 label=SEE language=2 aliases=1:LAC,4:LAKE 0,0 9,0 9,9
        point 0x20 label="7A " 0,0
        point 0x2A.3 0,0
        point 0x64 label=PEAK\x1e1\x1f900 0,0
        point 0x10B label=WIRT number=1 aliases=4:INN 0,0)");
    const auto area = [](std::uint32_t ref) {
        return mdb_ual_type_tag{.feature_ref = ref, .local_fields = {}, .points = {}};
    };
    const auto point = [](std::uint32_t ref) {
        return MDB_upnt_type{.feature_ref = ref, .local_fields = {}};
    };
    // The area has no label, but gcGenericRampName concerns ramps only. The road of type 9 below
    // is one and gets its generic name.
    EXPECT_EQ("", NameOf(tile, area(0x10001), gcGenericRampName));
    // The type is below the extended ones, so the subtype is asked for as 0. Title case applies to
    // generic names too.
    EXPECT_EQ("Area 3.0", NameOf(tile, area(0x10001), gcGenericName | gcTitleCase));
    EXPECT_EQ("line 9.0", NameOf(tile, LineOfLink(tile.Link("RAMP")), gcGenericRampName));
    EXPECT_EQ("SEE", NameOf(tile, area(0x18001)));
    EXPECT_EQ("LAKE", NameOf(tile, area(0x18001), gcUserLanguage));
    // Point 0x20 is an exit and gets icon 32 in front, which also removes the blank at the end.
    // Abbreviated, it gets no icon, and the blank stays.
    EXPECT_EQ("[32]7A", NameOf(tile, point(0x10001)));
    EXPECT_EQ("7A ", NameOf(tile, point(0x10001), gcAbbreviated));
    EXPECT_EQ("", NameOf(tile, point(0x10001), gcPhonetic));
    // 0x2A is 42. Points keep their subtype in the generic name even below the extended types.
    EXPECT_EQ("point 42.3", NameOf(tile, point(0x10002), gcGenericName));
    // The literal is split because "\x1f900" would be read as a single escape with five digits.
    EXPECT_EQ(
        "PEAK 1\x1f"
        "900",
        NameOf(tile, point(0x10003)));
    EXPECT_EQ("WIRT", NameOf(tile, point(0x18001)));
    EXPECT_EQ("INN", NameOf(tile, point(0x18001), gcUserLanguage));
    EXPECT_EQ("12345", NameOf(tile, PostalCodeName_t{1}));
    EXPECT_EQ("I-5", NameOf(tile, MDB_ex_rd_type{1}));
}

TEST(Names, AlternativesOfAPoint) {
    Town_t tile("", "road 6 0,0 9,0\npoint 0x10B label=OWN 0,0\npoint 0x10B label=ALT 0,0");
    // Label 1 is OWN, and label 5, stored in the entry below, is ALT. With the label already known
    // the point isn't read, so it needs no reference.
    MDB_upnt_type point{.type = 0x10B, .label_ref = 1, .local_fields = {.name_info_pos = 1}};
    // '\x84' has bit 2, so the first alternative is the stored label and the second is missing.
    // '\x89' has bits 0 and 3: the own name first, the stored one second. '\x06' has bit 1 but not
    // bit 3, which makes the own name the second.
    for (const auto& [flags, first, second] :
         {std::tuple{'\x84', "ALT", ""}, {'\x89', "OWN", "ALT"}, {'\x06', "", "OWN"}}) {
        // The zero in front puts the entry at position 1, where name_info_pos points.
        tile.rgn_file = testing::FileOf(std::string{'\0', 5 << 1 | 1, flags, 5, 0, 0, 0});
        // gcGenericName is added to show that a missing alternative stays empty and isn't replaced
        // by a generic name.
        EXPECT_EQ(first, NameOf(tile, point, gcFirstAlternativeName | gcGenericName));
        EXPECT_EQ(second, NameOf(tile, point, gcSecondAlternativeName));
    }
}

TEST(Names, StrayCharactersAreCut) {
    for (auto [stored, shown] : {std::pair<std::string, const char*>{"ELM C123:9", "ELM"},
                                 {"C123:9", "C123:9"},
                                 {"ELM C12", "ELM C12"}}) {
        // The string keeps its length and only gets a zero inside, so it is compared through
        // TextIn(), which stops there.
        CutStrayCharacters(stored);
        EXPECT_EQ(shown, TextIn(stored));
    }
}

}  // namespace
}  // namespace unt
