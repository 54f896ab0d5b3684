/*
 * Plays both sides of a question: a second thread asks through `ProgramWindow_t`, while the test's
 * own thread serves Qt and presses buttons. Neither can be left out, as the asking thread blocks
 * until the main thread has opened a sheet and somebody has answered it. The tests look at the
 * results, at what is visible while a question is open, and at the waiting for device updates and
 * installations.
 */
#include "firmwalder/window/program_window.h"

#include <QDialog>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QTimer>
#include <future>

#include "ERR/crash_log.h"
#include "firmwalder/window/message_box.h"
#include "firmwalder/window/qt_test.h"
#include "plat/crash.h"
#include "plat/fs.h"

namespace {

class ProgramWindow : public PumpedQtTest {
protected:
    ProgramWindow() { mWidget.show(); }

    // Asks the user on a thread of its own, as the program does, and presses this button.
    template <typename Ask>
    auto Answer(const QString& title, Ask ask) {
        auto answer = std::async(std::launch::async, ask);
        // The sheet opens some time after the thread has started, so pressing is repeated until
        // the answer is there. A press that finds no such button does nothing.
        EXPECT_TRUE(WaitUntil([&] {
            Press(title);
            return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        })) << title.toStdString();
        return answer.get();
    }

    void Press(const QString& title) {
        for (auto* button : mWidget.findChildren<QPushButton*>()) {
            // A closed sheet may still be a child of the widget until Qt deletes it; its hidden
            // buttons must not be pressed.
            if (button->isVisible() && button->text() == title) {
                button->click();
            }
        }
    }

    QWidget mWidget;
    // Read and written on the main thread only, so it needs no atomic.
    bool mIsUpdatingDevice = false;
    // Declared last, as it uses both members above and has to be destroyed before them.
    app::ProgramWindow_t mWindow{mWidget, [this] { return mIsUpdatingDevice; }};
};

TEST_F(ProgramWindow, ACrashIsOfferedAgainOnlyWhenTheUserWantsThat) {
    plat::fs::CreateFolders(plat::crash::ReportFolder());
    plat::fs::WriteFile(plat::crash::ReportFolder() + "/Firmwalder_1.crash", "it fell down");
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    const auto offer = [this] {
        TSErrorReporter reporter;
        mWindow.offerReport(reporter, {});
        return true;
    };
    Answer("Report Later", offer);
    // "Report Later" leaves the crash where it is detected again; "Don’t Report", below, doesn't.
    EXPECT_TRUE(err::DetectCrashLogAtStart());
    Answer(QString::fromUtf8("Don’t Report"), offer);
    EXPECT_FALSE(err::DetectCrashLogAtStart());

    // Not through `Answer`, which would press at once: here the state between opening and pressing
    // matters.
    auto answer = std::async(std::launch::async, offer);
    EXPECT_TRUE(WaitUntil([this] {
        const auto* dialog = mWidget.findChild<QDialog*>();  // the last one may still be going
        return dialog != nullptr && dialog->isVisible();
    }));
    EXPECT_EQ(L"", err::SeenCrashLog());  // the program could end before the user has chosen
    Press(QString::fromUtf8("Don’t Report"));
    // This serves no events, so what `offerReport` does after the answer must get by without the
    // main thread. It also makes sure that the crash is no longer held as unseen when the next
    // line looks.
    answer.get();
    EXPECT_EQ(L"Firmwalder_1.crash", err::SeenCrashLog());
}

TEST_F(ProgramWindow, AsksAboutUpdatesOfTheProgram) {
    EXPECT_EQ(1, Answer("Later", [this] { return mWindow.alert(L"New", {}, {L"Now", L"Later"}); }));
    // Without buttons there is an "OK", whose index is 0.
    EXPECT_EQ(0, Answer("OK", [this] { return mWindow.alert(L"Failed", {}, {}); }));
    const app::ProgramWindow_t::Offer_t offer{L"New", L"<b>Faster</b>", L"Get It", {}, L"No", {}};
    EXPECT_TRUE(Answer("Get It", [&] { return mWindow.acceptsOffer(offer); }));
    EXPECT_FALSE(Answer("No", [&] { return mWindow.acceptsOffer(offer); }));
}

TEST_F(ProgramWindow, AnotherErrorIsDescribedAndIsNoCrash) {
    // The future of `std::async` waits for its thread when it is destroyed, so the asking ends
    // before the fixture does.
    auto answer = std::async(std::launch::async, [this] {
        TSErrorReporter reporter(L"Title", L"more");
        mWindow.offerReport(reporter, L"No room");
    });
    EXPECT_TRUE(WaitUntil([this] { return mWidget.findChild<QDialog*>() != nullptr; }));
    EXPECT_EQ("No room", mWidget.findChild<QLabel*>("mErrorDescriptionTextField")->text());
    EXPECT_FALSE(mWidget.findChild<QLabel*>("mReportErrorMsg")->text().contains("unexpectedly"));
    // A report that isn't about a crash can't be put off: `offerReport` allows that only without
    // report XML.
    EXPECT_EQ(nullptr, mWidget.findChild<QPushButton*>("mReportLaterButton"));
    Press(QString::fromUtf8("Don’t Report"));
}

TEST_F(ProgramWindow, AsksNothingWhileADeviceIsBeingUpdated) {
    mIsUpdatingDevice = true;
    // 500 ms span several rounds of the 100 ms pause in `waitForUser`, and no dialog may have
    // appeared in them.
    QTimer::singleShot(500, [this] {
        EXPECT_EQ(nullptr, mWidget.findChild<QDialog*>());
        mIsUpdatingDevice = false;
    });
    Answer("Now", [this] { return mWindow.alert(L"New", {}, {L"Now"}); });
    // Had the question been asked too early, its answer would have come with the flag still set.
    EXPECT_FALSE(mIsUpdatingDevice);
}

TEST_F(ProgramWindow, EndsTheProgramAfterTheInstallation) {
    std::optional<app::Installation_t> installation(std::in_place);
    auto ending = std::async(std::launch::async, [this] { mWindow.terminate(); });
    // Fires only within `exec` below, so the program can't be told to exit before its event loop
    // runs. If `terminate` didn't wait, `exec` would return with the installation still there.
    QTimer::singleShot(300, [&] { installation.reset(); });
    QApplication::exec();
    EXPECT_FALSE(installation.has_value());
}

TEST_F(ProgramWindow, AQuestionOfALibraryCanHaveATitleAndIsShownOnce) {
    app::MessageBox_t box(&mWidget);
    box.setTitle(L"Maps");
    // Set up before the outer `Ask`, which blocks. Within it the same question is asked again:
    // that gives Yes without a second box, and "No" then answers the outer one.
    QTimer::singleShot(0, [&] {
        EXPECT_EQ(tui::Yes, box.Ask(L"Replace them?", tui::gcYesNo));
        auto* const shown = mWidget.findChild<QMessageBox*>();
        EXPECT_EQ("Maps", shown->text());
        EXPECT_EQ("Replace them?", shown->informativeText());
        Press("No");
    });
    EXPECT_EQ(tui::No, box.Ask(L"Replace them?", tui::gcYesNo));
}

}  // namespace
