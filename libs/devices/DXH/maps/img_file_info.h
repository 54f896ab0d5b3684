#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "WIN/unique_device_id.h"

namespace udb {
class Database_t;
}

namespace dxh {

class Device_t;

// A map image on a device, and which maps it holds.
struct ImgFileInfo_t {
    struct UniqueMapRegionId_t {
        std::uint32_t productId = 0;
        std::uint32_t regionId = 0;

        auto operator<=>(const UniqueMapRegionId_t&) const = default;
    };

    void AddMaps(const udb::Database_t& maps);  // those that the image lists
    bool HasMaps() const { return !mapRegionIds.empty(); }

    win::UniqueDeviceId_t deviceId{};                  // that of MapVolumeId()
    std::wstring path{};                               // absolute
    std::wstring relativePath{};                       // below the volume, in upper case
    bool preprogrammed = false;                        // it came with the device
    std::map<std::uint32_t, std::wstring> products{};  // names by id
    std::set<UniqueMapRegionId_t> mapRegionIds{};
    std::uint64_t size = 0;     // in bytes
    std::wstring partNumber{};  // filled up with blanks; FileNameFor() makes a name of it
};

using ImgFileInfos_t = std::vector<ImgFileInfo_t>;

// How the records of map images name a device's volume. Tables that are searched for the id of a
// record need this one as well: unlike Device_t::UniqueDeviceId() it has no card id.
win::UniqueDeviceId_t MapVolumeId(const Device_t& device);

// Appends a record of each map image on a device, in the order of its MapLocations(). Images that
// can't be read or list no maps are left out. A device that shows no files has none.
//
// Throws DeviceException_t for a file that can't be opened. DeviceImgFileInfoCache() passes that
// over, and does not read an image twice.
void GetInfoForImgFilesOnDevice(const Device_t& device, ImgFileInfos_t& images);

}  // namespace dxh
