#pragma once

#include <set>
#include <string>
#include <vector>

#include "DXH/device.h"

// Adventures on devices. There each is a metadata file, which names the device's other files that
// belong to it.
namespace dxh {

class DeviceXferIntf_t;

using Adventures_t = std::vector<glo::SmartPtr_t<adv::Adventure_t>>;

// Sends the metadata alone. Throws CommunicationsError_t when they can't be written. When the
// device is full the user is told, and the thread ends.
void SendAdvFile(const DeviceXferIntf_t& files, const adv::Adventure_t& adventure,
                 const std::wstring& path, const TransferContext_t& context);

// Finds the adventures on a device, without those whose file is damaged or can't be read. Throws
// when the device is gone.
void DiscoverAdventures(const DeviceXferIntf_t& files, Adventures_t& adventures);

// What belongs to the adventures, in upper case; without their overlays.
void AdventureComponentFiles(const Adventures_t& adventures, std::set<std::wstring>& names);

}  // namespace dxh
