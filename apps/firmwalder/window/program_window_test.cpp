#include "firmwalder/window/program_window.h"

#include <QDialog>
#include <QPushButton>
#include <future>

#include "ERR/crash_log.h"
#include "firmwalder/window/qt_test.h"
#include "plat/crash.h"
#include "plat/fs.h"

namespace {

class ProgramWindow : public QtTest {
protected:
    ProgramWindow() { mWidget.show(); }

    // Asks the user on a thread of its own, as the program does, and presses this button.
    template <typename Ask>
    auto Answer(const QString& title, Ask ask) {
        auto answer = std::async(std::launch::async, ask);
        EXPECT_TRUE(WaitUntil([&] {
            Press(title);
            return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        })) << title.toStdString();
        return answer.get();
    }

    void Press(const QString& title) {
        for (auto* button : mWidget.findChildren<QPushButton*>()) {
            if (button->isVisible() && button->text() == title) {
                button->click();
            }
        }
    }

    QWidget mWidget;
    app::ProgramWindow_t mWindow{mWidget};
};

TEST_F(ProgramWindow, ACrashIsOfferedAgainOnlyWhenTheUserWantsThat) {
    plat::fs::CreateFolders(plat::crash::ReportFolder());
    plat::fs::WriteFile(plat::crash::ReportFolder() + "/Firmwalder_1.crash", "it fell down");
    ASSERT_TRUE(err::DetectCrashLogAtStart());
    const auto offer = [this] {
        TSErrorReporter reporter;
        mWindow.OfferCrashReport(reporter);
        return true;
    };
    Answer("Report Later", offer);
    EXPECT_TRUE(err::DetectCrashLogAtStart());
    Answer(QString::fromUtf8("Don’t Report"), offer);
    EXPECT_FALSE(err::DetectCrashLogAtStart());

    auto answer = std::async(std::launch::async, offer);
    EXPECT_TRUE(WaitUntil([this] {
        const auto* dialog = mWidget.findChild<QDialog*>();  // the last one may still be going
        return dialog != nullptr && dialog->isVisible();
    }));
    EXPECT_EQ(L"", err::SeenCrashLog());  // the program could end before the user has chosen
    Press(QString::fromUtf8("Don’t Report"));
    answer.get();
    EXPECT_EQ(L"Firmwalder_1.crash", err::SeenCrashLog());
}

TEST_F(ProgramWindow, AsksAboutUpdatesOfTheProgram) {
    EXPECT_EQ(1, Answer("Later", [this] { return mWindow.Alert(L"New", {}, {L"Now", L"Later"}); }));
    EXPECT_EQ(0, Answer("OK", [this] { return mWindow.Alert(L"Failed", {}, {}); }));
    const app::ProgramWindow_t::Offer_t offer{L"New", L"<b>Faster</b>", L"Get It", {}, L"No", {}};
    EXPECT_TRUE(Answer("Get It", [&] { return mWindow.AcceptsOffer(offer); }));
    EXPECT_FALSE(Answer("No", [&] { return mWindow.AcceptsOffer(offer); }));
}

}  // namespace
