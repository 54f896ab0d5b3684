#include "firmwalder/window/message_box.h"

#include <utility>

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
    const long response = OnMainThread([&] { return Show(question, box); });
    return answers[response - gui::gcFirstButtonReturn];
}

long MessageBox_t::Show(const std::wstring& question, const win::Question_t& box) {
    if (mShown == question) {
        return gui::gcFirstButtonReturn;
    }
    const auto before = std::exchange(mShown, question);
    const long response = gui::NSAlert(box, mWindow).runModal();
    mShown = before;
    return response;
}

}  // namespace app
