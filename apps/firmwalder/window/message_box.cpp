#include "firmwalder/window/message_box.h"

#include <QMessageBox>
#include <QPushButton>

#include "firmwalder/window/main_thread.h"
#include "firmwalder/window/pages.h"

namespace app {

namespace {

constexpr std::uint32_t cIconBits = 0xF0;

QMessageBox::Icon IconOf(std::uint32_t flags) {
    switch (flags & cIconBits) {
        case tui::gcStop:
            return QMessageBox::Critical;
        case tui::gcWarning:
            return QMessageBox::Warning;
        default:
            return QMessageBox::Information;
    }
}

int AskHere(QWidget* window, const std::wstring& title, const std::wstring& question,
            std::uint32_t flags) {
    QMessageBox box(window);
    box.setObjectName("question");
    box.setIcon(IconOf(flags));
    box.setTextFormat(Qt::PlainText);  // names of devices come from outside
    box.setText(Q(title.empty() ? question : title));
    if (!title.empty()) {
        box.setInformativeText(Q(question));
    }
    // Desktops put buttons where they belong, but the roles are equal: they stay in our order.
    const std::vector<tui::Answer_t> answers = tui::ButtonsOf(flags);
    std::vector<QAbstractButton*> buttons;
    for (const tui::Answer_t answer : answers) {
        buttons.push_back(box.addButton(Q(tui::ButtonText(answer)), QMessageBox::ActionRole));
    }
    box.setDefaultButton(static_cast<QPushButton*>(buttons.front()));
    box.exec();
    for (std::size_t i = 0; i < buttons.size(); ++i) {
        if (box.clickedButton() == buttons[i]) {
            return answers[i];
        }
    }
    return answers.front();
}

}  // namespace

int MessageBox_t::Ask(const std::wstring& question, std::uint32_t flags) {
    return OnMainThread([&] { return AskHere(mWindow, mTitle, question, flags); });
}

}  // namespace app
