#include "WIN/files/file_operations.h"

#include <unistd.h>

#include "FIL/error.h"
#include "THR/progress.h"
#include "WIN/desktop.h"
#include "support/test_folder.h"

namespace {

using Names_t = std::vector<std::string>;

using FileOperations = TestFolder_t;

class Alerts_t : public win::Desktop_t {
public:
    explicit Alerts_t(std::wstring& shown) : mShown(&shown) {}
    void ShowAlert(const std::wstring&, const std::wstring& details, const std::wstring&) override {
        *mShown += details;
    }

private:
    std::wstring* mShown;
};

TEST_F(FileOperations, CreatesFolders) {
    EXPECT_TRUE(win::CreateDirectory(mFolder + L"a"));
    EXPECT_FALSE(win::CreateDirectory(mFolder + L"a"));
    EXPECT_THROW(win::CreateDirectory(mFolder + L"b/c"), win::FileError_t);
    EXPECT_TRUE(win::CreateDirectoryEx(mFolder + L"b/c"));
    EXPECT_FALSE(win::CreateDirectoryEx(mFolder + L"b/c"));

    std::wstring shown;
    win::SetDesktop(std::make_unique<Alerts_t>(shown));
    Put(L"file");
    EXPECT_THROW(win::CreateDirectoryEx(mFolder + L"file/d"), win::FileError_t);
    EXPECT_EQ(mFolder + L"file/d", shown);
    win::SetDesktop(nullptr);
}

TEST_F(FileOperations, RemovesFilesOnly) {
    for (const wchar_t* name : {L"a.gpx", L"b.GPX", L"c.txt", L"d.gpx/e"}) {
        Put(name);
    }
    EXPECT_FALSE(win::RemoveFile(mFolder + L"d.gpx"));
    EXPECT_FALSE(win::RemoveFile(mFolder + L"missing"));
    EXPECT_TRUE(win::RemoveFiles(mFolder, L"gpx"));
    EXPECT_EQ((Names_t{"c.txt", "d.gpx"}), Names());
    win::AddFileAttributes(mFolder + L"c.txt", win::gcAttributeReadOnly);
    EXPECT_TRUE(win::FileIsReadOnly(mFolder + L"c.txt"));
    EXPECT_TRUE(win::RemoveFile(mFolder + L"c.txt", win::gcAttributeReadOnly));
}

TEST_F(FileOperations, RemovingAFolderCountsItsFilesAndSparesWhatLinksPointTo) {
    Put(L"kept/file", "12345");
    Put(L"gone/a", "123");
    Put(L"gone/below/b", "1234567");
    EXPECT_EQ(10u, win::DirectorySize(mFolder + L"gone"));
    thr::Progress_t progress;
    progress.Total(1000);
    win::RemoveFolderAndContents(mFolder + L"gone/below", win::gcAttributeReadOnly, &progress);
    EXPECT_EQ(7u, progress.Completed());

    ASSERT_EQ(0, symlink(Narrow(mFolder + L"kept").c_str(), Narrow(mFolder + L"gone/l").c_str()));
    win::RemoveFolderAndContents(mFolder + L"gone/", 0, &progress);
    ASSERT_EQ(0, symlink(Narrow(mFolder + L"kept").c_str(), Narrow(mFolder + L"l").c_str()));
    win::RemoveFolderAndContents(mFolder + L"l/", 0, nullptr);
    EXPECT_EQ((Names_t{"kept"}), Names());
    EXPECT_EQ("12345", Content(L"kept/file"));
    EXPECT_NO_THROW(win::RemoveFolderAndContents(mFolder + L"gone"));
}

TEST_F(FileOperations, CopiesAndMoves) {
    Put(L"a", "new");
    Put(L"b", "old");
    EXPECT_FALSE(win::CopyFileDontOverwrite(mFolder + L"a", mFolder + L"b"));
    EXPECT_FALSE(win::MoveFile(mFolder + L"a", mFolder + L"b"));
    EXPECT_FALSE(win::CopyFile(mFolder + L"missing", mFolder + L"b"));
    EXPECT_FALSE(win::ReplaceFile(mFolder + L"missing", mFolder + L"b"));
    EXPECT_EQ("old", Content(L"b"));
    EXPECT_TRUE(win::CopyFile(mFolder + L"a", mFolder + L"b"));
    EXPECT_EQ("new", Content(L"b"));
    EXPECT_TRUE(win::ReplaceFile(mFolder + L"b", mFolder + L"b"));
    EXPECT_TRUE(win::ReplaceFile(mFolder + L"b", mFolder + L"a"));
    EXPECT_EQ((Names_t{"a"}), Names());
}

TEST_F(FileOperations, ABundleTakesThePlaceOfAnother) {
    Put(L"from/x", "new");
    Put(L"device/map/y", "old");
    win::CopyBundle(mFolder + L"from", mFolder + L"device/map");
    EXPECT_EQ((Names_t{"x"}), Names(L"device/map"));
    win::CopyBundle(mFolder + L"from/", mFolder + L"device/map/");
    EXPECT_EQ((Names_t{"x"}), Names(L"device/map"));
    EXPECT_EQ((Names_t{"map"}), Names(L"device"));
}

TEST_F(FileOperations, KeepsTimes) {
    Put(L"a");
    Put(L"b");
    const glo::Time_t time(1'000'000'001);
    EXPECT_TRUE(win::SetFileWriteTimeStamp(mFolder + L"a", time));
    EXPECT_TRUE(win::CloneTimeStamps(mFolder + L"a", mFolder + L"b"));
    EXPECT_EQ(time, win::FileModificationDate(mFolder + L"b"));
    win::TouchFile(mFolder + L"b");
    EXPECT_LT(time, win::FileModificationDate(mFolder + L"b"));
    EXPECT_FALSE(win::CloneTimeStamps(mFolder + L"missing", mFolder + L"b"));
    EXPECT_EQ(glo::Time_t(0), win::FileModificationDate(mFolder + L"missing"));
}

TEST_F(FileOperations, AsksForTheSpaceOfAFileToCome) {
    const auto free = win::GetFreeDiskSpace(mFolder + L"to come");
    EXPECT_LT(0u, free);
    EXPECT_LE(free, win::GetTotalDiskSpace(mFolder));
    EXPECT_THROW(win::GetFreeDiskSpace(mFolder + L"missing/to come"), fil::FileNotFound_t);
    EXPECT_TRUE(win::SufficientSpaceOnVolume(1, mFolder + L"to come"));
    EXPECT_FALSE(win::SufficientSpaceOnVolume(1ull << 60, mFolder + L"to come"));
}

}  // namespace
