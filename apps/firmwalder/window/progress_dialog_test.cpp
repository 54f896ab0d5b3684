/*
 * Checks the shared progress window from both ends: a worker thread reports through
 * `ProgressDialog_t`, and the main thread looks at the widgets and cancels. Both tests use the
 * same controller, so what one leaves in the window is there for the next.
 */
#include "firmwalder/window/progress_dialog.h"

#include <QtTest/qtestkeyboard.h>

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <thread>

#include "firmwalder/window/qt_test.h"

namespace {

class ProgressDialog : public PumpedQtTest {
protected:
    // Whatever a worker does with the dialog.
    template <typename Work>
    static void OnWorker(Work work) {
        std::atomic<bool> isDone = false;
        std::thread worker([&] {
            work();
            isDone = true;
        });
        // The worker waits for the main thread with each text. Joining it at once would block
        // both, so events are served until it is done, and only then is it joined.
        EXPECT_TRUE(WaitUntil([&] { return isDone.load(); }));
        worker.join();
    }

    app::ProgressDialogController& mController = app::ProgressDialogController::sharedController();
    QDialog& mWindow = mController.window();
    QProgressBar& mBar = *mWindow.findChild<QProgressBar*>();
};

TEST_F(ProgressDialog, ShowsWhatAWorkerTellsAndHearsTheUser) {
    app::ProgressDialog_t dialog;
    OnWorker([&] {
        dialog.Begin();
        dialog.SetItemText(5881, L"Maps");
        // 5882 and 5883 share the second line, so the later text wins there; 5884 belongs to no
        // line and is dropped.
        dialog.SetItemText(5882, L"All sent");
        dialog.SetItemText(5883, L"12 percent");
        dialog.SetItemText(5884, L"nowhere");
        dialog.SetPercent(12);
    });
    EXPECT_TRUE(mWindow.isVisible());
    EXPECT_EQ("Maps", mWindow.findChild<QLabel*>("mTextfield1")->text().toStdString());
    EXPECT_EQ(L"12 percent", mController.title());
    EXPECT_EQ(12, mBar.value());
    // Empty progress lets the result from before reappear.
    OnWorker([&] { dialog.SetItemText(5883, {}); });
    EXPECT_EQ(L"All sent", mController.title());

    EXPECT_FALSE(mController.isFinished());
    // A click is handled before it returns, so nothing has to be waited for.
    mWindow.findChild<QPushButton*>()->click();
    EXPECT_TRUE(mController.isFinished());
    EXPECT_FALSE(mWindow.isVisible());
}

TEST_F(ProgressDialog, CanBeIndefiniteOrWithoutCancel) {
    mWindow.show();
    auto& text = *mWindow.findChild<QLabel*>("mTextfield2");
    mController.startIndefiniteProgress();
    EXPECT_EQ(0, mBar.maximum());
    EXPECT_TRUE(text.isHidden());
    mController.stopIndefiniteProgress();
    EXPECT_EQ(100, mBar.maximum());
    EXPECT_FALSE(text.isHidden());

    // Taken while Cancel is visible, to compare with. The layout gives its room to the bar only
    // when events are served, hence the waiting.
    const int width = mBar.width();
    mController.hideCancel();
    EXPECT_TRUE(WaitUntil([&] { return mBar.width() > width; }));
    // Without a Cancel button, Escape must not close the window either.
    QTest::keyClick(&mWindow, Qt::Key_Escape);
    EXPECT_TRUE(mWindow.isVisible());
    mController.showCancel();
    EXPECT_TRUE(WaitUntil([&] { return mBar.width() == width; }));
    // The window is shared and would otherwise stay open after the test.
    mWindow.hide();
}

}  // namespace
