// What depends on the pointer, or on which window has the keyboard.
#include "support/display_test.h"

#include <QDialog>
#include <QDragEnterEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "GUI/painted/mouse_views.h"
#include "GUI/tables/result_list.h"
#include "GUI/windows/pop_up.h"
#include "GUI/windows/tips.h"
#include "support/lettered_grid.h"

namespace {

// A window with a text field that has the keyboard, from which the tests start. Input sent through
// Act, ClickOn and MovePointerTo takes effect later, by way of the window system, so the tests
// wait with WaitUntil instead of checking at once.
class Display : public DisplayTest {
protected:
    Display() {
        mWindow.setGeometry(50, 50, 400, 300);
        mField = new QLineEdit(&mWindow);
        mField->setGeometry(20, 20, 200, 30);
        Show(mWindow);
        mField->setFocus();
    }

    QWidget mWindow;
    QLineEdit* mField;
};

TEST_F(Display, APopUpClosesWhenTheUserClicksAnotherWindow) {
    gui::GUIPopUpWindowController popUp(new QLineEdit, {500, 100, 200, 100}, {600, 300}, &mWindow,
                                        true);
    popUp.showWindow();
    // Keys go to the active window, so typing before this could reach the field of mWindow.
    ASSERT_TRUE(WaitUntil([&] { return QApplication::activeWindow() == &popUp.window(); }));
    Act("key Tab type a");
    EXPECT_TRUE(WaitUntil(
        [&] { return static_cast<QLineEdit*>(popUp.documentView.get())->text() == "a"; }));
    EXPECT_TRUE(popUp.window().isVisible());

    // A bare spot of the window: its field ends at x = 220 and y = 50.
    ClickOn(mWindow, {300, 200});
    EXPECT_TRUE(WaitUntil([&] { return !popUp.window().isVisible(); }));
    EXPECT_TRUE(WaitUntil([&] { return mWindow.isActiveWindow(); }));
}

TEST_F(Display, ATipFollowsThePointerAndLeavesKeyboardAndClicksAlone) {
    auto& tip = gui::GUIMouseTipWindowController::sharedController();
    MovePointerTo(*mField, {10, 10});
    tip.showTipText("12 km");
    // Moves again once the tip has been asked for, so that following is tested and not just the
    // first placing.
    MovePointerTo(*mField, {60, 10});
    EXPECT_TRUE(WaitUntil(
        [&] { return tip.window().geometry().bottomLeft() == QCursor::pos() + QPoint(24, 19); }));
    Act("click 1 type b");
    EXPECT_TRUE(WaitUntil([&] { return mField->text() == "b"; }));
    // The controller is shared, and its tip could outlast this test.
    tip.cancelTipText();
}

TEST_F(Display, ViewsSeeThePointerComeAndGo) {
    gui::GUIShowOnHoverView hover(&mWindow);
    hover.setGeometry(50, 100, 100, 50);
    QPushButton button("Edit", &hover);
    // A child added to a window that is already visible stays hidden until it is shown.
    hover.show();
    EXPECT_FALSE(button.isVisible());
    MovePointerTo(hover, {40, 20});
    EXPECT_TRUE(WaitUntil([&] { return button.isVisible(); }));
    // 40 past the right edge of the view, which is 100 wide.
    MovePointerTo(hover, {140, 20});
    EXPECT_TRUE(WaitUntil([&] { return !button.isVisible(); }));
}

TEST_F(Display, AResultListTakesKeysAndClicksButNotTheKeyboard) {
    struct Owner_t : gui::GUIResultTableDelegateProtocol {
        bool rowSelected(int row) override {
            rows.push_back(row);
            return false;
        }
        void upPressedOnFirstRow() override {}
        std::vector<int> rows;
    } owner;
    gui::GUIResultTableViewController list(owner);
    list.setValues({3, QTextDocumentFragment::fromPlainText("A result")});
    list.showAtPoint(mField->mapToGlobal(QPoint(0, 30)), mWindow);
    EXPECT_TRUE(WaitUntil([&] { return WindowOf(list.window())->isExposed(); }));
    // The list is up, yet the letter still goes to the field. The arrow keys steer the list after
    // makeTableFirstResponder.
    Act("type c");
    EXPECT_TRUE(WaitUntil([&] { return mField->text() == "c"; }));
    list.makeTableFirstResponder();
    // Two steps down from row 0 reach row 2.
    Act("key Down Down Return");
    EXPECT_TRUE(WaitUntil([&] { return owner.rows == std::vector{2}; }));
    // y = 25 is in the second row, so a 1 joins the 2 from before.
    ClickOn(list.window(), {10, 25});
    EXPECT_TRUE(WaitUntil([&] { return owner.rows == std::vector({2, 1}); }));
    EXPECT_TRUE(mWindow.isActiveWindow());
}

// Lets its items be dragged, and has a menu for them.
struct Source_t : LetteredGrid_t {
    using LetteredGrid_t::LetteredGrid_t;
    // Makes a new menu for each request and gives it away. The action points back to this object,
    // which must outlive the menu.
    std::unique_ptr<QMenu> menuForSelectedIndexes(const gui::IndexSet_t&,
                                                  const QInputEvent&) override {
        auto menu = std::make_unique<QMenu>();
        menu->addAction("Open", [this] { ++opened; });
        return menu;
    }
    std::optional<bool> canSelectIndexes(const gui::IndexSet_t&) override { return true; }
    std::unique_ptr<QMimeData> dragDataForSelectedIndexes(const gui::IndexSet_t& items) override {
        auto data = std::make_unique<QMimeData>();
        // The text tells the receiver how many items came, as in "2 items".
        data->setText(QString::number(items.indexes().size()) + " items");
        return data;
    }
    int opened = 0;
};

TEST_F(Display, TheRightButtonOpensAMenuFromWhichTheUserChooses) {
    Source_t grid(3, "abc");
    Show(grid);
    // The menu waits for the user's choice in an event loop of its own.
    QTimer chooser;
    // Early ticks find no menu, or one not yet on the screen, and do nothing. The timer therefore
    // has to run before the right click.
    chooser.callOnTimeout([&] {
        const QWidget* menu = QApplication::activePopupWidget();
        if (menu != nullptr && WindowOf(*menu)->isExposed()) {
            // Stopped before the click, so that no later tick clicks again.
            chooser.stop();
            ClickOn(*menu, {15, 10});
        }
    });
    chooser.start(50);
    ClickOn(*grid.viewport(), grid.Reveal(1), 3);
    EXPECT_TRUE(WaitUntil([&] { return grid.opened > 0; }));
    // The right click on item 1 has selected it as well.
    EXPECT_EQ(std::vector<std::size_t>{1}, grid.selectedItemIndexes().indexes());
}

TEST_F(Display, TheMenuKeyOpensTheMenuOfTheSelectionBesideIt) {
    Source_t grid(3, "abcdefghi");
    Show(grid);
    ClickOn(*grid.viewport(), grid.Reveal(0));
    // The menu is that of the selection, which must have arrived before the key is pressed.
    EXPECT_TRUE(WaitUntil([&] { return grid.selectedItemIndexes().contains(0); }));
    const QRect item = grid.frameForItemIndex(0);
    // The menu has an event loop of its own.
    QTimer chooser;
    chooser.callOnTimeout([&] {
        const QWidget* menu = QApplication::activePopupWidget();
        if (menu != nullptr && WindowOf(*menu)->isExposed()) {
            chooser.stop();
            // pos() counts from the screen's corner and the item's frame from the viewport's, so
            // one is converted.
            EXPECT_TRUE(item.contains(grid.viewport()->mapFromGlobal(menu->pos())));
            Act("key Down Return");
        }
    });
    chooser.start(50);
    Act("key Menu");
    EXPECT_TRUE(WaitUntil([&] { return grid.opened > 0; }));
    EXPECT_EQ(std::vector<std::size_t>{0}, grid.selectedItemIndexes().indexes());
}

TEST_F(Display, APopUpIsIconifiedWithItsWindow) {
    gui::GUIPopUpWindowController popUp(new QLabel("Hello"), {500, 100, 200, 100}, {600, 300},
                                        &mWindow, false);
    popUp.showWindowWithoutAnimation();
    const std::string window = std::to_string(mWindow.winId());
    for (int round = 0; round < 2; ++round) {
        // In the second round this also shows that the pop-up came back when the window was
        // activated.
        EXPECT_TRUE(WaitUntil([&] { return WindowOf(popUp.window())->isExposed(); }));
        Act("windowminimize " + window);
        EXPECT_TRUE(WaitUntil([&] { return !popUp.window().isVisible(); }));
        Act("windowactivate " + window);
    }
    // The loop ends with an activation, whose effect is checked here.
    EXPECT_TRUE(WaitUntil([&] { return popUp.window().isVisible() && !mWindow.isMinimized(); }));
}

TEST_F(Display, ADialogIsAboveTheWindowsPopUps) {
    gui::GUIPopUpWindowController popUp(new QLabel("Hello"), {100, 100, 300, 200}, {250, 200},
                                        &mWindow, false);
    popUp.showWindowWithoutAnimation();
    ASSERT_TRUE(WaitUntilActive(popUp.window()));
    QDialog question(&mWindow);
    // Lies inside the rectangle given to the pop-up, 100 to 399 across and 100 to 299 down, so a
    // click reaches the answer only if the dialog is on top.
    question.setGeometry(150, 130, 200, 100);
    QPushButton answer("Yes", &question);
    QObject::connect(&answer, &QPushButton::clicked, &question, &QDialog::accept);
    // Unlike exec(), open() returns at once, so the test can go on to click.
    question.open();
    ASSERT_TRUE(WaitUntilActive(question));
    ClickOn(answer, {20, 10});
    EXPECT_TRUE(WaitUntil([&] { return question.result() == QDialog::Accepted; }));
}

TEST_F(Display, ItemsOfAGridAreDraggedToAnotherWindow) {
    struct Target_t : QWidget {
        Target_t() { setAcceptDrops(true); }
        void dragEnterEvent(QDragEnterEvent* event) override {
            // Qt sends no drop to a widget that has not accepted the drag.
            event->acceptProposedAction();
            isUnderDrag = true;
        }
        void dropEvent(QDropEvent* event) override { dropped = event->mimeData()->text(); }
        bool isUnderDrag = false;
        QString dropped;
    } target;
    target.setGeometry(600, 400, 200, 200);
    Show(target);
    Source_t grid(3, "abc");
    grid.move(600, 60);
    Show(grid);
    // Items 0 and 1, hence the "2 items" at the end. The press below lands on one of them and
    // drags both.
    grid.selectItemsInclusivelyFromIndex(0, 1);

    MovePointerTo(*grid.viewport(), grid.Reveal(0));
    Act("mousedown 1");
    // A drag has an event loop of its own, in which the pointer must go on.
    QTimer hand;
    // step is kept between ticks and shifts the goal each time, from x = 51 up to 69 and then from
    // 50 again, because a pointer at rest sends no movement.
    hand.callOnTimeout([&, step = 0]() mutable {
        const QPoint place = target.mapToGlobal(QPoint(50 + ++step % 20, 50));
        // Lets go only once the target has seen the drag enter. Released earlier, the items would
        // be dropped elsewhere.
        Act(target.isUnderDrag
                ? "mouseup 1"
                : "mousemove " + std::to_string(place.x()) + " " + std::to_string(place.y()));
    });
    hand.start(50);
    EXPECT_TRUE(WaitUntil([&] { return !target.dropped.isEmpty(); }));
    EXPECT_EQ("2 items", target.dropped);
}

}  // namespace
