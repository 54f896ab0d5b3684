#pragma once

#include <optional>
#include <string>
#include <vector>

#include "plat/usb.h"

// The maker's units that are plugged in and speak the link protocol.
namespace iou {

// Tells by vendor, product and release. The setting "UsbVendorId" can name another vendor.
bool IsBrelkoDevice(const plat::usb::Identity& device);

// The link names of the units, with which iou::UsbLink_t opens them, in the system's order. A name
// stays the same when the unit restarts. Throws Exception_t when the system will not tell.
std::vector<std::string> FindAllBrelkoDevices();
std::optional<std::string> FindFirstBrelkoDevice();

// What keeps us from a unit that is not among the names of the usable ones: `permission_denied`, or
// `device_or_resource_busy` while another program has it. No error when nothing does. Does not
// throw.
std::error_code ObstacleToBrelkoDevice(const std::vector<std::string>& usable);

}  // namespace iou
