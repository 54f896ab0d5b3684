#include "firmwalder/program_run.h"

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "ERR/crash_log.h"
#include "GLO/exception.h"
#include "USG/usage_database.h"
#include "base/settings.h"
#include "plat/crash.h"
#include "plat/fs.h"
#include "plat/notifications.h"
#include "plat/run_loop.h"
#include "plat/utf8.h"
#include "support/machine_settings.h"
#include "support/self_update_user.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

class User_t : public SelfUpdateUser_t<app::ProgramWindowIntf_t> {
    void offerReport(TSErrorReporter& reporter, const std::wstring& errorDescription) override {
        Note((reporter.isAboutCrash() ? "crash" : "error") + plat::ReadableUtf8(errorDescription));
    }
};

class ProgramRun : public testing::Test {
protected:
    ProgramRun() {
        base::settings::SetBool("AppTestReleaseBuild", true);
        UseAsUpdateServer(mServer);
        plat::Notifications::Main().Add("UsageAnalyticsReady",
                                        [](const plat::Value&) { plat::RunLoop::Main().Stop(); });
    }

    // Waits for the thread of the usage statistics, which must not outlive the test.
    void BeginRun() {
        app::BeginRun(mUser);
        plat::RunLoop::Main().Run();
    }
    static void LeaveACrash() {
        plat::fs::CreateFolders(plat::crash::ReportFolder());
        plat::fs::WriteFile(plat::crash::ReportFolder() + "/Firmwalder_1.crash", "it fell down");
    }

    UpdateServer_t mServer;
    User_t mUser;
};

TEST_F(ProgramRun, OffersACrashOnceAndDescribesTheComputer) {
    LeaveACrash();
    BeginRun();
    EXPECT_THAT(mUser.Steps(2), UnorderedElementsAre("UpdateCheckComplete", "crash"));
    app::EndRun();
    EXPECT_TRUE(plat::fs::Exists(plat::ReadableUtf8(usg::DatabaseFilePath())));
    EXPECT_FALSE(err::DetectCrashLogAtStart());  // the next start has nothing to offer
}

TEST_F(ProgramRun, OffersACrashLaterWhenTheServerIsSilent) {
    LeaveACrash();
    mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"answer": "?"}}})");
    BeginRun();
    EXPECT_THAT(mUser.Steps(1), ElementsAre("UpdateCheckComplete"));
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
    constexpr int cQuit = 1;
    mUser.WillAnswer({cQuit});
    BeginRun();
    EXPECT_THAT(mUser.Steps(2), ElementsAre("Upgrade Available", "the end"));
    EXPECT_TRUE(plat::fs::Exists(archive));

    for (const char* version : {"1.0.0.0", "0.9.0.0"}) {  // the one that runs, and an older one
        plat::fs::WriteFile(archive, "new");
        base::settings::SetString("UpdateVersion", version);
        BeginRun();
        EXPECT_THAT(mUser.Steps(1), ElementsAre("UpdateCheckComplete"));
        EXPECT_FALSE(plat::fs::Exists(archive));
    }
}

TEST_F(ProgramRun, OffersToReportOtherErrorsWhileTheServerAnswers) {
    app::TSErrorReportController controller(mUser);
    controller.reportWithException(glo::Exception_t("a.cpp", 1, L"reason"), L"more");
    controller.reportWithClientError(err::ClientError_t(L"Title", L"text", {}));
    controller.reportWithTitle(L"Title", L": no room", L"more");
    mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"answer": "?"}}})");
    controller.reportWithTitle(L"Title", L": unseen", L"more");
    EXPECT_THAT(mUser.Steps(3), ElementsAre("error", "error", "error: no room"));
}

TEST(NewVersion, StartsBetweenInstallationsAndNoneBeginsAfterIt) {
    struct Installer_t : upd::AppInstallerIntf_t {
        int SystemMinorVersion() const override { return 1; }
        bool Open(const std::wstring& archive) override {
            EXPECT_FALSE(app::IsInstalling());
            return archive == L"good";
        }
    } real;
    constexpr std::chrono::milliseconds cMoment(200);
    const auto install = [] { const app::Installation_t installation; };
    std::future<void> next;
    app::InstallerBetweenUpdates_t installer(real);  // ends before `next`, which waits for that

    std::optional<app::Installation_t> running(std::in_place);
    auto refused = std::async(std::launch::async, [&] { return installer.Open(L"bad"); });
    EXPECT_EQ(std::future_status::timeout, refused.wait_for(cMoment));
    running.reset();
    EXPECT_FALSE(refused.get());
    install();

    EXPECT_TRUE(installer.Open(L"good"));
    next = std::async(std::launch::async, install);
    EXPECT_EQ(std::future_status::timeout, next.wait_for(cMoment));
}

}  // namespace
