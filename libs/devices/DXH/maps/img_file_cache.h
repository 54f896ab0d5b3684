#pragma once

#include <map>
#include <string>
#include <utility>

#include "DXH/files/device_xfer.h"
#include "DXH/maps/img_file_info.h"

namespace dxh {

// Remembers the map images of devices, since it takes long to read one, until the program ends.
// Files without maps are remembered too. One thread at a time uses it.
class DeviceImgFileInfoCache_t {
public:
    // Like GetInfoForImgFilesOnDevice(), but passes over files that can't be reached.
    void ImgFileInfo(const Device_t& device, ImgFileInfos_t& images);
    void Clear() { mFiles.clear(); }

private:
    using ImgFileKey_t = std::pair<std::wstring, FileStamp_t>;  // its absolute path

    void Add(const Device_t& device, const std::wstring& path, ImgFileInfos_t& images);

    std::map<ImgFileKey_t, ImgFileInfo_t> mFiles;
};

DeviceImgFileInfoCache_t& DeviceImgFileInfoCache();

// What it knows of a device and of its memory card, if there is one.
ImgFileInfos_t CachedImgFiles(const Device_t& device, const Device_t* card);

}  // namespace dxh
