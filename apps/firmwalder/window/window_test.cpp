/*
 * Drives the real window controller from end to end, with made-up volumes or an emulated unit as
 * devices and a local update server. A test sets up its device and the server's offer, opens the
 * window, presses widgets by their object names, and then looks at the pages, the volume's files,
 * the unit's transcript or the stored usage. The controller does its slow work on a worker, so
 * tests wait for a page or a text before they judge it. The fixture ends that work and hides the
 * window before the next test, because widgets are looked up among the visible ones of the whole
 * application.
 */
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAccessible>
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QStackedWidget>
#include <QTableWidget>
#include <filesystem>
#include <fstream>
#include <future>

#include "IOU/devices.h"
#include "SQL/query.h"
#include "UPD/downloads.h"
#include "UPD/registry.h"
#include "USG/analytics_collector.h"
#include "USG/usage_database.h"
#include "firmwalder/program_run.h"
#include "firmwalder/window/qt_test.h"
#include "firmwalder/window/window_controller.h"
#include "plat/utf8.h"
#include "support/emulated_unit.h"
#include "support/full_disk.h"
#include "support/machine_settings.h"
#include "support/made_up_disk_service.h"
#include "support/made_up_volumes.h"
#include "support/update_file.h"
#include "support/update_server.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// The fixture gives this name to its server and Offer() writes it into the offer as the host of
// the files, so both have to use the same one.
const std::string cHost = "updates.example";
// The object names of the two stacked widgets, one for each half of the window. Page() and
// WaitForPage() take them, and what they compare is the object name of the page on top.
constexpr char cSystem[] = "systemSoftwareUpdatePane";
constexpr char cAdditional[] = "additionalUpdatesPane";

// The window with a server and, for most tests, a volume. Everything is done by the names of its
// widgets, as somebody in front of it would.
class Window : public PumpedQtTest {
protected:
    // finish() comes before the members go, so a download or installation that is still running
    // ends while the server and the volumes exist. The pointer is null when a test ended before
    // Open().
    ~Window() override {
        if (mController != nullptr) {
            mController->finish();
            mController->window().hide();  // the next test has a window of its own
        }
    }

    // The volume has system software 4.20 and a voice 2.5. An offer of 4.50 is therefore newer,
    // 4.20 the same and 4.10 older, while a voice 2.10 is newer than 2.5, since 10 is compared
    // with 5 as a number. The FileName decides where the voice is written: V.RGN.
    std::string MountDevice() {
        return mVolumes.MountModelX(
            "<UpdateFile><PartNumber>006-B0412-00</PartNumber><Version><Major>4</Major>"
            "<Minor>20</Minor></Version></UpdateFile><UpdateFile><PartNumber>006-D1111-00"
            "</PartNumber><Version><Major>2</Major><Minor>5</Minor></Version><Description>Voice"
            "</Description><FileName>V.RGN</FileName></UpdateFile>");
    }
    // The units are the members of a JSON object without its braces, so an empty string offers
    // nothing; the trouble is a whole object that maps a path on the server to what goes wrong
    // there. A call puts the small unit.rgn in place again, so a test that wants another content
    // has to add it afterwards.
    void Offer(const std::string& units, const std::string& trouble = "{}") {
        mServer.AddFile("unit.rgn", gcUpdateFileHeader + UpdateRegion(14, "new"));
        mServer.AddFile("licence.html", "<p>Be kind</p>");
        mServer.Offer(R"({"host": ")" + cHost + R"(", "licence": "licence.html", "units": {)" +
                      units + R"(}, "trouble": )" + trouble + "}");
    }
    // The server is put in place before the controller exists, so that its first question already
    // goes there. The search for devices runs on the worker, so the window usually has no device
    // yet when this returns, and the caller has to wait for a page or a message.
    app::MainWindow& Open(std::optional<std::uint32_t> unitId = std::nullopt) {
        UseAsUpdateServer(mServer);
        mController = new app::FirmwalderWindowController(unitId);  // never destroyed
        mController->window().show();
        mController->refreshDeviceList();
        return mController->window();
    }

    // Hidden widgets are passed over, which skips the windows of earlier tests and the pages that
    // are not on top. A null result thus means "not shown now" as well as "no such widget", and
    // tests use it in that sense.
    template <typename Widget = QWidget>
    static Widget* Find(const char* name) {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            for (auto* widget : window->findChildren<Widget*>(name)) {
                if (widget->isVisible()) {
                    return widget;
                }
            }
        }
        return nullptr;
    }
    // The pane must be on the screen, so this is for the time after Open().
    static std::string Page(const char* pane) {
        return Find<QStackedWidget>(pane)->currentWidget()->objectName().toStdString();
    }
    // Succeeds at once when the page is already there. A test that expects a page to come back
    // must first wait for the one in between, or it would be content with the old one.
    static bool WaitForPage(const char* pane, const char* page) {
        return WaitUntil([=] { return Page(pane) == page; });
    }
    // Waits for the button to be enabled because click() does nothing on a disabled one. A failed
    // assertion leaves this function, not the test that called it; the name in the message tells
    // which button was missing.
    static void Press(const char* name) {
        ASSERT_TRUE(WaitUntil([=] {
            const auto* button = Find<QPushButton>(name);
            return button != nullptr && button->isEnabled();
        })) << name;
        Find<QPushButton>(name)->click();
    }
    // To the licence that the button brings up.
    static void PressAndAgree(const char* name) {
        // The second press waits for the licence, which comes up only after the worker has asked
        // for it.
        Press(name);
        Press("mAgreeButton");
    }
    // "(none)" sets a label that isn't shown apart from one that is shown without a text, which
    // gives an empty string.
    static std::string TextOf(const char* name) {
        const auto* label = Find<QLabel>(name);
        return label == nullptr ? "(none)" : label->text().toStdString();
    }
    // The title of a message that comes up; it is closed.
    static std::string Message() {
        // Waits for a message, unlike TextOf("mainText"), which tells whether one is up at this
        // moment. Tests use the latter to show that no message came. The label's window is taken
        // to be the dialog itself.
        if (!WaitUntil([] { return Find<QLabel>("mainText") != nullptr; })) {
            return "(none)";
        }
        const auto* title = Find<QLabel>("mainText");
        static_cast<QDialog*>(title->window())->reject();
        return title->text().toStdString();
    }
    // What a screen reader says when an operation has ended: the name of what has the focus, and
    // its description.
    static std::string Heard(const app::MainWindow& window) {
        // focusWidget() of the window gives the widget that would have the keyboard focus, even
        // while the window is not the active one. Name and description are joined by a line break,
        // so a widget without a description gives a text that ends with one.
        const auto* const widget = QAccessible::queryAccessibleInterface(window.focusWidget());
        return (widget->text(QAccessible::Name) + "\n" + widget->text(QAccessible::Description))
            .toStdString();
    }
    // The only device, once it is ejected, and the user has chosen another one and comes back.
    void ExpectToLeaveTheList() {
        // Row 0 is the current one already, and to set it again would signal nothing. Going
        // through -1 makes it a new choice, which lets the controller notice that the volume is
        // gone.
        mVolumes.UnmountAll();
        auto* const list = Find<QListWidget>("devicesNSArrayController");
        list->setCurrentRow(-1);
        list->setCurrentRow(0);
        EXPECT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareNoDeviceSelected));
        EXPECT_EQ("(none)", TextOf("mainText"));
        EXPECT_EQ(0, list->count());
    }
    // What became of each additional update.
    static std::vector<std::string> Results() {
        // Column 1 holds the outcome, and the results keep the order of the rows.
        const auto* const table = Find<QTableWidget>("additionalUpdatesStatusTable");
        std::vector<std::string> results;
        for (int row = 0; row < table->rowCount(); ++row) {
            results.push_back(table->item(row, 1)->text().toStdString());
        }
        return results;
    }
    // A file that can't be opened gives "(missing)", so that it differs from an empty one. Tests
    // use this to show that nothing was installed.
    static std::string Content(const std::string& path) {
        std::ifstream file(path, std::ios::binary);
        return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "(missing)";
    }
    // The first value, empty when nothing has been stored yet.
    static std::string StoredUsage(const std::string& column, const std::string& table) {
        // Usage is stored in the background, so callers repeat this in WaitUntil() until the text
        // is no longer empty. The names go into the query as they are, and have to be plain column
        // and table names.
        const auto connection = usg::AppUsageDatabase().NewConnection(true);
        const auto query = connection->MakeQuery("select " + column + " from " + table);
        return query->GotoNextRow() ? query->GetNarrowString(column) : std::string();
    }

    // Members are destroyed in reverse order and after the destructor's body, so the server goes
    // before the volumes and both outlive finish().
    MadeUpVolumes_t mVolumes;
    UpdateServer_t mServer{cHost};
    app::FirmwalderWindowController* mController = nullptr;
};

// Offers 4.50 for the part number of both the made-up volume (4.20) and the unit of cModelX (420).
const std::string cNewer = R"("006-B0412-00": [{"version": "4.50", "file": "unit.rgn"}])";
// The system software is the one installed, 4.20, so the upper pane reports no update and the
// check goes on to the additional software, where the voice goes from 2.5 to 2.10.
const std::string cOnlyAVoice = R"("006-B0412-00": [{"version": "4.20", "file": "unit.rgn"}],
                                   "006-D1111-00": [{"version": "2.10", "file": "unit.rgn"}])";
// A script for the emulated unit: 412 makes it the product 006-B0412-00 and 420 is its version
// 4.20. It ends with a line break, since tests append further rules directly to it.
const std::string cModelX =
    "on 20.254\n send 20.255 u16:412 u16:420 \"Model X Software Version 4.20\"\n"
    " send 20.253 list:L001,A010,A100,D110\n";

// Looks for the text anywhere in the transcript, so "> 20.75" matches whatever data follows it.
// Used in WaitUntil() to act at a certain moment of a transfer.
bool HasSeen(const EmulatedUnit_t& unit, const char* line) {
    return unit.Transcript().find(line) != std::string::npos;
}

TEST_F(Window, BringsSystemSoftwareOntoAVolume) {
    const std::string root = MountDevice();
    Offer(cNewer);
    app::MainWindow& window = Open();
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
    EXPECT_EQ(500, window.centralWidget()->height());
    // An icon made from a file that is missing need not be null itself, so the test asks for a
    // picture from it.
    EXPECT_FALSE(window.windowIcon().pixmap(32).isNull());
    EXPECT_EQ("Version 4.50 is available. Version 4.20 is installed.",
              Find<QLabel>("offeredVersion")->text().toStdString());
    PressAndAgree("performSystemSoftwareUpdate");
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareUsbMassStorageInstallSuccess));
    // unit.rgn is a header and a region around "new"; on the volume is just what the region holds.
    EXPECT_EQ("new", Content(root + "/Brelko/Update.RGN"));
    EXPECT_EQ(360, window.centralWidget()->height());
    EXPECT_THAT(Heard(window), StartsWith("The update is on your device.\nEject the device"));
}

TEST_F(Window, InstallsNothingThatIsNotWhatTheServerPromised) {
    const std::string root = MountDevice();
    // An MD5 sum has 32 hexadecimal digits, so "0123" can't match any file. The download itself
    // arrives whole, and yet it counts as a failure of the server and nothing reaches the volume.
    Offer(R"("006-B0412-00": [{"version": "4.50", "file": "unit.rgn", "md5": "0123"}])");
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    EXPECT_EQ("Error communicating with Brelko server", Message());
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareDownloadFailed));
    EXPECT_EQ("(missing)", Content(root + "/Brelko/Update.RGN"));
}

TEST_F(Window, BlamesTheServerForADownloadOnlyWhenItIsToBlame) {
    MountDevice();
    Offer(cNewer, R"({"/files/unit.rgn": {"cut": 5}})");
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    EXPECT_EQ("Error communicating with Brelko server", Message());
    ASSERT_TRUE(WaitUntil([] { return TextOf("downloadHint") != "(none)"; }));
    EXPECT_THAT(TextOf("downloadHint"), HasSubstr("Is this computer online?"));

    constexpr std::size_t cRoom = 1 << 20;
    Offer(cNewer);
    // Replaces the small file that Offer() has just added, so it has to come after it. The file
    // has 2 MiB and the disk room for 1 MiB, so the server does its part and the writing fails
    // halfway.
    mServer.AddFile("unit.rgn", std::string(2 * cRoom, 'a'));
    const FullDisk_t disk(cRoom);
    PressAndAgree("retryPerformSystemSoftwareUpdate");
    // The failure page of the first attempt is still on top when the retry begins. Without this
    // step the next wait would end at once on that old page.
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareDownloading));
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareDownloadFailed));
    EXPECT_THAT(TextOf("downloadHint"), HasSubstr("Is its disk full?"));
    EXPECT_EQ("(none)", TextOf("mainText"));
}

TEST_F(Window, SaysThatItWaitsWhenADownloadStalls) {
    MountDevice();
    Offer(cNewer, R"({"/files/unit.rgn": {"stall": 5}})");
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    EXPECT_TRUE(WaitUntil([] { return TextOf("phase") == "Waiting for the server…"; }));
    // The label is there but empty: a share of the file says nothing while no bytes come.
    EXPECT_EQ("", TextOf("completion"));
    Press("cancelSystemSoftwareDownload");
}

TEST_F(Window, OneRowStaysSelectedAndTheKeyboardLeadsOn) {
    MountDevice();
    Offer(cOnlyAVoice);
    app::MainWindow& window = Open();
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesAvailable));
    auto* const updates = Find<QAbstractItemView>("additionalUpdatesController");
    for (auto* view : {updates, Find<QAbstractItemView>("devicesNSArrayController")}) {
        // In an ordinary item view a click below the last row, or a click with Ctrl on the
        // selected one, would take the selection away. The assertion makes sure that the point, 9
        // pixels below the row, really hits no item.
        const QRect row = view->visualRect(view->currentIndex());
        const QPoint below = row.bottomLeft() + QPoint(9, 9);
        ASSERT_FALSE(view->indexAt(below).isValid());
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, below);
        EXPECT_TRUE(view->selectionModel()->isSelected(view->currentIndex()));
        QTest::mouseClick(view->viewport(), Qt::LeftButton, Qt::ControlModifier, row.center());
        EXPECT_TRUE(view->selectionModel()->isSelected(view->currentIndex()));
    }
    // A Qt table uses Tab to go from cell to cell unless told otherwise, which would hold the
    // keyboard user in the list. Here Tab has to lead out to the next widget.
    updates->setFocus();
    QTest::keyClick(updates, Qt::Key_Tab);
    EXPECT_EQ(Find<>("additionalSoftwareUpdateChangeHistory"), window.focusWidget());
    Press("reinstallSystemSoftware");
    EXPECT_EQ(Find<>("performSystemSoftwareUpdate"), window.focusWidget());

    auto* const devices = Find<QListWidget>("devicesNSArrayController");
    // A Qt item view without a current item may take its first one when it gets the focus. Here
    // that would select a device and start a check that nobody asked for, so the row must stay at
    // -1.
    devices->setCurrentRow(-1);
    window.activateWindow();
    devices->setFocus();
    ASSERT_TRUE(WaitUntil([=] { return devices->hasFocus(); }));
    EXPECT_EQ(-1, devices->currentRow());
}

TEST_F(Window, ACancelFreesTheWindowAndInstallsNothing) {
    const std::string root = MountDevice();
    Offer(cNewer, R"({"/files/unit.rgn": {"stall": 5}})");
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    Press("cancelSystemSoftwareDownload");
    // Asked without waiting, because a cancel has to free the window at once, even though the
    // stalled operation on the worker may take longer to end.
    EXPECT_TRUE(Find<QPushButton>("mButtonScanForDevices")->isEnabled());
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
    EXPECT_EQ("(missing)", Content(root + "/Brelko/Update.RGN"));
}

TEST_F(Window, ADownloadLeavesNothingWhenTheWindowIsClosed) {
    MountDevice();
    Offer(cNewer, R"({"/files/unit.rgn": {"stall": 5}})");
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    // An unfinished download lies beside its final path with the extension .new. The check makes a
    // fresh directory_iterator at each call, as one that has been walked through can't be used
    // again.
    const std::filesystem::path folder =
        std::filesystem::path(plat::ReadableUtf8(upd::LocalFirmwareUpdatePath())).parent_path();
    const auto hasPiece = [&] {
        return std::ranges::any_of(
            std::filesystem::directory_iterator(folder),
            [](const auto& entry) { return entry.path().extension() == ".new"; });
    };
    // The piece must have been there before finish(), or its absence afterwards would prove
    // nothing. The last check does not wait: the file has to be gone when finish() returns.
    ASSERT_TRUE(WaitUntil(hasPiece));
    mController->finish();
    EXPECT_FALSE(hasPiece());
}

TEST_F(Window, InstallsTheAdditionalSoftwareThatTheUserChose) {
    const std::string root = MountDevice();
    Offer(R"("006-B0412-00": [{"version": "4.20", "file": "unit.rgn"}],
             "006-D1111-00": [{"version": "2.10", "file": "unit.rgn", "region": 0,
                               "description": "Voice"}])");
    app::MainWindow& window = Open();
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesAvailable));
    EXPECT_EQ(app::kStageSystemSoftwareFoundSameVersion, Page(cSystem));
    EXPECT_EQ(580, window.centralWidget()->height());
    PressAndAgree("updateAdditionalSoftware");
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareInstallResults));
    EXPECT_EQ("Success",
              Find<QTableWidget>("additionalUpdatesStatusTable")->item(0, 1)->text().toStdString());
    EXPECT_EQ("new", Content(root + "/Brelko/V.RGN"));
    // The downloaded files are removed once they are on the device.
    EXPECT_TRUE(std::filesystem::is_empty(plat::ReadableUtf8(upd::LocalFirmwareFolder())));
    // The server's offer has not changed, so the voice is no longer offered because the volume now
    // counts as having it.
    Press("confirmAdditionalSoftwareResults");
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesNotFound));
}

// The cancelled reinstallation is followed by a new look for additional software. With one cancel
// flag for both, that check would end as soon as it began; this shows that it runs to its result.
TEST_F(Window, ACancelledReinstallationDoesNotCancelWhatFollows) {
    MountDevice();
    Offer(R"("006-B0412-00": [{"version": "4.20", "file": "unit.rgn"}],
             "006-D1111-00": [{"version": "2.10", "file": "unit.rgn", "region": 0}])",
          R"({"/files/unit.rgn": {"stall": 5}})");
    Open();
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesAvailable));
    Press("reinstallSystemSoftware");
    PressAndAgree("performSystemSoftwareUpdate");
    Press("cancelSystemSoftwareDownload");
    EXPECT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesAvailable));
}

TEST_F(Window, ACancelledCheckFreesTheWindowAndCanBeMadeAgain) {
    MountDevice();
    const std::string same = R"("006-B0412-00": [{"version": "4.20", "file": "unit.rgn"}])";
    Offer(same);
    Open();
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesNotFound));
    // The same offer with a slow answer, so that the cancel comes while the check is still waiting
    // for it. The second check is slow as well, but is left to end.
    Offer(same, R"({"/support/FWSoftwareUpdate.jsp": {"delay": 2}})");
    Press("retryAdditionalSoftwareCheck");
    Press("cancelAdditionalSoftwareCheck");
    EXPECT_TRUE(Find<QPushButton>("mButtonScanForDevices")->isEnabled());
    EXPECT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesCheckNow));
    Press("retryAdditionalSoftwareCheck");
    EXPECT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesNotFound));
}

TEST_F(Window, SaysWhatItKnowsWhileItLooksForMore) {
    MountDevice();
    // The delay holds the second question long enough to see the window between the two checks,
    // when the system software is known to be current and the rest is still open.
    Offer(cOnlyAVoice, R"({"/support/FWSoftwareUpdate.jsp": {"delay": 2}})");
    const app::MainWindow& window = Open();
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareCheckingForUpdate));
    EXPECT_EQ("Your device is up to date.\n", Heard(window));
}

TEST_F(Window, IsAsHighAsItsPagesNeed) {
    Open();
    EXPECT_EQ("No devices were found.", Message());
    app::MainWindow& window = mController->window();
    // The two views and 80 pixels around them make up the height: 140 + 140 + 80 = 360, 280 + 140
    // + 80 = 500, 140 + 360 + 80 = 580. The last case goes from a high page back to a low one, so
    // shrinking is tested too.
    const struct {
        int state, height, systemView, additionsView;
    } cases[] = {{4, 360, 140, 140},  {10, 500, 280, 140}, {7, 500, 280, 140},
                 {20, 580, 140, 360}, {26, 580, 140, 360}, {8, 360, 140, 140}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.state);
        window.setState(static_cast<app::State_t>(c.state));
        EXPECT_TRUE(WaitUntil([&] {
            return window.centralWidget()->height() == c.height &&
                   Find<>("systemView")->height() == c.systemView &&
                   Find<>("additionsView")->height() == c.additionsView;
        }));
    }
    // Cancelled and DeviceGone are neighbours, so one step back and one step forward lead to the
    // same state again.
    window.setState(app::State_t::DeviceGone);
    window.previousStateClicked();
    EXPECT_EQ(app::State_t::Cancelled, window.state());
    window.nextStateClicked();
    EXPECT_EQ(app::State_t::DeviceGone, window.state());
}

TEST_F(Window, TellsWhenNothingIsKnownOrNobodyAnswers) {
    MountDevice();
    Offer("");
    Open();
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareBlankView));
    EXPECT_EQ("No updates are available for your product.",
              Find<QLabel>("systemSoftwareUpdateBlankViewText")->text().toStdString());

    // No offer at all, as above, is a valid answer and brings no message. An answer that can't be
    // read as an offer is the server's failure and does.
    Offer(cNewer, R"({"/support/FWSoftwareUpdate.jsp": {"answer": "<html>Sorry"}})");
    Press("mButtonScanForDevices");
    EXPECT_EQ("Error communicating with Brelko server", Message());
    EXPECT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareCheckFailed));
}

TEST_F(Window, TellsWhenTheDeviceIsGone) {
    const std::string root = MountDevice();
    Offer(cNewer);
    Open();
    Press("performSystemSoftwareUpdate");
    // The volume has to vanish between the licence and the agreement, so the test stops here
    // instead of using PressAndAgree(). The controller must then look for the device again before
    // it installs.
    ASSERT_TRUE(WaitUntil([] { return Find<>("mAgreeButton") != nullptr; }));
    mVolumes.UnmountAll();
    Press("mAgreeButton");
    EXPECT_EQ("There was an error communicating with your Brelko device", Message());
    EXPECT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareNoDeviceSelected));
    EXPECT_EQ("(missing)", Content(root + "/Brelko/Update.RGN"));
}

TEST_F(Window, SearchesAgainWhenThereIsNoDevice) {
    Open();
    EXPECT_EQ("No devices were found.", Message());
    MountDevice();
    Offer(cNewer);
    Press("mButtonScanForDevices");
    EXPECT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
}

TEST_F(Window, BringsSystemSoftwareOntoAUnit) {
    EmulatedUnit_t unit(cModelX + "on 20.45 times 1\n wait 200\n vanish\n wait 1500\n return");
    // Assertions inside the function given to Run() leave that function only, which is why the
    // checks that matter stand within it.
    unit.Run([&] {
        Offer(cNewer);
        Open();
        PressAndAgree("performSystemSoftwareUpdate");
        ASSERT_TRUE(WaitUntil([&] { return HasSeen(unit, "unplugged"); }));
        EXPECT_TRUE(mController->isUpdatingDevice());
        // Two closes in quick succession are both refused while the unit restarts, and the text
        // stays the same. This differs from a unit that has fallen silent, where a second close
        // gives up.
        for (int i = 0; i < 2; ++i) {
            EXPECT_FALSE(mController->window().close());
            EXPECT_THAT(TextOf("installationNote"), HasSubstr("can’t be closed"));
        }
        ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundSameVersion));
        EXPECT_EQ("Version 4.50 is installed.",
                  Find<QLabel>("installedVersion")->text().toStdString());
        // 0e00 is 14 with the low byte first, the region that Offer() puts into unit.rgn. It comes
        // after the data and ends the transfer.
        EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.36 000000006e6577\n> 20.45 0e00"));
    });
}

// It comes back half a minute later than most, with its new version.
TEST_F(Window, AUnitThatRestartsSlowlyHasAllOfItsSoftware) {
    const std::string updated = testing::TempDir() + "updated";
    // The stream is a temporary, so the file is complete and closed at the end of this statement,
    // before the emulated unit reads it. 450 is the version 4.50 that the unit reports after its
    // restart.
    std::ofstream(updated) << "on 20.254\n send 20.255 u16:412 u16:450 \"Model X\"\n"
                              " send 20.253 list:L001,A010,A100,D110\n";
    EmulatedUnit_t unit(cModelX + "on 20.45\n vanish\n wait 33000\n become " + updated +
                        "\n return");
    unit.Run([&] {
        Offer(cNewer);
        app::MainWindow& window = Open();
        PressAndAgree("performSystemSoftwareUpdate");
        const auto isWaitOver = [] {
            return Page(cSystem) == app::kStageSystemSoftwareNoDeviceSelected;
        };
        // The unit stays away for 33 seconds, and the window's own wait may last longer than one
        // WaitUntil() allows, so a second one follows if the first runs out.
        ASSERT_TRUE(WaitUntil(isWaitOver) || WaitUntil(isWaitOver));
        EXPECT_THAT(Heard(window),
                    StartsWith("All of the software was sent, and the device has not "
                               "come back yet.\nIt may still be installing"));
        EXPECT_EQ("(none)", TextOf("mainText"));
        // A search before the unit is back would find nothing, so the test looks for it on the bus
        // first.
        ASSERT_TRUE(WaitUntil([] { return iou::FindFirstBrelkoDevice().has_value(); }));
        Press("mButtonScanForDevices");
        ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundSameVersion));
    });
}

TEST_F(Window, ASecondCloseGivesUpASilentUnit) {
    // A rule without an action makes the unit take 20.75 and say nothing, so the controller waits
    // for an answer that doesn't come.
    EmulatedUnit_t unit(cModelX + "on 20.75");
    unit.Run([&] {
        Offer(cNewer);
        app::MainWindow& window = Open();
        PressAndAgree("performSystemSoftwareUpdate");
        ASSERT_TRUE(WaitUntil([&] { return HasSeen(unit, "> 20.75"); }));
        EXPECT_FALSE(window.close());
        EXPECT_THAT(TextOf("installationNote"), HasSubstr("Close the window again"));
        std::this_thread::sleep_for(std::chrono::milliseconds(300));  // longer than a double click
        // This close is refused too, but it ends the waiting. The window can be closed once the
        // failure is shown. The transcript has 20.45 right after 20.75, so the region is closed
        // even though no data was sent.
        EXPECT_FALSE(window.close());
        ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareInstallFailed));
        EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.75 0e00\n> 20.45 0e00"));
        EXPECT_TRUE(window.close());
    });
}

TEST_F(Window, AWholeFileOfAdditionalSoftwareDoesNotReplaceTheFirmware) {
    EmulatedUnit_t unit(
        "on 20.10 u16:151\n send 20.247 0700 u16:100 u32:0 \"006-D1111-00\" \"006-D1111-00\" "
        "\"Voice\" 0800 u16:100 u32:0 \"006-D2222-00\" \"006-D2222-00\" \"Signs\" "
        "0400 u16:100 u32:0 \"006-D3333-00\" \"006-D3333-00\" \"Sounds\"\n");
    unit.Run([&] {
        mServer.AddFile("signs.bin", "signs");
        mServer.AddFile("voice.bin", "voice");
        // The voice names no region, so it goes as a whole to region 7, which the unit's own list
        // gives for that part number. The signs name region 14, which is where unit.rgn has the
        // system software, and must be refused.
        Offer(R"("006-B2413-00": [{"version": "3.05", "file": "unit.rgn"}],
                 "006-D1111-00": [{"version": "2.10", "file": "voice.bin"}],
                 "006-D2222-00": [{"version": "2.10", "file": "signs.bin", "region": 14}],
                 "006-D3333-00": [{"version": "2.10", "file": "signs.bin"}])");
        Open();
        PressAndAgree("updateAdditionalSoftware");
        ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareInstallResults));
        EXPECT_EQ((std::vector<std::string>{"Success", "Failed", "Failed"}), Results());
        EXPECT_THAT(Heard(mController->window()),
                    HasSubstr("software: Success\nSystem software: Failed"));
        const std::string transcript = unit.Transcript();
        EXPECT_THAT(transcript, HasSubstr("> 20.36 00000000766f696365\n> 20.45 0700"));
        // The first and the last 20.75 are the same one, so a single transfer was begun: the two
        // failed updates were turned down before anything was sent.
        EXPECT_EQ(transcript.find("> 20.75"), transcript.rfind("> 20.75"));
    });
}

TEST_F(Window, TellsWhatAUnitWithHalfOfItsSoftwareNeeds) {
    // The unit refuses the first transfer and lets later ones through, so the retry in the same
    // window can succeed.
    EmulatedUnit_t unit(cModelX + "on 20.75 times 1\n send 20.74 u16:3");
    unit.Run([&] {
        Offer(cNewer);
        Open();
        PressAndAgree("performSystemSoftwareUpdate");
        ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareInstallFailed));
        EXPECT_THAT(TextOf("installationHint"), HasSubstr("keep it connected and try again"));
        EXPECT_THAT(Heard(mController->window()),
                    StartsWith("Try Again\nThe software couldn’t be installed.\nThe device may"));
        PressAndAgree("retryPerformSystemSoftwareUpdate");
        ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundSameVersion));
    });
}

// Nor is another one offered in its place.
TEST_F(Window, TellsThatTheUnitOfTheCommandLineIsNotThere) {
    MountDevice();
    Offer(cNewer);
    // The made-up volume has unit ID 77, so 999 matches nothing. The volume is still listed and
    // can be chosen by hand, but is not selected in place of the unit asked for.
    Open(999);
    EXPECT_EQ("The device with unit ID 999 is not connected.", Message());
    EXPECT_EQ(app::kStageSystemSoftwareNoDeviceSelected, Page(cSystem));
    Find<QListWidget>("devicesNSArrayController")->setCurrentRow(0);
    EXPECT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
}

TEST_F(Window, AnUpdateThatWaitsOnTheVolumeIsNotOfferedAgain) {
    MountDevice();
    Offer(cNewer);
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareUsbMassStorageInstallSuccess));
    Press("mButtonScanForDevices");
    // The success page is on top before the search as well, so the test waits for the list to be
    // emptied first. The page that comes next is the result of the new check, which finds the
    // update waiting on the volume.
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareNoDeviceSelected));
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareUsbMassStorageInstallSuccess));
    EXPECT_THAT(TextOf("nextStep"), HasSubstr("Eject the device"));
    Press("reinstallSystemSoftware");
    // The volume still reports 4.20, since the update is carried out by the device after it is
    // ejected.
    EXPECT_EQ("Version 4.50 is available. Version 4.20 is installed.", TextOf("offeredVersion"));
    ExpectToLeaveTheList();
}

TEST_F(Window, AnUpdatedVolumeThatWasEjectedLeavesTheList) {
    // With a disk service that knows a drive, the user is told to disconnect the device, where
    // without one the advice is to eject it.
    const MadeUpDiskService_t service(MadeUpDiskService_t::Drives_t{{"/dev/made_up1", "/gps"}});
    MountDevice();
    Offer(cNewer);
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareUsbMassStorageInstallSuccess));
    EXPECT_THAT(TextOf("nextStep"), HasSubstr("Disconnect the device"));
    ExpectToLeaveTheList();
}

TEST_F(Window, ACancelDuringATransferIsShownAndWaitsForItsEnd) {
    EmulatedUnit_t unit(
        "on 20.10 u16:151\n send 20.247 0700 u16:100 u32:0 \"006-D1111-00\" \"006-D1111-00\" "
        "\"Voice\" 0800 u16:100 u32:0 \"006-D2222-00\" \"006-D2222-00\" \"Signs\"\n"
        "on 20.75\n wait 2000\n send 20.74 u16:0");
    // The two seconds before the unit answers 20.75 leave time to press Cancel in the middle of a
    // transfer.
    unit.Run([&] {
        Offer(R"("006-B2413-00": [{"version": "3.05", "file": "unit.rgn"}],
                 "006-D1111-00": [{"version": "2.10", "file": "unit.rgn"}],
                 "006-D2222-00": [{"version": "2.10", "file": "unit.rgn"}])");
        Open();
        ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareUpdatesAvailable));
        EXPECT_EQ("2.10", Find<QTableWidget>("additionalUpdatesController")->item(0, 1)->text());
        PressAndAgree("updateAdditionalSoftware");
        ASSERT_TRUE(WaitUntil([&] { return HasSeen(unit, "> 20.75"); }));
        Press("cancelAdditionalSoftwareDownload");
        // A transfer that has begun is not broken off, so the window shows the wish and stays
        // locked until it ends. The voice is therefore finished with "Success", and the signs,
        // which had not begun, are "Not installed".
        EXPECT_FALSE(Find<QPushButton>("cancelAdditionalSoftwareDownload")->isEnabled());
        EXPECT_EQ("Cancelling…",
                  Find<QPushButton>("cancelAdditionalSoftwareDownload")->text().toStdString());
        EXPECT_EQ("Keep the device connected and turned on.", TextOf("installationNote"));
        EXPECT_FALSE(Find<QPushButton>("mButtonScanForDevices")->isEnabled());
        ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareInstallResults));
        EXPECT_EQ((std::vector<std::string>{"Success", "Not installed"}), Results());
    });
}

TEST_F(Window, ADownloadShowsItselfBeforeItsFirstBytes) {
    MountDevice();
    // The delay is far longer than the test, so no byte arrives while the page is judged. The
    // fixture's finish() gives the download up and does not wait for it.
    Offer(cNewer, R"({"/files/unit.rgn": {"delay": 60}})");
    const app::MainWindow& window = Open();
    PressAndAgree("performSystemSoftwareUpdate");
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareDownloading));
    EXPECT_EQ("Getting ready…", TextOf("phase"));
    EXPECT_EQ("0 percent complete", TextOf("completion"));
    EXPECT_EQ("Cancel\nGetting ready…", Heard(window));
}

TEST_F(Window, EjectsAVolumeThatHasAllItsAdditionalSoftware) {
    MadeUpDiskService_t service(MadeUpDiskService_t::Drives_t{{"/dev/made_up1", "/device"}});
    // Lets the made-up volume disappear when the service is told to unmount it, as a real one
    // would. The order matters: the volume is unmounted before the drive is ejected.
    service.onUnmount = [this] { mVolumes.UnmountAll(); };
    MountDevice();
    Offer(cOnlyAVoice);
    Open();
    PressAndAgree("updateAdditionalSoftware");
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareInstallResults));
    EXPECT_THAT(service.done, testing::ElementsAre("Unmount /dev/made_up1", "Eject /device"));
    EXPECT_THAT(TextOf("nextStep"), StartsWith("Disconnect the device"));
}

TEST_F(Window, AVolumeThatWasEjectedAsToldIsNoError) {
    MountDevice();
    Offer(cOnlyAVoice);
    Open();
    PressAndAgree("updateAdditionalSoftware");
    ASSERT_TRUE(WaitForPage(cAdditional, app::kStageAdditionalSoftwareInstallResults));
    // Here the user has followed the advice to eject, so the missing volume is dropped from the
    // list without a message. Before an installation the same absence is an error.
    mVolumes.UnmountAll();
    Press("confirmAdditionalSoftwareResults");
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareNoDeviceSelected));
    EXPECT_EQ("(none)", TextOf("mainText"));
    EXPECT_EQ(0, Find<QListWidget>("devicesNSArrayController")->count());
}

TEST_F(Window, SaysWhenItGoesBackAndWhenTheLastUpdateBrokeOff) {
    MountDevice();
    Offer(R"("006-B0412-00": [{"version": "4.10", "file": "unit.rgn"}])");
    Open();
    Press("reinstallSystemSoftware");
    EXPECT_THAT(TextOf("offeredVersion"), HasSubstr("goes back to the older version"));

    // The mark belongs to unit 77, the volume of this test. With it the window shows the offer by
    // itself, although 4.10 is older than the installed 4.20.
    upd::SetUnfinishedUpdate(77, true);
    Press("mButtonScanForDevices");
    EXPECT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
    EXPECT_THAT(TextOf("offeredVersion"), HasSubstr("The last update did not finish."));
    // The mark is stored outside the window and other tests use the same unit ID, so it has to be
    // taken back.
    upd::SetUnfinishedUpdate(77, false);
}

TEST_F(Window, ADeviceWithoutAPartNumberFailsAloneAndTheListKeepsTheFocus) {
    const std::string description = "/Brelko/BrelkoDevice.xml";
    std::string text = Content(MountDevice() + description);
    // The part number has 12 characters; its element stays, but is empty. The text goes onto a
    // second volume, while the first one keeps its own.
    text.erase(text.find("006-B0412-00"), 12);
    const std::string nameless = mVolumes.Mount("NAMELESS", "usb1/1-3/1-3:1.0");
    std::filesystem::create_directories(nameless + "/Brelko");
    std::ofstream(nameless + description) << text;
    Offer(cNewer);
    app::MainWindow& window = Open();
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));

    auto* const list = Find<QListWidget>("devicesNSArrayController");
    list->setFocus();
    ASSERT_TRUE(WaitUntil([=] { return list->hasFocus(); }));
    // The failure belongs to this one device: the list keeps the focus behind the message, so the
    // arrow keys still lead to the other one, which can be checked as usual.
    list->setCurrentRow(1);
    EXPECT_EQ("The device doesn’t tell which product it is.", Message());
    EXPECT_EQ(list, window.focusWidget());
    window.activateWindow();
    ASSERT_TRUE(WaitUntil([=] { return list->hasFocus(); }));
    list->setCurrentRow(0);
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
    EXPECT_EQ(list, window.focusWidget());
}

TEST_F(Window, ANameWithoutEndLeavesRoomForOtherDevices) {
    const std::string path = MountDevice() + "/Brelko/BrelkoDevice.xml";
    std::string text = Content(path);
    // "</Id>" has 5 characters, so the name is inserted right behind it. Its 200000 letters have
    // no place to break, and the row still has to be lower than the list.
    text.insert(text.find("</Id>") + 5,
                "<DisplayName>" + std::string(200000, 'W') + "</DisplayName>");
    std::ofstream(path) << text;
    Offer(cNewer);
    Open();
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
    const auto* const list = Find<QListWidget>("devicesNSArrayController");
    EXPECT_LT(list->visualItemRect(list->item(0)).height(), list->height());
}

TEST_F(Window, SelectsTheUnitThatTheCommandLineNames) {
    EmulatedUnit_t unit;  // which would come first
    unit.Run([&] {
        MountDevice();
        Offer(cNewer);
        Open(77);
        // The offer covers 006-B0412-00, the volume's part number, so this page shows that the
        // volume was selected although the unit would come first.
        ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
        EXPECT_EQ(2, Find<QListWidget>("devicesNSArrayController")->count());
    });
}

TEST_F(Window, NamesAMissingPermission) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        unit.Forbid();
        Open();
        ASSERT_TRUE(WaitUntil([] { return Find<>("informativeText") != nullptr; }));
        EXPECT_THAT(TextOf("informativeText"), HasSubstr("70-brelko.rules"));
    });
}

TEST_F(Window, NamesAnotherProgramThatHasTheUnit) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        plat::usb::Device otherProgram;
        // Open() and Claim() return something that is true on failure, so false means that the
        // unit is now held here and the window can't have it.
        ASSERT_FALSE(otherProgram.Open(*iou::FindFirstBrelkoDevice()));
        ASSERT_FALSE(otherProgram.Claim());
        Open();
        ASSERT_TRUE(WaitUntil([] { return Find<>("informativeText") != nullptr; }));
        EXPECT_THAT(TextOf("informativeText"), HasSubstr("another program is using it"));
        // Gives the unit free, so that the next try from the message can succeed.
        otherProgram.Close();
        Press("tryAgain");
        ASSERT_TRUE(
            WaitUntil([] { return Find<QListWidget>("devicesNSArrayController")->count(); }));
    });
}

TEST_F(Window, NamesTheClockWhenACertificateIsRefused) {
    MountDevice();
    Offer(cNewer);
    Open();
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareFoundNewUpdate));
    // Taken away after the first check has passed, so the refusal hits the steps that follow.
    // Without this variable OpenSSL uses its default certificates, which do not vouch for the
    // test's server.
    unsetenv("SSL_CERT_FILE");
    PressAndAgree("performSystemSoftwareUpdate");
    ASSERT_TRUE(WaitUntil([] { return Find<>("informativeText") != nullptr; }));
    EXPECT_THAT(TextOf("informativeText"), HasSubstr("By this computer’s clock it is"));
}

TEST_F(Window, UsageRecordsHoldNeitherFolderNorUnitIdNorTheOwnersName) {
    const std::string path = MountDevice() + "/Brelko/BrelkoDevice.xml";
    std::string text = Content(path);
    text.insert(text.find("<MassStorageMode>"), "<DisplayName>Mary, 5 Mill Lane</DisplayName>");
    std::ofstream(path) << text;
    Offer("");
    Open();
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareBlankView));
    // The owner's name is shown in the list, which proves that it was read. The record below is
    // compared as a whole, so neither the name nor the folder nor unit ID 77 can be in it.
    EXPECT_THAT(Find<QListWidget>("devicesNSArrayController")->item(0)->text().toStdString(),
                HasSubstr("Mary"));
    ASSERT_TRUE(WaitUntil([] { return !StoredUsage("event_info", "usage_history").empty(); }));
    EXPECT_EQ("Model X|006-B0412-00|4.20|LSUF", StoredUsage("event_info", "usage_history"));
    EXPECT_EQ("Model X", StoredUsage("device_model", "devices_info"));
}

TEST_F(Window, NothingWaitsForTheUsageStatistics) {
    // Static, as the collector may still ask for permission after the test's own variables are
    // gone. The promise comes first because the object below takes its future.
    static std::promise<bool> answer;
    static struct : usg::AnalyticsPermissionIntf_t {
        bool AllowAppAnalytics() override { return mAnswer.get(); }
        // A shared future can be asked again and again, while get() on a plain one works once. It
        // blocks until the test sets the answer.
        const std::shared_future<bool> mAnswer = answer.get_future().share();
    } server;
    usg::AnalyticsCollector().SetPermission(server);
    MountDevice();
    Offer(cNewer);
    Open();
    PressAndAgree("performSystemSoftwareUpdate");
    ASSERT_TRUE(WaitForPage(cSystem, app::kStageSystemSoftwareUsbMassStorageInstallSuccess));
    // The order is the point of the test: the installation and the end of the run are both over
    // before the permission is given. The record is written afterwards, so it was kept until then.
    app::EndRun();
    answer.set_value(true);
    EXPECT_TRUE(WaitUntil([] { return !StoredUsage("event_name", "usage_history").empty(); }));
    EXPECT_EQ("fw_sys_update_success", StoredUsage("event_name", "usage_history"));
}

}  // namespace
