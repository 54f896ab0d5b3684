#include "firmwalder/failure.h"

#include "firmwalder/device.h"
#include "firmwalder/text.h"

namespace app {

Failure_t RecentFailure(const BrelkoDevice& device) {
    switch (device.recentTransferError()) {
        case kBREErrorTransferErrorDeviceFull:
            return {Text("Device Full"),
                    Text("Your Brelko Device is full and cannot support any additional updates")};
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
        default:
            return {};
    }
}

}  // namespace app
