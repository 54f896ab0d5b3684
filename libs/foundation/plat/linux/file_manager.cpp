/*
 * Asks the desktop's file manager over the user's bus to show one file, and waits for the answer;
 * without a bus or a service that answers well, the result is false.
 */
#include "plat/file_manager.h"

#include <systemd/sd-bus.h>

#include <cstdint>
#include <memory>

namespace plat {

bool ShowInFileManager(const std::string& fileUrl) {
    constexpr char cService[] = "org.freedesktop.FileManager1";
    constexpr std::uint64_t cPatience = 10'000'000;  // microseconds; it may have to start first
    constexpr char cNoStartupId[] = "";

    sd_bus* bus = nullptr;
    if (sd_bus_open_user(&bus) < 0) {
        return false;
    }
    const std::unique_ptr<sd_bus, sd_bus* (*)(sd_bus*)> owner(bus, sd_bus_close_unref);
    sd_bus_set_method_call_timeout(bus, cPatience);
    // "ass" is an array of strings, of length 1 here, then one string.
    return sd_bus_call_method(bus, cService, "/org/freedesktop/FileManager1", cService, "ShowItems",
                              nullptr, nullptr, "ass", 1, fileUrl.c_str(), cNoStartupId) >= 0;
}

}  // namespace plat
