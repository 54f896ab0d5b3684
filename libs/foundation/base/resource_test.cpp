/*
 * Runs the lookups against small tables in a folder under the home folder, with German as the
 * user's language, and reads the logged misses back from stderr. The chosen language and the
 * misses already logged last for the whole process, so tests that share one must use different
 * places for the misses that they check.
 */
#include "base/resource.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "plat/fs.h"

namespace {

using namespace base::string;

// Texts of a second language, and some of our own in English.
class ResourceTest : public testing::Test {
protected:
    ResourceTest() {
        const std::string folder = plat::fs::Folder(plat::fs::Place::Home) + "/resources";
        plat::fs::CreateFolders(folder + "/en.lproj");
        plat::fs::CreateFolders(folder + "/de.lproj");
        plat::fs::WriteFile(folder + "/en.lproj/t.strings",
                            "\"both\" = \"house\"; \"english\" = \"{0} of {1}\";"
                            "\"open\" = \"later\";");
        // "open" carries the mark for an untranslated text and "english" has no entry at all, so
        // both ways into the English table are covered.
        plat::fs::WriteFile(folder + "/de.lproj/t.strings",
                            "\"both\" = \"H\u00e4user\"; \"open\" = \"@@@\";");
        // Must be set before the first lookup, which fixes the language.
        setenv("PLAT_RESOURCES", folder.c_str(), 1);
        setenv("LANG", "de_AT.UTF-8", 1);
    }

    // What asking for the key writes to the log.
    std::string Logged(const char* key, unsigned short line) {
        testing::internal::CaptureStderr();
        GetWResource("t", key, "libs/x/y.cpp", line);
        return testing::internal::GetCapturedStderr();
    }
};

TEST_F(ResourceTest, FallsBackToEnglishAndToTheKey) {
    EXPECT_EQ(L"H\u00e4user", GetWResource("t", "both", "f", 1));
    EXPECT_EQ("H\u00e4user", GetNResource("t", "both", "f", 1));
    EXPECT_EQ(L"later", GetWResource("t", "open", "f", 1));
    EXPECT_EQ(L"nowhere", GetWResource("t", "nowhere", "f", 1));
    EXPECT_EQ(L"2 of \u00e4", Resource(L"t", L"english", "f", 1, 2, L"\u00e4"));
}

TEST_F(ResourceTest, LogsAMissOnceForEachPlace) {
    const std::string warning =
        "WARNING: Localized value for english was only found in English. y.cpp:7\n";
    EXPECT_EQ("", Logged("both", 7));
    EXPECT_EQ(warning, Logged("english", 7));
    EXPECT_EQ("", Logged("english", 7));
    EXPECT_EQ("ERROR: Localized value for nowhere not found. y.cpp:7\n", Logged("nowhere", 7));
    // Another line is another place, so the same key is logged again.
    EXPECT_NE("", Logged("english", 8));
}

TEST_F(ResourceTest, ATableReportsTheLineOfItsCaller) {
    constexpr TextTable_t Text("t");
    testing::internal::CaptureStderr();
    // The call and __LINE__ must stay on one line, since the key records the line where it is
    // converted from the literal.
    const auto [text, line] = std::pair(Text("english", 2, L"x"), __LINE__);
    const std::string logged = testing::internal::GetCapturedStderr();
    EXPECT_EQ(L"2 of x", text);
    EXPECT_TRUE(logged.ends_with("resource_test.cpp:" + std::to_string(line) + "\n")) << logged;
}

TEST_F(ResourceTest, KnowsLanguageAndCountry) {
    EXPECT_EQ(L"de", base::system::AppWinDotNetLangID());
    EXPECT_EQ(L"AT", base::system::ISO3166CountryCode());
    // The "C" locale names no country. The constructor sets LANG anew for the next test.
    setenv("LANG", "C", 1);
    EXPECT_EQ(L"", base::system::ISO3166CountryCode());
}

}  // namespace
