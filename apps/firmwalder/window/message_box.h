#pragma once

#include "TUI/message_box.h"

class QWidget;

namespace app {

// Asks in a window of its own. Any thread may ask; the question is shown by the main thread.
class MessageBox_t : public tui::MessageBoxIntf_t {
public:
    explicit MessageBox_t(QWidget* window) : mWindow(window) {}
    // Stands above the questions that follow.
    void setTitle(const std::wstring& title) { mTitle = title; }
    int Ask(const std::wstring& question, std::uint32_t flags) override;

private:
    QWidget* mWindow;
    std::wstring mTitle;
};

}  // namespace app
