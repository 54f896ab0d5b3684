#include "firmwalder/program_run.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "ERR/crash_log.h"
#include "USG/usage_database.h"
#include "WIN/registry.h"
#include "base/settings.h"
#include "plat/crash.h"
#include "plat/fs.h"
#include "plat/notifications.h"
#include "plat/run_loop.h"
#include "plat/utf8.h"
#include "support/update_server.h"

namespace {

using testing::ElementsAre;

class ProgramRun : public testing::Test, public app::ProgramWindowIntf_t {
protected:
    ProgramRun() {
        base::settings::SetBool("AppTestReleaseBuild", true);
        win::RegKey_t key = win::BrelkoLocalMachineKey();
        win::stored::Write(key, L"UpdateWebServer", std::wstring(L"localhost"));
        win::stored::Write(key, L"UpdateServerPort", static_cast<std::uint16_t>(mServer.Port()));
        plat::Notifications::Main().Add("UpdateCheckComplete",
                                        [this](const plat::Value&) { Note("checked"); });
        plat::Notifications::Main().Add("UsageAnalyticsReady",
                                        [](const plat::Value&) { plat::RunLoop::Main().Stop(); });
    }

    // What the user and the program are told, as soon as it is that much.
    std::vector<std::string> Steps(std::size_t count) {
        std::unique_lock lock(mMutex);
        mChanged.wait_for(lock, std::chrono::seconds(60), [&] { return mSteps.size() >= count; });
        std::vector<std::string> steps = std::move(mSteps);
        mSteps.clear();
        std::sort(steps.begin(), steps.end());  // they come from several threads
        return steps;
    }
    static void LeaveACrash() {
        plat::fs::CreateFolders(plat::crash::ReportFolder());
        plat::fs::WriteFile(plat::crash::ReportFolder() + "/Firmwalder_1.crash", "it fell down");
    }

    UpdateServer_t mServer;

private:
    void OfferCrashReport(TSErrorReporter& reporter) override {
        Note(reporter.isLatestVersion() ? "crash" : "crash of an old version");
    }
    int Alert(const std::wstring& message, const std::wstring&,
              const std::vector<std::wstring>& buttons) override {
        Note(plat::ReadableUtf8(message));
        return static_cast<int>(buttons.size()) - 1;
    }
    bool AcceptsOffer(const Offer_t&) override { return false; }
    void ShowChanges(const std::wstring&) override {}
    void startProgressWindow() override {}
    void endProgressWindow() override {}
    void Terminate() override { Note("the end"); }

    void Note(const std::string& step) {
        const std::scoped_lock lock(mMutex);
        mSteps.push_back(step);
        mChanged.notify_all();
    }

    std::mutex mMutex;
    std::condition_variable mChanged;
    std::vector<std::string> mSteps;
};

TEST_F(ProgramRun, OffersACrashOnceAndDescribesTheComputer) {
    LeaveACrash();
    app::BeginRun(*this);
    EXPECT_THAT(Steps(2), ElementsAre("checked", "crash"));
    plat::RunLoop::Main().Run();
    app::EndRun();
    EXPECT_TRUE(plat::fs::Exists(plat::ReadableUtf8(usg::DatabaseFilePath())));
    EXPECT_FALSE(err::DetectCrashLogAtStart());  // the next start has nothing to offer
}

TEST_F(ProgramRun, OffersACrashLaterWhenTheServerIsSilent) {
    LeaveACrash();
    mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"answer": "?"}}})");
    app::BeginRun(*this);
    EXPECT_THAT(Steps(1), ElementsAre("checked"));
    while (!err::DetectCrashLogAtStart()) {  // as the next start does
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

TEST_F(ProgramRun, InstallsWhatAnEarlierRunHasDownloaded) {
    const std::string archive = plat::fs::Folder(plat::fs::Place::Home) + "/new.tar.gz";
    plat::fs::WriteFile(archive, "new");
    base::settings::SetString("UpdateDownloadFilename", archive);
    base::settings::SetBool("UpdateDownloadComplete", true);
    base::settings::SetString("UpdateVersion", "9.0.0.0");
    app::BeginRun(*this);
    EXPECT_THAT(Steps(2), ElementsAre("Upgrade Available", "the end"));  // the user quits
    EXPECT_TRUE(plat::fs::Exists(archive));

    base::settings::SetString("UpdateVersion", "1.0.0.0");  // the one that runs
    app::BeginRun(*this);
    EXPECT_THAT(Steps(1), ElementsAre("checked"));
    EXPECT_FALSE(plat::fs::Exists(archive));
}

}  // namespace
