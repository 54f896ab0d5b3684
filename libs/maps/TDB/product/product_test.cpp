/*
 * Checks how products are read from whole product files and from card records, and how both stand
 * damage. The file tests join byte strings into a file in memory and pass it through Read() below;
 * the card tests also write back what they read and compare the bytes. Tests that look at the
 * files of a leaf need the ProductFile fixture, since it turns on a switch that leaves consult
 * while reading. The byte constants serve several tests at once, so a changed byte can upset more
 * than one expectation.
 */
#include "TDB/product/product.h"

#include <gmock/gmock.h>

#include <sstream>

#include "BIN/stringstream.h"
#include "GDI/geometry.h"
#include "TDB/product_dir.h"
#include "support/damaged_input.h"
#include "support/product_files.h"

namespace {

using namespace product_files;
using namespace tdb;

std::vector<char> Bytes(const std::string& bytes) {
    return {bytes.begin(), bytes.end()};
}

// Calls Product_t::Read rather than ReadProduct, so nothing has to exist on disk. The default type
// is not a TDB card, so the id and the series come from the file.
Product_t Read(const std::string& file, InstallType_t type = InstallType_t::Bundle) {
    bin::stringstream in(Bytes(file));
    Product_t product(ProductInfo_t{.installType = type});
    product.Read(in);
    return product;
}

template <typename Value>
std::string CardRecord(const Value& value) {
    bin::stringstream out;
    value.WriteCardProduct(out);
    return out.str();
}

// Without this switch LeafRegion_t skips the file sizes and names, and the checks of Files() sizes
// below would see 0. The destructor turns it off again for the tests that follow.
class ProductFile : public testing::Test {
protected:
    ProductFile() { ProductDir_t::AllowMapInstallation(true); }
    ~ProductFile() override { ProductDir_t::AllowMapInstallation(false); }
};

// Holds every field of the product record in order. The first hex run is the options 01 07 00 00
// 00 01, four unused bytes and 0x16, which is 22 route node bits; the next three bytes are clip
// resolution, series flag and no routing.
const std::string cEveryField =
    Product(0x2C0000, "\xCC\xE8\xF0", 5,
            FromHex("0107000000010000000016") + FromHex("010101") + Box(60, -100, 50, -120) +
                U32(1251) + U32(77) + FromHex("000101") + U32(0) + U32(9) + '\1' + U32(100) +
                U32(50) + U16(4) + '\1' + FromHex("010101") + U32(0));
// A leaf that uses every optional part: two files of 10 and 20 bytes on disk 4, the pair 5,6, an
// MDR size of 70, both file names, then one further pair, 7,8.
const std::string cLongLeaf =
    Record('L', U32(9) + U32(0) + Box(2, 2, 1, 1) + Text("\xC0") + U16(3) + U16(2) + U32(10) +
                    U32(20) + FromHex("040506") + U32(70) + Text("a.NOD") + Text("a.DEM") + U16(1) +
                    FromHex("0708"));
// Region 5 is named twice, and the first name must stay. The name of region 6 has no terminator
// before the record ends, so it must not appear at all.
const std::string cNames = Record('R', "\5" + Text("\xC1") + "\5" + Text("again") + "\6cut") +
                           Record('S', "\5\6" + Text("part"));

TEST_F(ProductFile, GivesEveryField) {
    // The record of the unknown type X must be skipped without disturbing those after it.
    const Product_t product = Read(cEveryField + Record('X', "?") + cLongLeaf + cNames);
    // ReadIdentity() passes the stored 0x2C0000 through CorrectedProductId().
    EXPECT_EQ(0x2C0001u, product.Id());
    EXPECT_EQ(L"Мир", product.Name());
    EXPECT_EQ(L"0.05", product.Version().String());
    EXPECT_EQ(7, product.Options().value2);
    EXPECT_EQ(22, product.RouteNodeBits());
    EXPECT_EQ(MapSeries_t::Flagged, product.MapSeries());
    EXPECT_NEAR(-120, product.Extents().SW().LonDegrees(), 1e-6);
    EXPECT_EQ(77u, product.RouteCalculationValue());
    EXPECT_TRUE(product.HasElevationModel() && product.AllowVectorProfiling() && product.FlagC());
    // A stored 0 means no limit, so the width stays unset while the height of 9 is kept.
    EXPECT_FALSE(product.SizeLimitA().width);
    EXPECT_EQ(9u, product.SizeLimitA().height);
    EXPECT_EQ(4, product.UpdateReminderGroup());
    EXPECT_FALSE(product.IsRouteable());
    // The file stores 1 for all three card flags, but ReadCardFlags() ignores them for a bundle,
    // so the defaults remain.
    EXPECT_TRUE(product.CardOption1() && !product.CardOption2());
    EXPECT_EQ(L"Б", product.RegionNames().Name(5));
    EXPECT_FALSE(product.RegionNames().Name(6));
    EXPECT_EQ(L"part", product.SubRegionNames().Name(5, 6));

    const LeafRegion_t& leaf = *product.RegionDir()->Leaves().at(0);
    EXPECT_EQ(10u, leaf.SizeOfNodFiles());
    EXPECT_EQ(20u, leaf.SizeOfDemFiles());
    std::wostringstream table;
    product.RegionDir()->Write(table);
    // The coordinates are semicircles: 2 * 2^32 / 360 gives 23860929 and 1 degree gives 11930464,
    // fractions dropped. The 30 after them is the sum of both file sizes.
    EXPECT_TRUE(
        table.str().ends_with(L"Size\nА\t9\t0\t23860929\t23860929\t11930464\t11930464\t30\t4"
                              L"\t70\t3\t5,6; 7,8; \ta.NOD,10; a.DEM,20; \n"));

    // The stored screen limit is 100 by 50. A width of 300 is cut to 100 and centred, (300 - 100)
    // / 2 = 100, while the height of 40 is within the limit and stays. The same rectangle is
    // passed as input and as output.
    gdi::Rect_t view(0, 0, 300, 40);
    EXPECT_TRUE(product.IsRestrictingScreenSize(view));
    product.RestrictedScreenExtents(view, view);
    EXPECT_EQ(gdi::Rect_t(100, 0, 100, 40), view);

    // On a TDB card the id in the file is not taken over, and the first card flag sets the series.
    // The second flag is stored inverted: 1 means that option 1 is lacking.
    const Product_t onCard = Read(cEveryField, InstallType_t::TdbCard);
    EXPECT_EQ(0u, onCard.Id());
    EXPECT_EQ(MapSeries_t::Card, onCard.MapSeries());
    EXPECT_TRUE(!onCard.CardOption1() && onCard.CardOption2());
}

TEST_F(ProductFile, FillsInWhatOldFilesLack) {
    // The record ends right after the name, which marks it as old. No table entry is found for
    // Roads, so the name also becomes the series name. Format 499 is the newest that is accepted.
    const Product_t old = Read(Record('P', U32(0x20001) + U16(499) + Text("Roads")));
    EXPECT_EQ(L"Roads", old.SeriesName());
    EXPECT_EQ(24, old.RouteNodeBits());
    EXPECT_TRUE(old.Extents().empty());
    EXPECT_EQ(L"© 1995-1999 Brelko", old.Copyrights().begin()->text);
    // 0x7F90001 is the base map, family 2041 (0x7F9) and product 1, whose stored name is replaced
    // by a fixed text.
    EXPECT_EQ(L"Global Map", Read(Product(0x7F90001, "other")).Name());
    EXPECT_EQ(L"é", Read(Product(1, "\xE9", 1, RestWith(0))).Name());
}

TEST_F(ProductFile, KeepsTheFirstCopyrightRecordWithLines) {
    // The empty C record adds no line, so the D record after it is still read; once there are
    // lines, the last C record is skipped. Three lines leave two entries, as the text b occurs
    // twice.
    const Product_t flagged = Read(
        gcCologne + Record('C', "") +
        Record('D', U32(0x0A000304) + Text("b") + U32(0x103) + Text("a") + U32(1) + Text("b")) +
        Record('C', Text("late")));
    ASSERT_EQ(2u, flagged.Copyrights().size());
    const auto& a = *flagged.Copyrights().begin();
    const auto& b = *std::next(flagged.Copyrights().begin());
    EXPECT_TRUE(!a.IsShown() && !a.flag2);
    EXPECT_TRUE(b.IsShown() && b.flag1 && b.number == 1);

    const Product_t plain = Read(gcCologne + Record('C', Text("COPYRIGHT 1984-1999 EXAMPLE MAPS")));
    EXPECT_EQ(L"© 1984-1999 Example Maps", plain.Copyrights().begin()->text);
}

TEST_F(ProductFile, NamesItsDamage) {
    const std::pair<std::string, const wchar_t*> cases[] = {
        {"", L"Invalid product record type"},
        {gcWest, L"Invalid product record type"},
        {gcCologne.substr(0, 20), L"Error reading product info"},
        {Record('P', U32(1) + U16(1) + "open"), L"Error reading product info"},
        {gcCologne + Record('B', U32(1)), L"Error reading record"},
        {gcCologne + gcWest + gcWest, L"Duplicate region"},
        {gcCologne + Leaf(1, 0) + Leaf(2, 1), L"Can't find parent region"},
        {gcCologne + Leaf(1, 0) + gcCopyright + Leaf(2, 0), L"Duplicate region dir records"},
        {gcCologne + Record('D', U32(0) + "open"), L"Error reading copyright string"},
    };
    for (const auto& [file, reason] : cases) {
        EXPECT_THAT([&] { Read(file); },
                    testing::Throws<BadProductInstallation_t>(
                        testing::Property(&BadProductInstallation_t::Reason, reason)));
    }
    EXPECT_THROW(Read(Record('P', U32(1) + U16(500) + Text(""))),
                 Product_t::UnsupportedFormatVersion_t);
    // A latitude of 91 degrees is read without complaint, and throws only when the box is
    // converted to geo::Box_t.
    EXPECT_THROW(Read(gcCologne + Leaf(1, 0, Box(91, 0, 0, 0))), base::except::OutOfRange_t);
}

TEST_F(ProductFile, SurvivesAnyDamage) {
    // A damaged file may still read well, so nothing is expected of the result. An exception of
    // any other type escapes and fails the test.
    ForEachDamaged(cEveryField + gcWest + gcRing + cLongLeaf + cNames + gcCopyright,
                   [](const std::string& file) {
                       try {
                           Read(file);
                       } catch (const BadProductInstallation_t&) {
                       } catch (const Product_t::UnsupportedFormatVersion_t&) {
                       } catch (const base::except::OutOfRange_t&) {
                       }
                   });
}

const std::string cChart = FromHex("3f0e00000c18020a0001021e000304010506000000");
// Contains cChart, so both must change together. The texts are the UTF-8 bytes of this source
// file.
const std::string cCardProduct = Text("Köln") + U32(5) + U16(523) + U32(1) + U32(2) + U32(4) +
                                 Box(4, 3, 2, 1) + Box(0, 0, 0, 0) + FromHex("010001") + U32(1251) +
                                 Text("/card/") + Text("/gone/") + '\7' + U16(2) + cChart + U32(1) +
                                 Text("©") + U32(6);
const std::string cCardFamily = U16(7) + Text("Köln") + U32(2) + U32(2) + Text("m/") + Text("i") +
                                std::string(5, '\0') + Text("z") + U32(2) + Text("SID") +
                                Text("b") + Text("SID") + Text("a");

TEST(ChartMetaData, HasTwoVersions) {
    bin::stringstream out;
    // The entries are given as 30, 10, 30. They must be written in ascending order with the first
    // 30 kept, as cChart shows: 0a00 0102, then 1e00 0304.
    PelagridMetaData_t(0xE3F, 12, 24, {{30, 3, 4}, {10, 1, 2}, {30, 9, 9}}, {{5, 6}}).Write(out);
    EXPECT_EQ(cChart, out.str());
    // The number of layers is written as one byte, so 256 is the first that does not fit.
    const PelagridMetaData_t tooLong(0, 0, 0, {},
                                     std::vector<PelagridMetaData_t::DemLayerData_t>(256));
    EXPECT_THROW(tooLong.Write(out), base::except::OutOfRange_t);
    // The stream is unchanged, so the check has to come before the first byte is written.
    EXPECT_EQ(cChart, out.str());

    bin::stringstream in(Bytes(FromHex("0100020003003f0e0000")));
    OldPelagridMetaData_t old;
    old.Read(in);
    EXPECT_TRUE(old.HasFishingContour() && !old.HasDynamicIsobaths());
    bin::stringstream again;
    old.Clone()->Write(again);
    EXPECT_EQ(in.str(), again.str());
}

TEST(CardRecords, ComeBackAsTheyWere) {
    bin::stringstream in(Bytes(cCardFamily + cCardProduct));
    Family_t family;
    Product_t product(0);
    // Both records lie in one stream, so the family must consume exactly its own bytes for the
    // product to start in the right place.
    family.ReadCardProduct(in);
    product.ReadCardProduct(in, L"/default/");
    ASSERT_FALSE(in.fail());
    EXPECT_EQ(L"z", family.TimeZoneMapsFile());
    EXPECT_THAT(family.SidFiles(), testing::ElementsAre(L"b", L"a"));
    EXPECT_EQ(L"Köln", product.Name());
    EXPECT_TRUE(product.HasFishingContour() && product.IsRouteable());
    EXPECT_TRUE(product.RegionExtents().empty());
    EXPECT_EQ(331u, product.SizeLimitA().width);
    // Writing a copy of the product shows as well that copying loses nothing that is stored.
    EXPECT_EQ(in.str(), CardRecord(family) + CardRecord(Product_t(product)));

    // The stored base map name must give way to the default passed by the caller when the card has
    // no base map.
    bin::stringstream withoutBaseMap(Bytes(CardRecord(Product_t(Product_t::CardValues_t{
        .installType = InstallType_t::CardWithoutBaseMap, .baseMapName = L"/gone/"}))));
    product.ReadCardProduct(withoutBaseMap, L"/default/");
    EXPECT_EQ(L"/default/", product.BaseMapName());
}

TEST(CardRecords, ChangeLittleWhenDamaged) {
    ForEachDamaged(cCardFamily + cCardProduct, [](const std::string& bytes) {
        bin::stringstream in(Bytes(bytes));
        Family_t().ReadCardProduct(in);
        Product_t product(0);
        product.ReadCardProduct(in, {});
        // If the stream failed, the product must not keep part of a record. Damage that leaves the
        // stream good is accepted, whatever values it gave.
        EXPECT_TRUE(!in.fail() || (product.Copyrights().empty() && product.Extents().empty() &&
                                   product.ChartMetaData() == nullptr));
    });
}

}  // namespace
