/*
 * Exercises Map_t against small map families written as text and opened on the spot, so that a
 * test's input stands next to the values it expects. Most tests build a one-leaf family through
 * MapOf, search the map, copy the results with AllOf and compare them. Tables that the text form
 * cannot express are put in by hand: the label file is replaced and the table entries in the map's
 * work area are pointed at it. Resolution, bounding box and type filters are state of the map that
 * searches change even through a const map, so the order of calls within a test matters. The last
 * test needs no map and checks the stored form of areas.
 */
#include "MPL/map/map.h"

#include <gmock/gmock.h>

#include <cmath>

#include "BIN/stringstream.h"
#include "MPL/exception.h"
#include "MPL/map/navaid.h"
#include "MPL/map/search_criteria.h"
#include "MPL/map/streaming.h"
#include "MPL/testing.h"
#include "TDB/map_access.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/label_options.h"
#include "support/fickle_file.h"
#include "support/product_files.h"

namespace {

using namespace mpl;
using namespace mpl::testing;
using product_files::FromHex;
using ::testing::_;
using ::testing::ElementsAre;
using ::testing::Field;
using ::testing::FieldsAre;
using ::testing::NanSensitiveDoubleEq;

// A search with this box is limited by resolution and type alone.
const geo::Box_t cWorld = unt::gcWorldBox;

// Its files stay readable after the family is gone.
Map_t MapOf(const std::string& tile) {
    // The tile text has to bring its own "tile" line, since the prefix stops after the product and
    // a single leaf.
    return MadeFamily_t(gcProduct + "leaf 1 0,0 1,1\n" + tile).Open();
}

// Copying the results lets a test count and index them, and keep them while later searches change
// the map's state.
template <typename Found>
auto AllOf(const Found& found) {
    return std::vector(found.begin(), found.end());
}

// For tables that the map writer does not write: the label file becomes these bytes.
void ReplaceLabelFile(const Map_t& map, const std::string& bytes) {
    // Copies of a map share its work area, so they read from the new file too, while labels that a
    // map has already fetched keep their old text.
    map.WorkArea().lbl_file = unt::File_t(std::make_unique<FickleFile_t>(bytes, 3));
}

TEST(Map, TellsWhatItsHeaderSays) {
    // The value 0x10000015 sets bits 28, 4, 2 and 0. Bit 28 alone asks for the reminder in the
    // next test, and bit 2 alone puts the house number after the street in the address test.
    const Map_t map = MapOf(R"(tile T id=77 kind=30 scale=10 properties=0x10000015 codepage=1251
        level 2 bits=16 inherited
        region
        level 1 bits=20
        region
        level 0
        point 1 5,5)");
    EXPECT_EQ(77, map.Info().map_id);
    EXPECT_EQ(win::EncodingFromCodePage(1251), map.Locale());
    EXPECT_TRUE(map.IsBaseMap());
    EXPECT_EQ(235, map.ScaleResolution());
    // The inherited level of 16 bits does not count, so the coarsest resolution is the 20 of level
    // 1.
    EXPECT_EQ(20, map.MinResolution());
    EXPECT_EQ(24, map.MaxResolution());
    EXPECT_TRUE(map.IsPartial() && map.AddrNumberIsAfterStreet() && map.RequiresNagMessage());
    EXPECT_FALSE(map.PostalCodeIsBeforeCity());
    EXPECT_EQ(1, map.BackgroundType());

    // With this header the scale of 10 is not reported. The only level is inherited, which leaves
    // no highest resolution either.
    const Map_t old = MapOf("tile T tre=123 kind=6 scale=10\nlevel 0 inherited\npoint 1 5,5");
    EXPECT_EQ(6, old.Series());
    EXPECT_FALSE(old.IsBaseMap());
    EXPECT_EQ(0, old.ScaleResolution());
    EXPECT_EQ(0, old.MaxResolution());
}

TEST(Map, TheRegistryLearnsOfReminders) {
    // The family is held in a variable because the loop needs its product, and no Map_t is opened:
    // the registry has to answer by itself.
    const MadeFamily_t family(gcProduct + RowOfRegions(1) +
                              "leaf 2\ntile T properties=0x10000000\npoint 1 0,0");
    for (const std::uint32_t region : {1, 2, 3}) {
        EXPECT_EQ(region == 2, tdb::MapAccess().RequiresNagMessage(family.Product(), region));
    }
}

TEST(Map, AFailedOpeningLeavesItClosed) {
    Map_t map = MapOf("tile T\npoint 1 5,5");
    // The path is copied beforehand because the failed opening closes the map, and the expected
    // message still has to name the image.
    const std::wstring path = map.Database().Path();
    EXPECT_EQ(L"Image: " + path + L"\nMap: NONE\nSort: S\nError code: 1\n",
              ReasonOf<MdbException_t>([&] { map.Open(3, map.Database(), L"NONE", L"S"); }));
    EXPECT_FALSE(map.IsOpen());
    // Setting search state on a closed map must be harmless, and the search for the nearest area
    // then reports failure instead of throwing.
    map.Resolution(20);
    map.BoundingBox(cWorld);
    unt::mdb_ual_type_tag area;
    EXPECT_FALSE(map.GetNrstArea({}, area));
}

TEST(Map, CopiesShareFilesAndSearchStateButNoLabels) {
    // The byte 0x1D parts the full text from the short one: GetLabel yields ONE and
    // GetLabelAbbrOrText yields 1.
    Map_t map = MapOf("tile T\nlevel 1 bits=20\nregion\nlevel 0\npoint 1 label=ONE\\x1D1 5,5");
    const std::uint32_t label = AllOf(map.FindPoints({unt::gcFullResolution, cWorld}))[0].label_ref;
    EXPECT_EQ(L"ONE", map.GetLabel(label, 0));
    // The same reference with other options must give a new text, not the one fetched just before.
    EXPECT_EQ(L"One", map.GetLabel(label, unt::lbl_option::gcTitleCase));
    EXPECT_EQ(L"1", map.GetLabelAbbrOrText(label));

    const auto files = OpenFileCount();
    const Map_t copy = map;
    // An equal count shows that the copy uses the files already open.
    EXPECT_EQ(files, OpenFileCount());
    copy.BoundingBox(BoxFrom(0, 0, 9, 9));
    EXPECT_TRUE(map.BoundingBox().Equals(BoxFrom(0, 0, 9, 9)));

    // With the file emptied, a label can only come from what a map remembers. The first map has
    // fetched this one; the copy did not take it over, so it has to read and fails.
    ReplaceLabelFile(map, "");
    EXPECT_EQ(L"ONE", map.GetLabel(label, 0));
    EXPECT_THAT(
        ReasonOf<MdbException_t>([&] { copy.GetLabel(label, 0); }),
        ::testing::EndsWith(L"Error while finding label " + std::to_wstring(label) + L"\n"));
    // Closing one map must leave its copies open.
    map.Close();
    EXPECT_EQ(1, copy.Id());
}

TEST(Map, FeaturesThatShareALabelHaveTheirOwnTexts) {
    // The label is the same for both features, but the point's type changes its text: 12 becomes
    // "Exit 12" at a point of type 0x20, and an alias replaces WIRT. The separator 0x1F stays in
    // the peak's text and turns into a blank in the road's. The wide literal is split after \x1F
    // because the escape would otherwise swallow the digits of 100.
    const struct {
        const char* point;
        const char* label;
        const wchar_t* ofPoint;
        const wchar_t* ofRoad;
    } cases[] = {
        {"0x20", "12", L"Exit 12", L"12"},
        {"0x66", "PEAK\\x1F100",
         L"PEAK\x1F"
         L"100",
         L"PEAK 100"},
        {"0x10B aliases=4:INN", "WIRT", L"INN", L"WIRT"},
    };
    for (const auto& c : cases) {
        const std::string label = std::string(" label=") + c.label;
        const Map_t map =
            MapOf("tile T\nline 6" + label + " 0,0 9,9\npoint " + c.point + label + " 0,0");
        const Line_t road = AllOf(map.FindLines({unt::gcFullResolution, cWorld})).at(0);
        const Point_t point = AllOf(map.FindPoints({unt::gcFullResolution, cWorld})).at(0);
        // Copied before any label is fetched, so both maps start with nothing remembered.
        const Map_t copy = map;
        constexpr std::uint32_t cOptions = unt::lbl_option::gcUserLanguage;
        // The first map is asked for the point and then the road, the copy the other way round. A
        // text remembered by label alone would show up as the wrong answer in one of the two
        // orders.
        EXPECT_EQ(c.ofPoint, map.GetLabel(point, cOptions));
        EXPECT_EQ(c.ofRoad, map.GetLabelAndId(road, cOptions).first);
        EXPECT_EQ(c.ofRoad, copy.GetLabelAndId(road, cOptions).first);
        EXPECT_EQ(c.ofPoint, copy.GetLabel(point, cOptions));
    }
}

TEST(Map, ALabelHasAtMost150Characters) {
    // This is the longest label allowed, and it must come back uncut.
    const Map_t map = MapOf("tile T\npoint 1 label=" + std::string(150, 'A') + " 5,5");
    EXPECT_EQ(std::wstring(150, L'A'),
              map.GetLabel(AllOf(map.FindPoints({unt::gcFullResolution, cWorld}))[0], 0));
}

TEST(Map, IterationsLeaveTheirCriteriaUnlessTheseArePutBack) {
    const Map_t map = MapOf(R"(tile T
        level 2 bits=16 inherited
        region
        level 1 bits=20
        area 3 0,0 160,0 160,160
        level 0
        area 1 0,0 90,0 90,90
        area 2 0,0 90,0 90,90
        area 2 500,0 590,0 590,90)");
    const Filter_t second(Filter_t::Inclusive, FilterElement_t::Whole(2));
    // This box covers the area at 500 to 590, so an exclusion that leaked into the next search
    // would lower its count from 2 to 1.
    const geo::Box_t excluded = BoxFrom(400, -9, 600, 99);
    map.ExclusionaryBoundingBox(excluded);
    {
        // Holds the map's criteria and puts them back at the end of the block. It needs a name, as
        // a temporary would restore them at once.
        const SearchCriteria_t restored(map);
        EXPECT_EQ(2, AllOf(map.FindAreas({unt::gcFullResolution, cWorld, second})).size());
        // A box that was never set matches nothing; it does not stand for the whole world.
        EXPECT_TRUE(map.FindAreas({unt::gcFullResolution, geo::Box_t()}).empty());
        // No level has 21 bits, so the search falls back to the one with 20, where area 3 is the
        // only one.
        const auto coarse = AllOf(map.FindAreas({21, BoxFrom(0, 0, 9, 9)}));
        ASSERT_EQ(1, coarse.size());
        EXPECT_EQ(3, map.Area(coarse[0].feature_ref).type);
        // The map is left at the resolution of the level used, not at the 21 asked for.
        EXPECT_EQ(20, map.Resolution());
        EXPECT_FALSE(map.ExclusionaryBoundingBox().IsKnown());
        // The level of 20 bits is still selected and its one area has type 3, so nothing of type 2
        // is left.
        map.ValidAreaType(2);
        EXPECT_FALSE(map.HaveAreaData());
    }
    EXPECT_EQ(24, map.Resolution());
    EXPECT_TRUE(map.BoundingBox().Equals(cWorld));
    EXPECT_TRUE(map.ExclusionaryBoundingBox().GetValue().Equals(excluded));
    // An empty list of types means no restriction, which is why area data is found again below.
    EXPECT_TRUE(map.AreaTypes().empty());
    EXPECT_TRUE(map.HaveAreaData());
    EXPECT_FALSE(map.HaveLineData());
    // A reference that leads to no area throws rather than giving an empty one.
    EXPECT_THROW(map.Area(unt::FeatureRef(3, 9)), MdbException_t);
}

TEST(Map, HeightsAndDepthsComeFromTheLabelLast) {
    // NAN stands for "none". A bare number in a label counts as feet, so 10 gives 3.048 metres,
    // while "12.5 Meters" is taken as it is. The field 0407 and the class 9007 both give 7
    // although the label says 10, so the label is used only when they are missing. A peak's label
    // needs the separator: PEAK\x1F100 gives 30.48, but a plain 100 gives nothing.
    const struct {
        const char* feature;
        double height, depth;
    } cases[] = {
        {"line 0x49.4 label=\"Fc 12.5 Meters\"", NAN, 12.5},
        {"line 0x49.2 label=10", 3.048, NAN},
        {"line 0x23 label=10", 3.048, 3.048},
        {"line 6 label=10", NAN, NAN},
        {"line 0x49.0 label=10 field3=0364", 3.048, NAN},  // a height in tenths of a foot
        {"line 0x49.0 label=10 field3=0407", NAN, 7},      // a depth in metres
        {"line 0x43.1 label=10 class=9007", NAN, 7},
        {"area 0x87.1 field2=0507", 7, NAN},
        {"point 0x63", NAN, NAN},
        {"point 0x66 label=PEAK\\x1F100", 30.48, NAN},
        {"point 0x66 label=100", NAN, NAN},
        {"point 0x104.1 label=ROCK class=9007", 7, NAN},
        {"point 0x104.1 label=ROCK", NAN, NAN},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.feature);
        // Four letters are enough to tell a point, which takes one position, from a line or area,
        // which gets three.
        const std::string kind = std::string(c.feature).substr(0, 4);
        const Map_t map =
            MapOf(std::string("tile T\n") + c.feature + (kind == "poin" ? " 0,0" : " 0,0 9,0 9,9"));
        // Stays empty if no feature turns up, and then the comparison below fails instead of
        // passing unnoticed.
        std::vector<double> found;
        for (const Area_t& area : map.FindAreas({unt::gcFullResolution, cWorld})) {
            found = {map.GetAreaHeight(area), map.GetAreaDepth(area)};
        }
        for (const Line_t& line : map.FindLines({unt::gcFullResolution, cWorld})) {
            // Lines and points take their label from the caller, whereas areas are asked without
            // one.
            const std::wstring label = map.GetLabelAndId(line, 0).first;
            found = {map.GetLineHeight(line, label), map.GetLineDepth(line, label)};
        }
        for (const Point_t& point : map.FindPoints({unt::gcFullResolution, cWorld})) {
            const std::wstring label = map.GetLabel(point, 0);
            found = {map.GetPointHeight(point, label), map.GetPointDepth(point, label)};
        }
        // NaN is unequal even to itself, so an ordinary comparison would reject the rows that
        // expect none.
        EXPECT_THAT(found,
                    ElementsAre(NanSensitiveDoubleEq(c.height), NanSensitiveDoubleEq(c.depth)));
    }

    Area_t area;
    // The top bit is set, so a signed reading would turn this depth negative. The map is a closed
    // one: the answer comes from the area alone.
    area.aux = {unt::ClassKind_t::Range, unt::ClassDepth_t{2, 0x80000000}};
    EXPECT_EQ(2147483648.0, Map_t().GetAreaDepth(area));
    area.aux = {unt::ClassKind_t::Depth, unt::ClassDepth_t{5, 1}};
    EXPECT_TRUE(std::isnan(Map_t().GetAreaDepth(area)));
}

TEST(Map, ElevationsOutliveTheCopyThatPreparedThem) {
    const Map_t map = MapOf(R"(tile T feet
        line 0x20 0,0 100,100
        elevation 0 0,100 step=100 near=1 lowest=0 highest=99
        samples 0 0 none
        samples 0 0 none)");
    // The copy dies at the end of this statement, so what it prepared must live in state shared
    // with the original.
    Map_t(map).InitializeDem(unt::gcFullResolution);
    // The tolerance is just over one foot, 0.3048 metres, as the tile stores its heights in feet.
    EXPECT_NEAR(0, map.GetDemElevation(At(50, 50)), 0.31);
    EXPECT_TRUE(std::isnan(map.GetDemElevation(At(900, 50))));
    EXPECT_TRUE(map.HaveElevationData());
    // Preparing the elevations must leave no line filter behind in the shared search state.
    EXPECT_TRUE(map.LineTypes().empty());

    glo::Optional_t<int> low = 0, high = 9000;
    // With false the given range is only widened: 0 drops to -79, while 9000 already lies above
    // the map's top and stays. With true it is replaced, so the high end comes down to 7803.
    map.GetDemElevationRange(low, high, false);
    EXPECT_TRUE(low.Equal(-79) && high.Equal(9000));
    map.GetDemElevationRange(low, high, true);
    EXPECT_TRUE(low.Equal(-79) && high.Equal(7803));

    const Map_t flat = MapOf("tile T\nline 6 0,0 9,9");
    EXPECT_TRUE(std::isnan(flat.GetDemElevation(At(5, 5))));
    EXPECT_FALSE(flat.HaveDemData() || flat.HaveElevationData());
}

TEST(Map, ATextEntityIsOneItemHoweverLong) {
    const Map_t map = MapOf("tile T\npoint 1 0,0");
    const std::string longText(700, 'x');
    const std::string block = FromHex(
                                  "0002"
                                  "fa0a"
                                  "0300") +
                              longText +
                              FromHex(
                                  "07"
                                  "0900") +
                              "y";
    ReplaceLabelFile(map, block);
    // The table starts at the beginning of the new file and spans all of it, so that both entities
    // lie inside.
    map.WorkArea().txt_tbl = {.ofs = 0, .sz = static_cast<std::uint32_t>(block.size())};

    const auto entities = AllOf(map.FindTextEntities(0));
    // A count of 2 shows that the 700 characters were not split into several items.
    ASSERT_EQ(2, entities.size());
    EXPECT_EQ(longText, entities[0].text);
    EXPECT_EQ(3, entities[0].Type());
    EXPECT_EQ("y", entities[1].text);
    EXPECT_EQ(0, entities[1].Type());
}

TEST(Map, TheHouseNumberGoesWhereTheCountryPutsIt) {
    // Without a number the street stands alone, with no stray blank. The last row has letters
    // outside ASCII, to check the conversion of both the normal and the raw text.
    const struct {
        const char* tile;
        const char* point;
        const wchar_t* address;
    } cases[] = {
        {"", "42 number=12 street=MAIN", L"12 MAIN"},
        {"properties=4", "42 street=MAIN", L"MAIN"},
        {"properties=4", "0x10B number=12 street=MAIN", L"MAIN 12"},
        {"properties=4 codepage=65001", "42 number=12-3B street=GRÜNSTRAßE",
         L"GRÜNSTRAßE 12 DEPT B"},
    };
    for (const auto& c : cases) {
        const Map_t map =
            MapOf(std::string("tile T ") + c.tile + "\npoint " + c.point + " label=INN 0,0");
        const Point_t point = AllOf(map.FindPoints({unt::gcFullResolution, cWorld}))[0];
        EXPECT_EQ(c.address, unt::SystemTextIn(map.ExtendedPoint(point, 0).street_txt));
        // Raw text stays in the map's own code page and must be widened with it, while the normal
        // text above is in the system's encoding. Both have to yield the same address.
        const auto raw = map.ExtendedPoint(point, unt::lbl_option::gcRaw).street_txt;
        EXPECT_EQ(c.address, unt::Widened(unt::TextIn(raw), map.WorkArea().code_page));
        EXPECT_TRUE(map.GetEntryPoints(point).empty());
    }
}

TEST(Map, APointHasItsEntrances) {
    constexpr std::uint32_t cHasEntrances = 0x100;
    const Map_t map = MapOf("tile T\npoint 1 0,0");
    const std::string details = FromHex(
        "000000"
        "25"
        "41010000000040"
        "40"
        "110200000300800500c0");
    ReplaceLabelFile(map, details);
    // The details are found through this offset, and the mask set next tells the map that its
    // points may have entrances.
    map.WorkArea().poi_props = {.ofs = 0, .sz = static_cast<std::uint32_t>(details.size())};
    map.WorkArea().poi_glbl_mask = cHasEntrances;

    Point_t point = map.Point(unt::FeatureRef(1, 1));
    EXPECT_TRUE(map.GetEntryPoints(point).empty());
    // Zero is a real reference, to the details at the start of the table, and not a sign for
    // "none".
    point.poi_ref = 0;
    EXPECT_THAT(map.GetEntryPoints(point),
                ElementsAre(FieldsAre(geo::Position_t(geo::gcMinLat, 256), 0, true, 0),
                            FieldsAre(At(2, 3), 0, false, 3)));
}

TEST(Map, FeaturesMayHaveTheirOwnLookAndAClearance) {
    const Map_t map = MapOf(R"(tile T
        declare area 0 size=2
        declare line 0 size=2
        declare point 0 size=1
        declare point 2 size=1
        declare point 3 size=2   # its size is sought in the fourth declaration
        area 0x87.1 field0=450d field1=02080000070201 0,0 9,0 9,9
        area 0x87.1 0,0 9,0 9,9
        line 0x41.1 field0=4601 field1=02080000080201 0,0 9,9
        line 0x41.1 0,0 9,9
        point 0x103.1 field1=02080000090201 field3=3412 0,0
        point 0x103.1 0,0)");
    // Each kind has two features in the order written: index 0 has fields of its own and index 1
    // has none.
    const std::vector<Area_t> areas = AllOf(map.FindAreas({unt::gcFullResolution, cWorld}));
    std::vector<Line_t> lines = AllOf(map.FindLines({unt::gcFullResolution, cWorld}));
    const std::vector<Point_t> points = AllOf(map.FindPoints({unt::gcFullResolution, cWorld}));

    std::uint8_t fill = 0;
    std::uint32_t symbol = 0;
    unt::MDB_lcl_clear_info_tag_type ofArea, ofLine, ofPoint;
    // The plain features go first, so that the values checked after the loop are those of the
    // features with fields.
    for (const bool hasFields : {false, true}) {
        const std::size_t i = hasFields ? 0 : 1;
        // All eight answers must agree with hasFields. The elements of a braced list are evaluated
        // in order, so at() checks each index before the unchecked [] uses it again.
        EXPECT_THAT(
            (std::array{map.GetLocalAreaFillStyle(areas.at(i), fill),
                        map.GetLocalPointSymbol(points.at(i), symbol),
                        map.GetLocalAreaClearance(areas[i], ofArea),
                        map.GetLocalLineClearance(lines.at(i), ofLine),
                        map.GetLocalPointClearance(points[i], ofPoint),
                        Map_t::HasLocalClearance(areas[i]), Map_t::HasLocalClearance(lines[i]),
                        Map_t::HasLocalClearance(points[i])}),
            ::testing::Each(hasFields));
    }
    EXPECT_EQ(3, fill);
    // The field is written as 3412, with the low byte first.
    EXPECT_EQ(0x1234, symbol);
    // The three values differ, so a clearance taken from the wrong kind of feature would show.
    EXPECT_THAT((std::array{ofArea.clear_val1, ofLine.clear_val1, ofPoint.clear_val1}),
                ElementsAre(7, 8, 9));

    // Asserted first because std::get throws if the line holds another kind of value.
    ASSERT_TRUE(map.LineStyleOverride(lines[0]));
    const auto& look = std::get<unt::ClassColourAndStyle_t>(lines[0].aux.values);
    EXPECT_EQ(5, look.cl_colour);
    EXPECT_EQ(6, look.cl_style);
}

TEST(Map, APhotoComesWholeOrNotAtAll) {
    const Map_t map = MapOf(R"(tile T
        photo 0102
        photo 030405
        point 0x20 label=EXIT photos=65545,65537 0,0   # the first leads nowhere
        point 0x107.13 class=a00100 0,0)");
    const Point_t point = map.Point(unt::FeatureRef(1, 1));
    // The number 65537 is 65536 + 1 and gives index 1. The other is 65536 + 9, and with only two
    // photos index 9 is dropped.
    EXPECT_THAT(map.GetExtendedInfoPhotoIndices(map.ExtendedPoint(point, 0)), ElementsAre(1));

    std::vector<std::uint8_t> bytes;
    EXPECT_TRUE(map.GetPhotoData(1, bytes));
    EXPECT_THAT(bytes, ElementsAre(3, 4, 5));
    // Photos count from zero, so 2 is just past the last.
    EXPECT_FALSE(map.GetPhotoData(2, bytes));
    map.WorkArea().photo_w18 = 0x7FFFFFFF;  // the size of all photos, and so the end of the last
    EXPECT_FALSE(map.GetPhotoData(1, bytes));
    // A photo that cannot be read whole leaves the buffer empty, without a partial result.
    EXPECT_TRUE(bytes.empty());
}

TEST(Map, TheServicesOfAnExitEndAtTheirMark) {
    const Map_t map = MapOf("tile T\npoint 1 0,0");
    ReplaceLabelFile(map, FromHex("0100000000"
                                  "0200c04309"
                                  "0300000000"));
    // Three records of five bytes fill the replaced file exactly. The second carries the mark, so
    // the third must not appear in the list.
    map.WorkArea().exit = {.rec_sz = 5, .cnt = 3};
    EXPECT_THAT(AllOf(map.FindServices(1)),
                ElementsAre(Field(&unt::MDB_ex_srvc_type::srvc_ref, 1),
                            Field(&unt::MDB_ex_srvc_type::srvc_ref, 2)));
    // The call itself throws for a record past the count of 3, before any iteration.
    EXPECT_THROW(map.FindServices(4), MdbException_t);
}

TEST(Map, ALightHasItsSectorsFlashesAndNavaid) {
    const Map_t map = MapOf(
        "tile T\npoint 0x101 0,0 class=e01d000900641000d0a70083433f0581 "
        "field2=8122000006c1c2c3440b0100000003170200000041090a000214000700\n"
        "point 0x101 9,9");
    const std::vector<Point_t> points = AllOf(map.FindPoints({unt::gcFullResolution, cWorld}));
    // The second sector starts where the first ends and runs back to 100, so it passes through
    // zero and its start is the larger number.
    EXPECT_THAT(AllOf(map.FindLightSectors(points[0].aux)),
                ElementsAre(FieldsAre(100, 2000, 1, _), FieldsAre(2000, 100, 2, _)));
    EXPECT_THAT(AllOf(map.FindLightFlashes(points[0].aux)),
                ElementsAre(FieldsAre(3, 1), FieldsAre(3, 1), FieldsAre(68, 1)));
    // A point without light data yields an empty range, not an exception.
    EXPECT_TRUE(map.FindLightSectors(points[1].aux).empty());

    ASSERT_TRUE(Map_t::HasLocalNavaid(points[0]));
    const Navaid_t navaid(map, points[0]);
    EXPECT_EQ(6, navaid.BuoyColor());
    EXPECT_EQ(3, navaid.LightColor());
    ASSERT_EQ(2, navaid.GetLights().size());
    EXPECT_EQ(2, navaid.GetLights()[1].sectors.size());
    // An ordering fit for sorting must never place an element before itself.
    EXPECT_FALSE(navaid.LessThan(navaid));
    // Unlike the searches above, the constructor refuses a point that has no navaid data.
    EXPECT_THROW(Navaid_t(map, points[1]), MdbException_t);
}

TEST(Streaming, AreasKeepTheirLayoutAndPointsAreAppended) {
    const unt::mdb_ual_type_tag area{0x4B, 1, 2, 3, {4, 5, 6, 7}, {}, false, {{8, 9}}};
    const std::string stored = FromHex(
        "4b00010200000003000000"
        "04000000050000000600000007000000"
        "010000000800000009000000");
    bin::stringstream out;
    out << area;
    EXPECT_EQ(stored, out.str());

    unt::mdb_ual_type_tag read;
    // Reading adds to the points already there, so this one and the stored one make two. A caller
    // who wants only the stored points has to pass an empty area.
    read.points = {{1, 1}};
    EXPECT_FALSE((out >> read).fail());
    EXPECT_EQ(area.bbox, read.bbox);
    EXPECT_EQ(3, read.label_ref);
    EXPECT_EQ(2, read.points.size());

    std::string endless = stored;
    // The count of points starts at byte 27, after the 11 bytes of the first row and the 16 of the
    // second. The new count promises far more points than follow.
    endless.replace(27, 4, "\xff\xff\xff\xff");
    bin::stringstream in(std::vector<char>(endless.begin(), endless.end()));
    unt::mdb_ual_type_tag untouched;
    EXPECT_TRUE((in >> untouched).fail());
    // The type comes first in the stream, so it was read before the failure; the target may change
    // only once everything has been read.
    EXPECT_EQ(0, untouched.type);
}

}  // namespace
