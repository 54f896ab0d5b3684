#pragma once

#include <QTimer>
#include <atomic>
#include <memory>
#include <optional>
#include <vector>

#include "NET/exception.h"
#include "firmwalder/window/main_window.h"
#include "firmwalder/worker.h"

namespace app {

// Lets the user update devices in the window.
//
// Whatever asks a device or a server runs on the worker. Each operation there keeps the device that
// it began with and a cancel flag of its own. A cancel frees the window at once; the operation may
// take a moment to end, and what it finds then no longer matters if another one has begun.
class FirmwalderWindowController : public WindowActionsIntf_t {
public:
    // The device with that unit id comes first in the list, and so is selected.
    explicit FirmwalderWindowController(std::optional<std::uint32_t> wantedUnitId = std::nullopt);
    MainWindow& window() { return mWindow; }

    void refreshDeviceList() override;
    void selectDevice(int index) override;
    void retrySystemSoftwareCheck() override { loadSystemSoftwareUpdates(); }
    void reinstallSystemSoftware() override;
    void performSystemSoftwareUpdate() override;
    void cancelSystemSoftwareDownload() override { cancel(); }
    void retryPerformSystemSoftwareUpdate() override { performSystemSoftwareUpdate(); }
    void retryAdditionalSoftwareCheck() override { loadAdditionalSoftwareUpdates(); }
    void cancelAdditionalSoftwareCheck() override { cancel(); }
    void updateAdditionalSoftware() override;
    void cancelAdditionalSoftwareDownload() override { cancel(); }
    void confirmAdditionalSoftwareResults() override;
    // False while software is being installed, whatever the window shows; the user is told why.
    bool applicationShouldTerminate() override;
    // Called at the end of the program: gives up a download, whose half-written file goes, and
    // waits for an installation that has begun all the same.
    void finish();
    // True from the user's agreement until download and installation are over.
    bool isUpdatingDevice() const { return mRunningUpdates > 0; }

private:
    class Operation_t;
    using OperationPtr_t = std::shared_ptr<Operation_t>;
    using Steps_t = void (FirmwalderWindowController::*)(Operation_t&);

    // Runs the steps on the worker for the selected device. Does nothing without one.
    void begin(Steps_t steps);
    void beginUpdate(Steps_t steps);
    void cancel();
    void showDevices(const std::vector<std::shared_ptr<BrelkoDevice>>& devices,
                     const std::wstring& adviceOnClosedUnit);
    // Takes a volume from the list that is gone as it should be.
    void dropDevice(Operation_t& operation);

    void loadSystemSoftwareUpdates();
    void loadAdditionalSoftwareUpdates();

    // Runs on the worker, like the steps that follow.
    void scan();
    void checkSystemSoftware(Operation_t& operation);
    void askForSystemLicence(Operation_t& operation);
    void downloadAndInstallSystemSoftware(Operation_t& operation);
    bool downloadSystemSoftware(Operation_t& operation);  // false when there is no file
    void showDownloadFailure(Operation_t& operation);
    void installSystemSoftware(Operation_t& operation);
    void leaveResults(Operation_t& operation);
    void checkAdditionalSoftware(Operation_t& operation);
    bool findAdditionalSoftware(Operation_t& operation);  // false when nothing is offered
    void askForAdditionalLicences(Operation_t& operation);
    void installAdditionalSoftware(Operation_t& operation);
    void askForLicences(Operation_t& operation, const std::vector<std::wstring>& links,
                        Steps_t update);
    void showOffer(Operation_t& operation);
    void goOnToAdditionalSoftware(Operation_t& operation, State_t state);
    // False, after the user was told, when the device does not answer.
    bool requireDevice(Operation_t& operation, State_t stateWithoutIt);
    // Tells that the device doesn't answer, and what helps.
    void showDeviceCommunicationErrorSheet(Operation_t& operation);
    // In place of that sheet, for a unit that may still be installing: unplugging it could ruin it.
    void showRestart(Operation_t& operation, const char* title);
    void showServerSheet(Operation_t& operation, const net::Exception_t& exception);
    bool showTransferError(Operation_t& operation);

    const std::optional<std::uint32_t> mWantedUnitId;
    MainWindow mWindow;
    BrelkoProgressController mProgress;
    QTimer mProgressClock;  // a download that has stalled reports nothing
    std::vector<std::shared_ptr<BrelkoDevice>> mDevices;
    std::shared_ptr<BrelkoDevice> mSelectedDevice;
    OperationPtr_t mCurrent;  // the one that the window shows; main thread only
    std::atomic<int> mRunningUpdates = 0;
    Worker_t mWorker;  // last, so that it ends first
};

}  // namespace app
