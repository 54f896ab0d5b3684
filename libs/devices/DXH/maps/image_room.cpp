/*
 * Reckons with the bytes that maps need on a device and those that removed images give back. The
 * estimate reduces a database to its product ids and then asks the device like the exact variant.
 */
#include "DXH/maps/image_room.h"

#include "DXH/device.h"
#include "UDB/database/database.h"

namespace mic {

std::uint64_t AdditionalFilesSize(const std::set<unsigned int>& products,
                                  const dxh::Device_t& device) {
    // The call fills this list too, but only the byte count is used.
    std::multimap<dxh::Capability_t, std::wstring> files;
    unsigned long long bytes = 0;
    device.AdditionalFilesInfo(products, files, bytes);
    return bytes;
}

std::uint64_t AdditionalFilesSizeEstimate(const udb::Database_t& maps,
                                          const dxh::Device_t& device) {
    std::set<unsigned int> products;
    for (const auto& [productId, mapCount] : maps.map_counts()) {
        products.insert(productId);
    }
    return AdditionalFilesSize(products, device);
}

void UpdateFreeSpaceForRemovedImgs(const dxh::ImgFileInfos_t& images, FreeSpaces_t& freeSpaces) {
    for (const dxh::ImgFileInfo_t& image : images) {
        // Searched with find(), since operator[] would add an unknown volume with 0 bytes free.
        const auto volume = freeSpaces.find(image.deviceId);
        if (volume != freeSpaces.end()) {
            volume->second += image.size;
        }
    }
}

}  // namespace mic
