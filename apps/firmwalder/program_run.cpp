#include "firmwalder/program_run.h"

#include <chrono>

#include "ERR/analytics_reporter.h"
#include "ERR/crash_log.h"
#include "WIN/system_info.h"
#include "base/metadata.h"
#include "base/settings.h"
#include "firmwalder/text.h"
#include "firmwalder/usage_notes.h"
#include "plat/fs.h"
#include "plat/thread.h"
#include "plat/utf8.h"

namespace app {

namespace {

// Statistics that are not sent by then go with the next run.
constexpr std::chrono::seconds cMoment(2);

bool IsFile(const std::string& path) {
    plat::fs::Status status;
    return !plat::fs::GetStatus(path, status, false) && status.kind == plat::fs::Kind::File;
}

// A version that an earlier run has downloaded. It is installed, or the program ends.
void OfferDownloadedVersion(ProgramWindowIntf_t& window, UPDAutoUpdateController& controller,
                            const std::string& archive) {
    constexpr int cInstall = 0;
    const int button = window.alert(
        Text("Upgrade Available"),
        Text("A newer version has been downloaded", base::system::AppMetaData().productName),
        {Text("Install Now"), base::string::GetWResource("TS_mac", "Quit", __FILE__, __LINE__)});
    if (button == cInstall) {
        controller.launchFileFromDiskImageAndQuit(plat::ReadableWide(archive));
    } else {
        window.terminate();
    }
}

void CheckForUpdates(ProgramWindowIntf_t& window) {
    static auto& installer = *new InstallerBetweenUpdates_t(*new upd::ArchiveInstaller_t);
    static auto& controller = *new UPDAutoUpdateController(window, installer, true, L"Firmwalder");
    const auto& program = base::system::AppMetaData();
    const std::string archive = base::settings::GetString("UpdateDownloadFilename", {});
    const std::wstring version = plat::ReadableWide(base::settings::GetString("UpdateVersion", {}));
    const bool hasArchive = IsFile(archive);
    if (win::StringToVersion(version) <= program.version) {
        if (hasArchive) {
            plat::fs::Remove(archive);
            plat::fs::Remove(plat::ReadableUtf8(upd::SignatureOf(plat::ReadableWide(archive))));
        }
    } else if (hasArchive && program.IsRelease() &&
               base::settings::GetBool("UpdateDownloadComplete", false)) {
        OfferDownloadedVersion(window, controller, archive);
        return;
    }
    controller.checkForUpdates();
}

}  // namespace

bool InstallerBetweenUpdates_t::Open(const std::wstring& archive) {
    mHold.emplace();
    if (!mInstaller.Open(archive)) {
        mHold.reset();
    }
    return mHold.has_value();
}

void BeginRun(ProgramWindowIntf_t& window) {
    const bool hasCrashed = err::DetectCrashLogAtStart();
    if (hasCrashed) {
        plat::StartThread([&window] { TSErrorReportController(window).reportCrash(); }).detach();
    }
    plat::StartThread([hasCrashed] {
        TSAnalyticsReporter::sharedInstance().setHasCrashed(hasCrashed);
        TSAnalyticsReporter::sharedInstance().onAppStartup();
    }).detach();
    plat::StartThread([&window] { CheckForUpdates(window); }).detach();
}

void EndRun() {
    usage::AfterNotes([] {
        TSAppUsageDBManager::sharedInstance().shutDown();
        TSAnalyticsReporter::sharedInstance().onAppTerminate();
    }).wait_for(cMoment);
}

}  // namespace app
