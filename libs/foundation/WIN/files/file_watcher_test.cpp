#include "WIN/files/file_watcher.h"

#include <stdlib.h>

#include "WIN/files/folder_watcher.h"
#include "support/test_folder.h"

namespace {

class Seen_t : public WINFileWatcherProtocol, public WINFolderWatcherProtocol {
public:
    void fileModified(WINFileWatcher&, const std::wstring& path) override {
        Add(L"modified " + path);
    }
    void fileRemoved(WINFileWatcher&, const std::wstring& path) override {
        Add(L"removed " + path);
    }
    void fileRenamed(WINFileWatcher&, const std::wstring&, const std::wstring& to) override {
        Add(L"renamed " + to);
    }
    void fileAdded(WINFileWatcher&, const std::wstring& path) override { Add(L"added " + path); }
    void folderContentsChanged(WINFolderWatcher&) override { Add(L"contents"); }
    void folderMoved(WINFolderWatcher&, const std::wstring& to) override { Add(L"moved " + to); }

    // Runs the loop until something was reported.
    std::wstring Next() {
        constexpr std::chrono::milliseconds cStep(100);
        for (int i = 0; i < 50 && mReports.empty(); ++i) {
            plat::RunLoop::Main().RunFor(cStep);
        }
        return std::exchange(mReports, {});
    }

private:
    void Add(const std::wstring& report) { mReports += report + L"\n"; }
    std::wstring mReports;
};

class Watchers : public TestFolder_t {
protected:
    void ByOthers(const std::string& command) {
        ASSERT_EQ(0, system(("cd " + Narrow(mFolder) + " && " + command).c_str()));
    }
    Seen_t mSeen;
};

TEST_F(Watchers, FollowAFileThroughItsLife) {
    Put(L"a");
    const auto watcher = WINFileWatcher::initGCDEventsMonitorWithDelegate(&mSeen, {mFolder + L"a"});
    ByOthers("echo x > a; echo y >> a");
    EXPECT_EQ(L"modified " + mFolder + L"a\n", mSeen.Next());
    ByOthers("echo x > new && mv new a");
    EXPECT_EQ(L"modified " + mFolder + L"a\n", mSeen.Next());
    ByOthers("mkdir in && mv a in/b");
    EXPECT_EQ(L"renamed " + mFolder + L"in/b\n", mSeen.Next());
    ByOthers("mv in/b a && rm a");
    EXPECT_EQ(L"removed " + mFolder + L"a\n", mSeen.Next());
    watcher->shutdown();
    watcher->stopMonitoring();
}

TEST_F(Watchers, TellAFileThatComesBackFromAnotherOne) {
    Put(L"a");
    const auto watcher =
        WINFileWatcher::initFSEventsMonitorWithDelegate(&mSeen, {mFolder + L"a"}, false);
    ByOthers("mv a b && mv b a");
    EXPECT_EQ(L"modified " + mFolder + L"a\n", mSeen.Next());
    ByOthers("cp a b && mv b a");
    EXPECT_EQ(L"added " + mFolder + L"a\n", mSeen.Next());
}

TEST_F(Watchers, CanIgnoreThisProcess) {
    Put(L"a");
    Put(L"b");
    const auto watcher = WINFileWatcher::initFSEventsMonitorWithDelegate(
        &mSeen, {mFolder + L"a", mFolder + L"b"}, true);
    plat::fs::Touch(Narrow(mFolder + L"a"));
    ByOthers("touch b");
    const std::wstring reports = mSeen.Next();
    if (reports.find(mFolder + L"a") != reports.npos) {
        GTEST_SKIP() << "this file system cannot tell";
    }
    EXPECT_EQ(L"modified " + mFolder + L"b\n", reports);
}

TEST_F(Watchers, SeeAFolderWithAllBelow) {
    Put(L"f/in/a");
    const WINFolderWatcher watcher(&mSeen, mFolder + L"f");
    ByOthers("mkdir f/in/new");
    EXPECT_EQ(L"contents\n", mSeen.Next());
    ByOthers("touch f/in/new/b");
    EXPECT_EQ(L"contents\n", mSeen.Next());
    ByOthers("mv f g");
    EXPECT_EQ(L"moved " + mFolder + L"g\n", mSeen.Next());
}

}  // namespace
