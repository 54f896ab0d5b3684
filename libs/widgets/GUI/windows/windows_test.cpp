/*
 * Drives the fading window, the gliding pointer, the pop-up, the tip and the text popover on Qt's
 * event loop, and checks what a user would see: place, size, opacity and visibility. The tests
 * call a controller directly, let its animations and timers run with qWait or WaitUntil, and then
 * look at its window. Small owner structs count the calls of guiPopUpWillClose. The controller of
 * the tip is shared by the whole process, so the tests that use it end with no tip under way.
 */
#include <QLabel>
#include <QPainterPath>

#include "GUI/windows/pop_up.h"
#include "GUI/windows/tips.h"
#include "support/control_test.h"

namespace {

using Windows = ControlTest;

TEST_F(Windows, TheCloseButtonFadesAndShowingAgainCancelsThat) {
    gui::GUIFadeWindowController controller(std::make_unique<QWidget>());
    controller.awakeFromNib();
    QWidget& window = controller.window();
    controller.showWindowWithoutAnimation();
    controller.close();
    controller.showWindow();
    // Has to outlast the fade that close() began; a fade still running would otherwise hide the
    // window only after the checks.
    QTest::qWait(700);
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(1, window.windowOpacity());

    // Takes the path of the window's own close button. The event only starts the fade, so the
    // window is still visible right after it.
    QCloseEvent closeButton;
    QApplication::sendEvent(window.windowHandle(), &closeButton);
    EXPECT_TRUE(window.isVisible());
    EXPECT_TRUE(WaitUntil([&] { return !window.isVisible(); }));
    controller.showWindowWithoutAnimation();
    // The fade has left the window transparent, so showing it again must also restore the opacity.
    EXPECT_EQ(1, window.windowOpacity());
    controller.close();  // ends in mid-fade
}

TEST_F(Windows, APointerGlidesAndClosesItself) {
    QWidget parent;
    Show(parent);
    gui::GUIPointerWindowController pointer("Title", "Text", {50, 100}, {300, 200}, 0.2f, &parent);
    const QWidget& window = pointer.window();
    // The points name the middle of the window's left edge, so half the height comes off y, at the
    // start and at the end.
    EXPECT_EQ(QPoint(50, 100 - window.height() / 2), window.geometry().topLeft());
    EXPECT_TRUE(WaitUntil([&] { return !window.isVisible(); }));
    EXPECT_EQ(QPoint(300, 200 - window.height() / 2), window.geometry().topLeft());
    EXPECT_TRUE(gui::childWindows(parent).isEmpty());
}

TEST_F(Windows, ABubbleReachesOutToItsPoint) {
    const QRect bubble(100, 100, 80, 60);
    // The frame is the bubble enlarged to take in the point, and what is painted is given within
    // that frame. A point at x = 70 lies 30 left of the bubble, so the frame begins at 70 and is
    // 80 + 30 = 110 wide.
    const struct {
        QPoint point;
        QRect frame;
        QRect painted;
    } cases[] = {
        {{70, 130}, {70, 100, 110, 60}, {0, 0, 110, 60}},
        {{200, 130}, {100, 100, 100, 60}, {0, 0, 100, 60}},
        {{140, 80}, {100, 80, 80, 80}, {0, 0, 80, 80}},
        {{140, 190}, {100, 100, 80, 90}, {0, 0, 80, 90}},
        {{120, 120}, bubble, {0, 0, 80, 60}},
        {{70, 80}, {70, 80, 110, 80}, {30, 20, 80, 60}},  // beside a corner: no tail
    };
    for (const auto& c : cases) {
        gui::GUIPopUpWindowController popUp(new QLabel, bubble, c.point, nullptr, false);
        EXPECT_EQ(c.frame, popUp.window().geometry());
        EXPECT_EQ(c.painted, popUp.popUpView().outline().boundingRect().toRect());
    }
    EXPECT_EQ(QRectF(0, 10, 90, 40), gui::GUIPopUpView(QRect(0, 0, 90, 50)).bubbleRect);
}

TEST_F(Windows, APopUpClosesWithItsChildrenWhenItLosesTheKeyboard) {
    struct Owner_t : gui::GUIPopUpWindowViewControllerProtocol {
        void guiPopUpWillClose() override { ++closes; }
        int closes = 0;
    } owner;
    QWidget parent;
    Show(parent);
    gui::GUIPopUpWindowController popUp(new QLabel, {100, 100, 80, 60}, {}, &parent, true);
    popUp.delegate = &owner;
    QWidget child;
    Show(child);
    gui::addChildWindow(popUp.window(), child);
    popUp.showWindow();
    Show(popUp.window());
    EXPECT_EQ(1, gui::childWindows(parent).size());

    // Nothing calls close() on the pop-up here: losing the keyboard to its parent is what ends it,
    // and that takes its own child along.
    parent.activateWindow();
    EXPECT_TRUE(WaitUntil([&] { return !popUp.window().isVisible(); }));
    EXPECT_EQ(1, owner.closes);
    EXPECT_FALSE(child.isVisible());
    EXPECT_TRUE(gui::childWindows(parent).isEmpty());
}

TEST_F(Windows, AChildIsThereOnlyWhileItsParentIs) {
    struct Parent_t : QWidget {
        // Lets the test refuse a close, which must leave the child as it was.
        void closeEvent(QCloseEvent* event) override { event->setAccepted(mayClose); }
        bool mayClose = true;
    };
    auto parent = std::make_unique<Parent_t>();
    QWidget child;
    Show(*parent);
    gui::addChildWindow(*parent, child);
    child.show();
    parent->hide();
    EXPECT_FALSE(child.isVisible());
    parent->show();
    EXPECT_TRUE(child.isVisible());
    parent->showMinimized();
    EXPECT_FALSE(child.isVisible());
    // While the parent is minimized, show() on the child is only remembered, and showNormal()
    // fulfils it.
    child.close();
    child.show();
    EXPECT_FALSE(child.isVisible());
    parent->showNormal();
    EXPECT_TRUE(child.isVisible());

    parent->mayClose = false;
    parent->close();
    EXPECT_TRUE(child.isVisible());
    // Lets events that are still queued run, so that a late reaction to the refused close would
    // show up below.
    QTest::qWait(0);
    parent->hide();
    parent->show();
    EXPECT_TRUE(child.isVisible());
    parent->hide();
    child.close();
    parent->show();
    EXPECT_FALSE(child.isVisible());

    child.show();
    parent->mayClose = true;
    // An accepted close closes the child too, where hide() only takes it away for a time; so it
    // does not return with the parent.
    parent->close();
    parent->show();
    EXPECT_FALSE(child.isVisible());
    child.show();
    parent.reset();
    EXPECT_FALSE(child.isVisible());
}

TEST_F(Windows, APopUpTellsItsOwnerOfTheEndOfItsWindow) {
    struct Owner_t : gui::GUIPopUpWindowViewControllerProtocol {
        void guiPopUpWillClose() override { ++closes; }
        int closes = 0;
    } owner;
    auto parent = std::make_unique<QWidget>();
    Show(*parent);
    gui::GUIPopUpWindowController popUp(new QLabel, {100, 100, 80, 60}, {}, parent.get(), false);
    popUp.delegate = &owner;
    popUp.showWindowWithoutAnimation();
    // Hiding the parent is no end, so the owner hears nothing. Closing or destroying it is one,
    // and is told once each time.
    parent->hide();
    EXPECT_EQ(0, owner.closes);
    parent->close();
    EXPECT_EQ(1, owner.closes);
    parent->show();
    EXPECT_FALSE(popUp.window().isVisible());
    popUp.showWindowWithoutAnimation();
    parent.reset();
    EXPECT_EQ(2, owner.closes);
}

TEST_F(Windows, TextsAreLegibleInABubbleOfAnyColour) {
    for (const QColor color : {Qt::white, Qt::black, Qt::darkBlue}) {
        auto* text = new QLabel("Text");
        gui::GUIPopUpWindowController popUp(text, {100, 100, 80, 60}, {}, nullptr, false);
        popUp.backgroundColor = color;
        popUp.updatePopUp();
        // Lightness runs from 0 to 255. Dark blue has 64, so the text on it must be lighter than
        // 164.
        EXPECT_GT(std::abs(text->palette().windowText().color().lightness() - color.lightness()),
                  100);
    }
}

TEST_F(Windows, ATipIsAsHighAsItsLetters) {
    QApplication::setFont(QFont("DejaVu Sans", 20));
    auto& tip = gui::GUIMouseTipWindowController::sharedController();
    tip.showTipText("12 km");
    EXPECT_GE(tip.window().height(), tip.window().fontMetrics().height());
    tip.cancelTipText();
}

TEST_F(Windows, TheTipFollowsThePointerAndGoesAway) {
    auto& tip = gui::GUIMouseTipWindowController::sharedController();
    tip.showTipText("12 km");
    QCursor::setPos(200, 150);
    // The tip's lower left corner lies 24 to the right of the pointer and 19 below it: 200 + 24
    // and 150 + 19.
    EXPECT_TRUE(
        WaitUntil([&] { return tip.window().geometry().bottomLeft() == QPoint(224, 169); }));
    emit qApp->applicationStateChanged(Qt::ApplicationInactive);
    EXPECT_FALSE(tip.window().isVisible());
    emit qApp->applicationStateChanged(Qt::ApplicationActive);
    EXPECT_TRUE(tip.window().isVisible());
    EXPECT_TRUE(WaitUntil([&] { return !tip.window().isVisible(); }));
    // Once the time is up, a return to the program must not bring the old tip back.
    tip.applicationDidBecomeActive();
    EXPECT_FALSE(tip.window().isVisible());
}

TEST_F(Windows, ATextPopoverFitsEachText) {
    QWidget view;
    Show(view);
    gui::GUITextPopoverController controller;
    controller.showTextPopover("Short", {200, 20, 10, 10}, view, Qt::BottomEdge, false);
    const QRect small = controller.popover().geometry();
    // The rectangle begins at y = 20 and is 10 high, so its lower edge is at 30, where the popover
    // has to begin.
    EXPECT_EQ(view.mapToGlobal(QPoint(0, 30)).y(), small.top());
    controller.showTextPopover(QString("word ").repeated(60), {}, view, Qt::BottomEdge, true);
    EXPECT_GT(controller.popover().width(), small.width());
    EXPECT_GT(controller.popover().height(), small.height());
}

}  // namespace
