// The map product registry from outside, each run with a directory of its own.

#include <gmock/gmock.h>

#include "support/probe.h"
#include "support/product_files.h"
#include "support/test_folder.h"

namespace {

using namespace product_files;
using testing::HasSubstr;

// Both the data folder and the resources of the program are set to the test's folder, so it finds
// only the products and tables that a test has put there.
class RegistryVerbs : public TestFolder_t {
protected:
    // Takes the content of the product file, not its path. The description names itself as the IDX
    // file, simply because that file is sure to exist.
    void Install(const std::wstring& family, const std::string& file) const {
        const std::wstring bundle = L"Brelko/Maps/" + family + L".qmap/";
        Put(bundle + L"Info.xml", DescriptionOfOne(Narrow(family), "<IDX>Info.xml</IDX>"));
        Put(bundle + L"Maps/Product.tdb", file);
    }
    // The commands of one call run in one program, so what `registry allow` sets holds for the
    // commands after it but not for the next call. Each call also overwrites the messages, which
    // have to be looked at before the next one.
    std::string Ask(const std::vector<std::string>& commands) const {
        return ProbeAnswers(commands, "XDG_DATA_HOME=" + mPath + " PLAT_RESOURCES=" + mPath +
                                          " 2>" + mPath + "messages");
    }
    // The file stays in place, so later commands of a test can read it again.
    std::string AskAbout(const std::string& file) const {
        Put(L"a.tdb", file);
        return Ask({"registry file " + mPath + "a.tdb"});
    }

    const std::string mPath = Narrow(mFolder);
};

TEST_F(RegistryVerbs, ReadAProductFile) {
    // The leaf comes before the region that it names as its parent, which is refused.
    EXPECT_THAT(AskAbout(gcCologne + gcRing + gcWest + gcCopyright),
                HasSubstr("tdb::BadProductInstallation_t\tCan't find parent region"));
    EXPECT_THAT(AskAbout(gcWholeFile.substr(0, gcWholeFile.size() - 1)),
                HasSubstr("copyright\t© 1995-1999 Brelko\ttrue"));
    EXPECT_EQ(
        "product\t458753\tKöln v5\tTopo\t5.23\t1252\tfalse\ncomposite\t1\t0\tWest\t0\n"
        "leaf\t291\t1\tRing\t0\ncopyright\t© Brelko\ttrue\n",
        AskAbout(gcWholeFile));
    // The same file as above: the size of the leaf was 0 there and shows only when installation is
    // allowed.
    EXPECT_THAT(Ask({"registry allow installation", "registry file " + mPath + "a.tdb"}),
                HasSubstr("Ring\t1234\n"));
}

TEST_F(RegistryVerbs, LookUpOldProducts) {
    // Name, series and version, where 310 stands for 3.10. A version of 0 leaves it to the date of
    // the product file.
    Put(L"OldMapProducts.txt", "New\tStated\t310\nOld\tDated\t0\n");
    EXPECT_THAT(AskAbout(Record('P', U32(1) + U16(1) + Text("New"))), HasSubstr("Stated\t3.10"));
    // The file has just been written, so its date fits no old version and the lookup fails. The
    // date is changed after this call, as AskAbout writes the file anew.
    EXPECT_THAT(AskAbout(Record('P', U32(1) + U16(1) + Text("Old"))), HasSubstr("error\tglo::"));
    plat::fs::SetModified(mPath + "a.tdb", 930'000'000);  // in 1999
    EXPECT_THAT(Ask({"registry file " + mPath + "a.tdb"}), HasSubstr("Dated\t2.01"));
}

TEST_F(RegistryVerbs, ListTheSoundProducts) {
    EXPECT_EQ("None\nNone\n", Ask({"registry text", "registry text report"}));
    Install(L"7", gcWholeFile);
    Install(L"8", "damaged");
    Put(L"Brelko/Maps/7.qmap/Info_v2.xml", Description(2, "<Name>No format</Name>"));
    const std::string bundle = mPath + "Brelko/Maps/7.qmap/";
    EXPECT_EQ(
        "ok\n\\nInstalled Map Products:\\n\\nMap Name: Köln v5 (Brelko Product)\\nMap Id: 458753\\n"
        "Map Version: 5.23\\nMap Type: Bundle\\nCustom Drawn Map: No\\n"
        "Digital Elevation Model: No\\n\\n\nKöln v5 -- © Brelko\n458753\tKöln v5\t5.23\tKöln\t" +
            bundle + "Maps/Product.tdb\nFamily\nIDX\t" + bundle + "Info.xml\n",
        Ask({"registry allow no-map", "registry text", "registry text report", "registry list",
             "registry family 7"}));
    EXPECT_THAT(Content(L"messages"), HasSubstr("8.qmap/Maps/\" is left out"));
    // The removal takes away the only sound product, and this run hasn't allowed having none.
    EXPECT_THAT(Ask({"registry remove 458753"}), HasSubstr("tdb::NoProductsInstalled_t"));

    // One more than 16 bits can hold, so this is no family. The list is empty because the removal
    // above also lasts beyond its run.
    Install(L"65536", "");
    EXPECT_EQ("None\n", Ask({"registry text report"}));
}

TEST_F(RegistryVerbs, TheAlertEndsTheProgram) {
    // The leaf's parent region is missing, which makes the product a damaged one.
    Install(L"7", gcCologne + gcRing);
    // The program ends during the second command, so the third gets no answer.
    EXPECT_EQ("ok\n", Ask({"registry allow alert", "registry list", "registry allow no-map"}));
    EXPECT_THAT(Content(L"messages"), HasSubstr("start the program again.\nKöln v5\n"));
}

TEST_F(RegistryVerbs, ListsOnDevicesUseTheProductsCodePage) {
    // The list names product 0x70001, which is product 1 of family 7. While it isn't installed,
    // the name is taken as UTF-8; afterwards the same text is expected from the three bytes of
    // code page 1251.
    const auto listWith = [&](const std::string& name) {
        Put(L"list", Record('L', U32(0x70001) + U32(5) + Text("") + Text(name) + Text("")));
        return Ask({"kvx list @" + mPath + "list"});
    };
    EXPECT_THAT(listWith("Мир"), HasSubstr("Мир"));
    Install(L"7", Product(0x70001, "", 100, RestWith(1251)));
    EXPECT_THAT(listWith("\xCC\xE8\xF0"), HasSubstr("Мир"));
}

}  // namespace
