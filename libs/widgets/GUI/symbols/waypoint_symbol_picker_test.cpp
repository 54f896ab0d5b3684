/*
 * Drives the picker as a user would, with clicks and keys on a real window, and records the
 * listener's calls as letters: 's' for selected, 'c' for cancelled. The fixture is itself the
 * listener and writes pictures into the folder for custom symbols. The expected cells rest on 266
 * built-in pictures in cells 0 to 265; custom ones follow, and a file named N stands for symbol
 * 500 + N.
 */
#include "GUI/symbols/waypoint_symbol_picker.h"

#include <QPushButton>
#include <QTableWidget>
#include <thread>

#include "GDI/exception.h"
#include "UDB/symbols/image_broadcaster.h"
#include "WIN/desktop.h"
#include "base/except.h"
#include "plat/fs.h"
#include "plat/utf8.h"
#include "support/control_test.h"

namespace {

using udb::Symbol_t;

// What is told to the user, in place of a box that waits.
class SilentDesktop_t : public win::Desktop_t {
public:
    std::size_t Ask(const win::Question_t& question) override {
        told.push_back(question);
        return 0;
    }
    std::vector<win::Question_t> told;
};

class SymbolPicker : public ControlTest, public gui::UDBSymbolPickerListener_t {
protected:
    SymbolPicker() {
        plat::fs::CreateFolders(mFolder);
        mParent.resize(600, 500);
        Show(mParent);
    }

    void waypointSymbolSelected() override { mMessages += 's'; }
    void waypointSymbolCancelled() override { mMessages += 'c'; }

    void PutPicture(const std::string& name) const {
        // Writes PNG data whatever the name's ending, so "3.jpg" holds a PNG too.
        ASSERT_TRUE(Filled(8, 8, Qt::red).save(QString::fromStdString(mFolder + name), "PNG"));
    }
    static QTableWidget& Matrix(const QWidget& picker) {
        return *picker.findChild<QTableWidget*>();
    }
    static void ClickCell(QWidget& picker, int cell) {
        QTableWidget& matrix = Matrix(picker);
        QTableWidgetItem* item =
            matrix.item(cell / matrix.columnCount(), cell % matrix.columnCount());
        // The rectangle below is relative to the viewport, so a cell out of view has to be
        // scrolled in before it can be clicked.
        matrix.scrollToItem(item);
        Click(*matrix.viewport(), matrix.visualItemRect(item).center());
    }

    const std::string mFolder = plat::ReadableUtf8(udb::WaypointImages_t::CustomSymbolPath());
    QWidget mParent;
    std::string mMessages;
};

TEST_F(SymbolPicker, AClickChoosesASymbolAndCancellingKeepsIt) {
    PutPicture("12.png");
    PutPicture("3.jpg");
    gui::UDBWaypointSymbolPicker picker(*this, &mParent);
    picker.showWindow();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&picker));
    EXPECT_EQ("Flag, Blue", Matrix(picker).currentItem()->toolTip());
    EXPECT_EQ("Flag, Blue", Matrix(picker).currentItem()->data(Qt::AccessibleTextRole).toString());
    EXPECT_EQ(16 * 28, Matrix(picker).viewport()->width());
    // The custom symbols are 503 in cell 266 and 512 in cell 267, sorted by number and not by when
    // they were written.
    ClickCell(picker, 267);
    EXPECT_EQ(Symbol_t{512}, picker.symbol());
    EXPECT_TRUE(picker.isHidden());

    picker.showWindow();
    EXPECT_EQ(267 % 16, Matrix(picker).currentColumn());
    ClickCell(picker, 268);  // beyond the last
    EXPECT_TRUE(picker.isVisible());
    // Moves the mark only; cancelling afterwards must still leave 512.
    Press(picker, Qt::Key_Left);
    picker.findChild<QPushButton*>()->click();
    EXPECT_EQ(Symbol_t{512}, picker.symbol());
    EXPECT_EQ("sc", mMessages);

    picker.setSymbol(Symbol_t{20});
    picker.showWindow();
    Press(picker, Qt::Key_Right);
    // Return has to reach the grid as an activation and not press the Cancel button.
    Press(picker, Qt::Key_Return);
    EXPECT_EQ(Symbol_t{21}, picker.symbol());
    EXPECT_EQ("scs", mMessages);
}

TEST_F(SymbolPicker, TakesAnyNumberUpToTheLastSymbolAndShowsTheFlagForOthers) {
    for (const int wrong : {-1, 564}) {
        EXPECT_THROW(gui::UDBWaypointSymbolPicker(*this, &mParent, Symbol_t{wrong}),
                     base::except::OutOfRange_t);
    }
    for (const int withoutPicture : {300, 510}) {
        gui::UDBWaypointSymbolPicker picker(*this, &mParent, Symbol_t{withoutPicture});
        picker.showWindow();
        EXPECT_EQ("Flag, Blue", Matrix(picker).currentItem()->toolTip());
        // Only the mark falls back to the flag; the symbol itself is kept.
        EXPECT_EQ(Symbol_t{withoutPicture}, picker.symbol());
    }
}

TEST_F(SymbolPicker, FollowsChangesAndTellsOfUnreadablePictures) {
    // SetDesktop takes ownership, and the reference stays for looking at what was told.
    auto& desktop = *new SilentDesktop_t;
    win::SetDesktop(std::unique_ptr<win::Desktop_t>(&desktop));
    gui::UDBWaypointSymbolPicker picker(*this, &mParent);
    picker.showWindow();
    const auto IsEnabled = [&](int cell) {
        return Matrix(picker).item(cell / 16, cell % 16)->flags() != Qt::NoItemFlags;
    };
    EXPECT_FALSE(IsEnabled(266));
    PutPicture("7.png");
    // Sent from another thread, so the rebuild is queued and happens only once events are
    // processed, which WaitUntil allows for. The calls further down come from the test's own
    // thread and take effect before they return.
    std::jthread([] { udb::ImageBroadcaster().ResetWaypointImageList(); }).join();
    EXPECT_TRUE(WaitUntil([&] { return IsEnabled(266); }));
    Matrix(picker).setCurrentCell(266 / 16, 266 % 16);
    PutPicture("2.png");
    udb::ImageBroadcaster().ResetWaypointImageList();
    // Symbol 502 has taken cell 266 and pushed the marked 507 on to 267.
    EXPECT_EQ(267 % 16, Matrix(picker).currentColumn());  // the same symbol

    plat::fs::WriteFile(mFolder + "8.png", "no picture");
    udb::ImageBroadcaster().ResetWaypointImageList();
    ASSERT_EQ(1u, desktop.told.size());
    EXPECT_NE(std::wstring::npos, desktop.told[0].message.find(L"8.png"));
    // The failed rebuild has left the earlier cells in place, so 507 can still be chosen.
    ClickCell(picker, 267);
    EXPECT_EQ(Symbol_t{507}, picker.symbol());
    // Here the exception reaches the caller, unlike after a notification, where it becomes a
    // message.
    EXPECT_THROW(picker.showWindow(), gdi::InvalidImage_t);
    EXPECT_TRUE(picker.isHidden());
}

}  // namespace
