#pragma once

#include "DXH/device.h"
#include "GLO/exception.h"
#include "TUI/message_box.h"
#include "probe/commands.h"

namespace probe {

// Gives the default answers, or always Yes, and keeps what was asked and told.
class KeptMessages_t : public tui::ConsoleMessageBox_t {
public:
    explicit KeptMessages_t(bool saysYes = false) : mSaysYes(saysYes) {}

    int Ask(const std::wstring& question, std::uint32_t flags) override {
        mText += question;
        const int answer = ConsoleMessageBox_t::Ask(question, flags);
        return mSaysYes ? tui::Yes : answer;
    }

    // Calls a transfer that uses this box. If it tells the user something and ends its thread, that
    // becomes the answer.
    template <typename Transfer>
    void Watch(Transfer transfer) {
        try {
            transfer();
        } catch (const glo::ExitThread_t&) {
            throw EndedWithMessage_t{mText};
        }
    }

private:
    bool mSaysYes;
    std::wstring mText;
};

}  // namespace probe
