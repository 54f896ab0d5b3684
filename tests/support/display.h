#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "plat/process.h"

// An X server without a screen, and a window manager on it, for this process alone. They end with
// it, however it ends.
class Display_t {
public:
    static void StartOnce() { [[maybe_unused]] static const auto& display = *new Display_t; }

    // Runs a command of the shell, and tells whether it succeeded.
    static bool Run(const std::string& command) { return system(command.c_str()) == 0; }

private:
    friend class WaylandDesktop_t;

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

// A Wayland desktop in a window of that display, for programs that are started while it lives. They
// get the keys that are pressed there.
class WaylandDesktop_t {
public:
    WaylandDesktop_t() {
        Display_t::StartOnce();
        setenv("XDG_RUNTIME_DIR", mFolder.c_str(), true);
        std::filesystem::create_directory(mFolder);
        std::filesystem::permissions(mFolder, std::filesystem::perms::owner_all);
        mCompositor.emplace(Display_t::InBackground(
            "weston --backend=x11-backend.so --use-pixman --no-config --idle-time=0"
            " --socket=wayland-test"));
        Display_t::Await("weston",
                         [this] { return std::filesystem::exists(mFolder + "/wayland-test"); });
        setenv("WAYLAND_DISPLAY", "wayland-test", true);
        setenv("QT_QPA_PLATFORM", "wayland", true);
    }
    ~WaylandDesktop_t() { setenv("QT_QPA_PLATFORM", "xcb", true); }

    void End() { mCompositor.reset(); }

private:
    const std::string mFolder = testing::TempDir() + "wayland";
    std::optional<plat::BackgroundProgram> mCompositor;
};
