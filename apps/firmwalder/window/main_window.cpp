#include "firmwalder/window/main_window.h"

#include <QCloseEvent>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QListWidget>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QSplitter>
#include <QStackedWidget>
#include <QTableWidget>
#include <QVBoxLayout>

#include "firmwalder/text.h"
#include "firmwalder/window/html_view.h"

namespace app {

namespace {

// Around the two panes, for text of the normal size. With the two views they make up the heights of
// WindowSize_t.
constexpr int cMargin = 8;
constexpr int cHeading = 28;
constexpr int cHandle = 8;
constexpr int cNormalLineHeight = 20;
constexpr int cListWidth = 230;
constexpr int cPaneWidth = 560;

QString Q(const std::wstring& text) {
    return QString::fromStdWString(text);
}

// Larger text needs more room everywhere.
int Scaled(int pixels, const QWidget& widget) {
    const int lineHeight = std::max(cNormalLineHeight, widget.fontMetrics().height());
    return pixels * lineHeight / cNormalLineHeight;
}

QLabel* Label(const char* name, const std::wstring& text, bool isTitle = false) {
    auto* label = new QLabel(Q(text));
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);  // names of devices and updates come from outside
    label->setWordWrap(true);
    if (isTitle) {
        QFont font = label->font();
        font.setBold(true);
        label->setFont(font);
    }
    return label;
}

using Action_t = void (WindowActionsIntf_t::*)();

// Builds a page from top to bottom.
class Page_t {
public:
    explicit Page_t(const char* name) : mPage(new QWidget), mLayout(new QVBoxLayout(mPage)) {
        mPage->setObjectName(name);
        mLayout->setContentsMargins(0, 0, 0, 0);
    }
    Page_t& Title(const char* key) { return Add(Label("title", Text(key), true)); }
    Page_t& Line(const char* name, const char* key = "") {
        return Add(Label(name, *key == '\0' ? std::wstring() : Text(key)));
    }
    Page_t& Add(QWidget* widget, int stretch = 0) {
        mLayout->addWidget(widget, stretch);
        mIsFilled = mIsFilled || stretch > 0;
        return *this;
    }
    // A bar, and what it stands for.
    Page_t& Progress() {
        auto* bar = new QProgressBar;
        bar->setObjectName("progress");
        bar->setTextVisible(false);
        return Line("phase").Add(bar).Line("completion");
    }
    // One that tells no more than that something goes on.
    Page_t& Busy() {
        auto* bar = new QProgressBar;
        bar->setRange(0, 0);
        bar->setTextVisible(false);
        return Add(bar);
    }
    Page_t& Button(const char* name, const char* key, WindowActionsIntf_t& actions, Action_t action,
                   bool isDefault = true) {
        auto* button = new QPushButton(Q(Text(key)));
        button->setObjectName(name);
        button->setDefault(isDefault);
        QObject::connect(button, &QPushButton::clicked,
                         [&actions, action] { (actions.*action)(); });
        if (mButtons == nullptr) {
            mButtons = new QHBoxLayout;
            mButtons->addStretch();
        }
        mButtons->addWidget(button);
        return *this;
    }
    QWidget* Done() {
        if (!mIsFilled) {
            mLayout->addStretch();
        }
        if (mButtons != nullptr) {
            mLayout->addLayout(mButtons);
        }
        return mPage;
    }

private:
    QWidget* mPage;
    QVBoxLayout* mLayout;
    QHBoxLayout* mButtons = nullptr;
    bool mIsFilled = false;
};

// A heading and the view below it.
QWidget* Pane(const char* key, QStackedWidget* pages, const char* viewName) {
    auto* pane = new QWidget;
    auto* layout = new QVBoxLayout(pane);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    QLabel* heading = Label("heading", Text(key), true);
    heading->setFixedHeight(Scaled(cHeading, *heading));
    layout->addWidget(heading);
    auto* view = new QWidget;
    view->setObjectName(viewName);
    auto* inner = new QVBoxLayout(view);
    inner->setContentsMargins(0, 0, 0, 0);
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

// Only the page that is shown needs room.
void ShowPage(QStackedWidget* pane, const char* name) {
    if (name == nullptr) {
        return;
    }
    for (int i = 0; i < pane->count(); ++i) {
        QWidget* page = pane->widget(i);
        const bool isShown = page->objectName() == name;
        page->setSizePolicy(QSizePolicy::Preferred,
                            isShown ? QSizePolicy::Preferred : QSizePolicy::Ignored);
        if (isShown) {
            pane->setCurrentWidget(page);
        }
    }
}

QTableWidget* Table(const char* name, const std::vector<const char*>& columns) {
    auto* table = new QTableWidget(0, static_cast<int>(columns.size()));
    table->setObjectName(name);
    QStringList headings;
    for (const char* key : columns) {
        headings << Q(Text(key));
    }
    table->setHorizontalHeaderLabels(headings);
    table->horizontalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
    table->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
    table->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    table->verticalHeader()->hide();
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setSelectionMode(QAbstractItemView::SingleSelection);
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    return table;
}

void AddRow(QTableWidget* table, const std::vector<std::wstring>& cells) {
    const int row = table->rowCount();
    table->insertRow(row);
    for (std::size_t i = 0; i < cells.size(); ++i) {
        table->setItem(row, static_cast<int>(i), new QTableWidgetItem(Q(cells[i])));
    }
}

}  // namespace

MainWindow::MainWindow(WindowActionsIntf_t& actions) : mActions(actions) {
    setObjectName("window");
    setWindowTitle("Firmwalder");
    mPanes = new QSplitter(Qt::Vertical);
    mPanes->setHandleWidth(Scaled(cHandle, *this));
    mPanes->setChildrenCollapsible(false);
    mPanes->addWidget(SystemPane());
    mPanes->addWidget(AdditionalPane());
    mPanes->setStretchFactor(0, 0);
    mPanes->setStretchFactor(1, 1);

    auto* content = new QWidget;
    auto* layout = new QHBoxLayout(content);
    const int margin = Scaled(cMargin, *this);
    layout->setContentsMargins(2 * margin, margin, 2 * margin, margin);
    layout->setSpacing(2 * margin);
    layout->addWidget(DeviceList());
    layout->addWidget(mPanes, 1);
    setCentralWidget(content);
    resize(Scaled(cListWidth + cPaneWidth, *this), Scaled(gcSmall.window, *this));
    setState(State_t::Scanning);
}

QWidget* MainWindow::DeviceList() {
    mDevices = new QListWidget;
    mDevices->setObjectName("devicesNSArrayController");
    mDevices->setWordWrap(true);
    connect(mDevices, &QListWidget::currentRowChanged,
            [this](int row) { mActions.selectDevice(row); });
    mScanProgress = new QProgressBar;
    mScanProgress->setObjectName("scanProgress");
    mScanProgress->setRange(0, 0);
    mScanProgress->setTextVisible(false);
    mScanProgress->hide();
    Page_t page("devices");
    page.Title("Your Devices")
        .Add(mDevices, 1)
        .Add(mScanProgress)
        .Button("mButtonScanForDevices", "Search Again", mActions,
                &WindowActionsIntf_t::refreshDeviceList, false);
    QWidget* list = page.Done();
    list->setFixedWidth(Scaled(cListWidth, *this));
    return list;
}

QWidget* MainWindow::SystemPane() {
    using A = WindowActionsIntf_t;
    mSystemNotes = new HtmlView;
    mSystemNotes->setObjectName("systemSoftwareUpdateChangeHistory");
    mSystemPane = Pages(
        "systemSoftwareUpdatePane",
        {Page_t(kStageSystemSoftwareNoDeviceSelected)
             .Line("text", "Connect your device and turn it on.")
             .Done(),
         Page_t(kStageSystemSoftwareCheckingForUpdate)
             .Line("text", "Looking for new software...")
             .Busy()
             .Done(),
         Page_t(kStageSystemSoftwareFoundSameVersion)
             .Line("installedVersion")
             .Line("text", "Your device is up to date.")
             .Button("reinstallSystemSoftware", "Install Again...", mActions,
                     &A::reinstallSystemSoftware, false)
             .Done(),
         Page_t(kStageSystemSoftwareFoundNewUpdate)
             .Line("offeredVersion")
             .Line("downloadSize")
             .Add(mSystemNotes, 1)
             .Button("performSystemSoftwareUpdate", "Update...", mActions,
                     &A::performSystemSoftwareUpdate)
             .Done(),
         Page_t(kStageSystemSoftwareDownloading)
             .Progress()
             .Button("cancelSystemSoftwareDownload", "Cancel", mActions,
                     &A::cancelSystemSoftwareDownload, false)
             .Done(),
         Page_t(kStageSystemSoftwareInstalling)
             .Progress()
             .Line("text", "Keep the device connected and turned on.")
             .Done(),
         Page_t(kStageSystemSoftwareDownloadFailed)
             .Line("text", "The software couldn't be downloaded.")
             .Button("retryPerformSystemSoftwareUpdate", "Try Again", mActions,
                     &A::retryPerformSystemSoftwareUpdate)
             .Done(),
         Page_t(kStageSystemSoftwareInstallFailed)
             .Line("text", "The software couldn't be installed.")
             .Button("retryPerformSystemSoftwareUpdate", "Try Again", mActions,
                     &A::retryPerformSystemSoftwareUpdate)
             .Done(),
         Page_t(kStageSystemSoftwareCheckFailed)
             .Line("text", "We couldn't find out whether there is new software.")
             .Button("retrySystemSoftwareCheck", "Try Again", mActions,
                     &A::retrySystemSoftwareCheck)
             .Done(),
         Page_t(kStageSystemSoftwareUsbMassStorageInstallSuccess)
             .Line("text", "The update is on your device. Disconnect it and turn it on to install.")
             .Done(),
         Page_t(kStageSystemSoftwareBlankView).Line("systemSoftwareUpdateBlankViewText").Done()});
    return Pane("System Software", mSystemPane, "systemView");
}

QWidget* MainWindow::AdditionalPane() {
    using A = WindowActionsIntf_t;
    mAdditionalPane = Pages("additionalUpdatesPane",
                            {Page_t(kStageAdditionalSoftwareNoDeviceSelected).Done(),
                             Page_t(kStageAdditionalSoftwareErrorSystemSoftwareRequiresUpdate)
                                 .Line("text", "Update the system software first.")
                                 .Done(),
                             Page_t(kStageAdditionalSoftwareCheckingForUpdate)
                                 .Line("text", "Looking for new software...")
                                 .Busy()
                                 .Button("cancelAdditionalSoftwareCheck", "Cancel", mActions,
                                         &A::cancelAdditionalSoftwareCheck, false)
                                 .Done(),
                             UpdatesPage(),
                             Page_t(kStageAdditionalSoftwareDownloadingAndInstalling)
                                 .Progress()
                                 .Button("cancelAdditionalSoftwareDownload", "Cancel", mActions,
                                         &A::cancelAdditionalSoftwareDownload, false)
                                 .Done(),
                             ResultsPage(),
                             Page_t(kStageAdditionalSoftwareUpdatesNotFound)
                                 .Line("text", "There is nothing new for your device.")
                                 .Button("retryAdditionalSoftwareCheck", "Check Again", mActions,
                                         &A::retryAdditionalSoftwareCheck, false)
                                 .Done(),
                             Page_t(kStageAdditionalSoftwareUpdatesCheckNow)
                                 .Line("text", "We haven't looked for additional software yet.")
                                 .Button("retryAdditionalSoftwareCheck", "Check Now", mActions,
                                         &A::retryAdditionalSoftwareCheck)
                                 .Done(),
                             Page_t(kStageAdditionalSoftwareBlankView)
                                 .Line("additionalSoftwareUpdateBlankViewText")
                                 .Done()});
    return Pane("Additional Software", mAdditionalPane, "additionsView");
}

QWidget* MainWindow::UpdatesPage() {
    mUpdateTable =
        Table("additionalUpdatesController", {"Name", "Version", "Size", "Download Time"});
    connect(mUpdateTable, &QTableWidget::itemChanged, [this](QTableWidgetItem* item) {
        if (item->column() == 0) {
            mUpdates[static_cast<std::size_t>(item->row())]->setSelected(item->checkState() ==
                                                                         Qt::Checked);
        }
    });
    connect(mUpdateTable, &QTableWidget::currentCellChanged, [this](int row) { ShowNotesOf(row); });
    mAdditionalNotes = new HtmlView;
    mAdditionalNotes->setObjectName("additionalSoftwareUpdateChangeHistory");
    return Page_t(kStageAdditionalSoftwareUpdatesAvailable)
        .Add(mUpdateTable, 3)
        .Add(mAdditionalNotes, 2)
        .Button("updateAdditionalSoftware", "Install...", mActions,
                &WindowActionsIntf_t::updateAdditionalSoftware)
        .Done();
}

QWidget* MainWindow::ResultsPage() {
    mResultTable = Table("additionalUpdatesStatusTable", {"Name", "Result"});
    return Page_t(kStageAdditionalSoftwareInstallResults)
        .Add(mResultTable, 1)
        .Button("confirmAdditionalSoftwareResults", "OK", mActions,
                &WindowActionsIntf_t::confirmAdditionalSoftwareResults)
        .Done();
}

void MainWindow::setState(State_t state) {
    mState = state;
    const Stage_t* stage = FindStage(state);
    if (stage == nullptr) {
        return;
    }
    ShowPage(mSystemPane, stage->systemPage);
    ShowPage(mAdditionalPane, stage->additionalPage);
    if (state == State_t::SystemUnknown) {
        findChild<QLabel*>("systemSoftwareUpdateBlankViewText")
            ->setText(Q(Text("No updates are available for your product.")));
    }
    if (stage->size != nullptr) {
        ApplySize(*stage->size);
    }
}

void MainWindow::ApplySize(const WindowSize_t& size) {
    const int heading = cHeading;
    resize(width(), Scaled(size.window, *this));
    mPanes->setSizes(
        {Scaled(size.systemView + heading, *this), Scaled(size.additionsView + heading, *this)});
}

void MainWindow::setBusy(bool busy) {
    for (auto* button : findChildren<QPushButton*>()) {
        if (!button->objectName().startsWith("cancel")) {
            button->setEnabled(!busy);
        }
    }
    mDevices->setEnabled(!busy);
}

void MainWindow::setScanning(bool scanning) {
    mScanProgress->setVisible(scanning);
}

void MainWindow::showDevices(const std::vector<std::shared_ptr<BrelkoDevice>>& devices) {
    mDevices->clear();
    for (const auto& device : devices) {
        mDevices->addItem(Q(device->displayName()));
    }
    mDevices->setCurrentRow(devices.empty() ? -1 : 0);
}

void MainWindow::showSystemSoftware(const BrelkoDevice& device) {
    findChild<QLabel*>("installedVersion")
        ->setText(Q(Text("Version %@ is installed.", device.currentVersion())));
    if (const auto& update = device.systemUpdate()) {
        findChild<QLabel*>("offeredVersion")
            ->setText(Q(Text("Version %@ is available. Version %@ is installed.", update->version(),
                             device.currentVersion())));
        findChild<QLabel*>("downloadSize")
            ->setText(Q(Text("Download: %@, %@", update->size(), update->estimatedDownloadTime())));
        mSystemNotes->show(update->formattedReleaseInfo());
    }
}

void MainWindow::showAdditionalUpdates(const BrelkoDevice::Updates_t& updates) {
    const QSignalBlocker filling(mUpdateTable);  // nothing here is the user's choice
    mUpdateTable->setRowCount(0);
    mUpdates = updates;
    for (const auto& update : updates) {
        AddRow(mUpdateTable, {update->name(), update->version(), update->size(),
                              update->estimatedDownloadTime()});
        mUpdateTable->item(mUpdateTable->rowCount() - 1, 0)
            ->setCheckState(update->isSelected() ? Qt::Checked : Qt::Unchecked);
    }
    mUpdateTable->setCurrentCell(0, 0);
    ShowNotesOf(0);
}

void MainWindow::ShowNotesOf(int row) {
    if (row >= 0 && static_cast<std::size_t>(row) < mUpdates.size()) {
        mAdditionalNotes->show(mUpdates[static_cast<std::size_t>(row)]->formattedReleaseInfo());
    }
}

void MainWindow::showInstallResults(const BrelkoDevice::Updates_t& updates) {
    mResultTable->setRowCount(0);
    for (const auto& update : updates) {
        if (update->isSelected()) {
            AddRow(mResultTable,
                   {update->name(), InstallResultString(static_cast<int>(update->result()))});
        }
    }
}

void MainWindow::showProgress(const BrelkoProgressController& progress) {
    for (auto* bar : findChildren<QProgressBar*>("progress")) {
        bar->setRange(0, progress.isIndeterminate() ? 0 : 100);
        bar->setValue(progress.value());
    }
    for (auto* label : findChildren<QLabel*>("phase")) {
        label->setText(Q(progress.phase()));
    }
    for (auto* label : findChildren<QLabel*>("completion")) {
        label->setText(Q(progress.completion()));
    }
}

void MainWindow::closeEvent(QCloseEvent* event) {
    event->setAccepted(mActions.applicationShouldTerminate());
}

}  // namespace app
