/*
 * Picks the maker's units out of all USB devices that the system lists and gives their places as
 * link names. For units that the caller could not use, it tries to open and claim them to learn
 * what is in the way.
 */
#include "IOU/devices.h"

#include <algorithm>

#include "IOU/exception.h"
#include "base/settings.h"
#include "plat/maker.h"

namespace iou {

namespace {

constexpr int cProduct = 3;
constexpr int cRelease = 1;

}  // namespace

// The vendor is looked up at each call, so a changed setting counts at once.
bool IsBrelkoDevice(const plat::usb::Identity& device) {
    return device.vendor == base::settings::GetInt32("UsbVendorId", plat::maker::gcUsbVendorId) &&
           device.product == cProduct && device.release == cRelease;
}

std::vector<std::string> FindAllBrelkoDevices() {
    std::vector<plat::usb::Identity> devices;
    if (plat::usb::List(devices)) {
        throw Exception_t(__FILE__, __LINE__);
    }
    std::vector<std::string> names;
    for (const plat::usb::Identity& device : devices) {
        if (IsBrelkoDevice(device)) {
            names.push_back(device.place);
        }
    }
    return names;
}

std::optional<std::string> FindFirstBrelkoDevice() {
    const std::vector<std::string> names = FindAllBrelkoDevices();
    return names.empty() ? std::nullopt : std::optional(names.front());
}

std::error_code ObstacleToBrelkoDevice(const std::vector<std::string>& usable) {
    std::vector<plat::usb::Identity> identities;
    // The error is dropped here, because this function must not throw; a unit that is not listed
    // shows no obstacle.
    plat::usb::List(identities);
    for (const plat::usb::Identity& identity : identities) {
        if (!IsBrelkoDevice(identity) || std::ranges::count(usable, identity.place) > 0) {
            continue;
        }
        // Lives for one round only, so a unit claimed as a trial is let go again.
        plat::usb::Device device;
        std::error_code error = device.Open(identity.place);
        if (!error) {
            error = device.Claim();
        }
        // Other errors, such as a unit unplugged since the listing, don't count, and the search
        // goes on.
        if (error == std::errc::permission_denied || error == std::errc::device_or_resource_busy) {
            return error;
        }
    }
    return {};
}

}  // namespace iou
