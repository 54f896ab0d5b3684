#pragma once

#include <QMainWindow>
#include <functional>
#include <vector>

#include "firmwalder/device.h"
#include "firmwalder/window/stages.h"

class QLabel;
class QListWidget;
class QProgressBar;
class QSplitter;
class QStackedWidget;
class QTableWidget;

namespace app {

class HtmlView;

// What the user does in the window. The names are also those of the buttons.
class WindowActionsIntf_t {
public:
    virtual ~WindowActionsIntf_t() = default;

    virtual void refreshDeviceList() = 0;
    virtual void selectDevice(int index) = 0;  // -1 for none

    virtual void retrySystemSoftwareCheck() = 0;
    virtual void reinstallSystemSoftware() = 0;
    virtual void performSystemSoftwareUpdate() = 0;
    virtual void cancelSystemSoftwareDownload() = 0;
    virtual void retryPerformSystemSoftwareUpdate() = 0;

    virtual void retryAdditionalSoftwareCheck() = 0;
    virtual void cancelAdditionalSoftwareCheck() = 0;
    virtual void updateAdditionalSoftware() = 0;
    virtual void cancelAdditionalSoftwareDownload() = 0;
    virtual void confirmAdditionalSoftwareResults() = 0;

    virtual bool applicationShouldTerminate() = 0;
};

// The window: at the left the devices, at the right what there is for the selected one, its system
// software above everything else. Shows what it is told; all of it on the main thread.
class MainWindow : public QMainWindow {
public:
    explicit MainWindow(WindowActionsIntf_t& actions);

    // Chooses the pages and the height of the window.
    void setState(State_t state);
    State_t state() const { return mState; }
    // While an operation runs, only Cancel can be pressed.
    void setBusy(bool busy);
    void setScanning(bool scanning);

    // The first device is selected then.
    void showDevices(const std::vector<std::shared_ptr<BrelkoDevice>>& devices);
    void showSystemSoftware(const BrelkoDevice& device);
    void showAdditionalUpdates(const BrelkoDevice::Updates_t& updates);
    void showInstallResults(const BrelkoDevice::Updates_t& updates);
    void showProgress(const BrelkoProgressController& progress);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    QWidget* DeviceList();
    QWidget* SystemPane();
    QWidget* AdditionalPane();
    QWidget* UpdatesPage();
    QWidget* ResultsPage();
    void ApplySize(const WindowSize_t& size);
    void ShowNotesOf(int row);

    WindowActionsIntf_t& mActions;
    State_t mState = State_t::DeviceGone;
    BrelkoDevice::Updates_t mUpdates;

    QListWidget* mDevices = nullptr;
    QProgressBar* mScanProgress = nullptr;
    QSplitter* mPanes = nullptr;
    QStackedWidget* mSystemPane = nullptr;
    QStackedWidget* mAdditionalPane = nullptr;
    HtmlView* mSystemNotes = nullptr;
    HtmlView* mAdditionalNotes = nullptr;
    QTableWidget* mUpdateTable = nullptr;
    QTableWidget* mResultTable = nullptr;
};

}  // namespace app
