/*
 * Lets a process talk to made-up D-Bus services in place of the system's. A daemon listens on a
 * socket in a temporary folder, and DBUS_SYSTEM_BUS_ADDRESS leads whoever opens the system bus to
 * it. The variable holds for the whole process, so one such bus can be in use at a time. The
 * service claims its names before its thread starts, so callers find them as soon as it is
 * constructed.
 */
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>
#include <systemd/sd-bus.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "plat/process.h"

// A system bus that nobody but this process and its children sees. It has no services.
class PrivateBus_t {
public:
    PrivateBus_t() {
        std::string folder = testing::TempDir() + "bus-XXXXXX";
        mFolder = mkdtemp(folder.data());
        const std::string address = "unix:path=" + (mFolder / "bus").string();
        mDaemon.emplace(std::vector<std::string>{"dbus-daemon", "--session", "--nofork",
                                                 "--address=" + address});
        setenv("DBUS_SYSTEM_BUS_ADDRESS", address.c_str(), true);
        // Waits 1000 times 10 ms at most, about ten seconds, and then lets the test fail.
        for (int i = 0; i < 1000 && !IsListening(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        EXPECT_TRUE(IsListening());
    }
    ~PrivateBus_t() {
        unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
        // The daemon is let go before the folder with its socket is removed.
        mDaemon.reset();
        std::filesystem::remove_all(mFolder);
    }

private:
    // The socket's file is there a moment before the daemon listens.
    static bool IsListening() {
        sd_bus* bus = nullptr;
        const bool isListening = sd_bus_open_system(&bus) >= 0;
        sd_bus_close_unref(bus);
        return isListening;
    }

    std::filesystem::path mFolder;
    std::optional<plat::BackgroundProgram> mDaemon;
};

// Services on a private system bus. One function answers all their calls, on a thread of its own.
class MadeUpService_t {
public:
    using Answer_t = std::function<int(sd_bus_message* call, sd_bus_error* error)>;

    MadeUpService_t(const std::vector<const char*>& names, Answer_t answer)
        : mAnswer(std::move(answer)) {
        sd_bus_open_system(&mService);
        // As a fallback for "/", the function gets the calls for every object path.
        sd_bus_add_fallback(mService, nullptr, "/", Answer, this);
        for (const char* const name : names) {
            EXPECT_LE(0, sd_bus_request_name(mService, name, 0));
        }
        mThread = std::thread([this] {
            while (!mStops) {
                if (sd_bus_process(mService, nullptr) == 0) {
                    // The wait ends after 10 ms even without a message, so that the loop notices
                    // mStops soon.
                    sd_bus_wait(mService, 10'000);
                }
            }
        });
    }
    ~MadeUpService_t() {
        mStops = true;
        // The connection is closed after the thread has ended, as the two must not use it at once.
        mThread.join();
        sd_bus_flush_close_unref(mService);
    }

private:
    static int Answer(sd_bus_message* call, void* service, sd_bus_error* error) {
        return static_cast<MadeUpService_t*>(service)->mAnswer(call, error);
    }

    // Declared first, so the bus runs before the constructor connects to it and outlives the
    // connection.
    const PrivateBus_t mBus;
    const Answer_t mAnswer;
    sd_bus* mService = nullptr;
    std::atomic<bool> mStops = false;
    std::thread mThread;
};
