/*
 * Finds the places of map images on a device, describes each image from its path and size, and
 * then fills the record from the image itself. For that, ReadImage copies a list out of the image
 * into a temporary file, parses this into a database and adds its maps to the record.
 */
#include "DXH/impl/img_file_reader.h"

#include "DSK/disk.h"
#include "DXH/files/kvx_file.h"
#include "DXH/impl/reading_image.h"
#include "DXH/kinds/file_device.h"
#include "GLO/text.h"
#include "UDB/database/database.h"
#include "WIN/files/temp_file.h"
#include "WIN/system_info.h"

namespace dxh {

namespace {

// In upper case, unless the file is not on that volume.
std::wstring PathBelow(const std::wstring& volume, const std::wstring& path) {
    const std::wstring prefix = glo::toupperstr(volume);
    const std::wstring whole = glo::toupperstr(path);
    // For volume "E:/" and path "e:/Maps/a.img" this gives "MAPS/A.IMG". On no match, the path
    // comes back with its letters as they were.
    return whole.starts_with(prefix) ? whole.substr(prefix.size()) : path;
}

}  // namespace

std::vector<std::wstring> PlacesOfImages(const Device_t& device) {
    if (dynamic_cast<const FileDevice_t*>(&device) == nullptr) {
        win::Log(L"WARNING: GetInfoForImgFilesOnDevice() called on unsupported device.");
        return {};
    }
    return device.MapLocations();
}

ImgFileInfo_t DescribeFile(const Device_t& device, const std::wstring& path, std::uint64_t size) {
    const win::UniqueDeviceId_t volume = MapVolumeId(device);
    return {.deviceId = volume,
            .path = path,
            .relativePath = PathBelow(volume.volumePath.GetValue(), path),
            .size = size};
}

bool ReadImage(const DeviceXferIntf_t& files, ImgFileInfo_t& image) {
    const thr::CancelRequestedFunctor_t nobodyCancels;
    // This stands before the try, so an error in reaching the file goes to the caller and doesn't
    // become false.
    const auto media = files.MediaPointer(image.path, true, {}, nobodyCancels);
    const win::SmartTempFile_t list(L"KVX", 0);
    udb::Database_t maps;
    try {
        ReadingImage([&] {
            const dsk::Disk_t disk(media, gcCachedImageBlocks);
            // These two are set before the list is received, so they stay in the record even if a
            // later step fails.
            image.preprogrammed = disk.IsPreprogrammed();
            image.partNumber = disk.PartNumber();
            ReceiveKvxFile(disk, list.Path());
        });
        ReadKvxFile(list.Path(), maps);
    } catch (const BadStream_t&) {
        // Another try would find the same damage, so the image counts as done, without maps.
        return true;
    } catch (const DeviceException_t&) {
        return false;
    }
    image.AddMaps(maps);
    return true;
}

}  // namespace dxh
