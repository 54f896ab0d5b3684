/*
 * Describes the map images on a device and the volume they lie on. Each record starts with the
 * file's description, gets its maps from the image itself, and is kept only if it has some.
 */
#include "DXH/maps/img_file_info.h"

#include "DXH/exception.h"
#include "DXH/impl/img_file_reader.h"
#include "DXH/kinds/brelko_xml_device.h"
#include "DXH/kinds/removable_media.h"
#include "UDB/database/database.h"

namespace dxh {

void ImgFileInfo_t::AddMaps(const udb::Database_t& maps) {
    for (const udb::Map_t& map : maps.Maps()) {
        // emplace() keeps the first name found for a product id.
        products.emplace(map.ProductId(), map.ProductName());
        mapRegionIds.insert({map.ProductId(), map.MapId()});
    }
}

win::UniqueDeviceId_t MapVolumeId(const Device_t& device) {
    if (const auto* described = dynamic_cast<const BrelkoXmlDevice_t*>(&device)) {
        return {described->ReceiveUnitId(), described->VolumePrefix(), {}};
    }
    if (const auto* volume = dynamic_cast<const RemovableMedia_t*>(&device)) {
        return {{}, volume->VolumePrefix(), {}};
    }
    // Other kinds of device get an empty id, with neither unit nor path.
    return {};
}

void GetInfoForImgFilesOnDevice(const Device_t& device, ImgFileInfos_t& images) {
    for (const std::wstring& path : PlacesOfImages(device)) {
        const DeviceXferIntf_t& files = device.GetFileXferIntf();
        if (!files.FileExists(path)) {
            continue;
        }
        ImgFileInfo_t image = DescribeFile(device, path, files.FileSize(path));
        // The result can be ignored: an image that yielded no maps is dropped by the next check.
        ReadImage(files, image);
        if (image.HasMaps()) {
            images.push_back(std::move(image));
        }
    }
}

}  // namespace dxh
