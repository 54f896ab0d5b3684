#include "firmwalder/window/message_box.h"

#include "GUI/alert.h"
#include "TUI/alert.h"
#include "firmwalder/window/main_thread.h"

namespace app {

int MessageBox_t::Ask(const std::wstring& question, std::uint32_t flags) {
    const std::vector<tui::Answer_t> answers = tui::ButtonsOf(flags);
    win::Question_t box{.message = mTitle.empty() ? question : mTitle,
                        .details = mTitle.empty() ? L"" : question,
                        .icon = tui::IconOf(flags),
                        .escapeButton = tui::EscapeButton(answers)};
    for (const tui::Answer_t answer : answers) {
        box.buttons.push_back(tui::ButtonText(answer));
    }
    const long response = OnMainThread([&] { return gui::NSAlert(box, mWindow).runModal(); });
    return answers[response - gui::gcFirstButtonReturn];
}

}  // namespace app
