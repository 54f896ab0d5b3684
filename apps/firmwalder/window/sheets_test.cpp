/*
 * Opens sheets over a window that is shown and answers them as a user would: by a click on a
 * button found by its object name, by a key, or by closing them. The callbacks write the answer
 * into mCode of the fixture, where the tests compare it. One test only measures whether the
 * buttons stay on the screen with a large font.
 */
#include "firmwalder/window/sheets.h"

#include <QtTest/qtestkeyboard.h>

#include <QPushButton>
#include <QScreen>

#include "firmwalder/window/error_report_window.h"
#include "firmwalder/window/progress_sheet.h"
#include "firmwalder/window/qt_test.h"

namespace {

class Sheets : public PumpedQtTest {
protected:
    Sheets() { mWindow.show(); }

    // Presses a button of the sheet that is open. False without one.
    bool Press(const char* name) {
        // A sheet that has ended may still be a child of the window until its deferred deletion
        // runs, so hidden buttons of the same name are passed over.
        for (auto* button : mWindow.findChildren<QPushButton*>(name)) {
            if (button->isVisible()) {
                button->click();
                return true;
            }
        }
        return false;
    }
    std::function<void(app::SheetCode_t)> Note() {
        return [this](app::SheetCode_t code) { mCode = code; };
    }

    QWidget mWindow;
    // No sheet code and no button number is -1, so it means that no answer has come yet.
    int mCode = -1;
};

TEST_F(Sheets, LicencesComeOneAfterTheOtherUntilOneIsDeclined) {
    app::showAgreements(&mWindow, L"Agree?", {L"", L""}, Note());
    EXPECT_EQ(app::SheetCode_t::Agreed, mCode);

    mCode = -1;
    const std::vector<std::wstring> links(3, L"no address");
    app::showAgreements(&mWindow, L"Agree?", links, Note());
    const auto* const agree = mWindow.findChild<QPushButton*>("mAgreeButton");
    EXPECT_FALSE(agree->isEnabled());  // there is nothing to read yet
    EXPECT_TRUE(WaitUntil([=] { return agree->isEnabled(); }));
    EXPECT_TRUE(Press("mAgreeButton"));
    // Two of the three licences are still open here. Declining the second ends the row, so the
    // third never shows an agree button.
    EXPECT_EQ(-1, mCode);
    EXPECT_TRUE(Press("mCancelButton"));
    EXPECT_EQ(app::SheetCode_t::Cancelled, mCode);
    EXPECT_FALSE(Press("mAgreeButton"));

    app::showNotesAgreement(&mWindow, L"Install?", L"<b>New</b>", {L"Yes", {}}, {}, Note());
    EXPECT_FALSE(Press("mCancelButton"));
    EXPECT_TRUE(Press("mAgreeButton"));
    EXPECT_EQ(app::SheetCode_t::Agreed, mCode);
}

TEST_F(Sheets, AQuestionThatIsClosedGetsTheLastAnswer) {
    const auto note = [this](int button) { mCode = button; };
    app::showQuestion(&mWindow, L"Install?", {}, {L"Now", L"What?", L"Never"}, note);
    mWindow.findChild<QDialog*>()->reject();
    EXPECT_EQ(2, mCode);
    // The closed sheet has to be gone first, or element 0 below could be one of its buttons.
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    app::showQuestion(&mWindow, L"Install?", {}, {L"Now", L"What?", L"Never"}, note);
    mWindow.findChildren<QPushButton*>()[0]->click();
    EXPECT_EQ(0, mCode);
}

TEST_F(Sheets, HaveTheirButtonsOnTheScreenWhenTextIsLarge) {
    QFont font = QApplication::font();
    font.setPointSize(36);
    QApplication::setFont(font);
    std::wstring longText;
    for (int i = 0; i < 200; ++i) {
        longText += L"a long text ";
    }
    const std::function<void()> sheets[] = {
        [&] {
            app::showNotesAgreement(&mWindow, L"Do you agree?", L"", {L"Yes", {}}, {}, Note());
        },
        [&] { app::askToRetry(&mWindow, L"That failed", longText, [] {}); },
        [&] { app::showErrorReport(&mWindow, {.errorDescription = longText}, [](auto...) {}); },
    };
    // A sheet is deleted at the end of its round, so that findChild finds the one just opened.
    for (const auto& open : sheets) {
        open();
        auto* const sheet = mWindow.findChild<QDialog*>();
        EXPECT_TRUE(WaitUntil([=] { return sheet->isVisible(); }));
        const QRect screen = sheet->screen()->availableGeometry();
        for (const auto* button : sheet->findChildren<QPushButton*>()) {
            // The button's position is relative to its parent, the screen's rectangle is global.
            const QRect place(button->mapToGlobal(QPoint()), button->size());
            EXPECT_TRUE(screen.contains(place))
                << sheet->objectName().toStdString() << " " << place.bottom();
        }
        delete sheet;
    }
}

TEST_F(Sheets, ProgressEndsByTheUserOrTheProgram) {
    app::SAGProgressSheet sheet;
    sheet.begin(&mWindow, L"Working", true, Note());
    EXPECT_TRUE(Press("mCancelButton"));
    EXPECT_EQ(app::SheetCode_t::Cancelled, mCode);
    sheet.begin(&mWindow, L"Working", false, Note());
    // The result is not checked: what counts is that neither the button nor Escape ends a sheet
    // begun with false.
    Press("mCancelButton");
    QTest::keyClick(&sheet, Qt::Key_Escape);
    EXPECT_TRUE(sheet.isVisible());
    sheet.dismiss();
    EXPECT_EQ(app::SheetCode_t::Dismissed, mCode);
    sheet.begin(&mWindow, L"Working", false, Note());
    // Closing does end such a sheet, and counts as a cancel.
    sheet.close();
    EXPECT_EQ(app::SheetCode_t::Cancelled, mCode);
    sheet.begin(&mWindow, L"Working", true, Note());
    QTest::keyClick(&sheet, Qt::Key_Escape);
    EXPECT_FALSE(sheet.isVisible());
}

}  // namespace
