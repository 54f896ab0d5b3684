// What changes once there is a window.
#include <QApplication>
#include <clocale>
#include <future>

#include "GUI/alert.h"
#include "TUI/alert.h"
#include "plat/run_loop.h"
#include "probe/commands.h"
#include "probe/widgets/qt_application.h"

namespace probe {

namespace {

using namespace std::chrono_literals;

void Qt(const std::vector<std::string>&, Answer_t& answer) {
    StartQt();
    win::SetDesktop(std::make_unique<gui::WidgetDesktop_t>());
    answer.Ok();
}

void Ask(const std::vector<std::string>& arguments, Answer_t& answer) {
    // Asks on a worker while this thread keeps serving the main run loop. If it simply waited for
    // the result, a box that needs the main thread could never be answered. Arguments are parsed
    // on the worker too, and get() throws their errors again here.
    auto result = std::async(std::launch::async, [&] {
        return gui::Ask(TextOf(arguments[1]), NumberOf<unsigned int>(arguments[0]));
    });
    while (result.wait_for(0s) != std::future_status::ready) {
        plat::RunLoop::Main().RunOnce(10ms);
    }
    answer.Line(NumberWord(result.get()));
}

constexpr Verb_t cVerbs[] = {
    {"qt", "", "ok, after making the Qt application object as the window does", Qt},
    {"control ask", "STYLE TEXT", "the result of gui::Ask on a worker; after qt, in a real box",
     Ask},
};

}  // namespace

void StartQt() {
    // Off screen only if no display is named and no platform is chosen, so a value set from
    // outside wins.
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") &&
        qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) {
        qputenv("QT_QPA_PLATFORM", "offscreen");
    }
    // QApplication keeps referring to the count and the arguments, so they must live as long as it
    // does.
    static int count = 1;
    static char program[] = "probe";
    static char* arguments[] = {program, nullptr};
    // A static local, so later calls reuse the object. It is not deleted.
    [[maybe_unused]] static const auto& application = *new QApplication(count, arguments);
    // It has switched to the user's locale, where numbers in files may get a decimal comma.
    std::setlocale(LC_NUMERIC, "C");
}

std::span<const Verb_t> QtVerbs() {
    return cVerbs;
}

}  // namespace probe
