/*
 * Collects the map images of a device and reads an image file only if its path and stamp are not
 * yet known. The table is shared by the whole program and is filled as devices are asked.
 */
#include "DXH/maps/img_file_cache.h"

#include "DXH/exception.h"
#include "DXH/impl/img_file_reader.h"

namespace dxh {

void DeviceImgFileInfoCache_t::ImgFileInfo(const Device_t& device, ImgFileInfos_t& images) {
    for (const std::wstring& path : PlacesOfImages(device)) {
        try {
            Add(device, path, images);
        } catch (const DeviceException_t&) {  // it is read when it can be reached again
        }
    }
}

void DeviceImgFileInfoCache_t::Add(const Device_t& device, const std::wstring& path,
                                   ImgFileInfos_t& images) {
    const DeviceXferIntf_t& files = device.GetFileXferIntf();
    if (!files.FileExists(path)) {
        return;
    }
    // The stamp is part of the key, so a file that was changed is read anew. The entry for its old
    // state stays until Clear().
    const FileStamp_t stamp = files.FileStamp(path);
    ImgFileInfo_t image = DescribeFile(device, path, stamp.size);
    const ImgFileKey_t key(files.AbsolutePath(path), stamp);
    auto known = mFiles.find(key);
    if (known == mFiles.end()) {
        // A failed read is not remembered, so the next call tries the file again.
        if (!ReadImage(files, image)) {
            return;
        }
        known = mFiles.emplace(key, image).first;
    }
    // A file without maps stays in the table, which saves reading it again, but is not reported.
    if (known->second.HasMaps()) {
        images.push_back(known->second);
        images.back().deviceId = image.deviceId;  // another unit may be mounted at the same place
    }
}

DeviceImgFileInfoCache_t& DeviceImgFileInfoCache() {
    static auto& cache = *new DeviceImgFileInfoCache_t;
    return cache;
}

ImgFileInfos_t CachedImgFiles(const Device_t& device, const Device_t* card) {
    ImgFileInfos_t images;
    DeviceImgFileInfoCache().ImgFileInfo(device, images);
    if (card != nullptr) {
        DeviceImgFileInfoCache().ImgFileInfo(*card, images);
    }
    return images;
}

}  // namespace dxh
