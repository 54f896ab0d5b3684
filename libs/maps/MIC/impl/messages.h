#pragma once

#include <string>

#include "GLO/exception.h"
#include "TUI/message_box.h"
#include "base/resource.h"

namespace mic::impl {

// The texts of transfers to devices, of which building an image is a part.
inline constexpr base::string::TextTable_t Text("dxh");

// Ends a worker thread with a message.
[[noreturn]] inline void ShowAndExit(tui::MessageBoxIntf_t& messageBox, const std::wstring& text) {
    messageBox.Ask(text, tui::gcWarning);
    throw glo::ExitThread_t();
}

}  // namespace mic::impl
