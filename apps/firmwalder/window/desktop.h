#pragma once

#include "GUI/alert.h"

namespace app {

// The desktop while our window is shown: alerts are sheets of Qt's, and what is opened goes to the
// user's programs.
class WindowDesktop_t : public gui::WidgetDesktop_t {
public:
    explicit WindowDesktop_t(QWidget& window) : mWindow(window) {}

    void Deactivate() override;
    QWidget* MainWindow() override { return &mWindow; }
    bool IsAppModal() override;
    float MainScreenScaleFactor() override;

private:
    QWidget& mWindow;
};

}  // namespace app
