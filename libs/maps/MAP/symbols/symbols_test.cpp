/*
 * Tests the way from a point to its picture, from the bare tables up to the drawn pixels. The
 * first tests call the lookups directly; the fixture then opens small made-up maps and resolves
 * points through an image list of its own. Pictures made on demand have no fixed number, so they
 * are compared by their pixels, their amount of ink or whether they share an index. The last tests
 * cover which threads share the image lists and how the icons of trails are read and kept.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <future>
#include <set>
#include <string>
#include <vector>

#include "BIN/stringstream.h"
#include "MAP/colors/colors.h"
#include "MAP/settings/display_settings.h"
#include "MAP/symbols/image_broadcaster.h"
#include "MAP/symbols/navaid_colors.h"
#include "MAP/symbols/symbol.h"
#include "MAP/symbols/symbol_tables.h"
#include "MPL/testing.h"
#include "UNT/side/sql/query.h"
#include "UNT/side/sql/sql_files.h"

namespace map {
namespace {

using mpl::testing::gcProduct;
using mpl::testing::MadeFamily_t;
using ::testing::ElementsAre;

// Default, NOAA and IALA, in that order, so that one expectation shows how the three differ for
// the same point.
std::array<int, 3> LookupAll(int type, int subtype) {
    return {LookupDefaultSymbolImage(type, subtype), LookupNoaaSymbolImage(type, subtype),
            LookupIALASymbolImage(type, subtype)};
}

TEST(SymbolTables, ChooseByTypeAndSubtype) {
    // Type 258 is a buoy, 0x102, and subtype 20 is one for which all three tables disagree.
    EXPECT_THAT(LookupAll(258, 20), ElementsAre(86, 276, 273));
    EXPECT_THAT(LookupAll(258, 23), ElementsAre(92, 92, 92));
    // Subtype 25 is the first past the end of both buoy tables.
    EXPECT_THAT(LookupAll(258, 25), ElementsAre(88, 277, 277));
    EXPECT_THAT(LookupAll(257, 200), ElementsAre(114, 272, 272));
    // Type 45 is neither a light nor a buoy, so both navaid lookups give the dot.
    EXPECT_THAT(LookupAll(45, 18), ElementsAre(32, 1, 1));
    EXPECT_THAT(LookupAll(263, 14), ElementsAre(292, 1, 1));
    EXPECT_THAT(LookupAll(19, 0), ElementsAre(1, 1, 1));
    // Type 22 is 0x16, where the picture is 40 plus the subtype; subtype 0 gets the fallback.
    EXPECT_EQ(45, LookupDefaultSymbolImage(22, 5));
    EXPECT_EQ(47, LookupDefaultSymbolImage(22, 0));

    EXPECT_EQ(168, LookupOverrideSymbolImage(0));
    EXPECT_EQ(278, LookupOverrideSymbolImage(128));
    // 7 and 96 are gaps within the table, 129 is the first number past its end and ~0u is the
    // largest there is.
    for (const std::uint32_t keeps : {7u, 96u, 129u, ~0u}) {
        EXPECT_EQ(gcNoImage, LookupOverrideSymbolImage(keeps));
    }
}

TEST(NavaidColors, FallBackForUnknownCodes) {
    EXPECT_THAT(LightColors(2), ElementsAre(gcMarineMapGreen, gcBlack, gcWhite));
    // Nine lights are known, so 9 is the first unknown code; for buoys it is 48.
    EXPECT_THAT(LightColors(9), ::testing::Each(gcTransparent));
    EXPECT_THAT(BouyColors(45), ElementsAre(gcRed, gcMarineMapGreen, gcMarineMapGreen, gcYellow));
    EXPECT_THAT(BouyColors(20), ElementsAre(gcYellow, gcBlack, gcBlack, gcYellow));
    EXPECT_THAT(BouyColors(48), ::testing::Each(gcWhite));
}

// Leaves aux as it is, which makes a point without a class field.
mpl::Point_t PointOf(int type, int subtype) {
    mpl::Point_t point;
    point.type = type;
    point.subtype = subtype;
    return point;
}

// The lookup reads colour and sectors from the class field and not from the subtype, which stays
// 0.
mpl::Point_t Light(int color, int sectors) {
    mpl::Point_t point = PointOf(0x101, 0);
    unt::ClassLight_t light;
    light.lt_colour = color;
    light.sctr_pos = sectors;
    point.aux = {unt::ClassKind_t::Light, light};
    return point;
}

// The subtype chooses the shape, while the two codes choose the colours of the body and of its
// light.
mpl::Point_t Buoy(int subtype, int color, int light) {
    mpl::Point_t point = PointOf(0x102, subtype);
    unt::ClassBuoy_t buoy;
    buoy.by_buoy_colour = color;
    buoy.by_light_colour = light;
    point.aux = {unt::ClassKind_t::Buoy, buoy};
    return point;
}

mpl::Point_t Danger(int subtype, int code) {
    mpl::Point_t point = PointOf(0x104, subtype);
    unt::ClassDanger_t danger;
    danger.id_b = code;
    point.aux = {unt::ClassKind_t::IsolatedDanger, danger};
    return point;
}

using Pixels_t = std::vector<std::uint32_t>;

// A pixel that is clear has no colour left either, so it can be compared as a whole.
constexpr std::uint32_t cClear = 0;

// Writes a database with two trails: 5 has the given picture as its icon, 6 has two bytes that are
// no picture. It returns void because the ASSERT macros need that.
void WriteTrails(const std::filesystem::path& path, const std::string& png) {
    // Creates an empty file, closed again at once, before the database opens it.
    std::ofstream{path};
    mdb::SqlFile_t file(path);
    ASSERT_TRUE(file.Open(unt::sql_mode::gcReadWrite));
    std::string hex;
    for (const char byte : png) {
        constexpr char cDigits[] = "0123456789abcdef";
        // Masking comes before the shift because char may be signed: the byte 0x89 can be
        // negative, but masked with 0xF0 it is 0x80 and gives the digit 8.
        hex += {cDigits[(byte & 0xF0) >> 4], cDigits[byte & 0x0F]};
    }
    const std::string trails =
        "INSERT INTO trails(id, icon) VALUES(5, x'" + hex + "'), (6, x'0102')";
    // The order matters: the table has to exist before the rows go in.
    for (const char* statement :
         {"CREATE TABLE brelko_metadata AS SELECT 1 schema_version, 13 database_class",
          "CREATE TABLE trails(id, name, description, difficult, color, icon, min_lat, min_lon, "
          "max_lat, max_lon)",
          trails.c_str()}) {
        ASSERT_EQ(unt::Status_t::Ok, unt::Query_t(file.DatabaseHandle(), statement).Run());
    }
}

// Each test gets a fresh fixture, so pictures made in one test do not shift the numbers in
// another.
class Symbols : public testing::Test {
protected:
    static constexpr int cMade = -1;

    // The number of a fixed picture, or cMade for one that was made for the point.
    int Lookup(const mpl::Map_t& map, const mpl::Point_t& point) {
        // Numbers from gcFixedImageCount up depend on what was made before, so they are reduced to
        // cMade.
        const int image = LookupSymbolImage(map, point, mImages);
        return image < gcFixedImageCount ? image : cMade;
    }
    Pixels_t Draw(const mpl::Map_t& map, const mpl::Point_t& point) {
        // The symbol holds the picture only until this function returns, so the pixels are copied
        // out.
        const Symbol_t symbol(map, point, mImages);
        const auto pixels = symbol.Image().Picture()->Pixels();
        return {pixels.begin(), pixels.end()};
    }
    // Counts the pixels that are not fully clear, however faint they are.
    static std::ptrdiff_t InkOf(const Pixels_t& pixels) {
        return std::ssize(pixels) - std::ranges::count(pixels, cClear);
    }

    // The second map has kind 29, one of the chart series with pictures of their own; the first is
    // an ordinary map.
    const MadeFamily_t mFamily{gcProduct +
                               "leaf 1\ntile T\npoint 1 0,0\n"
                               "leaf 2\ntile C kind=29\npoint 1 9,9\n"};
    // Opened from mFamily, so it has to be declared after it.
    const mpl::Map_t mMap = mFamily.Open();
    ImageList_t mImages;
};

TEST_F(Symbols, FixedOnesFollowWhatIsKnownOfThePoint) {
    const mpl::Map_t chart = mFamily.Open(2);
    // Several points appear with both maps: type 29 with subtype 4 gives 80 on the ordinary map
    // and 193 on the chart. The cases keep references to the maps, so both must outlive the table.
    const struct {
        const char* what;
        const mpl::Map_t& map;
        mpl::Point_t point;
        int image;
    } cases[] = {
        {"a white light", mMap, Light(3, 0), 117},
        {"a violet light", mMap, Light(6, 0), 138},
        {"no colour", mMap, Light(0, 0), 1},
        {"an unknown colour", mMap, Light(9, 0), 1},
        {"a light with sectors", mMap, Light(1, 50), 117},
        {"a light without its class field", mMap, PointOf(257, 0), 114},
        {"a tide station", mMap, PointOf(29, 4), 80},
        {"a current station of a chart", chart, PointOf(29, 4), 193},
        {"an unknown station of a chart", chart, PointOf(29, 9), 80},
        {"a note", mMap, PointOf(263, 3), 134},
        {"a note of a chart", chart, PointOf(263, 3), 271},
        {"a photo of a chart", chart, PointOf(263, 13), 233},
        {"a fairway stake", mMap, Buoy(23, 1, 1), 92},
        {"a danger that keeps its look", mMap, Danger(3, 5), 104},
        {"a danger of which nothing is known", mMap, PointOf(260, 4), 132},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.image, Lookup(c.map, c.point)) << c.what;
    }
}

// The symbol numbers are stored low byte first. 0a00 is symbol 10, which gives picture 278; 0700
// is symbol 7, a gap in the table, so the second point keeps 110, the default for type 0x103 and
// subtype 4.
TEST_F(Symbols, AMapMayNameTheSymbolOfAPoint) {
    const MadeFamily_t family(gcProduct + R"(leaf 1
tile T
declare point 0 size=1
declare point 2 size=1
declare point 3 size=2
point 0x103.1 field3=0a00 0,0
point 0x103.4 field3=0700 1,1)");
    const mpl::Map_t map = family.Open();
    std::vector<int> images;
    for (const mpl::Point_t& point :
         map.FindPoints({unt::gcFullResolution, mpl::testing::BoxFrom(-9, -9, 9, 9)})) {
        images.push_back(Lookup(map, point));
    }
    EXPECT_THAT(images, ElementsAre(278, 110));
}

TEST_F(Symbols, BuoysTakeTheirColours) {
    // Body code 22 is black over white, and light code 2 is green with a black outline and a white
    // rim. The set is sorted by value, so the clear pixel comes first and white last, and any
    // marker colour left over would show up as an extra entry.
    const Pixels_t lit = Draw(mMap, Buoy(0, 22, 2));
    EXPECT_THAT(
        std::set(lit.begin(), lit.end()),
        ElementsAre(cClear, gcBlack.GetValue(), gcMarineMapGreen.GetValue(), gcWhite.GetValue()));
    // Light code 0 is transparent throughout, so the same buoy has less ink without its light.
    EXPECT_LT(InkOf(Draw(mMap, Buoy(0, 22, 0))), InkOf(lit));

    const int index = LookupSymbolImage(mMap, Buoy(0, 22, 2), mImages);
    // Subtypes 0 and 1 have the same template, 277, so with equal colours they share one picture.
    // Another light colour needs a new one.
    EXPECT_EQ(index, LookupSymbolImage(mMap, Buoy(1, 22, 2), mImages));
    EXPECT_NE(index, LookupSymbolImage(mMap, Buoy(1, 22, 3), mImages));

    // The same buoy now starts from template 152 instead of 277. The setting outlives the test, so
    // it is put back below; EXPECT rather than ASSERT makes sure that this line is reached.
    DisplaySettings().NavaidType(NavaidType_t::Iala);
    EXPECT_NE(lit, Draw(mMap, Buoy(0, 22, 2)));
    DisplaySettings().NavaidType(NavaidType_t::Noaa);
}

TEST_F(Symbols, DangersShowWhatIsKnownOfThem) {
    // Also checks that nothing but black is drawn, so no marker colour of a template has survived.
    const auto ink = [&](int subtype, int code) {
        const Pixels_t pixels = Draw(mMap, Danger(subtype, code));
        EXPECT_THAT(pixels, ::testing::Each(::testing::AnyOf(cClear, gcBlack.GetValue())));
        return InkOf(pixels);
    };
    EXPECT_LT(0, ink(1, 0));
    // How the variants differ is seen by their ink: codes 5 and 2 add to subtype 1, while subtype
    // 2 has more with code 0 than with code 2.
    EXPECT_LT(ink(1, 0), ink(1, 5));
    EXPECT_LT(ink(1, 0), ink(1, 2));
    EXPECT_LT(0, ink(2, 2));
    EXPECT_LT(ink(2, 2), ink(2, 0));
    // Subtype 10 gets a made picture even without a class field, unlike subtype 4 in the table of
    // fixed ones.
    EXPECT_EQ(cMade, Lookup(mMap, PointOf(260, 10)));
}

TEST_F(Symbols, LightsTakeTheColourOfTheirNavaid) {
    const MadeFamily_t family(
        gcProduct +
        "leaf 1\ntile T\npoint 0x101 0,0 "
        "field2=8122000006c1c2c3440b0100000003170200000041090a000214000700\n");
    const mpl::Map_t map = family.Open();
    // The point is copied because the search result is gone at the end of the statement.
    const mpl::Point_t light =
        *map.FindPoints({unt::gcFullResolution, mpl::testing::BoxFrom(-9, -9, 9, 9)}).begin();
    const Pixels_t white = Draw(map, light);
    // A white light has a white rim too, so its three colours leave just black and white beside
    // the clear pixels.
    EXPECT_THAT(std::set(white.begin(), white.end()),
                ElementsAre(cClear, gcBlack.GetValue(), gcWhite.GetValue()));
}

// One pixel is half clear, in a form that counts alpha the other way round.
TEST_F(Symbols, AProductsOwnComeFirstAndGoWithIt) {
    // The product brings two pictures of its own: a good one for type 1 and a damaged one for type
    // 42.
    const MadeFamily_t family(
        "types A.TYP\n"
        "style point 1 01020102200000ff08f00ff004\n"
        "style point 42 0101050100000100000200000300000400000500\n" +  // cut short
        gcProduct +
        "leaf 1\ntile T\npoint 1 0,0");
    const mpl::Map_t map = family.Open();
    // Colours are stored multiplied by their alpha, so half-clear red has 0x7F in both bytes.
    EXPECT_THAT(Draw(map, PointOf(1, 0)), ElementsAre(0x7F7F0000, cClear));
    // Type 42 is 0x2A, food; its damaged picture is passed over for the default, 15.
    EXPECT_EQ(15, Lookup(map, PointOf(42, 0)));

    // The product's picture has the first number after the fixed ones. Holding the item here keeps
    // it alive when the list lets go of it.
    const auto held = mImages.ImageItem(gcFixedImageCount);
    ASSERT_TRUE(held);
    // Looking up a point of another product makes the list drop the pictures of the first, so the
    // number is empty again while the held item can still be used.
    EXPECT_EQ(15, Lookup(mMap, PointOf(42, 0)));
    EXPECT_FALSE(mImages.ImageItem(gcFixedImageCount));
    EXPECT_EQ(2, held->Size().width);
}

TEST_F(Symbols, EachThreadHasItsOwnLists) {
    ImageBroadcaster_t& broadcaster = ImageBroadcaster();
    // Takes the addresses alone, as it is the identity of the lists that counts and not what they
    // hold.
    const auto lists = [&] {
        return std::array<const void*, 3>{&broadcaster.GetMapImageList(),
                                          &broadcaster.GetRoadIconImageList(),
                                          &broadcaster.GetTrailImageList()};
    };
    const auto here = lists();
    // The launch policy forces a new thread; without it the call might be deferred and run on this
    // one.
    const auto there = std::async(std::launch::async, lists).get();
    EXPECT_EQ(here, lists());
    // The map and road lists belong to a thread. Those of this thread are still alive, so the
    // others cannot have reused their addresses. The trail list is one for all threads.
    EXPECT_NE(here[0], there[0]);
    EXPECT_NE(here[1], there[1]);
    EXPECT_EQ(here[2], there[2]);
}

TEST(TrailImages, AreThoseOfTheProductThatCanBeRead) {
    const MadeFamily_t family("file Trails T.db\n" + gcProduct);
    const std::uint32_t product = family.ProductId();
    bin::stringstream png;
    // Any valid PNG would do as an icon; the dot is at hand, and its width of 16 is checked again
    // below.
    ImageList_t().ImageItem(gcDotImage)->Image().ImageToPngStream(png, false);
    WriteTrails(family.bundle / "T.db", png.str());

    TrailImageList_t trails;
    EXPECT_FALSE(trails.HasImage(product, 6));  // its icon is damaged
    EXPECT_FALSE(trails.HasImage(product, 7));
    // ASSERT, because ImageItem requires that the image is there.
    ASSERT_TRUE(trails.HasImage(product, 5));
    const gdi::CoreGraphicsImage_t& icon = trails.ImageItem(product, 5);
    EXPECT_EQ(16, icon.Width());
    // With the database gone, only the image kept in the list can answer, and it must be the very
    // same object.
    std::filesystem::remove(family.bundle / "T.db");
    EXPECT_TRUE(trails.HasImage(product, 5));
    EXPECT_EQ(&icon, &trails.ImageItem(product, 5));
}

}  // namespace
}  // namespace map
