#pragma once

#include <stdlib.h>

#include <fstream>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "plat/process.h"
#include "support/control_test.h"

// An X server without a screen, and a window manager on it, for this process alone. They end with
// it, however it ends.
class Display_t {
public:
    static void StartOnce() { [[maybe_unused]] static const auto& display = *new Display_t; }

    // Runs a command of the shell, and tells whether it succeeded.
    static bool Run(const std::string& command) { return system(command.c_str()) == 0; }

private:
    Display_t() {
        std::string number;
        Await("Xvfb", [&] {
            std::ifstream file(mNumberPath);
            return std::getline(file, number) && !file.eof();  // the whole line is there
        });
        setenv("DISPLAY", (":" + number).c_str(), true);
        setenv("QT_QPA_PLATFORM", "xcb", true);
        // Otherwise Qt looks for the services of a whole desktop, and may find the user's.
        setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", true);
        mWindowManager.emplace(InBackground("openbox --sm-disable"));
        Await("openbox", [] { return Run("xdotool get_desktop >/dev/null 2>&1"); });
    }

    static std::vector<std::string> InBackground(const std::string& command) {
        return {"setpriv", "--pdeathsig", "TERM",
                "sh",      "-c",          "exec " + command + " >/dev/null 2>&1"};
    }

    template <typename Condition>
    static void Await(const char* program, Condition isReady) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!isReady()) {
            if (std::chrono::steady_clock::now() > end) {
                throw std::runtime_error(std::string(program) + " does not start");
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }

    const std::string mNumberPath = testing::TempDir() + "display-number";
    // A server that resets itself when its last client leaves would lose one that comes just then.
    plat::BackgroundProgram mServer{
        InBackground("Xvfb -noreset -screen 0 1000x800x24 -displayfd 3 3>" + mNumberPath)};
    std::optional<plat::BackgroundProgram> mWindowManager;
};

struct WithDisplay_t {
    WithDisplay_t() { Display_t::StartOnce(); }
};

// A test with a real pointer, and with windows that take the keyboard from each other. Its events
// come from outside the process, as the user's do.
//
// Run it by itself, as ctest does: Qt's application object must not be there yet.
class DisplayTest : private WithDisplay_t, public ControlTest {
protected:
    // What xdotool does: "click 1", "key Down".
    static void Act(const std::string& commands) {
        EXPECT_TRUE(Display_t::Run("xdotool " + commands)) << commands;
    }

    // The widget's window may still be on its way to its place.
    static void MovePointerTo(const QWidget& widget, const QPoint& point) {
        EXPECT_TRUE(WaitUntil([&] {
            const QPoint place = widget.mapToGlobal(point);
            if (QCursor::pos() == place) {
                return true;
            }
            Act("mousemove " + std::to_string(place.x()) + " " + std::to_string(place.y()));
            return false;
        }));
    }
    static void ClickOn(const QWidget& widget, const QPoint& point, int button = 1) {
        MovePointerTo(widget, point);
        Act("click " + std::to_string(button));
    }
};
