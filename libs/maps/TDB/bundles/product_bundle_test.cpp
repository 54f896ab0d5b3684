/*
 * Checks how descriptions of bundles become families and products, and which paths in them are
 * accepted. Most tests put descriptions and files into the test folder and then scan it for
 * bundles, so a file has to be there before Scan is called. One test opens the test folder itself
 * as a single bundle, and another sends a description through the XML reader and writer without
 * using the disk. Product ids carry the family in the upper 16 bits and the product in the lower
 * ones, so family 7 with product 1 is 0x70001.
 */
#include "TDB/bundles/product_bundle.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <fstream>

#include "TDB/bundles/installed_products.h"
#include "TDB/bundles/mp2.h"
#include "TDB/impl/paths.h"
#include "TDB/product_dir.h"
#include "XML/writer.h"
#include "support/damaged_input.h"
#include "support/product_files.h"
#include "support/test_folder.h"

namespace {

using namespace product_files;
using namespace tdb;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Key;
using testing::Not;

// IDX is listed twice, and the tests expect the later a.idx to count. NoticeUtf8 is expected to
// win over Notice although it comes first. The unit_id attribute and the element from another
// namespace matter only to the test that writes the description back.
const std::string cVersion2 = Description(
    2,
    "<Name>Two</Name><DataFormat>x</DataFormat><ID>1234</ID><Files><File id='IDX'>old</File>"
    "<File id='IDX'>a.idx</File><File id='MDR' unit_id='5'>mdr</File><File id='3dMaps'>3d</File>"
    "</Files><SubProduct><Name/><ID>1</ID><BaseMap>b</BaseMap><Directory/><Files>"
    "<File id='NoticeUtf8'>u</File><File id='Notice'>n</File><File id='TDB'>P.TDB</File></Files>"
    "</SubProduct><Extensions><x:Kept xmlns:x='urn:other'>me</x:Kept></Extensions>");

class Bundle : public TestFolder_t {
protected:
    // Builds a new object on each call, so a test can change the folder between two scans.
    InstalledProducts_t Scan() const { return InstalledProducts_t({mFolder}); }
};

TEST_F(Bundle, Version1FindsItsFilesInAnyCaseAndNamesTheMissing) {
    // The C++ literal is split after \x9F because the "e" that follows would otherwise be read as
    // one more hexadecimal digit.
    Put(L"a.QMAP/INFO.XML",
        DescriptionOfOne("7",
                         "<IDX>Maps/../A.idx</IDX><TRF>stra\xC3\x9F"
                         "e</TRF><TYP>*.idx</TYP>",
                         "<AboutLogo>gone</AboutLogo><AboutLogo>LOGO</AboutLogo>"));
    // These names differ in case from those in the description. The file "maps/base/x" is there
    // only to make its folder exist.
    for (const wchar_t* name : {L"a.idx", L"maps/product.TDB", L"maps/logo", L"maps/base/x"}) {
        Put(L"a.QMAP/" + std::wstring(name));
    }
    testing::internal::CaptureStderr();
    const InstalledProducts_t found = Scan();
    const std::wstring bundle = mFolder + L"a.QMAP/";
    // The missing file is reported with the full path of the bundle and in the spelling of the
    // description.
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("Missing file: " + Narrow(bundle + L"straße\n")));

    const Family_t& family = found.FamilyInfo().at(7);
    // Only the letter case is adapted to the disk; the "maps/.." in the middle stays in the path.
    EXPECT_EQ(bundle + L"maps/../a.idx", family.IdxFile());
    // As a wildcard "*.idx" would match a.idx, but it has to be taken literally and so counts as
    // missing.
    EXPECT_FALSE(family.TrfFile() || family.TypFile());
    const ProductInfo_t& product = found.ProductInfo().at(0x70001);
    EXPECT_EQ(bundle + L"maps/product.TDB", product.tdbFile);
    EXPECT_EQ(bundle + L"maps/base/", product.baseMapFolder);
    EXPECT_THAT(product.aboutLogos, ElementsAre(bundle + L"maps/logo"));
    EXPECT_EQ(DataFormat_t::Nt, product.dataFormat);
}

TEST_F(Bundle, WhatLeadsOutOfItIsMissing) {
    // The files outside the bundles really exist, so an empty result below can only mean that the
    // path was refused, not that nothing was found.
    for (const wchar_t* name :
         {L"secret.typ", L"out/Product.tdb", L"1.qmap/Maps/Product.tdb", L"2.qmap/P.TDB"}) {
        Put(name);
    }
    // The TYP path steps out and back in before it leaves for good: Maps, then the bundle, then
    // its parent, then 1.qmap, then the parent again. Notice and AboutLogo need two ".." to get
    // out because they start from the product's folder Maps.
    Put(L"1.qmap/Info.xml",
        DescriptionOfOne("7",
                         "<IDX>../secret.typ</IDX><TRF>Maps/../../secret.typ</TRF>"
                         "<TYP>Maps/./..//../1.qmap/../secret.typ</TYP>",
                         "<Notice>../../secret.typ</Notice><AboutLogo>../../secret.typ</AboutLogo>"
                         "<MapLogosPath>../../out</MapLogosPath>"));
    // The Trails entry tries the same escape with a backslash as separator.
    Put(L"2.qmap/Info_v2.xml",
        Description(2,
                    "<Name>Two</Name><DataFormat>x</DataFormat><ID>8</ID><Files>"
                    "<File id='TYP'>../secret.typ</File><File id='Trails'>..\\secret.typ</File>"
                    "</Files><SubProduct><Name/><ID>1</ID><BaseMap>../out</BaseMap><Directory/>"
                    "<Files><File id='TDB'>P.TDB</File><File id='Notice'>../secret.typ</File>"
                    "</Files><MapLogosPath>../out</MapLogosPath></SubProduct>"));
    Put(L"3.qmap/Info_v2.xml",
        Description(2,
                    "<Name>Three</Name><DataFormat>x</DataFormat><ID>9</ID><SubProduct><Name/>"
                    "<ID>1</ID><BaseMap/><Directory>../out</Directory><Files>"
                    "<File id='TDB'>Product.tdb</File></Files></SubProduct>"));
    const InstalledProducts_t found = Scan();
    // A refused path costs only the entry that holds it: both families keep their product, with a
    // TDB file from inside the bundle.
    for (const int family : {7, 8}) {
        SCOPED_TRACE(family);
        const Family_t& files = found.FamilyInfo().at(family);
        EXPECT_FALSE(files.IdxFile() || files.TrfFile() || files.TypFile() ||
                     files.NamedTrailsFile());
        const ProductInfo_t& product = found.ProductInfo().at(MakeProductId(family, 1));
        EXPECT_TRUE(impl::IsReadableFile(product.tdbFile));
        EXPECT_FALSE(product.notice || product.mapLogosFolder);
        EXPECT_TRUE(product.aboutLogos.empty());
        EXPECT_THAT(product.baseMapFolder, Not(HasSubstr(L"out")));
    }
    // For family 9 it is the product's own directory that leads out. Since out/Product.tdb exists,
    // the product would be listed if that directory were followed.
    EXPECT_FALSE(found.ProductInfo().contains(MakeProductId(9, 1)));
}

TEST_F(Bundle, Version2ListsFilesByIdAndTakesMore) {
    // Both descriptions are valid, so finding family 1234 below shows that version 2 was preferred
    // to the family 7 of Info.xml.
    Put(L"Info_v2.xml", cVersion2);
    Put(L"Info.xml", DescriptionOfOne("7"));
    Put(L"p.tdb");
    ProductBundle_t bundle(mFolder);
    EXPECT_FALSE(bundle.IsFileAddedToMp2Bundle(L"t.db", L"Trails"));
    // Info reads the description in memory, so the file has to be added before that call to show
    // up as the family's trails file.
    bundle.AddFileToMp2Bundle(L"t.db", L"Trails");
    EXPECT_TRUE(bundle.IsFileAddedToMp2Bundle(L"T.DB", L"trails"));

    Families_t families;
    ProductInfos_t products;
    bundle.Info(families, products);
    const Family_t& family = families.at(1234);
    // Of all the files listed, only p.tdb is on disk. The others are still reported, unlike in
    // version 1.
    EXPECT_EQ(mFolder + L"a.idx", family.IdxFile());
    EXPECT_EQ(mFolder + L"mdr/", family.MdrFolder());
    EXPECT_EQ(mFolder + L"3d", family.Maps3dFile());
    EXPECT_EQ(mFolder + L"t.db", family.NamedTrailsFile());
    // 80871425 is 1234 * 65536 + 1, family 1234 with product 1.
    EXPECT_EQ(mFolder + L"p.tdb", products.at(80871425).tdbFile);
    EXPECT_EQ(mFolder + L"u", products.at(80871425).notice->path);
}

// Attributes and foreign elements that Info has no use for must survive reading and writing.
TEST_F(Bundle, Version2IsWrittenBackWhole) {
    xml::IStringStream_t input(cVersion2, mp2::Namespaces(mp2::gcSchema));
    xml::Document_t document;
    document.Read(input);
    xml::OStringStream_t output;
    document.Write(output);
    EXPECT_THAT(output.Str(), testing::AllOf(HasSubstr(R"(<File id="MDR" unit_id="5">mdr<)"),
                                             HasSubstr(">me</x:Kept>")));
}

TEST_F(Bundle, TheScanSkipsDamageAndKeepsTheFirstOfAFamily) {
    // A description of version 2 under the name for version 1 is not valid, so this bundle is
    // skipped.
    Put(L"0.qmap/Info.xml", cVersion2);
    Put(L"1.qmap/Info.xml", DescriptionOfOne("8", "<MDR/>"));
    Put(L"2.qmap/other");
    // Opening a pipe for reading waits until somebody writes to it, so the scan would hang here if
    // it did not check the kind of file first.
    mkfifo(Narrow(mFolder + L"2.qmap/Info.xml").c_str(), 0600);
    // The folders are made in the order c, a, b, so that a can win only by its name and not by its
    // age.
    for (const std::wstring name : {L"c", L"a", L"b"}) {
        Put(name + L".qmap/Info.xml", DescriptionOfOne("7"));
        Put(name + L".qmap/Maps/x");
    }
    const InstalledProducts_t found = Scan();
    ASSERT_THAT(found.ProductInfo(), ElementsAre(Key(0x70001)));
    EXPECT_EQ(mFolder + L"a.qmap/Maps/", found.ProductInfo().at(0x70001).productFolder);

    // An id out of range ends the scan instead of being skipped like other damage. 65536 is the
    // first one too large; 4294967303 is 2^32 + 7 and would pass for family 7 if it were cut to 32
    // bits.
    for (const char* id : {"65536", "4294967303"}) {
        Put(L"d.qmap/Info.xml", DescriptionOfOne(id));
        EXPECT_THROW(Scan(), base::except::OutOfRange_t);
    }
}

// Without a folder Maps the product is still listed, but with empty paths, and the failure comes
// only when it is read.
TEST_F(Bundle, AMissingProductFolderLeadsNowhere) {
    Put(L"a.qmap/Info.xml", DescriptionOfOne("7"));
    const ProductInfo_t product = Scan().ProductInfo().at(0x70001);
    EXPECT_EQ(L"", product.tdbFile + product.baseMapFolder);
    EXPECT_THROW(ReadProduct(product), BadProductInstallation_t);
}

TEST_F(Bundle, SurvivesAnyDamage) {
    const NamedFiles_t descriptions = {{"Info_v2.xml", cVersion2},
                                       {"Info.xml", DescriptionOfOne("7", "<IDX>Maps</IDX>")}};
    Put(L"a.qmap/Maps/x");
    for (const auto& [name, sound] : descriptions) {  // version 1 first, or it would not be read
        const auto read = [&](const std::string& text) {
            // The stream is a temporary that is closed at the end of this statement, so the whole
            // text is on disk before Scan reads it.
            std::ofstream(Narrow(mFolder + L"a.qmap/") + name) << text;
            try {
                // A damaged id may become too large, so this exception is allowed. Any other one
                // leaves the lambda and fails the test.
                Scan();
            } catch (const base::except::OutOfRange_t&) {
            }
        };
        ForEachDamaged(sound, read, {.cuts = 30, .mutations = 200, .places = {}});
    }
}

}  // namespace
