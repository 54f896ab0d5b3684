#pragma once

#include <optional>

#include "TUI/message_box.h"

class QWidget;

namespace app {

// Asks in a window of its own. Any thread may ask; the question is shown by the main thread. Asked
// once more while it stands there, it gets the default answer at once.
class MessageBox_t : public tui::MessageBoxIntf_t {
public:
    explicit MessageBox_t(QWidget* window) : mWindow(window) {}
    // The title stands above the questions that follow.
    void setTitle(const std::wstring& title) { mTitle = title; }
    int Ask(const std::wstring& question, std::uint32_t flags) override;

private:
    long Show(const std::wstring& question, const win::Question_t& box);

    QWidget* mWindow;
    std::wstring mTitle;
    std::optional<std::wstring> mShown;  // main thread only
};

}  // namespace app
