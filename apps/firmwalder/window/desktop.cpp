/*
 * Answers the alert code's questions about the desktop from Qt's application-wide state, and makes
 * way for other programs by lowering the window.
 */
#include "firmwalder/window/desktop.h"

#include <QApplication>
#include <QScreen>

namespace app {

void WindowDesktop_t::Deactivate() {
    mWindow.lower();
}

bool WindowDesktop_t::IsAppModal() {
    return QApplication::activeModalWidget() != nullptr;
}

float WindowDesktop_t::MainScreenScaleFactor() {
    return static_cast<float>(QGuiApplication::primaryScreen()->devicePixelRatio());
}

}  // namespace app
