/*
 * Puts questions to a fake desktop that records what it is shown and presses the last button, so
 * that each case checks button order, result and Escape index together. The last test does without
 * the fixture and meets the default desktop, which writes to the standard error output and answers
 * with index 0.
 */
#include "TUI/alert.h"

#include <gmock/gmock.h>

#include <future>

#include "WIN/desktop.h"
#include "base/except.h"

namespace {

using Titles_t = std::vector<std::wstring>;

// A user who always presses the last button.
class Alert : public testing::Test {
protected:
    struct Desktop_t : win::Desktop_t {
        explicit Desktop_t(win::Question_t& shown) : shown(shown) {}
        std::size_t Ask(const win::Question_t& question) override {
            shown = question;
            return question.buttons.size() - 1;
        }
        // Refers to the fixture's mShown, because the desktop itself is handed over to SetDesktop.
        win::Question_t& shown;
    };

    Alert() { win::SetDesktop(std::make_unique<Desktop_t>(mShown)); }
    // Brings back the default desktop while mShown, to which the fake refers, is still alive.
    ~Alert() override { win::SetDesktop(nullptr); }

    win::Question_t mShown;
};

TEST_F(Alert, StylesGiveButtonsAndResults) {
    const struct {
        bool isMessageBox;
        unsigned int style;
        Titles_t buttons;
        unsigned int result;
        std::optional<std::size_t> escape;
    } cases[] = {
        {false, 0x40, {L"OK"}, 1, {}},
        {false, 0x201, {L"OK", L"Cancel"}, 2, 1},
        {false, 3, {L"Yes", L"Cancel", L"No"}, 7, 1},
        {false, 0x124, {L"Yes", L"No"}, 7, 1},
        {true, 0x300, {L"OK"}, 1, {}},
        {true, 0x101, {L"Cancel", L"OK"}, 1, 0},
        {true, 0x103, {L"No", L"Yes", L"Cancel"}, 2, 2},
        {true, 0x203, {L"Cancel", L"Yes", L"No"}, 7, 0},
    };
    // The result is the last button's value: 0x103 as a message box shows No, Yes, Cancel and
    // gives 2, while 3 through Ask ends with No and gives 7.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.style);
        EXPECT_EQ(c.result, c.isMessageBox ? gui::MessageBox(nullptr, L"Text", L"Top", c.style, 0)
                                           : gui::Ask(L"Text", c.style));
        EXPECT_EQ(c.buttons, mShown.buttons);
        EXPECT_EQ(c.escape, mShown.escapeButton);
    }
}

TEST_F(Alert, OtherStylesThrowAndShowNothing) {
    for (const unsigned int style : {2, 5, 15}) {
        EXPECT_THROW(gui::Ask(L"Text", style), base::except::OutOfRange_t);
    }
    // 0x201 and 0x204 want the third of two buttons as default, and 0x303 goes past the third of
    // three. Ask would accept 0x201, since it ignores those bits.
    for (const unsigned int style : {2, 5, 0x201, 0x204, 0x303}) {
        EXPECT_THROW(gui::MessageBox(nullptr, L"Text", L"", style, 0), base::except::OutOfRange_t);
    }
    EXPECT_TRUE(mShown.buttons.empty());
}

TEST_F(Alert, OwnButtonsEndAtTheFirstEmptyOne) {
    EXPECT_EQ(2u, gui::Ask(L"Save?", L"100%s", L"Save", L"Cancel", L"Discard"));
    EXPECT_EQ(L"100%s", mShown.details);
    EXPECT_EQ(1u, mShown.escapeButton);
    // The empty alternate title takes Discard with it, so the last button is the lone OK at index
    // 0.
    EXPECT_EQ(0u, gui::Ask(L"Save?", L"", L"", L"", L"Discard"));
    EXPECT_EQ(Titles_t{L"OK"}, mShown.buttons);
}

TEST(AlertWithoutWindow, AnswersAWorkerWhileTheMainThreadIsBusy) {
    testing::internal::CaptureStderr();
    // 0x24 holds the set 4, Yes and No. Index 0 is Yes, hence 6.
    EXPECT_EQ(6u, std::async(std::launch::async, [] { return gui::Ask(L"Sure?", 0x24); }).get());
    EXPECT_EQ("Sure?\n", testing::internal::GetCapturedStderr());
}

}  // namespace
