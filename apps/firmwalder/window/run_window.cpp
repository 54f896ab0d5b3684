#include "firmwalder/window/run_window.h"

#include <QApplication>
#include <QSessionManager>
#include <QTimer>
#include <clocale>
#include <cstdio>
#include <cstdlib>

#include "base/shutdown.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/installation.h"
#include "firmwalder/window/desktop.h"
#include "firmwalder/window/main_thread.h"
#include "firmwalder/window/program_window.h"
#include "firmwalder/window/window_controller.h"
#include "plat/machine.h"

namespace app {

namespace {

QtMessageHandler gUsualHandler = nullptr;

int EndWithoutDisplay() {
    std::fputs("There is no display for a window. /h tells what works without one.\n", stderr);
    return EXIT_FAILURE;
}

// When Qt can't reach the display, or misses a library that it needs there, it says so and ends the
// process as if it had crashed.
void HandleStartMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    gUsualHandler(type, context, text);
    if (type == QtFatalMsg) {
        std::_Exit(EndWithoutDisplay());
    }
}

}  // namespace

int RunWindow(int argc, char** argv, std::optional<std::uint32_t> unitId) {
    LogProgram();
    if (!plat::machine::HasDisplay() && !qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
        return EndWithoutDisplay();
    }
    gUsualHandler = qInstallMessageHandler(HandleStartMessage);
    QApplication application(argc, argv);
    qInstallMessageHandler(gUsualHandler);
    QGuiApplication::setDesktopFileName("Firmwalder");
    std::setlocale(LC_NUMERIC, "C");  // Qt took the user's, in which numbers in files can't be read
    QObject::connect(
        &application, &QGuiApplication::saveStateRequest,
        [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); });
    const MainThreadPump_t pump;
    // Never destroyed: the worker may still wait for a server when the window is closed.
    auto* controller = new FirmwalderWindowController(unitId);
    win::SetDesktop(std::make_unique<WindowDesktop_t>(controller->window()));
    controller->window().show();
    auto* program =
        new ProgramWindow_t(controller->window(), [=] { return controller->isUpdatingDevice(); });
    HoldExitDuringInstallations();
    QTimer::singleShot(0, [=] {
        BeginRun(*program);
        controller->refreshDeviceList();
    });
    const int status = QApplication::exec();
    controller->finish();
    EndRun();
    base::system::ShutDown();
    std::_Exit(status);
}

}  // namespace app
