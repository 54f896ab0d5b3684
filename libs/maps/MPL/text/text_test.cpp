/*
 * Checks title case, numbers in labels, the choice of language, built-in names and custom draw
 * types. The draw type tests share one text description of a types file, from which MadeFamily_t
 * makes a family; they then ask the product's or family's draw types about it, directly or through
 * an opened map. Several of them depend on the order of their steps, as they compare the state
 * before and after a file is replaced or a thread ends.
 */
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <thread>

#include "MPL/exception.h"
#include "MPL/testing.h"
#include "MPL/text/custom_draw_types.h"
#include "MPL/text/generic_labels.h"
#include "MPL/text/label_values.h"
#include "MPL/text/title_case.h"
#include "TDB/map_access.h"
#include "UNT/tile/label_options.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using ::testing::Each;
using ::testing::ElementsAre;

// "A O THE X" shows both sides of the rule for single letters: A and O come before the first
// longer word and stay, while THE is lowered. "Lake Of The Woods" keeps its capitals because the
// small words are matched only in capitals.
TEST(TitleCase, FollowsItsOwnRules) {
    const std::pair<std::wstring, std::wstring> cases[] = {
        {L"OF MICE AND MEN", L"Of Mice and Men"},
        {L"A LAKE, A HILL", L"A Lake, a Hill"},
        {L"A O THE X", L"A O the X"},
        {L"MCAS MIRAMAR NE", L"MCAS Miramar NE"},
        {L"MC", L"Mc"},
        {L"I-95 NORTH 3RD", L"I-95 North 3rd"},
        {L"Lake Of The Woods", L"Lake Of The Woods"},
        {L" (ΟΔΟΣ ΩΣ) ", L" (Οδος Ως) "},
        {L"ßE İİ AT", L"SSe İi at"},  // the first word grows
        {L"İZMİR SELİMİYE 3İ", L"İzmir Selimiye 3i"},
        {L"", L""},
    };
    for (auto [text, expected] : cases) {
        TitleCase(text);
        EXPECT_EQ(expected, text);
    }
}

TEST(TitleCase, InPlaceNeverGrowsNorPartsACharacter) {
    // The text has room for five characters, but ß becomes SS and the result "SSe Ab" has six, so
    // the last one is lost.
    wchar_t wide[] = L"ßE AB";
    TitleCase(wide);
    EXPECT_STREQ(L"SSe A", wide);

    // The text takes 1 + 2 + 2 = 5 bytes, and its title case 1 + 3 + 2 = 6. Cutting at five would
    // split the last letter, so it goes as a whole and four bytes remain.
    char utf8[] = "AȺÄ";  // the small form of the second letter is a byte longer
    TitleCase(utf8, win::gcEncodingUtf8);
    EXPECT_STREQ("Aⱥ", utf8);

    // The same call changes a text in code page 1252 and leaves one in 1251 as it was.
    MDB_user_hndl_type_struct host;
    EXPECT_EQ("K\xF6ln", host.TitleCase({"K\xD6LN", 1252}));
    EXPECT_EQ("KIEV", host.TitleCase({"KIEV", 1251}));
}

TEST(LabelValues, ReadOnlyPlainNumbers) {
    // 120 feet are 36.576 metres; the E of EAST must not spoil the number as an unfinished
    // exponent.
    EXPECT_DOUBLE_EQ(36.576, GetElevationFromLabel(L"120EAST"));
    EXPECT_DOUBLE_EQ(-0.1524, GetDepthFromLabel(L"\t-.5,7"));
    EXPECT_EQ(7, LeadingNumber(L"+7"));
    // Each of these has to end as NaN and not as zero, which would pass for a real depth.
    for (const wchar_t* text : {L"", L"INFO", L"NAN", L"-", L"+-1", L"E5", L"1e999", L"x1"}) {
        EXPECT_TRUE(std::isnan(GetDepthFromLabel(text))) << text;
    }
    // Unit 4 is Fathoms and unit 1 TenthsOfAFoot; 5 is the first value past the enumeration.
    EXPECT_DOUBLE_EQ(18.288, MdbUnitsToMeters(10, 4));
    EXPECT_DOUBLE_EQ(0.3048, MdbUnitsToMeters(10, 1));
    EXPECT_TRUE(std::isnan(MdbUnitsToMeters(10, 5)));
}

// An unknown tag is skipped, and the first known one wins over those after it. A list without a
// known tag still gets an answer, 4.
TEST(Language, TheFirstKnownLocalisationCounts) {
    EXPECT_EQ(35, EngineLanguageOf(std::vector<std::string>{"tlh", "pt-BR", "de"}));
    EXPECT_EQ(4, EngineLanguageOf(std::vector<std::string>{"tlh"}));
}

// A key that lacks a text is recognised by its "IDS_" prefix showing up in the label. The loops go
// past the highest type in the tables, 0x13B, so that the fallback keys are checked too.
TEST(GenericLabels, EveryKeyHasAText) {
    for (const auto label :
         {mdb_get_generic_area_lbl, mdb_get_generic_line_lbl, mdb_get_generic_pnt_lbl}) {
        for (std::uint16_t type = 0; type < 0x140; ++type) {
            for (std::uint8_t subtype = 0; subtype < 32; ++subtype) {
                ASSERT_FALSE(label(type, subtype).starts_with("IDS_")) << label(type, subtype);
            }
        }
    }
    EXPECT_EQ(L" ", IconText(5, true));
    EXPECT_EQ(L"Route ", IconText(5, false));
    EXPECT_EQ(L"Exit ", IconText(32, true));
    EXPECT_EQ(L"", IconText(7, false));
}

// The area type 133.3 is called "a" in German and "b" in English.
const std::string cTypes = R"(
    types A.TYP
    style area 133 subtype=3 370100000200000d0261000462000a090000
    style line 6 00000100000200000305
    style line 6 qualifiers=0x0201 080001000002000001000000
    style point 1 01020202100000ff00ff000402
    layer 1 2
    layer 133 mask=8
    logo 300 010101010001000000
)";

TEST(CustomDrawTypes, AnswerFromTheFamilysFile) {
    const MadeFamily_t family(cTypes + gcProduct);
    const CustomDrawTypes_t& types = CustomDrawTypesOfProduct(family.ProductId());
    EXPECT_TRUE(tdb::MapAccess().IsCustomDrawn(family.id));

    CustomDrawTypes_t::ZOrder_t render, nearest;
    types.GetAreaRenderZOrder(render);
    types.GetAreaNearestZOrder(nearest);
    ASSERT_EQ(2, render.size());
    EXPECT_TRUE(types.HasAreaZOrder());
    // The mask of layer 133 is a set of bits by subtype: 8 is bit 3, so subtype 3 belongs to the
    // layer and subtype 2 does not.
    EXPECT_TRUE(render[0].has(2) && render[1].has(133, 3) && !render[1].has(133, 2));
    // The nearest order is the render order reversed.
    EXPECT_THAT(nearest, ElementsAre(render[1], render[0]));

    unt::MDB_typ_cline_tag_type line;
    EXPECT_TRUE(types.GetLineInfo(6, 0, line));
    EXPECT_FALSE(types.GetLineInfo(7, 0, line));

    std::vector<std::uint32_t> pattern(32 * 32);
    EXPECT_FALSE(types.GetLinePattern(line, pattern));
    ASSERT_TRUE(types.GetLineInfoEx(6, 0, 1, 2, line));
    ASSERT_TRUE(types.GetLinePattern(line, pattern));
    EXPECT_THAT(std::span(pattern).first(2), ElementsAre(1, 2));
    unt::MDB_typ_carea_tag_type area;
    ASSERT_TRUE(types.GetAreaInfo(133, 3, area));
    ASSERT_TRUE(types.GetAreaPattern(area, pattern));
    EXPECT_THAT(pattern, Each(1));
    // A pattern needs 32 * 32 = 1024 pixels; a buffer one short must be refused, not partly
    // filled.
    EXPECT_FALSE(types.GetAreaPattern(area, std::span(pattern).first(1023)));

    CustomDrawPoint_t point;
    // Type 2 has no point style, so the object must report that nothing is custom drawn before it
    // is used again for type 1.
    types.GetPointInfo(2, 0, point);
    EXPECT_FALSE(point.IsCustomDrawn());
    types.GetPointInfo(1, 0, point);
    unsigned int width = 0, height = 0;
    point.GetSize(width, height);
    std::vector<std::uint32_t> pixels(width * height);
    ASSERT_TRUE(types.GetPointSymbol(point, pixels));
    EXPECT_THAT(pixels, ElementsAre(0xFF0000, 0xFF00, unt::gcTransparent, 0xFF0000));

    // Works on a copy with an absurd colour count, which has to be refused instead of being
    // followed beyond the data.
    unt::MDB_typ_cpnt_info_type damaged = *point.CustomImageInfo();
    damaged.day.clr_cnt = 0xFFFFFFFF;
    EXPECT_FALSE(types.GetPointCustomSymbol(damaged, pixels));

    // The new content has no types file, so the answer given at the start of the test must change.
    family.Exchange(gcProduct);
    EXPECT_FALSE(tdb::MapAccess().IsCustomDrawn(family.id));
}

// Brand 300 has a bitmap, and 301 has one besides its vectors; both can be drawn. Brand 302 has
// vectors alone and the last point has no brand, so these two yield nothing.
TEST(CustomDrawTypes, ABrandedPointGetsItsLogo) {
    const MadeFamily_t family(cTypes + R"(
        logo 301 0410100501ff 010101010001000000   # vectors, and a bitmap
        logo 302 0410100501ff
        )" + gcProduct + R"(
        leaf 1
        tile T
        point 0x10B label=A brand=300 0,0
        point 0x10B label=B brand=301 1,1
        point 0x10B label=C brand=302 2,2
        point 0x10B 9,9)");
    const Map_t map = family.Open();
    std::vector<bool> haveLogos;
    for (const Point_t& point : map.FindPoints(map.PointCriteria())) {
        CustomDrawPoint_t drawing;
        CustomDrawTypesOfFamily(family.id).GetPointInfo(point, map, 0, 0, drawing);
        std::array<std::uint32_t, 1> pixel{};
        // The image info is tested first, as a point without a brand has none to draw from.
        haveLogos.push_back(drawing.BrandImageInfo() &&
                            CustomDrawTypesOfFamily(family.id).GetPointSymbol(drawing, pixel));
    }
    EXPECT_THAT(haveLogos, ElementsAre(true, true, false, false));
}

// Both tiles hold the same area type, but the second names another family in its header. The name
// "b" from this family's draw types must not reach it, even though the map was opened through this
// family.
TEST(CustomDrawTypes, NameTheTypesOfTheFamilyInTheTilesHeader) {
    const MadeFamily_t family(cTypes + gcProduct + R"(
        leaf 1
        tile OURS
        area 133.3 0,0 9,0 9,9
        leaf 2
        tile FOREIGN family=9
        area 133.3 0,0 9,0 9,9)");
    const auto labelIn = [&](std::uint32_t region) {
        const Map_t map = family.Open(region);
        return map.GetLabel(*map.FindAreas(map.AreaCriteria()).begin(),
                            unt::lbl_option::gcGenericName);
    };
    EXPECT_EQ(L"b", labelIn(1));
    EXPECT_EQ(L"Map Feature", labelIn(2));
}

TEST(CustomDrawTypes, AThreadHasItsOwnUntilItEnds) {
    const MadeFamily_t family(cTypes + gcProduct);
    // A damaged types file must leave draw types that are not open, without an exception.
    const MadeFamily_t damaged("file TYP A.TYP 0011\n" + gcProduct);
    EXPECT_FALSE(CustomDrawTypesOfFamily(damaged.id).IsOpen());

    const CustomDrawTypes_t* ours = &CustomDrawTypesOfFamily(family.id);
    // Counted after this thread has opened its own draw types, so that the one file more seen
    // below belongs to the other thread.
    const auto before = OpenFileCount();
    std::thread([&] {
        // This call opens the file, so it has to come before the count. The addresses can be
        // compared because the object of the first thread is still alive.
        EXPECT_NE(ours, &CustomDrawTypesOfFamily(family.id));
        EXPECT_EQ(before + 1, OpenFileCount());
    }).join();
    // Once the thread has been joined, its file must be closed, while this thread keeps the same
    // object as before.
    EXPECT_EQ(before, OpenFileCount());
    EXPECT_EQ(ours, &CustomDrawTypesOfFamily(family.id));
}

}  // namespace
