#include "firmwalder/program_run.h"

#include <gmock/gmock.h>

#include <thread>

#include "ERR/crash_log.h"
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
    void OfferCrashReport(TSErrorReporter& reporter) override {
        Note(reporter.isLatestVersion() ? "crash" : "crash of an old version");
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

    static void LeaveACrash() {
        plat::fs::CreateFolders(plat::crash::ReportFolder());
        plat::fs::WriteFile(plat::crash::ReportFolder() + "/Firmwalder_1.crash", "it fell down");
    }

    UpdateServer_t mServer;
    User_t mUser;
};

TEST_F(ProgramRun, OffersACrashOnceAndDescribesTheComputer) {
    LeaveACrash();
    app::BeginRun(mUser);
    EXPECT_THAT(mUser.Steps(2), UnorderedElementsAre("UpdateCheckComplete", "crash"));
    plat::RunLoop::Main().Run();
    app::EndRun();
    EXPECT_TRUE(plat::fs::Exists(plat::ReadableUtf8(usg::DatabaseFilePath())));
    EXPECT_FALSE(err::DetectCrashLogAtStart());  // the next start has nothing to offer
}

TEST_F(ProgramRun, OffersACrashLaterWhenTheServerIsSilent) {
    LeaveACrash();
    mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"answer": "?"}}})");
    app::BeginRun(mUser);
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
    app::BeginRun(mUser);
    EXPECT_THAT(mUser.Steps(2), ElementsAre("Upgrade Available", "the end"));
    EXPECT_TRUE(plat::fs::Exists(archive));

    base::settings::SetString("UpdateVersion", "1.0.0.0");  // the one that runs
    app::BeginRun(mUser);
    EXPECT_THAT(mUser.Steps(1), ElementsAre("UpdateCheckComplete"));
    EXPECT_FALSE(plat::fs::Exists(archive));
}

}  // namespace
