/*
 * Takes an update from the question to the server up to the start of the new version. A check runs
 * on a thread of its own: it asks for offers, lets the user decide unless it is silent, downloads
 * signature and archive and hands the archive to the installer. The window shows each stage, and
 * notifications tell the rest of the program about it. That thread shares its progress with
 * callers of progress() under a mutex. Release builds may put an update off; with others the user
 * has to accept it or quit.
 */
#include "UPD/auto_update.h"

#include <algorithm>

#include "NET/exception.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "UPD/download_file.h"
#include "UPD/downloads.h"
#include "UPD/exception.h"
#include "UPD/part_number.h"
#include "UPD/server_session.h"
#include "WIN/debug_server.h"
#include "WIN/files/file_names.h"
#include "WIN/files/folders.h"
#include "base/resource.h"
#include "base/settings.h"
#include "plat/notifications.h"
#include "plat/thread.h"
#include "plat/utf8.h"

using base::system::AppMetaData;

namespace {

constexpr base::string::TextTable_t Text("upd");

void Post(const char* notification) {
    plat::Notifications::Main().Post(notification);
}

}  // namespace

UPDAutoUpdateController::UPDAutoUpdateController(upd::AutoUpdateWindowIntf_t& window,
                                                 upd::AppInstallerIntf_t& installer,
                                                 bool isAutomatic, const std::wstring& productName)
    : UPDAutoUpdateController(AppMetaData().IsRelease() ? Mode_t::Release : Mode_t::Beta, window,
                              installer, isAutomatic, productName) {}

UPDAutoUpdateController::UPDAutoUpdateController(Mode_t mode, upd::AutoUpdateWindowIntf_t& window,
                                                 upd::AppInstallerIntf_t& installer,
                                                 bool isAutomatic)
    : UPDAutoUpdateController(mode, window, installer, isAutomatic, AppMetaData().productName) {}

// The part numbers are fixed here for the life of the controller. They are empty when the
// installer has no version for this system, and checkForUpdates then asks nothing.
UPDAutoUpdateController::UPDAutoUpdateController(Mode_t mode, upd::AutoUpdateWindowIntf_t& window,
                                                 upd::AppInstallerIntf_t& installer,
                                                 bool isAutomatic, const std::wstring& productName)
    : mWindow(window),
      mInstaller(installer),
      mProductName(productName),
      mIsRelease(mode == Mode_t::Release),
      mAutoUpdate(isAutomatic),
      mPartNumbers(
          upd::SystemPartNumbers(AppMetaData().partNumber, installer.SystemMinorVersion())) {}

void UPDAutoUpdateController::checkForUpdates() {
    if (mPartNumbers.empty()) {
        // The end is announced even though nothing was asked, so whoever waits for the
        // notification gets it.
        Post("UpdateCheckComplete");
        return;
    }
    // Nobody joins this thread and it works on this object, so the controller has to exist until
    // the thread is done.
    plat::StartThread([this] { loadApplicationUpdates(); }).detach();
}

// Returns a copy made under the lock, so text and percentage belong together even while the update
// thread goes on.
UPDAutoUpdateController::Progress_t UPDAutoUpdateController::progress() const {
    const std::scoped_lock lock(mMutex);
    Progress_t progress = mProgress;
    if (mNetProgress) {
        // This lock is taken while mMutex is held. Code that needs both must keep this order, or
        // two threads could block each other.
        const win::SmartCriticalSection_t oneMoment(mNetProgress->Lock());
        const std::wstring remaining = mNetProgress->PhaseRemainingTime();
        if (!remaining.empty()) {
            progress.text = Text("downloading_update_param_remaining", remaining);
        }
        // In other phases the percentage stays as showProgress set it. The conversion cuts off the
        // fraction, so 99.9 shows as 99.
        if (mNetProgress->Phase() == net::Phase_t::Downloading) {
            progress.percent = static_cast<int>(mNetProgress->ExactPercentComplete());
        }
    }
    return progress;
}

void UPDAutoUpdateController::showProgress(const Progress_t& progress) {
    {
        // The lock ends before the window is called. The window receives this controller and may
        // ask for progress(), which takes the same mutex.
        const std::scoped_lock lock(mMutex);
        mProgress = progress;
    }
    if (!isSilent()) {
        mWindow.startProgressWindow(*this);
        Post("UpdateSheetWasDisplayed");
    }
}

void UPDAutoUpdateController::loadApplicationUpdates() {
    const std::wstring rule =
        mIsRelease ? std::wstring()
                   : Text("nduring_the_beta_phase_of_param_this_is_mandatory", mProductName);
    showProgress({Text("checking_for_updates") + rule, {}, false});
    // An exception that left the thread would end the program. Only the question is guarded here:
    // the steps after it stand outside, so that their errors are not reported as a failed check.
    try {
        mApplicationUpdate = newestApplicationUpdate();
    } catch (const std::exception& error) {
        loadApplicationUpdatesFailed(error);
        return;
    }
    loadApplicationUpdatesComplete();
}

// Nobody can do anything about an answer that is no document.
void UPDAutoUpdateController::loadApplicationUpdatesFailed(const std::exception& error) {
    const std::string parseError = upd::ParseErrorOf(error);
    if (!parseError.empty()) {
        win::DebugServer().PrintLine("AutoupdateController: Caught xml::ParseException_t: ",
                                     parseError);
    }
    // A parse error goes to the log without a message to the user; other errors bring up an alert.
    // The progress window is closed in both cases, and the notification below is posted even for a
    // silent check.
    if (!isSilent()) {
        if (parseError.empty()) {
            mWindow.alert(Text("checking_for_updates_failed"),
                          Text("we_were_unable_to_detect_if_any_new_updates_are_available_please_"
                               "visit_tolvanpage_to_check_for_any_updates"),
                          {});
        }
        mWindow.endProgressWindow();
    }
    Post("UpdateCheckComplete");
}

// Sends one question for each part number, all in one request, and goes through the answers in the
// order of those numbers. The first with something to download wins, so an update for a closer
// system is taken even if one for an older system has a higher version.
std::optional<upd::Update_t> UPDAutoUpdateController::newestApplicationUpdate() const {
    std::vector<updpc2::Request_t> questions;
    for (const std::wstring& partNumber : mPartNumbers) {
        questions.push_back(
            upd::Question(partNumber, AppMetaData().version, AppMetaData().buildType));
    }
    const updpc2::Responses_t answer =
        upd::ServerSession_t().PostUpdateRequestsNoProgress(updpc2::Requests_t(questions));
    // The call of front() relies on checkForUpdates, which starts no thread without part numbers.
    if (answer.Response.size() != questions.size()) {
        throw upd::InvalidResponse_t(__FILE__, __LINE__, mPartNumbers.front());
    }
    for (const std::wstring& partNumber : mPartNumbers) {
        // Answers are found by their part number and not by position, so the server may send them
        // in another order.
        const auto response =
            std::find_if(answer.Response.begin(), answer.Response.end(),
                         [&](const auto& r) { return r.RequestedPartNumber.Value == partNumber; });
        if (response != answer.Response.end()) {
            const upd::Update_t update(*response, partNumber);
            // A size of 0 is what remains when no offer was chosen; the next part number gets its
            // turn.
            if (update.ProductUpdatesSize() != 0) {
                return update;
            }
        }
    }
    return std::nullopt;
}

void UPDAutoUpdateController::loadApplicationUpdatesComplete() {
    if (!isSilent()) {
        mWindow.endProgressWindow();
    }
    if (!mApplicationUpdate) {
        // Only a check that the user asked for says that there is nothing new. An automatic one
        // ends with the notification alone.
        if (!mAutoUpdate) {
            mWindow.alert(Text("software_is_up_to_date"),
                          Text("there_are_no_updates_currently_available_for_this_software"), {});
        }
        Post("UpdateCheckComplete");
        return;
    }
    // A silent check downloads without asking. After a refusal nothing is left to do here, because
    // acceptsOffer or askToQuit has already posted the end of the check.
    if (isSilent() || acceptsOffer()) {
        downloadApplicationUpdateInBackground();
    }
}

// A build that must be kept up to date is offered the update until it is accepted or ends.
bool UPDAutoUpdateController::acceptsOffer() {
    const std::wstring& program = AppMetaData().productName;
    // The size has 32 bits and is widened before it is multiplied: 4,194,304 KB times 1024 is 2 to
    // the power of 32, which would wrap to 0.
    const std::wstring size =
        win::FileSizeString(file().size * std::uint64_t{1024}, win::FileSizeSystem);
    const std::wstring time = upd::GetEstimatedDownloadTimeString(file().size, true);
    constexpr wchar_t cLinkSpeed[] = L"256";
    const std::wstring betaRule = Text(
        "during_the_beta_phase_of_param_it_is_essential_that_the_application_is_up_to_date_"
        "therefore_this_update_must_be_completed_before_continuing",
        mProductName);
    const std::wstring text =
        mIsRelease
            ? Text(
                  "a_new_version_of_param_is_available_its_file_size_is_param_and_is_estimated_to_"
                  "take_param_to_download_using_a_dk_dsl_connection",
                  mApplicationUpdate->ProductName(), size, time, cLinkSpeed)
            : Text(
                  "a_new_version_of_param_is_available_its_file_size_is_param_and_is_estimated_to_"
                  "take_param_to_download_using_a_dk_dsl_connectionnnparam",
                  mApplicationUpdate->ProductName(), size, time, cLinkSpeed, betaRule);
    const upd::AutoUpdateWindowIntf_t::Offer_t offer = {
        text,
        file().changeDescriptionFile,
        Text("download"),
        Text("install_the_new_version_of_param_immediately", program),
        Text(mIsRelease ? "cancel" : "quit"),
        Text("install_the_update_next_time_you_launch_param", program)};
    // In a release the first refusal ends the check. Otherwise cancel() asks whether to quit, and
    // the choice to continue leads back to the same offer.
    while (!mWindow.acceptsOffer(offer)) {
        if (mIsRelease) {
            Post("UpdateCheckComplete");
            return false;
        }
        if (cancel()) {
            return false;
        }
    }
    return true;
}

// The path of the archive doubles as the result: a failed download throws before the assignment,
// so the path stays empty. In both cases the flag is reset and the progress window closed before
// anything else happens.
void UPDAutoUpdateController::downloadApplicationUpdateInBackground() {
    mIsDownloadingUpdate = true;
    showProgress({Text("downloading_update"), {}, true});
    Post("UpdateDownloadStarted");
    std::wstring archive;
    try {
        archive = downloadApplicationUpdate();
    } catch (const std::exception&) {  // it wrote itself to the log
        if (!isSilent()) {
            mWindow.alert(Text("download_failed"),
                          Text("please_manually_download_the_new_version_of_param_from_tolvanpage",
                               mProductName),
                          {});
        }
    }
    mIsDownloadingUpdate = false;
    if (!isSilent()) {
        mWindow.endProgressWindow();
    }
    if (archive.empty()) {
        Post("UpdateCheckComplete");
    } else {
        downloadApplicationUpdateComplete(archive);
    }
}

std::wstring UPDAutoUpdateController::downloadApplicationUpdate() {
    // Cleared before the download begins, so that a run that breaks off does not leave the mark of
    // an earlier, finished one. It is set again only when both files are there.
    base::settings::SetBool("UpdateDownloadComplete", false);
    const std::wstring& url = file().location;
    // The name comes from the address that the server sent. If the address names no file, this
    // ends before a folder is made.
    const std::wstring name = upd::DownloadFileName(url);
    if (name.empty()) {
        throw net::InvalidFileUrl_t(__FILE__, __LINE__, url, L"Names no file");
    }
    const std::wstring folder = win::ApplicationCachePath(L"SoftwareUpdates");
    win::EnsureValidPath(folder);
    // The download fills this object while progress() reads it from other threads, so it is
    // shared, and the pointer is replaced under the mutex.
    const auto progress = std::make_shared<net::Progress_t>();
    {
        const std::scoped_lock lock(mMutex);
        mNetProgress = progress;
    }
    const std::wstring archive = folder + name;
    const thr::CancelRequestedFunctor_t never;
    // First this, or an archive that nobody can use might stay. A failure leaves the one that
    // another window may have.
    upd::DownloadFile(upd::SignatureOf(url), upd::SignatureOf(archive), nullptr, never);
    // Only the archive reports to the progress object; the signature was fetched without one.
    upd::DownloadFile(url, archive, progress.get(), never);
    return archive;
}

void UPDAutoUpdateController::downloadApplicationUpdateComplete(const std::wstring& archive) {
    base::settings::SetString(
        "UpdateVersion",
        plat::ReadableUtf8(base::system::StringFromVersion(mApplicationUpdate->Version())));
    Post("UpdateCheckComplete");
    // Builds other than releases go straight to the installer, as the user has already accepted or
    // was not to be asked. A release first records where the archive is, so that it can still be
    // found if the user chooses to install later.
    if (!mIsRelease) {
        launchFileFromDiskImageAndQuit(archive);
        return;
    }
    base::settings::SetBool("UpdateDownloadComplete", true);
    base::settings::SetString("UpdateDownloadFilename", plat::ReadableUtf8(archive));
    displayModalDownloadedUpdateWindow(archive);
}

void UPDAutoUpdateController::displayModalDownloadedUpdateWindow(const std::wstring& archive) {
    // The values are positions in the list of buttons below, so both must change together. The
    // third button, 2, has no name here: whatever is neither of these two counts as later.
    enum Button_t { InstallNow = 0, MoreInfo = 1 };
    int button = MoreInfo;
    // The start value makes the question appear at least once. After the release notes were shown,
    // it is asked again.
    while (button == MoreInfo) {
        button = mWindow.alert(
            Text("update_available"),
            Text("a_newer_version_of_param_has_been_downloaded_from_tolvanpage", mProductName),
            {Text("install_now"), Text("more_info"), Text("install_later")});
        if (button == MoreInfo) {
            mWindow.showChanges(file().changeDescriptionFile);
        }
    }
    if (button == InstallNow) {
        launchFileFromDiskImageAndQuit(archive);
    } else {
        Post("UpdateCheckComplete");  // the next start offers it again
    }
}

void UPDAutoUpdateController::launchFileFromDiskImageAndQuit(const std::wstring& archive) {
    // Once the new version is open, this one ends. If the installer refuses, the user may quit or
    // go on with the running version; the answer needs no further handling, because askToQuit ends
    // the program itself.
    if (mInstaller.Open(archive)) {
        mWindow.terminate();
    } else {
        askToQuit(Text("new_version_refused"),
                  Text("new_version_of_param_refused_reason", mProductName));
    }
}

// True means that the program is ending, so acceptsOffer stops its loop.
bool UPDAutoUpdateController::cancel() {
    return askToQuit(Text("are_you_sure_you_want_to_cancel"),
                     Text(mIsRelease ? "download_goes_on"
                                     : "this_application_must_be_updated_before_continuing_while_"
                                       "this_application_is_in_beta_"
                                       "you_must_have_the_latest_version_to_ensure_stability"));
}

bool UPDAutoUpdateController::askToQuit(const std::wstring& message, const std::wstring& text) {
    // The position of "quit" in the list below. Every other answer counts as going on.
    constexpr int cQuit = 0;
    const int button = mWindow.alert(message, text, {Text("quit"), Text("continue_update")});
    if (button != cQuit) {
        return false;
    }
    // Both notifications go out before the window is told to end the program: first that the check
    // was canceled, then that it is over.
    Post("UpdateCheckCanceled");
    Post("UpdateCheckComplete");
    mWindow.terminate();
    return true;
}

namespace upd {

// Gives the part numbers for a system and up to three minor versions before it, closest first, an
// order that newestApplicationUpdate relies on. The minor number is padded to two digits: 12 gives
// "12", "11", "10" and "09", while 2 gives only "02" and "01". For 0 or less the list is empty.
// The installer compares the release file with the same list, so a change here affects what is
// asked for and what is accepted.
std::vector<std::wstring> SystemPartNumbers(const std::wstring& partNumber, int minorVersion) {
    constexpr int cSystems = 4;
    std::vector<std::wstring> partNumbers;
    for (int minor = minorVersion; minor > 0 && minor > minorVersion - cSystems; --minor) {
        partNumbers.push_back(
            AdjustPartNumber(partNumber, (minor < 10 ? L"0" : L"") + std::to_wstring(minor)));
    }
    return partNumbers;
}

}  // namespace upd
