#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "NET/exception.h"
#include "firmwalder/window/main_window.h"
#include "firmwalder/window/worker.h"

namespace app {

// Lets the user update devices in the window.
//
// Whatever asks a device or a server runs on the worker. Each operation there keeps the device that
// it began with and a cancel flag of its own. A cancel frees the window at once; the operation may
// take a moment to end, and what it finds then no longer matters if another one has begun.
class FirmwalderWindowController : public WindowActionsIntf_t {
public:
    FirmwalderWindowController();
    MainWindow& window() { return mWindow; }

    void refreshDeviceList() override;
    void selectDevice(int index) override;
    void retrySystemSoftwareCheck() override { loadSystemSoftwareUpdates(); }
    void reinstallSystemSoftware() override { mWindow.setState(State_t::SystemAgain); }
    void performSystemSoftwareUpdate() override;
    void cancelSystemSoftwareDownload() override { Cancel(); }
    void retryPerformSystemSoftwareUpdate() override { performSystemSoftwareUpdate(); }
    void retryAdditionalSoftwareCheck() override { loadAdditionalSoftwareUpdates(); }
    void cancelAdditionalSoftwareCheck() override { Cancel(); }
    void updateAdditionalSoftware() override;
    void cancelAdditionalSoftwareDownload() override { Cancel(); }
    void confirmAdditionalSoftwareResults() override { loadAdditionalSoftwareUpdates(); }
    // Not while software is being installed, whatever the window shows.
    bool applicationShouldTerminate() override;
    // At the end of the program: gives up a download, and waits for an installation that has begun
    // all the same.
    void finish();

private:
    class Operation_t;
    using OperationPtr_t = std::shared_ptr<Operation_t>;

    // Runs the steps on the worker for the selected device. Does nothing without one.
    void Begin(void (FirmwalderWindowController::*steps)(Operation_t&));
    void Cancel();
    bool IsInstalling() const;

    void loadSystemSoftwareUpdates();
    void loadAdditionalSoftwareUpdates();

    // On the worker:
    void Scan();
    void CheckSystemSoftware(Operation_t& operation);
    void AskForSystemLicence(Operation_t& operation);
    void DownloadAndInstallSystemSoftware(Operation_t& operation);
    bool DownloadSystemSoftware(Operation_t& operation);  // false when there is no file
    void InstallSystemSoftware(Operation_t& operation);
    void CheckAdditionalSoftware(Operation_t& operation);
    bool FindAdditionalSoftware(Operation_t& operation);  // false when nothing is offered
    void AskForAdditionalLicences(Operation_t& operation);
    void InstallAdditionalSoftware(Operation_t& operation);
    void ShowOffer(Operation_t& operation);
    void GoOnToAdditionalSoftware(Operation_t& operation, State_t state);
    // False, after the user was told, when the device does not answer.
    bool RequireDevice(Operation_t& operation, State_t stateWithoutIt);
    void showDeviceCommunicationErrorSheet(Operation_t& operation);
    void showServerSheet(Operation_t& operation, const net::Exception_t& exception);
    bool ShowTransferError(Operation_t& operation);

    MainWindow mWindow;
    BrelkoProgressController mProgress;
    std::vector<std::shared_ptr<BrelkoDevice>> mDevices;
    std::shared_ptr<BrelkoDevice> mSelectedDevice;
    OperationPtr_t mCurrent;  // the one that the window shows; main thread only
    std::atomic<bool> mIsInstalling = false;
    Worker_t mWorker;  // last, so that it ends first
};

}  // namespace app
