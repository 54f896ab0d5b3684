#pragma once

#include "GLO/exception.h"
#include "TUI/message_box.h"

namespace dxh {

// Asks about something that can't be undone, so No is the default.
inline bool Confirms(tui::MessageBoxIntf_t& box, const std::wstring& question) {
    return box.Ask(question, tui::gcYesNo | tui::gcWarning | tui::gcSecondButton) != tui::No;
}

// Ends a transfer that the user has been told about, and its thread. A box that can't be shown does
// not keep it from that.
[[noreturn]] inline void TellAndExit(tui::MessageBoxIntf_t& box, const std::wstring& message) {
    try {
        box.Ask(message, tui::gcWarning);
    } catch (const std::exception&) {
    }
    throw glo::ExitThread_t();
}

}  // namespace dxh
