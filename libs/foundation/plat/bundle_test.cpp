/*
 * Builds two small resource folders on disk and checks lookups by folder order, by key and by the
 * user's languages. The last test asks for the running program's own bundle instead.
 */
#include "plat/bundle.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "plat/fs.h"

namespace {

class BundleTest : public testing::Test {
protected:
    BundleTest() {
        const std::string home = plat::fs::Folder(plat::fs::Place::Home);
        mExtra = home + "/extra";
        mOwn = home + "/own";
        for (const char* folder :
             {"/extra/en.lproj", "/own/en.lproj", "/own/de.lproj", "/own/pt-BR.lproj",
              "/own/zh-Hant.lproj", "/own/nb.lproj", "/own/a/b"}) {
            plat::fs::CreateFolders(home + folder);
        }
        plat::fs::WriteFile(mOwn + "/a/b/schema.xsd", "x");
        // Has both kinds of comment, one with a "=" in it, every escape the first test expects,
        // and a last entry that is never closed.
        plat::fs::WriteFile(mOwn + "/en.lproj/t.strings",
                            "// texts\n\"A\" = \"a \\\"b\\\" \\\\ \\n\"; /* = */ \"B\" = \"b\";\n"
                            "\"C\" = \"no end");
        plat::fs::WriteFile(mExtra + "/en.lproj/t.strings", "\"B\" = \"other b\";");
    }
    std::string mExtra;
    std::string mOwn;
};

TEST_F(BundleTest, EarlierFoldersWinTextByText) {
    // The order matters: "B" is in both folders and must come from the first, while "A" is only in
    // the second.
    const plat::Bundle bundle({mExtra, mOwn});
    EXPECT_EQ("a \"b\" \\ \n", bundle.Text("en", "t", "A"));
    EXPECT_EQ("other b", bundle.Text("en", "t", "B"));
    // The closing quote is missing, so this entry is dropped while "A" and "B" before it stay.
    EXPECT_EQ(std::nullopt, bundle.Text("en", "t", "C"));
    EXPECT_EQ(std::nullopt, bundle.Text("de", "t", "A"));
    EXPECT_EQ(mOwn + "/a/b/schema.xsd", bundle.FindResource("schema.xsd"));
    // Resource takes the path as given and doesn't search in deeper folders, unlike FindResource.
    EXPECT_EQ(std::nullopt, bundle.Resource("schema.xsd"));
}

TEST_F(BundleTest, PrefersTheUsersLanguages) {
    const plat::Bundle bundle({mOwn});
    const struct {
        const char* lang;
        const char* language;
        std::vector<std::string> expected;
    } cases[] = {
        {"de_AT.UTF-8", "", {"de"}}, {"pt_BR.UTF-8", "", {"pt-BR"}},
        {"zh_TW", "", {"zh-Hant"}},  {"fr_FR.UTF-8", "", {"en"}},
        {"C.UTF-8", "de", {"en"}},   {"en_US.UTF-8", "fr:de", {"de", "en"}},
        {"nn_NO.UTF-8", "", {"nb"}},
    };
    for (const auto& c : cases) {
        setenv("LANG", c.lang, 1);
        // Set in every case, also when empty, so that no value is left from the case before.
        setenv("LANGUAGE", c.language, 1);
        EXPECT_EQ(c.expected, bundle.PreferredLocalisations()) << c.lang << " " << c.language;
    }
}

TEST(MainBundle, KnowsTheProgram) {
    // The fallback identifier would show up here if the information list were not found.
    EXPECT_EQ("example.brelko.Firmwalder", plat::Bundle::Main().Identifier());
}

}  // namespace
