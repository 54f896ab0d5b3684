#pragma once

#include <functional>

namespace tui {
class MessageBoxIntf_t;
}

namespace dxh {

// Runs a transfer over a link. The errors of the link and of the records are told to the user, and
// become glo::ExitThread_t. Others pass, a cancel among them.
void TellingOfLinkErrors(tui::MessageBoxIntf_t& box, const std::function<void()>& transfer);

}  // namespace dxh
