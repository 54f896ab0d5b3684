// Through udisks2, the service that unmounts for users what they plugged in.
#include <fcntl.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <set>
#include <vector>

#include "plat/linux/mounts.h"
#include "plat/volumes.h"

namespace plat::volumes {

namespace {

constexpr char cService[] = "org.freedesktop.UDisks2";
constexpr char cManager[] = "org.freedesktop.UDisks2.Manager";
constexpr char cBlock[] = "org.freedesktop.UDisks2.Block";
constexpr char cFileSystem[] = "org.freedesktop.UDisks2.Filesystem";
constexpr char cDrive[] = "org.freedesktop.UDisks2.Drive";
constexpr char cBusy[] = "org.freedesktop.UDisks2.Error.DeviceBusy";
constexpr std::uint64_t cPatience = 600'000'000;  // microseconds; there are slow disks

void Check(int status) {
    if (status < 0) {
        throw std::system_error(-status, std::generic_category());
    }
}

// Has a "Drive" for each disk and a "Block" for each thing that can be mounted. What it cannot do
// is thrown as a std::system_error.
class DiskService {
public:
    DiskService() {
        sd_bus* bus = nullptr;
        Check(sd_bus_open_system(&bus) < 0 ? -ENOSYS : 0);
        mBus.reset(bus);
        Check(sd_bus_set_method_call_timeout(bus, cPatience));
    }

    // "" when the device, such as "/dev/sdb1", is not known.
    std::string BlockOf(const std::string& device) const {
        const Message reply = Call("/org/freedesktop/UDisks2/Manager", cManager, "ResolveDevice",
                                   "a{sv}a{sv}", 1, "path", "s", device.c_str(), 0);
        const char* block = "";
        Check(sd_bus_message_enter_container(reply.get(), 'a', "o"));
        Check(sd_bus_message_read(reply.get(), "o", &block));
        return block;
    }

    // "/" for a block that is on none.
    std::string DriveOf(const std::string& block) const {
        const Message reply = Get(block, cBlock, "Drive");
        const char* drive = "";
        Check(sd_bus_message_read(reply.get(), "v", "o", &drive));
        return drive;
    }

    // From one of the folders that it is mounted on.
    void Unmount(const std::string& block) const {
        Call(block, cFileSystem, "Unmount", "a{sv}", 0);
    }

    bool IsEjectable(const std::string& drive) const {
        const Message reply = Get(drive, cDrive, "Ejectable");
        int ejectable = false;
        Check(sd_bus_message_read(reply.get(), "v", "b", &ejectable));
        return ejectable;
    }

    void Eject(const std::string& drive) const { Call(drive, cDrive, "Eject", "a{sv}", 0); }

private:
    struct Release {
        void operator()(sd_bus* bus) const { sd_bus_flush_close_unref(bus); }
        void operator()(sd_bus_message* message) const { sd_bus_message_unref(message); }
    };
    using Message = std::unique_ptr<sd_bus_message, Release>;

    // The arguments follow their types.
    template <typename... Arguments>
    Message Call(const std::string& object, const char* interface, const char* function,
                 const char* types, Arguments... arguments) const {
        sd_bus_error error = SD_BUS_ERROR_NULL;
        sd_bus_message* reply = nullptr;
        int status = sd_bus_call_method(mBus.get(), cService, object.c_str(), interface, function,
                                        &error, &reply, types, arguments...);
        if (sd_bus_error_has_name(&error, SD_BUS_ERROR_SERVICE_UNKNOWN)) {
            status = -ENOSYS;
        } else if (sd_bus_error_has_name(&error, cBusy)) {
            status = -EBUSY;
        }
        sd_bus_error_free(&error);
        Check(status);
        return Message(reply);
    }

    Message Get(const std::string& object, const char* interface, const char* property) const {
        return Call(object, "org.freedesktop.DBus.Properties", "Get", "ss", interface, property);
    }

    std::unique_ptr<sd_bus, Release> mBus;
};

// The device that is mounted on a folder; "" when none is.
std::string MountedDevice(const std::string& folder) {
    using Path = std::filesystem::path;
    std::string device;
    for (const Mount& mount : Mounts()) {
        if (Path(mount.folder) / "" == Path(folder) / "") {  // with or without a last slash
            device = mount.source;
        }
    }
    return device;
}

void WriteOut(const std::string& folder) {
    const int volume = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    Check(volume < 0 ? -errno : 0);
    const int status = syncfs(volume) < 0 ? -errno : 0;
    close(volume);  // or it would be in use
    Check(status);
}

// The folders of all volumes that are in the same USB device, such as those of a card in it.
std::set<std::string> Partners(const std::string& device) {
    const std::vector<Volume> volumes = ListRemovable();
    const auto own = std::ranges::find_if(volumes, [&](const Volume& volume) {
        return MountedDevice(volume.folder) == device && !volume.usbPlace.empty();
    });
    std::set<std::string> folders;
    for (const Volume& volume : volumes) {
        if (own != volumes.end() && volume.usbPlace == own->usbPlace) {
            folders.insert(volume.folder);
        }
    }
    return folders;
}

void UnmountAll(const DiskService& service, const std::string& device, const std::string& drive) {
    const std::set<std::string> partners = Partners(device);
    for (const Mount& mount : Mounts()) {
        const std::string block =
            mount.source.starts_with("/dev/") ? service.BlockOf(mount.source) : "";
        const bool leaves = mount.source == device || partners.contains(mount.folder) ||
                            (drive != "/" && !block.empty() && service.DriveOf(block) == drive);
        if (leaves) {
            service.Unmount(block);
        }
    }
}

}  // namespace

std::error_code Eject(const std::string& folder) {
    try {
        WriteOut(folder);
        const DiskService service;
        const std::string device = MountedDevice(folder);
        const std::string block = service.BlockOf(device);
        Check(block.empty() ? -ENODEV : 0);
        const std::string drive = service.DriveOf(block);
        UnmountAll(service, device, drive);
        if (drive != "/" && service.IsEjectable(drive)) {
            service.Eject(drive);
        }
        return {};
    } catch (const std::system_error& failure) {
        return failure.code();
    }
}

}  // namespace plat::volumes
