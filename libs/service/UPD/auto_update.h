#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "NET/binary_http_file.h"
#include "UPD/app_installer.h"
#include "UPD/application_update.h"

class UPDAutoUpdateController;

namespace upd {

// What the self-update shows and asks: the program's windows. All of it is called on the thread of
// the update, which may wait for the user; texts are those of the user's language.
class AutoUpdateWindowIntf_t {
public:
    struct Offer_t {
        std::wstring text;
        std::wstring changes;  // HTML
        std::wstring accept;   // titles and tooltips of the two buttons
        std::wstring acceptTip;
        std::wstring decline;
        std::wstring declineTip;
    };

    virtual ~AutoUpdateWindowIntf_t() = default;

    // Waits for the answer: the number of the button, from 0. Without buttons there is an "OK".
    virtual int alert(const std::wstring& message, const std::wstring& text,
                      const std::vector<std::wstring>& buttons) = 0;
    virtual bool acceptsOffer(const Offer_t& offer) = 0;     // waits
    virtual void showChanges(const std::wstring& html) = 0;  // waits until the user has read them

    // Shows the update's progress, which changes all the time, until it is hidden. Told again for
    // each step.
    virtual void startProgressWindow(UPDAutoUpdateController& update) = 0;
    virtual void endProgressWindow() = 0;

    virtual void terminate() = 0;  // ends the program
};

}  // namespace upd

// Keeps this program current: asks the update server for a newer version, offers, downloads and
// opens it.
//
// A release that checks by itself shows nothing before the new version has been downloaded. Any
// other build must be kept up to date: its user is asked, and may only accept or quit. Where no
// versions are published for the system (upd::AppInstallerIntf_t), nothing is asked or shown.
//
// plat::Notifications tells the steps: "UpdateCheckComplete" at the end of each,
// "UpdateDownloadStarted", "UpdateSheetWasDisplayed", "UpdateCheckCanceled".
class UPDAutoUpdateController {
public:
    // A test version must be kept up to date; a release need not.
    enum class Mode_t { Beta = 0, Release = 1 };

    // Window and installer must live as long as the program, and so must the controller. The mode
    // is that of the running build, unless it is given.
    UPDAutoUpdateController(Mode_t mode, upd::AutoUpdateWindowIntf_t& window,
                            upd::AppInstallerIntf_t& installer, bool isAutomatic);
    UPDAutoUpdateController(upd::AutoUpdateWindowIntf_t& window, upd::AppInstallerIntf_t& installer,
                            bool isAutomatic, const std::wstring& productName);

    void checkForUpdates();  // on a thread of its own
    bool isDownloadingUpdate() const { return mIsDownloadingUpdate; }

    struct Progress_t {
        std::wstring text;
        std::optional<int> percent;  // none while nobody knows
        bool canCancel = false;
    };
    Progress_t progress() const;  // from any thread

    // Asks whether to quit without the update; the cancel button of the progress window does. True
    // when the program ends.
    bool cancel();

    // Opens a downloaded version in place of this one, if it is the maker's. Otherwise says so, and
    // asks whether to quit or to go on with this version.
    void launchFileFromDiskImageAndQuit(const std::wstring& archive);

private:
    UPDAutoUpdateController(Mode_t mode, upd::AutoUpdateWindowIntf_t& window,
                            upd::AppInstallerIntf_t& installer, bool isAutomatic,
                            const std::wstring& productName);

    bool askToQuit(const std::wstring& message, const std::wstring& text);  // true when it ends
    void loadApplicationUpdates();
    std::optional<upd::Update_t> newestApplicationUpdate() const;
    void loadApplicationUpdatesFailed(const std::exception& error);
    void loadApplicationUpdatesComplete();
    bool acceptsOffer();
    void downloadApplicationUpdateInBackground();
    std::wstring downloadApplicationUpdate();
    void downloadApplicationUpdateComplete(const std::wstring& archive);
    void displayModalDownloadedUpdateWindow(const std::wstring& archive);
    void showProgress(const Progress_t& progress);

    const upd::UpdateFile_t& file() const { return mApplicationUpdate->Updates().files.front(); }
    bool isSilent() const { return mIsRelease && mAutoUpdate; }

    upd::AutoUpdateWindowIntf_t& mWindow;
    upd::AppInstallerIntf_t& mInstaller;
    const std::wstring mProductName;
    const bool mIsRelease;
    const bool mAutoUpdate;
    const std::vector<std::wstring> mPartNumbers;
    std::optional<upd::Update_t> mApplicationUpdate;
    std::atomic<bool> mIsDownloadingUpdate = false;

    mutable std::mutex mMutex;  // of both below
    Progress_t mProgress;
    std::shared_ptr<net::Progress_t> mNetProgress;  // of a download
};

namespace upd {

// The part numbers of this program for a system and the three before it, newest first: the last two
// characters are the system's minor number.
std::vector<std::wstring> SystemPartNumbers(const std::wstring& partNumber, int minorVersion);

}  // namespace upd
