#include "firmwalder/failure.h"

#include "DXH/kinds/usb_gps.h"
#include "IOU/devices.h"
#include "WIN/files/folders.h"
#include "firmwalder/device.h"
#include "firmwalder/text.h"

namespace app {

Failure_t RecentFailure(const BrelkoDevice& device) {
    switch (device.recentTransferError()) {
        case kBREErrorTransferErrorDeviceFull:
            return {Text("Device Full"),
                    Text("Your Brelko Device is full and cannot support any additional updates")};
        case kBREErrorDeviceNotAvailableError:
            return {Text("The device did not answer."), Text("It may still be installing")};
        case kBREErrorTransferErrorCorruptFile:
            return {Text("The update file is corrupted."), {}};
        case kBREErrorTransferErrorUpdateWaits:
            return {Text("Another update is waiting on the device."),
                    Text("Let the device install %@ first", device.waitingFile())};
        case kBREErrorTransferErrorDeviceBusy:
            return {Text("The device is already being updated."), Text("Wait for the other run")};
        case kBREErrorTransferErrorWriteProtected:
            return {Text("The device is write-protected."), Text("Remove the protection")};
        case kBREErrorTransferErrorNoPlace:
            return {Text("The device names no place for this update."), Text("Contact Brelko")};
        case kBREErrorTransferErrorNoFirmware:
            return {Text("This file is no update."), Text("A firmware image must be called .bin")};
        case kBREErrorTransferErrorNoRoomHere:
            return {Text("This computer couldn't unpack the update."),
                    Text("Make room for %@", win::AppTempPath())};
        default:
            return {};
    }
}

std::wstring AdviceOnClosedUnit(const dxh::Devices_t& found) {
    std::vector<std::string> usable;
    for (const auto& device : found) {
        if (const auto* unit = dynamic_cast<const dxh::UsbGps_t*>(device.Get())) {
            usable.push_back(unit->LinkName());
        }
    }
    const std::error_code obstacle = iou::ObstacleToBrelkoDevice(usable);
    if (!obstacle) {
        return {};
    }
    return Text(obstacle == std::errc::permission_denied ? "You have no permission to use it"
                                                         : "Another program is using it");
}

}  // namespace app
