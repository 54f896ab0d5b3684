/*
 * Puts questions about the program itself to the user for a thread that needs the answer. Each
 * question goes through `waitForUser`, which opens a sheet on the main thread and blocks the
 * caller until the sheet's callback has fulfilled a promise. So a question must not be asked from
 * the main thread, whose events bring the answer. The progress window works differently: it lives
 * on the main thread, refreshes itself by a timer, and nobody waits for its end.
 */
#include "firmwalder/window/program_window.h"

#include <QApplication>
#include <QTimer>
#include <future>
#include <thread>

#include "ERR/crash_log.h"
#include "firmwalder/installation.h"
#include "firmwalder/text.h"
#include "firmwalder/window/error_report_window.h"
#include "firmwalder/window/main_thread.h"
#include "firmwalder/window/progress_sheet.h"
#include "firmwalder/window/sheets.h"
#include "plat/thread.h"

namespace app {

namespace {

constexpr int cProgressPause = 200;  // milliseconds
// How long `waitForUser` sleeps before it asks again whether a device is still being updated.
constexpr std::chrono::milliseconds cUpdatePause(100);

}  // namespace

// Opens a sheet on the main thread, which hands the answer to the function that it is given, and
// waits for it here.
template <typename Answer, typename Open>
Answer ProgramWindow_t::waitForUser(Open open) {
    // Shared with the callback, as `set_value` may still be returning on the main thread when this
    // function has already ended. It takes one answer; a second would throw.
    const auto answer = std::make_shared<std::promise<Answer>>();
    const auto tryToOpen = [&] {
        // Check and opening are one call on the main thread, so no other event there comes between
        // them.
        if (mIsUpdatingDevice()) {
            return false;
        }
        open([answer](Answer given) { answer->set_value(std::move(given)); });
        return true;
    };
    while (!OnMainThread(tryToOpen)) {
        std::this_thread::sleep_for(cUpdatePause);
    }
    // There is no time limit: a sheet that never answers keeps the thread here.
    return answer->get_future().get();
}

std::pair<ReportChoice_t, std::wstring> ProgramWindow_t::askAboutReport(
    const ReportOffer_t& offer) {
    // As long as this lives, the crash doesn't count as seen, even if the program ends with the
    // question still open.
    const err::UnseenCrash_t crash(offer.isAboutCrash);
    return waitForUser<std::pair<ReportChoice_t, std::wstring>>([&](auto answer) {
        showErrorReport(&mWindow, offer,
                        [answer](ReportChoice_t choice, const std::wstring& description) {
                            answer({choice, description});
                        });
    });
}

// Shows the progress of an update as long as it lives.
class ProgramWindow_t::ProgressWindow_t {
public:
    ProgressWindow_t(ProgramWindow_t& program, UPDAutoUpdateController& update) : mUpdate(update) {
        mSheet.begin(&program.mWindow, {}, true, [&program, &update](SheetCode_t code) {
            if (code == SheetCode_t::Cancelled) {
                // On a thread of its own, so that the main thread goes on serving events while
                // `cancel` runs.
                plat::StartThread([&] { AskWhetherToEnd(program, update); }).detach();
            }
        });
        // The timer is declared after the sheet and thus destroyed before it, so no tick meets a
        // sheet that is gone.
        QObject::connect(&mTimer, &QTimer::timeout, [this] { Show(); });
        mTimer.start(cProgressPause);
        Show();
    }
    // Tells the callback `Dismissed`, which doesn't cancel the update. After the user has
    // cancelled, the callback is used up and hears nothing more.
    ~ProgressWindow_t() { mSheet.dismiss(); }

private:
    static void AskWhetherToEnd(ProgramWindow_t& program, UPDAutoUpdateController& update) {
        // The user's click has closed the sheet, so it must come back if the update wasn't
        // cancelled and is still downloading.
        if (!update.cancel() && update.isDownloadingUpdate()) {
            program.startProgressWindow(update);
        }
    }
    void Show() {
        const auto progress = mUpdate.progress();
        mSheet.setMainText(progress.text);
        if (progress.percent) {
            mSheet.stopSpinningProgressBar();
            mSheet.setProgressBarValue(*progress.percent);
        } else {
            mSheet.startSpinningProgressBar();
        }
        progress.canCancel ? mSheet.cancelButtonEnable() : mSheet.cancelButtonDisable();
    }

    UPDAutoUpdateController& mUpdate;
    SAGProgressSheet mSheet;
    QTimer mTimer;
};

ProgramWindow_t::ProgramWindow_t(QWidget& window, std::function<bool()> isUpdatingDevice)
    : mWindow(window), mIsUpdatingDevice(std::move(isUpdatingDevice)) {}

// Defined here because `ProgressWindow_t`, which the pointer destroys, is incomplete in the
// header.
ProgramWindow_t::~ProgramWindow_t() = default;

void ProgramWindow_t::offerReport(TSErrorReporter& reporter, const std::wstring& errorDescription) {
    if (!reporter.isLatestVersion()) {
        const err::UnseenCrash_t crash(reporter.isAboutCrash());
        // The answer only ends the wait. The report is neither sent nor removed on this path.
        waitForUser<bool>(
            [this](auto answer) { showUpdatesNotice(&mWindow, [answer] { answer(true); }); });
        return;
    }
    const auto [choice, description] = askAboutReport({.errorDescription = errorDescription,
                                                       .isAboutCrash = reporter.isAboutCrash(),
                                                       .canWait = !reporter.hasErrorReportXml()});
    switch (choice) {
        case ReportChoice_t::Report:
            reporter.sendReportWithUserDescription(description);
            break;
        case ReportChoice_t::ReportLater:
            // The crash can still be detected at the next start after this, which the test relies
            // on.
            reporter.deleteExistingCrashLog();
            break;
        case ReportChoice_t::DontReport:
            reporter.removeReport();
            break;
    }
}

int ProgramWindow_t::alert(const std::wstring& message, const std::wstring& text,
                           const std::vector<std::wstring>& buttons) {
    // Gives the index of the button: with "Now" and "Later", "Later" is 1. Closing the sheet
    // counts as the last button.
    return waitForUser<int>([&](auto answer) {
        showQuestion(&mWindow, message, text, buttons.empty() ? std::vector{Text("OK")} : buttons,
                     answer);
    });
}

bool ProgramWindow_t::acceptsOffer(const Offer_t& offer) {
    return waitForUser<SheetCode_t>([&](auto answer) {
               showNotesAgreement(&mWindow, offer.text, offer.changes,
                                  {offer.accept, offer.acceptTip},
                                  {offer.decline, offer.declineTip}, answer);
           }) == SheetCode_t::Agreed;
}

void ProgramWindow_t::showChanges(const std::wstring& html) {
    // The empty second button is left out, and it doesn't matter how the sheet is closed.
    waitForUser<SheetCode_t>([&](auto answer) {
        showNotesAgreement(&mWindow, Text("What is new"), html, {Text("OK"), {}}, {}, answer);
    });
}

void ProgramWindow_t::startProgressWindow(UPDAutoUpdateController& update) {
    // A new window is opened before the assignment destroys an older one.
    OnMainThread([&] { mProgress = std::make_unique<ProgressWindow_t>(*this, update); });
}

void ProgramWindow_t::endProgressWindow() {
    OnMainThread([this] { mProgress.reset(); });
}

// Other sheets may be open, which `quit` would ask whether they want to close.
void ProgramWindow_t::terminate() {
    // Waits here for a running installation, on the caller's thread, so that the main thread stays
    // free meanwhile.
    const NoInstallation_t hold;
    OnMainThread([this] {
        mWindow.close();
        QApplication::exit();
    });
}

}  // namespace app
