#pragma once

#include <string>

#include "DXH/device.h"
#include "IOA/product_inventory.h"
#include "IOA/protocols.h"
#include "probe/commands.h"

// How answers write down what devices tell about themselves.
namespace probe {

std::string VersionWord(int version);    // `3.05` for 305
int VersionOf(const std::string& word);  // also takes the number that devices send, `305`

std::string ProtocolsWord(const ioa::Protocols_t& protocols);  // `L001 A010`
ioa::Protocols_t ProtocolsOf(const std::string& word);

// A line a region: region, version, types, part number, description.
void InventoryLines(const ioa::ProductInventory_t& inventory, Answer_t& answer);

// The name of the first unit's link. Throws glo::Exception_t when no unit is plugged in.
std::string FirstUnit();

// A storage of the first device that speaks MTP, by its id.
glo::SmartPtr_t<dxh::Device_t> MtpStorageAt(const std::string& id);

// A device for transfers: `mtp:ID`, the link name of a unit, or a folder that stands for a volume.
// One without a description file is a plain card.
glo::SmartPtr_t<dxh::Device_t> TransferDeviceAt(const std::string& place);

// The absolute path of a folder, with a "/" at its end.
std::wstring FolderOf(const std::string& word);

std::vector<std::string> CapabilityWords(const dxh::Capabilities_t& capabilities);

}  // namespace probe
