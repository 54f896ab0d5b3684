#include "WIN/files/folders.h"

#include <gmock/gmock.h>
#include <stdlib.h>

#include "WIN/files/file_error.h"
#include "WIN/files/own_folders.h"
#include "WIN/files/workspace.h"
#include "support/test_folder.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using Folders = TestFolder_t;

TEST_F(Folders, TheMakersFoldersBeginWithTheUsers) {
    const std::wstring data = plat::ReadableWide(plat::fs::Folder(plat::fs::Place::Data));
    EXPECT_THAT(win::AllAppSupportPaths(L"Maps"),
                ElementsAre(data + L"/Brelko/Maps", L"/usr/local/share/Brelko/Maps"));
    EXPECT_EQ(data + L"/Brelko", win::UsersAppSupportPath(L""));
    EXPECT_EQ(data + L"/Brelko/Firmwalder/", win::AppDataPath(L"Firmwalder"));
    EXPECT_FALSE(win::NetworkAppSupportPath(L"Maps"));
}

TEST_F(Folders, CachesLieUnderTheProgramsName) {
    const std::wstring before = win::MainBundleIdentifier();
    EXPECT_THAT(win::ApplicationCachePath(L""), EndsWith(L"/" + before + L"/"));
    win::MainBundleIdentifier(L"com.example.other");
    EXPECT_THAT(win::ApplicationCachePath(L"a/b"), EndsWith(L"/com.example.other/a/b/"));
    win::MainBundleIdentifier(before);
}

TEST_F(Folders, TheTemporaryFolderComesBack) {
    const std::string folder = Narrow(win::AppTempPath());
    ASSERT_FALSE(plat::fs::RemoveAll(Narrow(win::TempPath())));
    win::AppTempPath();
    EXPECT_TRUE(plat::fs::IsFolder(folder));
}

TEST_F(Folders, PathsAreMadeValidBelowAnExistingFolder) {
    EXPECT_TRUE(win::EnsureValidPath(mFolder, L"a/b/file"));
    EXPECT_TRUE(plat::fs::IsFolder(Narrow(mFolder + L"a/b")));
    EXPECT_THROW(win::EnsureValidPath(mFolder + L"missing/", L"file"), win::FileError_t);
}

TEST_F(Folders, OnlyOwnOnesAreMadeWhereTheUserMayHaveChosen) {
    const std::wstring own[] = {win::AppWorkspace(), win::AppDataPath(L"Profiles"),
                                win::ApplicationCachePath(L"a"), win::AppTempPath() + L"a/"};
    for (const std::wstring& folder : own) {
        win::EnsureOwnPath(folder + L"b/file");
        EXPECT_TRUE(plat::fs::IsFolder(Narrow(folder + L"b"))) << Narrow(folder);
    }
    win::EnsureOwnPath(mFolder + L"stick/file");
    EXPECT_THAT(Names(), testing::IsEmpty());
}

TEST_F(Folders, LyingWithin) {
    EXPECT_TRUE(win::IsPathWithinFolder(L"/a/b/c", L"/a//b"));
    EXPECT_FALSE(win::IsPathWithinFolder(L"/a/b", L"/a/b"));
    EXPECT_FALSE(win::IsPathWithinFolder(L"/a/bc", L"/a/b"));
    EXPECT_TRUE(win::IsAbsolutePath(L"/"));
    EXPECT_FALSE(win::IsAbsolutePath(L"a/b"));
}

}  // namespace
