#pragma once

#include "DXH/device.h"
#include "DXH/maps/img_file_info.h"

// Reads what is known of the map images on a device, one at a time. Throws DeviceException_t for a
// file that can't be reached.
namespace dxh {

// Where there may be map images. Logs that a device shows no files, and gives none then.
std::vector<std::wstring> PlacesOfImages(const Device_t& device);

// A record of a map image by its path and size alone.
ImgFileInfo_t DescribeFile(const Device_t& device, const std::wstring& path, std::uint64_t size);
// Adds what the image tells to its record. A damaged one has no maps. Neither has one that can't be
// read to the end: the answer is false then, since the next try may succeed.
bool ReadImage(const DeviceXferIntf_t& files, ImgFileInfo_t& image);

}  // namespace dxh
