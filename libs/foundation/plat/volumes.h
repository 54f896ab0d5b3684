#pragma once

#include <string>
#include <system_error>
#include <vector>

// Memory cards, sticks, and devices that look like one.
namespace plat::volumes {

struct Volume {
    std::string folder;  // that it is mounted on
    std::string label;   // may be ""
    // The bus and the ports on the way to the USB device that the volume is in, such as "1-2.3".
    // All volumes of one device have the same. "" when it is not on USB.
    std::string usbPlace;
};

// The volumes that are mounted now and can be taken out, in the order of the system's list. A
// volume that is mounted several times counts once.
//
// The environment variables PLAT_MOUNTINFO and PLAT_SYSFS name a mount list and a device tree that
// are read instead of the system's.
std::vector<Volume> ListRemovable();

// Writes out what the system still holds back, unmounts all volumes of the disk that this one is on
// and of the USB device that it is in, since they leave together, and ejects the disk where that
// can be done. It is never switched off: a device has yet to install what was copied to it. Takes
// as long as the disk does.
//
// An error means that the user has to eject the volume. It is `device_or_resource_busy` while a
// program uses it, and `function_not_supported` where nothing here can unmount for a user.
std::error_code Eject(const std::string& folder);

}  // namespace plat::volumes
