// What changes once there is a window.
#include <QApplication>
#include <clocale>

#include "probe/commands.h"

namespace probe {

namespace {

void Qt(const std::vector<std::string>&, Answer_t& answer) {
    static int count = 1;
    static char program[] = "probe";
    static char* arguments[] = {program, nullptr};
    [[maybe_unused]] static const auto& application = *new QApplication(count, arguments);
    // It has switched to the user's locale, where numbers in files may get a decimal comma.
    std::setlocale(LC_NUMERIC, "C");
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"qt", "", "ok, after making the Qt application object as the window does", Qt},
};

}  // namespace

std::span<const Verb_t> QtVerbs() {
    return cVerbs;
}

}  // namespace probe
