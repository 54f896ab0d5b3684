#include "firmwalder/window/desktop.h"

#include <QApplication>
#include <QMessageBox>
#include <QScreen>

#include "firmwalder/window/main_thread.h"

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
        box.setText(QString::fromStdWString(message));
        box.setInformativeText(QString::fromStdWString(details));
        box.addButton(QString::fromStdWString(button), QMessageBox::AcceptRole);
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
