#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "support/made_up_service.h"

// Plays udisks2 on a private bus, as long as it lives.
class MadeUpDiskService_t {
public:
    // The drives by device file, such as "/dev/sdb1".
    using Drives_t = std::map<std::string, std::string>;

    explicit MadeUpDiskService_t(const Drives_t& drives) : mDrives(drives) {}

    std::string busy;         // a device file that a program uses
    bool isEjectable = true;  // each drive
    std::function<void()> onUnmount = [] {};

    // What the service was asked to do: "Unmount /dev/sdb1", "Eject /stick".
    std::vector<std::string> done;

private:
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

    Drives_t mDrives;
    const MadeUpService_t mService{
        {"org.freedesktop.UDisks2"},
        [this](sd_bus_message* call, sd_bus_error* error) { return Answer(call, error); }};
};
