#pragma once

#include <QMainWindow>
#include <functional>
#include <vector>

#include "firmwalder/device.h"
#include "firmwalder/window/actions.h"
#include "firmwalder/window/stages.h"

class QLabel;
class QProgressBar;
class QStackedWidget;

namespace app {

class DeviceList;
class HoldingSplitView;
class HtmlView;
class TextTable;

// The window: at the left the devices, at the right what there is for the selected one, its system
// software above everything else. Shows what it is told; all of it on the main thread.
class MainWindow : public QMainWindow {
public:
    explicit MainWindow(WindowActionsIntf_t& actions);

    // Chooses the pages and the height of the window.
    void setState(State_t state);
    State_t state() const { return mState; }
    // Goes through all states by hand, for developers: while the debug log is on, Ctrl+Alt+Right
    // and Ctrl+Alt+Left do it. Ctrl+Alt+Up gives both panes all the room that any state gives them.
    void nextStateClicked();
    void previousStateClicked();
    void resizeLarge();
    // While an operation runs, only Cancel can be pressed; otherwise everything else.
    void setBusy(bool busy);
    // The operation stays busy, but has heard the cancel.
    void showCancelling();
    void setScanning(bool scanning);
    // Says on the page without a device why there is none, until the next state.
    void showMissingDevice(const std::wstring& title, const std::wstring& advice);

    // Shows the devices, and selects the one with that index, or none.
    void showDevices(const std::vector<std::shared_ptr<BrelkoDevice>>& devices, int selected = 0);
    void showSystemSoftware(const BrelkoDevice& device);
    // What the user can do after a failed download.
    void showDownloadHint(const std::wstring& text);
    // What the user has to do with a volume that holds an update.
    void showNextStep(bool isEjected);
    // Why the system software could not be installed, as far as that is known.
    void showFailure(const BrelkoDevice& device);
    void showAdditionalUpdates(const BrelkoDevice::Updates_t& updates);
    void showInstallResults(const BrelkoDevice& device);
    void showProgress(const BrelkoProgressController& progress);
    // Shows a note below the progress of an installation, until the next state.
    void showInstallationNote(const std::wstring& text);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    QWidget* devicesPane();
    QWidget* systemPane();
    QWidget* additionalPane();
    QWidget* updatesPage();
    QWidget* resultsPage();
    int normalWidth() const;
    void addDeveloperKeys();
    void stepTo(int state);
    void applySize(const WindowSize_t& size);
    void showNotesOf(int row);
    void enableInstallation();
    void enableButtons(bool busy, bool canCancel);
    void giveFocus();
    void focusTitle(const QString& name);
    void describeButtons();
    QString shownTexts() const;

    WindowActionsIntf_t& mActions;
    State_t mState = State_t::DeviceGone;
    BrelkoDevice::Updates_t mUpdates;
    bool mIsChoosingDevice = false;  // the list had the focus when it was disabled

    DeviceList* mDevices = nullptr;
    QProgressBar* mScanProgress = nullptr;
    HoldingSplitView* mPanes = nullptr;
    QStackedWidget* mSystemPane = nullptr;
    QStackedWidget* mAdditionalPane = nullptr;
    HtmlView* mSystemNotes = nullptr;
    HtmlView* mAdditionalNotes = nullptr;
    TextTable* mUpdateTable = nullptr;
    TextTable* mResultTable = nullptr;
};

}  // namespace app
