/*
 * Checks the pattern matching by a table, and FoundFile_t on a small folder of real entries. The
 * fixture makes that folder the current one and removes it after each test, so the tests can use
 * bare names and may delete files.
 */
#include "base/files/found_file.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>

#include "base/string.h"
#include "plat/fs.h"

namespace {

using base::file::FoundFile_t;

TEST(NamePattern, MatchesWholeNamesWithoutRegardToCase) {
    // "*.*" asks for a dot, so it does not find "README". The emoji fits a single "?" because
    // wchar_t holds it as one character here. "*ab" on "aab" makes the matcher go back to its
    // star.
    const struct {
        const wchar_t* pattern;
        const wchar_t* name;
        bool matches;
    } cases[] = {
        {L"*.GPX", L"Track.gpx", true},
        {L"*.gpx", L"Track.gpx.bak", false},
        {L"*", L".hidden", true},
        {L"*.*", L"README", false},
        {L"a?c", L"aBC", true},
        {L"a?c", L"ac", false},
        {L"a?c", L"a\U0001F600c", true},
        {L"*a*b*", L"xaxaxb", true},
        {L"*ab", L"aab", true},
        {L"*ab", L"aba", false},
        {L"\u00C4rger", L"\u00E4RGER", true},
        {L"a.c", L"abc", false},
        {L"a**", L"a", true},
        {L"", L"a", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(base::string::WStrToStr(std::wstring(c.pattern) + L" : " + c.name));
        EXPECT_EQ(c.matches, base::file::MatchesPattern(c.name, c.pattern));
    }
}

class FoundFile : public testing::Test {
protected:
    FoundFile() {
        EXPECT_FALSE(plat::fs::CreateFolders("/" + mHome + "/maps/below"));
        EXPECT_EQ(0, chdir((mHome + "/maps").c_str()));
        // Two of the names differ only in case, so the volume must tell case apart. The byte FF
        // occurs in no UTF-8 text, which makes the last name one that can't be shown.
        for (const char* name : {"A.TXT", "a.txt", "Update.RGN", ".hidden", "no\xFFtext"}) {
            EXPECT_FALSE(plat::fs::WriteFile(name, "12345"));
        }
        EXPECT_EQ(0, symlink("below", "link"));
    }
    ~FoundFile() override { plat::fs::RemoveAll(mHome + "/maps"); }

    static std::vector<std::wstring> Names(const std::wstring& path) {
        std::vector<std::wstring> names;
        for (FoundFile_t found(path); found.IsValid(); ++found) {
            names.push_back(found.Name());
        }
        return names;
    }
    using Names_t = std::vector<std::wstring>;
    // Members are set before the constructor's body runs, so the body can use this one.
    const std::string mHome = plat::fs::Folder(plat::fs::Place::Home);
};

TEST_F(FoundFile, FindsTheNameThatTheVolumeKeeps) {
    EXPECT_EQ(Names_t{L"Update.RGN"}, Names(L"update.rgn"));
    // Both spellings match either pattern, and the one written like the pattern comes first.
    EXPECT_EQ((Names_t{L"a.txt", L"A.TXT"}), Names(L"./a.txt"));
    EXPECT_EQ((Names_t{L"A.TXT", L"a.txt"}), Names(L"./A.TXT"));
    // The slashes at the end are dropped, and the result has the case of the stored name.
    EXPECT_EQ(Names_t{L"maps"}, Names(base::string::StrToWStr(mHome) + L"/MAPS//"));
    EXPECT_EQ(Names_t{}, Names(L"missing/*"));
    EXPECT_EQ(Names_t{}, Names(L"/"));
    EXPECT_EQ(Names_t{}, Names(L""));
}

TEST_F(FoundFile, ListsHiddenFilesButNoNamesThatAreNoText) {
    Names_t names = Names(L"*");
    // Sorted, so that the test does not depend on the order in which the folder is listed.
    // Capitals come before small letters.
    std::sort(names.begin(), names.end());
    EXPECT_EQ((Names_t{L".hidden", L"A.TXT", L"Update.RGN", L"a.txt", L"below", L"link"}), names);
}

TEST_F(FoundFile, DescribesWhatALinkPointsTo) {
    FoundFile_t found(L"link");
    EXPECT_TRUE(found.IsDirectory());
    found.Open(L"a.txt");
    EXPECT_FALSE(found.IsDirectory());
    EXPECT_EQ(5, found.Size());
    EXPECT_GT(found.ModificationDate(), 1.7e9);
    // The entry stays current, since the names were read at opening, but its size is asked anew
    // and is now 0.
    ASSERT_FALSE(plat::fs::Remove("a.txt"));
    EXPECT_EQ(0, found.Size());
    found.Close();
    EXPECT_EQ(L"", found.Name());
    EXPECT_DEATH(++found, "");
}

}  // namespace
