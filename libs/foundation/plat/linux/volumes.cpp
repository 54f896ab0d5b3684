#include "plat/volumes.h"

#include <stdlib.h>

#include <filesystem>
#include <optional>
#include <regex>
#include <set>

#include "plat/fs.h"
#include "plat/linux/mounts.h"

namespace plat::volumes {

namespace {

using Path = std::filesystem::path;

Path DeviceTree() {
    const char* const replacement = getenv("PLAT_SYSFS");
    return replacement == nullptr ? "/sys" : replacement;
}

bool Holds(const Path& file, const std::string& line) {
    std::string content;
    return !fs::ReadFile(file, content) && content.substr(0, content.find('\n')) == line;
}

// Where the device tree has the disk or partition; empty for a file system without one. Those that
// run as programs have a number of their own, so the name of the device must do.
Path BlockDevice(const Mount& mount) {
    std::error_code error;
    const Path name = std::filesystem::weakly_canonical(mount.source, error).filename();
    for (const Path& link :
         {DeviceTree() / "dev/block" / mount.number, DeviceTree() / "class/block" / name}) {
        const Path device = std::filesystem::canonical(link, error);
        if (!error) {
            return device;
        }
    }
    return {};
}

// Readers that are built in call themselves fixed, even though their cards are not.
bool IsRemovable(const Path& blockDevice) {
    const Path disk =
        fs::Exists(blockDevice / "partition") ? blockDevice.parent_path() : blockDevice;
    return Holds(disk / "removable", "1") || Holds(disk / "device/type", "SD");
}

// The last USB device on the way; those before it are hubs. None when the disk is leaving the
// device tree.
std::optional<std::string> UsbPlace(const Path& blockDevice) {
    static const auto& form = *new std::regex("[0-9]+-[0-9]+(\\.[0-9]+)*");
    std::error_code error;
    const Path way = std::filesystem::relative(blockDevice, DeviceTree(), error);
    if (error) {
        return std::nullopt;
    }
    std::string place;
    for (const Path& component : way) {
        if (std::regex_match(component.string(), form)) {
            place = component;
        }
    }
    return place;
}

}  // namespace

std::vector<Volume> ListRemovable() {
    std::vector<Volume> volumes;
    std::set<Path> known;
    for (const Mount& mount : Mounts()) {
        const Path device = mount.root == "/" ? BlockDevice(mount) : Path();
        if (device.empty() || !IsRemovable(device)) {
            continue;
        }
        const auto usbPlace = UsbPlace(device);
        if (usbPlace && known.insert(device).second) {
            volumes.push_back({mount.folder, Label(mount.source), *usbPlace});
        }
    }
    return volumes;
}

}  // namespace plat::volumes
