/*
 * Tests the message boxes by answering them as a user would, with simulated clicks and keys. The
 * fixture installs the widget desktop, and Answer() asks from a worker thread while the main
 * thread runs the event loop and passes the box, once it is up, to the test's user function. The
 * last test uses the alert class directly on the main thread, first as a sheet with a completion
 * and then as a blocking call.
 */
#include "GUI/alert.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTest>
#include <QTimer>
#include <future>

#include "TUI/alert.h"
#include "plat/run_loop.h"
#include "support/qt_test.h"

namespace {

using namespace std::chrono_literals;
using User_t = std::function<void(QMessageBox&)>;

// The title must match exactly. If no button has it, nothing is pressed and the box stays open.
void Click(QMessageBox& box, const QString& title) {
    for (QAbstractButton* button : box.buttons()) {
        if (button->text() == title) {
            QTest::mouseClick(button, Qt::LeftButton);
        }
    }
}

User_t Clicks(const QString& title) {
    return [=](QMessageBox& box) { Click(box, title); };
}

User_t Presses(Qt::Key key) {
    return [=](QMessageBox& box) { QTest::keyClick(&box, key); };
}

class Alert : public QtTest {
protected:
    Alert() { win::SetDesktop(std::make_unique<gui::WidgetDesktop_t>()); }
    // Takes the desktop away again, so that it does not outlast the test.
    ~Alert() override { win::SetDesktop(nullptr); }

    // A worker asks, and the user acts once the box is there.
    static unsigned int Answer(std::function<unsigned int()> ask, const User_t& user) {
        QTimer watch;
        QObject::connect(&watch, &QTimer::timeout, [&] {
            if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                // Stopped before the user acts, because a user function may run the event loop
                // itself, and the timer would then call it a second time for the same box.
                watch.stop();
                user(*box);
            }
        });
        watch.start(1);
        auto answer = std::async(std::launch::async, ask);
        // The box is shown by this thread, so it must keep running its loop. Waiting in get() at
        // once would leave the worker and this thread waiting for each other.
        while (answer.wait_for(0s) != std::future_status::ready) {
            plat::RunLoop::Main().RunOnce(5ms);
        }
        return answer.get();
    }
};

TEST_F(Alert, ClicksAndKeysAnswerAWorker) {
    const User_t closes = [](QMessageBox& box) { box.close(); };
    // A click in style 3 gives 6 for Yes, 7 for No and 2 for Cancel. Return must match the click
    // on Yes, and Escape the one on Cancel. Style 4 answers both Escape and closing with 7, and
    // style 0 answers Escape with 1.
    const struct {
        unsigned int style;
        User_t user;
        unsigned int result;
    } cases[] = {
        {3, Clicks("Yes"), 6},
        {3, Clicks("Cancel"), 2},
        {3, Clicks("No"), 7},
        {3, Presses(Qt::Key_Return), 6},
        {3, Presses(Qt::Key_Escape), 2},
        {4, Presses(Qt::Key_Escape), 7},
        {0, Presses(Qt::Key_Escape), 1},
        {1, closes, 2},
        {4, closes, 7},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.result, Answer([&] { return gui::Ask(L"Sure?", c.style); }, c.user));
    }
}

TEST_F(Alert, OwnButtonsKeepTheirOrderAndOneMustBeChosen) {
    // The tags would vanish if a label took its text for HTML. No escape button is named, so
    // neither Escape nor close() may end the box. "Both" is the third title, hence the index 2.
    const auto ask = [] { return gui::Ask(L"<b>A</b>", L"<i>B</i>", L"Keep", L"Drop", L"Both"); };
    EXPECT_EQ(2u, Answer(ask, [](QMessageBox& box) {
                  for (const QLabel* label : box.findChildren<QLabel*>()) {
                      EXPECT_EQ(Qt::PlainText, label->textFormat());
                  }
                  EXPECT_LT(box.buttons()[0]->x(), box.buttons()[1]->x());
                  EXPECT_LT(box.buttons()[1]->x(), box.buttons()[2]->x());
                  QTest::keyClick(&box, Qt::Key_Escape);
                  box.close();
                  EXPECT_TRUE(box.isVisible());
                  Click(box, "Both");
              }));
}

TEST_F(Alert, ATimeOutAnswersWithTheDefaultButton) {
    const auto ask = [] { return gui::MessageBox(nullptr, L"Sure?", L"Caption", 0x103, 0.05); };
    // The user does nothing, so only the time-out of 0.05 s, 50 ms, can end the box. The 7 is what
    // No gives in the style 3 cases above, which shows that the default need not be the first
    // title.
    EXPECT_EQ(7u, Answer(ask, [](QMessageBox&) {}));
}

TEST_F(Alert, ALongTextLeavesTheButtonsOnTheScreen) {
    std::wstring lines;
    for (int line = 0; line < 120; ++line) {
        lines += L"One more file that is there already\n";
    }
    // The long text stands in the message, in the details and in both, since the two share the
    // room on the screen.
    const std::pair<std::wstring, std::wstring> cases[] = {
        {lines, L""}, {L"Replace them?", lines}, {lines, lines}};
    for (const auto& [message, details] : cases) {
        Answer([&] { return gui::Ask(message, details, L"Replace", L"Keep", L""); },
               [](QMessageBox& box) {
                   // Lets pending layout events run, so that the sizes below are final.
                   QTest::qWait(0);
                   EXPECT_LT(box.height(), box.screen()->availableGeometry().height());
                   EXPECT_TRUE(box.rect().contains(box.buttons()[0]->geometry().center()));
                   QScrollArea& text = *box.findChild<QScrollArea*>();
                   // The bar cuts the value down to its maximum, so what is read back tells how
                   // much text lies beyond the visible part.
                   text.verticalScrollBar()->setValue(10'000);
                   EXPECT_GT(text.verticalScrollBar()->value(), 500);
                   QTest::keyClick(&box, Qt::Key_Return);
               });
    }
}

TEST_F(Alert, TellsOfAnErrorInASheet) {
    // The reason is left out on purpose of the expected text below: it must add no empty
    // paragraph. The underlying error contributes its description and its reason.
    const gui::NSError error{
        .localizedDescription = L"Not saved.",
        .localizedRecoverySuggestion = L"Make room.",
        .localizedRecoveryOptions = {L"Retry", L"Cancel"},
        .underlyingError = std::make_shared<gui::NSError>(gui::NSError{L"Full.", L"No space."})};
    QWidget window;
    window.show();
    auto alert = gui::NSAlert::gui_alertWithError(&error);
    EXPECT_EQ("Make room.\n\nFull.\n\nNo space.", alert->informativeText().toStdString());

    long response = 0;
    alert->gui_beginSheetModalForWindow(window, [&](long given) {
        response = given;
        // Deletes the alert from within its own completion, which the class allows.
        alert.reset();
    });
    QTest::keyClick(alert.get(), Qt::Key_Escape);
    // The completion comes through the event loop, so the response is not there right after the
    // key. 1001 is the second option, "Cancel".
    EXPECT_TRUE(QTest::qWaitFor([&] { return response == 1001; }));

    alert = gui::NSAlert::gui_alertWithError(nullptr);
    EXPECT_THAT(alert->text().toStdString(), testing::StartsWith("An unknown error"));
    // The next call blocks, so the click is queued beforehand and happens inside the box's own
    // event loop.
    QTimer::singleShot(0, [&] { Click(*alert, "OK"); });
    EXPECT_EQ(1000, alert->runModalSheetForWindowSynchronous(window));
}

}  // namespace
