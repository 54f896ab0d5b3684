#include "WIN/files/file_names.h"

#include <unistd.h>

#include "FIL/error.h"
#include "WIN/files/file_search.h"
#include "support/test_folder.h"

namespace {

using FileNames = TestFolder_t;

TEST_F(FileNames, CountersTakeThePlaceOfLetters) {
    EXPECT_EQ(L"Track.gpx", win::UniqueFileName(L"Track.gpx", mFolder));
    Put(L"Track.gpx");
    EXPECT_EQ(L"Trac1.gpx", win::UniqueFileName(L"Track.gpx", mFolder));
    for (int i = 1; i < 10; ++i) {
        Put(L"Trac" + std::to_wstring(i) + L".gpx");
        Put(std::to_wstring(i) + L".gpx");
    }
    EXPECT_EQ(L"Tra10.gpx", win::UniqueFileName(L"Track.gpx", mFolder));
    EXPECT_EQ(L"10.gpx", win::UniqueFileName(L"1.gpx", mFolder));  // no letter is left
}

TEST_F(FileNames, NamesFitTheirVolume) {
    EXPECT_EQ(L"ää.gpx", win::UniqueFileName(L"äääää.gpx", mFolder, 9));
    EXPECT_EQ(L".gpx", win::UniqueFileName(L"a.gpx", mFolder, 2));
    EXPECT_EQ(L"abc", win::RemoveInvalidFilenameCharacters(L"<a>?*:\"b/\\|c"));
    EXPECT_EQ(L"a_b", win::RemoveInvalidFilenameCharacters(L"a:b", L'_'));
}

TEST_F(FileNames, AsTheVolumeSpellsThem) {
    Put(L"Brelko/GPX/Track.gpx");
    EXPECT_EQ(mFolder + L"Brelko/GPX/Track.gpx",
              win::GetFilenameOnDisk(mFolder + L"BRELKO/gpx/track.GPX"));
    EXPECT_EQ(mFolder + L"Brelko/", win::GetFilenameOnDisk(mFolder + L"brelko/"));
    EXPECT_EQ(L"/", win::GetFilenameOnDisk(L"/"));
    try {
        win::GetFilenameOnDisk(mFolder + L"missing/a");
        FAIL();
    } catch (const fil::FileNotFound_t& error) {
        EXPECT_EQ(mFolder + L"missing/a", error.Path());
    }
}

TEST_F(FileNames, Searches) {
    Put(L"a.GPX");
    Put(L"in/b.gpx");
    Put(L".Trashes/c.gpx");
    EXPECT_EQ(
        (std::vector<std::wstring>{mFolder + L"in/b.gpx", mFolder + L"a.GPX"}),
        win::RecursiveFindFile(mFolder, std::wstring(L".gpx"), 50, win::SystemFolderNameIgnores()));
    EXPECT_EQ(1u, win::RecursiveFindFile(mFolder, {}, 1, {}).size());
}

TEST_F(FileNames, FoldersWithoutFilesAreEmpty) {
    ASSERT_FALSE(plat::fs::CreateFolders(Narrow(mFolder + L"a/b")));
    ASSERT_EQ(0, symlink("..", Narrow(mFolder + L"a/b/back").c_str()));
    EXPECT_TRUE(win::IsDirectoryEmpty(mFolder));
    Put(L"a/b/.hidden");
    EXPECT_FALSE(win::IsDirectoryEmpty(mFolder));
}

TEST_F(FileNames, TheLatestOfEquallyOldFiles) {
    for (const wchar_t* name : {L"a", L"b", L"c"}) {
        Put(name);
        plat::fs::SetModified(Narrow(mFolder + name), *name == L'c' ? 1 : 2);
    }
    EXPECT_EQ(mFolder + L"b", win::MostRecentlyEditedFile({mFolder + L"a", mFolder + L"b",
                                                           mFolder + L"c", mFolder + L"missing"}));
    EXPECT_EQ(L"", win::MostRecentlyEditedFile({}));
}

TEST(FileSizeText, RoundsAsPeopleExpect) {
    const struct {
        std::uint64_t bytes;
        const wchar_t *base1000, *base1024, *inLists;
    } cases[] = {
        {499, L"0 KB", L"0 KB", L"0 KB"},
        {500, L"1 KB", L"0 KB", L"0 KB"},
        {999'499, L"999 KB", L"976 KB", L"976 KB"},
        {999'500, L"1.00 MB", L"976 KB", L"976 KB"},
        {1'023'999, L"1.02 MB", L"0.98 MB", L"1000 KB"},
        {10'240'000, L"10.2 MB", L"9.8 MB", L"9.8 MB"},
        {12'345'678, L"12.3 MB", L"11.8 MB", L"11.8 MB"},
        {999'999'999, L"1.00 GB", L"953.7 MB", L"953.7 MB"},
        {12'345'678'901, L"12.3 GB", L"11.5 GB", L"11.5 GB"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.bytes);
        EXPECT_EQ(c.base1000, win::FileSizeString(c.bytes, win::FileSizeSystem));
        EXPECT_EQ(c.base1024, win::FileSizeString(c.bytes, win::FileSizeBase1024));
        EXPECT_EQ(c.inLists, win::SizeStrForBytes(c.bytes));
    }
}

}  // namespace
