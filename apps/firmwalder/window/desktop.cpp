#include "firmwalder/window/desktop.h"

#include <QApplication>
#include <QMessageBox>
#include <QScreen>

#include "firmwalder/window/main_thread.h"
#include "firmwalder/window/pages.h"

namespace app {

void WindowDesktop_t::Deactivate() {
    mWindow.lower();
}

void WindowDesktop_t::ShowAlert(const std::wstring& message, const std::wstring& details,
                                const std::wstring& button) {
    OnMainThread([&] {
        QMessageBox box(&mWindow);
        box.setObjectName("alert");
        box.setIcon(QMessageBox::Warning);
        box.setTextFormat(Qt::PlainText);
        box.setText(Q(message));
        box.setInformativeText(Q(details));
        box.addButton(Q(button), QMessageBox::AcceptRole);
        box.exec();
    });
}

bool WindowDesktop_t::IsAppModal() {
    return QApplication::activeModalWidget() != nullptr;
}

float WindowDesktop_t::MainScreenScaleFactor() {
    return static_cast<float>(QGuiApplication::primaryScreen()->devicePixelRatio());
}

}  // namespace app
