/*
 * Builds the window and keeps what it shows in step with a state. The device list stands beside
 * two panes, each a stack of pages; setState looks up the stage of a state and turns the stacks to
 * its pages, while the show methods fill labels and tables, found mostly by object name. Buttons
 * are tied to methods of the actions object, and setBusy settles which of them can be used. Ticks
 * in the table of updates go straight into the update objects, which also decide whether
 * installing is possible.
 */
#include "firmwalder/window/main_window.h"

#include <QCloseEvent>
#include <QHBoxLayout>
#include <QIcon>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QShortcut>
#include <QStackedWidget>
#include <algorithm>
#include <utility>

#include "WIN/debug_server.h"
#include "WIN/files/folders.h"
#include "base/log.h"
#include "firmwalder/failure.h"
#include "firmwalder/text.h"
#include "firmwalder/window/device_list.h"
#include "firmwalder/window/html_view.h"
#include "firmwalder/window/pages.h"
#include "firmwalder/window/split_view.h"
#include "firmwalder/window/text_table.h"

namespace app {

namespace {

// Around the two panes, for text of the normal size. With the two views they make up the heights of
// WindowSize_t.
constexpr int cMargin = 8;
constexpr int cHeading = 28;
constexpr int cHandle = 8;
constexpr int cListWidth = 240;
constexpr int cPaneWidth = 600;
constexpr int cPageMargin = 12;
constexpr int cGoodLine = 85;  // characters
// Stepping through the states wraps around at this one, so it has to stay the last value of
// State_t.
constexpr int cLastState = static_cast<int>(State_t::Cancelled);
// Object names, by which the labels are found again after the pages are built. The note is on two
// pages.
constexpr char cInstallationNote[] = "installationNote";
constexpr char cDownloadHint[] = "downloadHint";

using A = WindowActionsIntf_t;

// A heading and the view below it.
QWidget* Pane(const char* key, QStackedWidget* pages, const char* viewName) {
    auto* pane = new QWidget;
    auto* layout = new QVBoxLayout(pane);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    QLabel* heading = Title("heading", Text(key));
    // applySize adds this height to that of the view below, so the two must go by the same
    // constant.
    heading->setFixedHeight(Scaled(cHeading, *heading));
    layout->addWidget(heading);
    auto* view = new QFrame;
    view->setObjectName(viewName);
    view->setFrameShape(QFrame::StyledPanel);
    view->setBackgroundRole(QPalette::Base);
    view->setAutoFillBackground(true);
    auto* inner = new QVBoxLayout(view);
    const int margin = Scaled(cPageMargin, *view);
    inner->setContentsMargins(margin, margin, margin, margin);
    inner->addWidget(pages);
    layout->addWidget(view, 1);
    return pane;
}

QStackedWidget* Pages(const char* name, const std::vector<QWidget*>& pages) {
    auto* stack = new QStackedWidget;
    stack->setObjectName(name);
    for (QWidget* page : pages) {
        stack->addWidget(page);
    }
    return stack;
}

// A null name leaves the pane on the page it has. Only direct children are searched, so that a
// widget inside a page can't be taken for a page.
void ShowPage(QStackedWidget* pane, const char* name) {
    if (name != nullptr) {
        pane->setCurrentWidget(pane->findChild<QWidget*>(name, Qt::FindDirectChildrenOnly));
    }
}

// From top to bottom, but for the one that counts.
QList<QLabel*> TextsOf(const QStackedWidget& pane) {
    QList<QLabel*> texts = pane.currentWidget()->findChildren<QLabel*>();
    // isHidden tells of labels that were hidden themselves. isVisible would be false for all of
    // them until the window is shown. Without the last condition, each step of a progress would
    // change the description of the buttons.
    texts.removeIf([](const QLabel* label) {
        return label->isHidden() || label->text().isEmpty() || label->objectName() == "completion";
    });
    return texts;
}

bool GoesBack(const BrelkoDevice& device) {
    return device.updateState() == UpdateState_t::Older;
}

// The first case that fits wins: an update by another run, an older version, an unfinished update,
// an unknown installed version. Past the first, the device must have a system update, as it is
// dereferenced; showSystemSoftware makes sure of that. With 2.1 offered, 2.0 installed and nothing
// unfinished, the last text names both versions.
std::wstring OfferText(const BrelkoDevice& device) {
    if (device.isBeingUpdated()) {
        return Text("The device is already being updated.") + L" " + Text("Wait for the other run");
    }
    const std::wstring offered = device.systemUpdate()->version();
    const std::wstring installed = device.currentVersion();
    if (GoesBack(device)) {
        const std::wstring text = Text("Version %@ is older than version %@", offered, installed);
        return device.hasUnfinishedUpdate() ? Text("The last update did not finish.") + L" " + text
                                            : text;
    }
    if (device.hasUnfinishedUpdate()) {
        return Text("The last update did not finish. Install version %@.", offered);
    }
    // A device with a damaged description does not tell its version.
    return device.currentVersionNumber() == 0
               ? Text("Version %@ is available.", offered)
               : Text("Version %@ is available. Version %@ is installed.", offered, installed);
}

}  // namespace

MainWindow::MainWindow(WindowActionsIntf_t& actions) : mActions(actions) {
    setObjectName("window");
    setWindowTitle("Firmwalder");
    setWindowIcon(QIcon(Q(win::AppResourcePathNonLocalized(L"Firmwalder.png"))));
    mPanes = new HoldingSplitView(systemPane(), additionalPane());
    mPanes->setHandleWidth(Scaled(cHandle, *this));
    // Each pane may ask for two fifths of the room at most: on a screen with 700 pixels that is
    // 280, and 560 for both together.
    const int most = RoomOnScreen(*this).height() * 2 / 5;  // the frame needs room, too
    mPanes->setMinimumHeights(std::min(Scaled(gcSmall.systemView + cHeading, *this), most),
                              std::min(Scaled(gcSmall.additionsView + cHeading, *this), most));

    auto* content = new QWidget;
    auto* layout = new QHBoxLayout(content);
    const int margin = Scaled(cMargin, *this);
    layout->setContentsMargins(2 * margin, margin, 2 * margin, margin);
    layout->setSpacing(2 * margin);
    layout->addWidget(devicesPane());
    layout->addWidget(mPanes, 1);
    // This makes the panes descendants of the window. Before it, findChild would not reach their
    // labels and buttons, which setState and setBusy below rely on.
    setCentralWidget(content);
    resize(normalWidth(), Scaled(gcSmall.window, *this));
    setState(State_t::Scanning);
    setBusy(false);
    if (win::DebugServer().IsEnabled()) {
        addDeveloperKeys();
    }
}

// Enough for lines of a good length, if the screen has room for them.
int MainWindow::normalWidth() const {
    // Example without scaling: the least is 240 + 600 = 840. At 8 pixels a character, a good width
    // is 240 + 85 * 8 = 920, which wins; at 7 it is 835, and 840 is used. A narrower screen
    // overrules both.
    const int least = Scaled(cListWidth + cPaneWidth, *this);
    const int good = Scaled(cListWidth, *this) + cGoodLine * fontMetrics().averageCharWidth();
    return std::min(std::max(least, good), RoomOnScreen(*this).width());
}

void MainWindow::addDeveloperKeys() {
    const std::pair<int, void (MainWindow::*)()> keys[] = {
        {Qt::Key_Right, &MainWindow::nextStateClicked},
        {Qt::Key_Left, &MainWindow::previousStateClicked},
        {Qt::Key_Up, &MainWindow::resizeLarge},
    };
    for (const auto& [key, action] : keys) {
        // The window is the parent, so it owns the shortcut and the keys work while it is active.
        auto* shortcut = new QShortcut(Qt::CTRL | Qt::ALT | static_cast<Qt::Key>(key), this);
        connect(shortcut, &QShortcut::activated, this, action);
    }
}

QWidget* MainWindow::devicesPane() {
    mDevices = new DeviceList;
    mDevices->setObjectName("devicesNSArrayController");
    mDevices->setAccessibleName(Q(Text("Your Devices")));
    connect(mDevices, &QListWidget::currentRowChanged, [this](int row) {
        // A change of row while the list has the focus counts as the user's. The mark is set
        // before the action is called, because that may lead to giveFocus, which uses it up.
        mIsChoosingDevice = mDevices->hasFocus();
        mActions.selectDevice(row);
    });
    mScanProgress = new QProgressBar;
    mScanProgress->setObjectName("scanProgress");
    // With a range from 0 to 0, Qt shows a bar that moves without telling an amount.
    mScanProgress->setRange(0, 0);
    mScanProgress->setTextVisible(false);
    mScanProgress->setFixedHeight(Scaled(cMargin, *this));
    mScanProgress->hide();
    QWidget* pane = new QWidget;
    auto* layout = new QVBoxLayout(pane);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    QLabel* heading = Title("heading", Text("Your Devices"));
    heading->setFixedHeight(Scaled(cHeading, *heading));
    layout->addWidget(heading);
    layout->addWidget(mDevices, 1);
    layout->addWidget(mScanProgress);
    layout->addSpacing(Scaled(cMargin, *this));
    // This button lies outside mPanes: enableButtons reaches it through the central widget, but
    // giveFocus and describeButtons pass it by.
    layout->addWidget(Page_t("search", mActions)
                          .Button("mButtonScanForDevices", "Search Again", &A::refreshDeviceList)
                          .Done());
    pane->setFixedWidth(Scaled(cListWidth, *this));
    return pane;
}

// The page names are those that the stages refer to, and ShowPage finds the pages by them. A line
// or title given without a text is filled in later through its name. Some buttons have the same
// name on two pages, so a lookup by name alone may find the one that is not shown.
QWidget* MainWindow::systemPane() {
    mSystemNotes = new HtmlView;
    mSystemNotes->setObjectName("systemSoftwareUpdateChangeHistory");
    mSystemNotes->setAccessibleName(Q(Text("What is new")));
    const auto page = [this](const char* name) { return Page_t(name, mActions); };
    mSystemPane = Pages(
        "systemSoftwareUpdatePane",
        {page(kStageSystemSoftwareNoDeviceSelected)
             .Title("connect", "Connect your device and turn it on.")
             .Line("searchAgain", "Then search again.")
             .Done(),
         page(kStageSystemSoftwareCheckingForUpdate)
             .Title("text", "Looking for new software...")
             .Busy()
             .Done(),
         page(kStageSystemSoftwareFoundSameVersion)
             .Mark(Mark_t::Good)
             .Title("text", "Your device is up to date.")
             .Line("installedVersion")
             .Button("reinstallSystemSoftware", "Install Again...", &A::reinstallSystemSoftware)
             .Done(),
         page(kStageSystemSoftwareFoundNewUpdate)
             .Title("offeredVersion")
             .Line("downloadSize")
             .Add(mSystemNotes, 1)
             .Next("performSystemSoftwareUpdate", "Update...", &A::performSystemSoftwareUpdate)
             .Done(),
         page(kStageSystemSoftwareDownloading)
             .Progress()
             .Button("cancelSystemSoftwareDownload", "Cancel", &A::cancelSystemSoftwareDownload)
             .Done(),
         page(kStageSystemSoftwareInstalling).Progress().Note(cInstallationNote).Done(),
         page(kStageSystemSoftwareDownloadFailed)
             .Mark(Mark_t::Bad)
             .Title("text", "The software couldn't be downloaded.")
             .Line(cDownloadHint)
             .Next("retryPerformSystemSoftwareUpdate", "Try Again",
                   &A::retryPerformSystemSoftwareUpdate)
             .Done(),
         page(kStageSystemSoftwareInstallFailed)
             .Mark(Mark_t::Bad)
             .Title("text", "The software couldn't be installed.")
             .Line("installationHint")
             .Next("retryPerformSystemSoftwareUpdate", "Try Again",
                   &A::retryPerformSystemSoftwareUpdate)
             .Done(),
         page(kStageSystemSoftwareCheckFailed)
             .Mark(Mark_t::Bad)
             .Title("text", "We couldn't find out whether there is new software.")
             .Line("hint", "Is this computer online?")
             .Next("retrySystemSoftwareCheck", "Try Again", &A::retrySystemSoftwareCheck)
             .Done(),
         page(kStageSystemSoftwareUsbMassStorageInstallSuccess)
             .Mark(Mark_t::Good)
             .Title("text", "The update is on your device.")
             .Line("nextStep")
             .Button("reinstallSystemSoftware", "Install Again...", &A::reinstallSystemSoftware)
             .Done(),
         page(kStageSystemSoftwareBlankView).Title("systemSoftwareUpdateBlankViewText").Done()});
    return Pane("System Software", mSystemPane, "systemView");
}

QWidget* MainWindow::additionalPane() {
    const auto page = [this](const char* name) { return Page_t(name, mActions); };
    mAdditionalPane = Pages(
        "additionalUpdatesPane",
        {page(kStageAdditionalSoftwareNoDeviceSelected)
             .Line("text", "Voices and other extras for your device will be shown here.")
             .Done(),
         page(kStageAdditionalSoftwareErrorSystemSoftwareRequiresUpdate)
             .Line("text", "Update the system software first.")
             .Done(),
         page(kStageAdditionalSoftwareCheckingForUpdate)
             .Title("text", "Looking for new software...")
             .Busy()
             .Button("cancelAdditionalSoftwareCheck", "Cancel", &A::cancelAdditionalSoftwareCheck)
             .Done(),
         updatesPage(),
         page(kStageAdditionalSoftwareDownloadingAndInstalling)
             .Progress()
             .Note(cInstallationNote)
             .Button("cancelAdditionalSoftwareDownload", "Cancel",
                     &A::cancelAdditionalSoftwareDownload)
             .Done(),
         resultsPage(),
         page(kStageAdditionalSoftwareUpdatesNotFound)
             .Title("text", "No new additional software was found.")
             .Button("retryAdditionalSoftwareCheck", "Check Again",
                     &A::retryAdditionalSoftwareCheck)
             .Done(),
         page(kStageAdditionalSoftwareUpdatesCheckNow)
             .Title("text", "We haven't looked for additional software yet.")
             .Next("retryAdditionalSoftwareCheck", "Check Now", &A::retryAdditionalSoftwareCheck)
             .Done(),
         page(kStageAdditionalSoftwareBlankView)
             .Line("additionalSoftwareUpdateBlankViewText")
             .Done()});
    return Pane("Additional Software", mAdditionalPane, "additionsView");
}

QWidget* MainWindow::updatesPage() {
    mUpdateTable =
        new TextTable("additionalUpdatesController", {"Name", "Version", "Size", "Download Time"});
    connect(mUpdateTable, &QTableWidget::itemChanged, [this](QTableWidgetItem* item) {
        // Only the first column has ticks. The row serves as index into mUpdates, so table and
        // vector must keep the same order. If the item changed in another way, the same value is
        // merely written again.
        if (item->column() == 0) {
            mUpdates[static_cast<std::size_t>(item->row())]->setSelected(item->checkState() ==
                                                                         Qt::Checked);
            enableInstallation();
        }
    });
    connect(mUpdateTable, &QTableWidget::currentCellChanged, [this](int row) { showNotesOf(row); });
    mAdditionalNotes = new HtmlView;
    mAdditionalNotes->setObjectName("additionalSoftwareUpdateChangeHistory");
    mAdditionalNotes->setAccessibleName(Q(Text("What is new")));
    return Page_t(kStageAdditionalSoftwareUpdatesAvailable, mActions)
        .Add(mUpdateTable, 3)
        .Add(mAdditionalNotes, 2)
        .Next("updateAdditionalSoftware", "Install...", &A::updateAdditionalSoftware)
        .Done();
}

QWidget* MainWindow::resultsPage() {
    mResultTable = new TextTable("additionalUpdatesStatusTable", {"Name", "Result"});
    mResultTable->setWordWrap(false);
    return Page_t(kStageAdditionalSoftwareInstallResults, mActions)
        .Add(mResultTable, 1)
        .Line("nextStep")
        .Next("confirmAdditionalSoftwareResults", "OK", &A::confirmAdditionalSoftwareResults)
        .Done();
}

void MainWindow::setState(State_t state) {
    mState = state;
    // A state without a stage is still remembered, so that stepping goes on from it, but the
    // window stays as it is.
    const Stage_t* stage = FindStage(state);
    if (stage == nullptr) {
        return;
    }
    // Puts back the usual advice, as showInstallationNote may have set another text during an
    // earlier update.
    showInstallationNote(Text("Keep the device connected and turned on."));
    ShowPage(mSystemPane, stage->systemPage);
    ShowPage(mAdditionalPane, stage->additionalPage);
    if (state == State_t::DeviceGone) {
        // The page for a missing device is also used during the search. This stops the bar and
        // replaces the text about searching by the advice to connect a device.
        setScanning(false);
    } else if (state == State_t::SystemUnknown) {
        findChild<QLabel*>("systemSoftwareUpdateBlankViewText")
            ->setText(Q(Text("No updates are available for your product.")));
    }
    // Stages without a size leave the window and the split as the user has them.
    if (stage->size != nullptr) {
        applySize(*stage->size);
    }
    // Must follow the change of pages, since the descriptions are made of what the current pages
    // say.
    describeButtons();
    // A page without a usable button gives the focus to its topmost text. The empty name lets the
    // label be read out by its own text, even when that changes later. Otherwise the focus is left
    // to giveFocus.
    if (stage->systemPage != nullptr &&
        std::ranges::none_of(mSystemPane->currentWidget()->findChildren<QPushButton*>(),
                             &QPushButton::isEnabled)) {
        focusTitle({});
    }
}

void MainWindow::nextStateClicked() {
    const int state = static_cast<int>(mState);
    // From the last state it goes on to 0; previousStateClicked goes from 0 to the last. So stepTo
    // gets numbers that State_t has, and can cast them.
    stepTo(state < cLastState ? state + 1 : 0);
}

void MainWindow::previousStateClicked() {
    const int state = static_cast<int>(mState);
    stepTo(state > 0 ? state - 1 : cLastState);
}

void MainWindow::stepTo(int state) {
    base::system::LogFormat(base::system::LogLevel::Info, "The current UI state is: %d", state);
    setState(static_cast<State_t>(state));
}

void MainWindow::resizeLarge() {
    applySize(gcLarge);
}

void MainWindow::applySize(const WindowSize_t& size) {
    // A maximized or full-screen window keeps its size; just the split between the panes is set
    // anew.
    if (!isMaximized() && !isFullScreen()) {
        resize(width(), std::min(Scaled(size.window, *this), RoomOnScreen(*this).height()));
    }
    const int heading = Scaled(cHeading, *this);
    const int upper = Scaled(size.systemView, *this) + heading;
    // The lower pane gets what the upper one and the handle leave, but asks for no less than its
    // own height. Of 700 pixels, with 300 for the upper pane and 8 for the handle, 392 are left;
    // if the size wants 420, it asks for 420.
    mPanes->setSizes({upper, std::max(mPanes->height() - mPanes->handleWidth() - upper,
                                      Scaled(size.additionsView, *this) + heading)});
}

void MainWindow::setBusy(bool busy) {
    enableButtons(busy, busy);
    mDevices->setEnabled(!busy);
    mUpdateTable->setEnabled(!busy);  // its ticks are being read
    if (!busy) {
        // Has to come after enableButtons, which has just enabled the install button along with
        // the others, whether something is ticked or not. The focus comes last, because a disabled
        // button can't take it.
        enableInstallation();
        giveFocus();
    }
}

void MainWindow::showCancelling() {
    // The work still counts as running, so the other buttons stay disabled, and now the cancel
    // buttons are, too.
    enableButtons(true, false);
}

// Three combinations are in use. Busy and cancellable: the cancel buttons alone work. Busy and not
// cancellable: none does. Not busy: all but the cancel buttons do.
void MainWindow::enableButtons(bool busy, bool canCancel) {
    for (auto* button : centralWidget()->findChildren<QPushButton*>()) {
        // The object name decides, so a button that is to work during an update must have a name
        // starting with "cancel". Its text is then replaced here.
        const bool isCancel = button->objectName().startsWith("cancel");
        button->setEnabled(isCancel ? canCancel : !busy);
        if (isCancel) {  // what was cancelled may take a moment to end
            button->setText(Q(Text(canCancel ? "Cancel" : "Cancelling...")));
        }
    }
}

// Who walks through the devices goes on doing so. Everybody else is led to the next step, or to
// what the window says: a screen reader reads out what has the focus.
void MainWindow::giveFocus() {
    QWidget* next = nullptr;
    for (auto* button : mPanes->findChildren<QPushButton*>()) {
        // Buttons on pages that are not shown are not visible and drop out. If both panes show a
        // default button, the last one found gets the focus.
        if (button->isDefault() && button->isVisible()) {
            next = button;
        }
    }
    // The mark is cleared as it is read, so one choice in the list holds the focus there once and
    // not for good.
    if (std::exchange(mIsChoosingDevice, false)) {
        mDevices->setFocus();
    } else if (next != nullptr) {
        next->setFocus();
    } else {
        // With no next step, the title takes the focus under a name made of both panes' texts, so
        // that all of it is read out.
        focusTitle(shownTexts());
    }
}

void MainWindow::describeButtons() {
    const QString texts = shownTexts();
    for (auto* button : mPanes->findChildren<QPushButton*>()) {
        if (button->accessibleDescription() != texts) {  // each change may be read out
            button->setAccessibleDescription(texts);
        }
    }
}

// Of the system software's page. It is read out as its own text, which may change, or as that name.
void MainWindow::focusTitle(const QString& name) {
    if (const auto texts = TextsOf(*mSystemPane); !texts.empty()) {
        texts.front()->setAccessibleName(name);
        texts.front()->setFocus();
    }
}

// All that both panes say at the moment.
QString MainWindow::shownTexts() const {
    QStringList lines;
    for (const auto* pane : {mSystemPane, mAdditionalPane}) {
        // The rows of the results are not labels, so TextsOf does not find them. They count only
        // while their page is the current one.
        if (pane->currentWidget()->isAncestorOf(mResultTable)) {
            lines << mResultTable->lines();
        }
        for (const auto* label : TextsOf(*pane)) {
            lines << label->text();
        }
    }
    return lines.join('\n');
}

void MainWindow::setScanning(bool scanning) {
    mScanProgress->setVisible(scanning);
    // Both cases use the same page. During the search the advice is empty, which hides its line.
    showMissingDevice(
        Text(scanning ? "Looking for your devices..." : "Connect your device and turn it on."),
        scanning ? std::wstring() : Text("Then search again."));
}

void MainWindow::showMissingDevice(const std::wstring& title, const std::wstring& advice) {
    findChild<QLabel*>("connect")->setText(Q(title));
    auto* line = findChild<QLabel*>("searchAgain");
    line->setText(Q(advice));
    line->setVisible(!advice.empty());
}

void MainWindow::showDevices(const std::vector<std::shared_ptr<BrelkoDevice>>& devices,
                             int selected) {
    mDevices->show(devices);
    // The list's signal calls selectDevice before this returns. As show has left no row current,
    // the same index as before is a change again; for an empty list, -1 changes nothing.
    mDevices->setCurrentRow(devices.empty() ? -1 : selected);
    mIsChoosingDevice = false;  // this was no choice of the user
}

void MainWindow::showSystemSoftware(const BrelkoDevice& device) {
    findChild<QLabel*>("installedVersion")
        ->setText(Q(Text("Version %@ is installed.", device.currentVersion())));
    // Without an update the texts of the offer stay as they were. This check also guards
    // OfferText, which needs the update.
    if (const auto& update = device.systemUpdate()) {
        findChild<QLabel*>("offeredVersion")->setText(Q(OfferText(device)));
        findChild<QPushButton*>("performSystemSoftwareUpdate")
            ->setText(Q(Text(GoesBack(device) ? "Go Back..." : "Update...")));
        findChild<QLabel*>("downloadSize")
            ->setText(Q(Text("Download: %@, %@", update->size(), update->estimatedDownloadTime())));
        mSystemNotes->show(update->formattedReleaseInfo());
    }
}

void MainWindow::showDownloadHint(const std::wstring& text) {
    findChild<QLabel*>(cDownloadHint)->setText(Q(text));
}

void MainWindow::showNextStep(bool isEjected) {
    // Two pages have a label of this name, one in each pane. Both are set, whichever is shown.
    for (auto* label : findChildren<QLabel*>("nextStep")) {
        label->setText(
            Q(Text(isEjected ? "Disconnect the device" : "Eject and disconnect the device")));
    }
}

void MainWindow::showFailure(const BrelkoDevice& device) {
    // With the reason "No space" and an unfinished update, the hint is "No space", a line break
    // and the advice to keep the device connected. Without a reason the advice stands alone. A
    // reason by itself is shown as it is, and with neither the user is asked to try again.
    std::wstring hint = RecentFailure(device).reason;
    if (device.hasUnfinishedUpdate()) {
        hint += (hint.empty() ? L"" : L"\n") + Text("Keep it connected and try again");
    } else if (hint.empty()) {
        hint = Text("Please try again");
    }
    findChild<QLabel*>("installationHint")->setText(Q(hint));
}

void MainWindow::showAdditionalUpdates(const BrelkoDevice::Updates_t& updates) {
    // Filling the table would otherwise send itemChanged for each new cell, and a row not yet
    // ticked would clear the choice in its update. It also means that the install button is not
    // brought up to date here; setBusy(false) or the next tick does that.
    const QSignalBlocker filling(mUpdateTable);  // nothing here is the user's choice
    mUpdateTable->setRowCount(0);
    mUpdates = updates;
    for (const auto& update : updates) {
        mUpdateTable->addRow(
            {update->name(), update->version(), update->size(), update->estimatedDownloadTime()});
        // The row just added is the last one, which keeps row and index in mUpdates equal.
        mUpdateTable->item(mUpdateTable->rowCount() - 1, 0)
            ->setCheckState(update->isSelected() ? Qt::Checked : Qt::Unchecked);
    }
    mUpdateTable->fitColumns();
    mUpdateTable->setCurrentCell(0, 0);
    // The signal that usually does this is blocked, so the first notes are shown by hand. With no
    // updates the call does nothing.
    showNotesOf(0);
}

void MainWindow::showNotesOf(int row) {
    // The row is -1 when no cell is current. The notes shown last then stay.
    if (row >= 0 && static_cast<std::size_t>(row) < mUpdates.size()) {
        mAdditionalNotes->show(mUpdates[static_cast<std::size_t>(row)]->formattedReleaseInfo());
    }
}

// There is nothing to install until the user has chosen something.
void MainWindow::enableInstallation() {
    findChild<QPushButton*>("updateAdditionalSoftware")
        ->setEnabled(
            std::ranges::any_of(mUpdates, [](const auto& update) { return update->isSelected(); }));
}

void MainWindow::showInstallResults(const BrelkoDevice& device) {
    mResultTable->setRowCount(0);
    // True once an update has succeeded on a device that has a place. The advice on ejecting is
    // for such devices; for others, or when everything failed, its line is hidden.
    bool isCopied = false;
    for (const auto& update : device.additionalUpdates()) {
        isCopied = isCopied || (update->isSuccessfullyUpdated() && !device.place().empty());
        if (update->isSelected()) {
            mResultTable->addRow({update->name(), update->resultText()});
        }
    }
    mResultTable->fitColumns();
    mResultTable->setCurrentIndex({});  // here is nothing to choose
    // The search starts at the table's own page, as a label of the same name in the other pane
    // could be found first from the window.
    mResultTable->parentWidget()->findChild<QLabel*>("nextStep")->setVisible(isCopied);
}

void MainWindow::showProgress(const BrelkoProgressController& progress) {
    for (auto* bar : findChildren<QProgressBar*>("progress")) {
        // The range must be set before the value, because Qt ignores a value outside it. 0 to 0
        // stands for an unknown amount. The bars of both panes are set, so the right one is up to
        // date when its page appears.
        bar->setRange(0, progress.isIndeterminate() ? 0 : 100);
        bar->setValue(progress.value());
    }
    // Some phases have no text; the one before goes on for the user.
    if (const std::wstring phase = progress.phase(); !phase.empty()) {
        for (auto* label : findChildren<QLabel*>("phase")) {
            label->setText(Q(phase));
        }
    }
    // An installation tells its completion even while the amount is unknown; in other phases an
    // unknown amount leaves the label empty.
    const bool isCounted = progress.isInstalling() || !progress.isIndeterminate();
    for (auto* label : findChildren<QLabel*>("completion")) {
        label->setText(isCounted ? Q(progress.completion()) : QString());
    }
    // The phase is part of the descriptions and may just have changed.
    describeButtons();
}

void MainWindow::showInstallationNote(const std::wstring& text) {
    for (auto* label : findChildren<QLabel*>(cInstallationNote)) {
        label->setText(Q(text));
    }
}

void MainWindow::closeEvent(QCloseEvent* event) {
    // A refusal ignores the event, and the window stays open.
    event->setAccepted(mActions.applicationShouldTerminate());
}

}  // namespace app
