#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "plat/volumes.h"

// The mounted volumes that can be taken out. A device of the maker is one with a description file,
// "Brelko/BrelkoDevice.xml" in whatever case; all others are plain media, such as a memory card.
//
// Each call looks at what is mounted now. Nothing here throws; a volume that can't be read is a
// plain medium.
namespace iom {

using Disk_t = plat::volumes::Volume;

// The volumes by their paths, which end in "/", with the names that people know them by.
std::map<std::wstring, std::wstring> FindAllRemovableVolumes();

std::vector<Disk_t> FindAllBrelkoDevices();
std::optional<Disk_t> FindFirstBrelkoDevice();
std::vector<Disk_t> FindAllRemovableMedia();
bool IsBrelkoMassStorage(const Disk_t& disk);

std::wstring GetBrelkoDevicePath(const Disk_t& disk);     // without a "/" at the end
std::wstring GetBrelkoDeviceXMLPath(const Disk_t& disk);  // where the file is, or would be
std::wstring GetBrelkoDeviceName(const Disk_t& disk);

// The media that are in the maker's device at that path. Paths end in "/".
std::vector<Disk_t> FindAllMediaForDeviceAtVolume(const std::wstring& path);
// The volumes of the maker's device that the medium at that path is in. Paths end in "/".
std::vector<Disk_t> FindAllMStorsForMediaAtVolume(const std::wstring& path);

}  // namespace iom
