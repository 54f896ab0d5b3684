/*
 * Checks the order of buttons for sums of set, icon and default button, and the answers of the two
 * message boxes that ask nobody.
 */
#include "TUI/message_box.h"

#include <gtest/gtest.h>

namespace {

using Buttons_t = std::vector<tui::Answer_t>;

TEST(MessageBox, PutsTheDefaultButtonFirst) {
    const struct {
        std::uint32_t flags;
        Buttons_t buttons;
    } cases[] = {
        {0x000, {tui::Ok}},
        {0x130, {tui::Ok}},
        {0x134, {tui::No, tui::Yes}},
        {0x203, {tui::Cancel, tui::Yes, tui::No}},
        {0x122, {tui::Retry, tui::Abort, tui::Ignore}},
        {0x015, {tui::Retry, tui::Cancel}},
    };
    // For example, 0x122 is set 2 with an icon and the second button as default, so Retry moves to
    // the front.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.flags);
        EXPECT_EQ(c.buttons, tui::ButtonsOf(c.flags));
    }
    EXPECT_DEATH(tui::ButtonsOf(0x204), "");  // two buttons have no third
}

TEST(MessageBox, AnswersForTheUserWhereNobodyCanBeAsked) {
    testing::internal::CaptureStderr();
    // The default is the second button, No, hence 7.
    EXPECT_EQ(7, tui::ConsoleMessageBox_t().Ask(L"Replace the maps?", 0x134));
    EXPECT_EQ("Replace the maps?\n", testing::internal::GetCapturedStderr());
    EXPECT_EQ(0, tui::DummyMessageBox().Ask(L"Replace the maps?", 0x134));
}

}  // namespace
