/*
 * Runs the path-based file functions on real files. The tests lay files into the fixture's folder
 * with Put, call the functions with full paths made from mFolder, and then look at the results, at
 * what is left on disk through Content, or at both. Failures are checked beside successes, since
 * the functions tell of them by their result. The size texts at the end need no folder.
 */
#include "base/files/file_operations.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "support/test_folder.h"

namespace {

using namespace base::file;

using FileOperations = TestFolder_t;

TEST_F(FileOperations, FilesAndFoldersAreNotMixedUp) {
    Put(L"folder/file", "x");
    EXPECT_TRUE(Exists(mFolder + L"folder/file"));
    EXPECT_FALSE(Exists(mFolder + L"folder"));
    EXPECT_TRUE(DirectoryExists(mFolder + L"folder"));
    EXPECT_FALSE(DirectoryExists(mFolder + L"folder/file"));
    EXPECT_EQ(1u, Size(mFolder + L"folder/file"));
    EXPECT_FALSE(Size(mFolder + L"folder"));
    EXPECT_FALSE(ModificationTimeStamp(mFolder + L"folder"));

    EXPECT_TRUE(Remove(mFolder + L"folder"));  // leaves it alone
    EXPECT_TRUE(RemoveDirectory(mFolder + L"folder/file"));
    EXPECT_EQ("x", Content(L"folder/file"));
    EXPECT_TRUE(RemoveDirectory(mFolder + L"folder"));
    EXPECT_FALSE(DirectoryExists(mFolder + L"folder"));
    EXPECT_FALSE(Exists(L""));
}

TEST_F(FileOperations, CopyReplacesAndMoveDoesNot) {
    Put(L"a", "new");
    Put(L"b", "old");
    // Both failures come first on purpose: the content read after them shows that neither a
    // refused move nor a copy without a source has touched the target.
    EXPECT_FALSE(Move(mFolder + L"a", mFolder + L"b"));
    EXPECT_FALSE(Copy(mFolder + L"missing", mFolder + L"b"));
    EXPECT_EQ("old", Content(L"b"));
    EXPECT_TRUE(Copy(mFolder + L"a", mFolder + L"b"));
    EXPECT_EQ("new", Content(L"b"));
}

TEST_F(FileOperations, SearchesSubfoldersBeforeTheFolderItself) {
    for (const wchar_t* name : {L"a.GPX", L"b.txt", L"in/c.gpx", L"in/deep/d.gpx", L"skip/e.gpx"}) {
        Put(name);
    }
    // Both links lead back to the folder where the search starts. With a depth of 1000 the search
    // would go round through them again and again if it did not compare each folder with its
    // ancestors.
    ASSERT_EQ(0, symlink(Narrow(mFolder).c_str(), Narrow(mFolder + L"in/back").c_str()));
    ASSERT_EQ(0, symlink(Narrow(mFolder).c_str(), Narrow(mFolder + L"in/deep/back").c_str()));
    using Paths_t = std::vector<std::wstring>;
    // The deepest folder's file comes first and the start folder's own last. "a.GPX" is found
    // although the extension is asked for in small letters, and "skip" is left out by its name.
    EXPECT_EQ((Paths_t{mFolder + L"in/deep/d.gpx", mFolder + L"in/c.gpx", mFolder + L"a.GPX"}),
              RecursiveFindFile(mFolder, L".gpx", 1000, {L"skip"}));
    EXPECT_EQ((Paths_t{mFolder + L"a.GPX"}), RecursiveFindFile(mFolder, L".gpx", 1));
    // Without an extension all five files count, the one in "skip" too. The two links are folders
    // and add nothing.
    EXPECT_EQ(5u, RecursiveFindFile(mFolder, std::nullopt, 1000).size());
}

TEST_F(FileOperations, ListsSubfoldersByTheirPaths) {
    Put(L"a/file");
    Put(L".b/file");
    Put(L"file");
    EXPECT_THAT(EnumerateSubFolders(mFolder),
                testing::UnorderedElementsAre(mFolder + L"a", mFolder + L".b"));
    EXPECT_TRUE(EnumerateSubFolders(mFolder + L"missing").empty());
}

TEST_F(FileOperations, KeepTextsBesideTheContent) {
    Put(L"file", "x");
    // A true result is an error here, so the test is skipped where the file system refuses
    // attributes.
    if (plat::fs::SetAttribute(Narrow(mFolder + L"file"), "probe", "x")) {
        GTEST_SKIP() << "this file system keeps none";
    }
    writeFileAttribute(L"origin", L"K\u00f6ln", mFolder + L"file");
    EXPECT_EQ(L"K\u00f6ln", valueForFileAttribute(L"origin", mFolder + L"file"));
    EXPECT_FALSE(valueForFileAttribute(L"other", mFolder + L"file"));
    EXPECT_EQ("x", Content(L"file"));
}

TEST_F(FileOperations, UniqueNamesCountOn) {
    EXPECT_EQ(L"a.gpx", UniqueFileName(L"a.gpx", mFolder));
    Put(L"a.gpx");
    Put(L"a (2).gpx");
    // The name itself and number 2 are taken, so the count goes on to 3.
    EXPECT_EQ(L"a (3).gpx", UniqueFileName(L"a.gpx", mFolder));
}

TEST_F(FileOperations, AttemptsToOpenEnd) {
    // With 20 ms the pauses between the attempts are 2 ms each, so the failure comes quickly.
    EXPECT_THROW(OpenFileWithTimeout(mFolder + L"missing", 20, ModeRead, ShareRead),
                 std::exception);
    Put(L"a", "abc");
    EXPECT_EQ(3u, OpenFileWithTimeout(mFolder + L"a", 20, ModeRead, ShareRead).Size());
}

TEST(FileSize, InWords) {
    // 1048575 is one byte short of a megabyte and still reads as 1024 KB, so the unit is chosen
    // before rounding. 1572864 is 1.5 times 1048576, of which the whole form keeps 1 MB and does
    // not round up to 2. The exact form of MB and GB has three digits in all: 1.50, 15.0, 3.00.
    const struct {
        std::uint64_t bytes;
        const wchar_t *exact, *whole;
    } cases[] = {
        {0, L"0 KB", L"0 KB"},
        {1048575, L"1024 KB", L"1024 KB"},
        {1572864, L"1.50 MB", L"1 MB"},
        {15728640, L"15.0 MB", L"15 MB"},
        {3221225472, L"3.00 GB", L"3 GB"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.exact, FileSizeString(c.bytes));
        EXPECT_EQ(c.whole, FileSizeString(c.bytes, true));
    }
}

}  // namespace
