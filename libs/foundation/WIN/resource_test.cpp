/*
 * Reads resources from a folder made for the test, and fills a text twice from one lookup. The
 * fixture writes the files first and then points PLAT_RESOURCES to them.
 */
#include "WIN/resource.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "FIL/error.h"
#include "GLO/blackbox.h"
#include "plat/fs.h"

namespace {

class CustomResourceTest : public testing::Test {
protected:
    CustomResourceTest() {
        const std::string folder = plat::fs::Folder(plat::fs::Place::Home) + "/resources";
        plat::fs::CreateFolders(folder + "/data");
        plat::fs::WriteFile(folder + "/gpx.xsd", "schema");
        plat::fs::WriteFile(folder + "/data/table.txt", "t\u00e4ble");
        // A lone E4 byte is no valid UTF-8, so loading this file gives an empty string.
        plat::fs::WriteFile(folder + "/latin.txt", "\xE4");
        setenv("PLAT_RESOURCES", folder.c_str(), 1);
    }
};

TEST_F(CustomResourceTest, ReadsFilesOfTheProgram) {
    // The file lies directly in the folder, not in "schemas": for .xsd only the last name counts.
    EXPECT_EQ("schema", win::LoadCustomResource(L"schemas/gpx.xsd"));
    EXPECT_EQ("t\u00e4ble", win::LoadCustomResource(L"data/table.txt"));
    EXPECT_EQ("", win::LoadCustomResource(L"latin.txt"));
}

TEST_F(CustomResourceTest, SaysWhatIsMissing) {
    try {
        // The file exists as "data/table.txt", but a .txt is not searched by its last name.
        win::LoadCustomResource(L"table.txt");
        ADD_FAILURE();
    } catch (const fil::FileNotFound_t& error) {
        EXPECT_NE(error.Reason().npos, error.Reason().find(L"/table.txt"));
    }
    EXPECT_NE(std::string::npos,
              glo::Blackbox().CurrentText().find("**** Error opening resource /"));
}

TEST(ResourceString, IsLookedUpOnceAndFilledOften) {
    const win::WResourceString_t text(L"win", L"IDS_WIN_3", __FILE__, __LINE__);
    EXPECT_EQ(L"1.5 MB", text.Replace(L"1.5", __FILE__, __LINE__));
    EXPECT_EQ(L"2 MB", text.Replace(L"2", __FILE__, __LINE__));
    // Filling has left the place in the original.
    EXPECT_EQ(L"{0} MB", text.Str());
}

}  // namespace
