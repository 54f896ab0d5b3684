#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>
#include <systemd/sd-bus.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <map>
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
        for (int i = 0; i < 1000 && !IsListening(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        EXPECT_TRUE(IsListening());
    }
    ~PrivateBus_t() {
        unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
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

// Plays udisks2 on a private bus, as long as it lives.
class MadeUpDiskService_t {
public:
    // By device file, such as "/dev/sdb1": the drive that it is on.
    using Drives_t = std::map<std::string, std::string>;

    explicit MadeUpDiskService_t(const Drives_t& drives) : mDrives(drives) {
        sd_bus_open_system(&mService);
        sd_bus_add_fallback(mService, nullptr, "/", Answer, this);
        EXPECT_LE(0, sd_bus_request_name(mService, "org.freedesktop.UDisks2", 0));
        mThread = std::thread([this] {
            while (!mStops) {
                if (sd_bus_process(mService, nullptr) == 0) {
                    sd_bus_wait(mService, 10'000);
                }
            }
        });
    }
    ~MadeUpDiskService_t() {
        mStops = true;
        mThread.join();
        sd_bus_flush_close_unref(mService);
    }

    std::string busy;         // a device file that a program uses
    bool isEjectable = true;  // each drive
    std::function<void()> onUnmount = [] {};

    // What it was asked to do: "Unmount /dev/sdb1", "Eject /stick".
    std::vector<std::string> done;

private:
    static int Answer(sd_bus_message* call, void* service, sd_bus_error* error) {
        return static_cast<MadeUpDiskService_t*>(service)->Answer(call, error);
    }

    // Objects have the paths of their device files.
    int Answer(sd_bus_message* call, sd_bus_error* error) {
        const std::string object = sd_bus_message_get_path(call);
        const std::string function = sd_bus_message_get_member(call);
        const char* text = nullptr;
        if (function == "ResolveDevice") {
            sd_bus_message_read(call, "a{sv}", 1, nullptr, "s", &text);
            return mDrives.contains(text) ? sd_bus_reply_method_return(call, "ao", 1, text)
                                          : sd_bus_reply_method_return(call, "ao", 0);
        }
        if (function == "Get") {
            sd_bus_message_read(call, "ss", nullptr, &text);
            return std::string(text) == "Drive"
                       ? sd_bus_reply_method_return(call, "v", "o", mDrives[object].c_str())
                       : sd_bus_reply_method_return(call, "v", "b", int{isEjectable});
        }
        if (object == busy) {
            return sd_bus_error_set(error, "org.freedesktop.UDisks2.Error.DeviceBusy", "in use");
        }
        done.push_back(function + " " + object);
        if (function == "Unmount") {
            onUnmount();
        }
        return sd_bus_reply_method_return(call, "");
    }

    PrivateBus_t mBus;
    Drives_t mDrives;
    sd_bus* mService = nullptr;
    std::atomic<bool> mStops = false;
    std::thread mThread;
};
