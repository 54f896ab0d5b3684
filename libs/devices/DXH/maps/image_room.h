#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <tuple>

#include "DXH/maps/img_file_info.h"

// The room that maps take on the volumes of a device: its own memory and its cards.
namespace mic {

// Orders volumes by their unit, and then within it. Those without a unit id come first: these are
// the cards.
struct VolumeOrder_t {
    bool operator()(const win::UniqueDeviceId_t& a, const win::UniqueDeviceId_t& b) const {
        return std::tie(a.unitId, a.volumePath) < std::tie(b.unitId, b.volumePath);
    }
};
// Free bytes by dxh::MapVolumeId().
using FreeSpaces_t = std::map<win::UniqueDeviceId_t, std::uint64_t, VolumeOrder_t>;

// The size of the files that the device needs beside the images of these maps, in bytes.
std::uint64_t AdditionalFilesSize(const std::set<unsigned int>& products,
                                  const dxh::Device_t& device);
std::uint64_t AdditionalFilesSizeEstimate(const udb::Database_t& maps, const dxh::Device_t& device);

// Counts the room of images that are to be removed as free. Images on other volumes change nothing.
void UpdateFreeSpaceForRemovedImgs(const dxh::ImgFileInfos_t& images, FreeSpaces_t& freeSpaces);

}  // namespace mic
