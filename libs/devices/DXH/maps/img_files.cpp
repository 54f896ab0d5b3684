/*
 * Tells what the map images on a device amount to and which files go when one is removed. Most
 * functions work on records from the image cache or passed in by the caller, and compare them with
 * the products installed on this computer. Removal collects paths in a list that the caller keeps;
 * nothing is deleted here.
 */
#include "DXH/maps/img_files.h"

#include <algorithm>

#include "DXH/files/device_paths.h"
#include "DXH/impl/map_text.h"
#include "DXH/kinds/file_device.h"
#include "DXH/maps/img_file_cache.h"
#include "DXH/maps/installed_products.h"
#include "GLO/text.h"
#include "MIC/image_databases.h"
#include "UDB/database/database.h"
#include "base/files/path.h"

namespace dxh {

namespace {

bool IsInstalled(const std::pair<const std::uint32_t, std::wstring>& product) {
    return InstalledProduct(product.first) != nullptr;
}

// One that stays, and needs the same additional files.
bool HasOtherImageWithPartNumberOf(const Device_t& device, const ImgFileInfo_t& image,
                                   const std::vector<std::wstring>& removed) {
    // Both names are put in upper case, so part numbers that differ only in case count as sharing
    // their additional files.
    const std::wstring name = glo::toupperstr(FileNameFor(image.partNumber));
    return std::ranges::any_of(CachedImgFiles(device, nullptr), [&](const ImgFileInfo_t& other) {
        return other.path != image.path && std::ranges::count(removed, other.path) == 0 &&
               glo::toupperstr(FileNameFor(other.partNumber)) == name;
    });
}

}  // namespace

// Regions are gathered over all images in a set, so one that lies in two images counts once. With
// 3 leaf regions, images holding 1, 2 and 2, 3 together make a full install, though neither does
// alone.
bool ImgFilesAreFullInstallOfProduct(const ImgFileInfos_t& images, const tdb::Product_t& product) {
    std::set<std::uint32_t> regions;
    for (const ImgFileInfo_t& image : images) {
        for (const auto& map : image.mapRegionIds) {
            if (map.productId == product.Id()) {
                regions.insert(map.regionId);
            }
        }
    }
    return regions.size() >= product.RegionDir()->LeafRegionCount();
}

RecognizedImgFiles_t GetRecognizedProductInfos(const Device_t& device, const Device_t* card) {
    RecognizedImgFiles_t result;
    for (const ImgFileInfo_t& image : CachedImgFiles(device, card)) {
        // Images that came with the device appear in neither list, and their size is not counted.
        if (image.preprogrammed) {
            continue;
        }
        // A single product that is not installed puts the whole image, with its full size, among
        // the others.
        if (std::ranges::all_of(image.products, IsInstalled)) {
            result.recognized.push_back(image);
        } else {
            result.others.push_back(image);
            result.sizeOfOthers += image.size;
        }
    }
    return result;
}

std::vector<std::wstring> DescriptionForImgContents(const ImgFileInfos_t& images) {
    std::map<std::uint32_t, std::wstring> products;
    for (const ImgFileInfo_t& image : images) {
        products.insert(image.products.begin(), image.products.end());
    }
    std::vector<std::wstring> lines;
    for (const auto& [id, name] : products) {
        const tdb::Product_t* const product = InstalledProduct(id);
        // Without the installed product there is nothing to compare with, so its name stays
        // without the label for partial ones.
        const bool isPartial =
            product != nullptr && !ImgFilesAreFullInstallOfProduct(images, *product);
        lines.push_back(isPartial ? name + mic::Text("IDS_MIC_PARTIALLABEL") : name);
    }
    return lines;
}

std::wstring DescriptionStringForImgContents(const ImgFileInfos_t& images) {
    std::wstring text;
    for (const std::wstring& line : DescriptionForImgContents(images)) {
        text += line + L"\n";
    }
    return text;
}

void AddImgFilesToDatabase(const ImgFileInfos_t& images, udb::Database_t& maps) {
    // Merged by product first, so that each product is added once with all its regions, even if
    // they are spread over several images.
    std::map<std::uint32_t, std::set<std::uint32_t>> regions;
    for (const ImgFileInfo_t& image : images) {
        for (const auto& map : image.mapRegionIds) {
            if (!image.preprogrammed) {
                regions[map.productId].insert(map.regionId);
            }
        }
    }
    for (const auto& [productId, ids] : regions) {
        // Maps of products that are not installed are left out.
        if (const tdb::Product_t* const product = InstalledProduct(productId)) {
            mic::AddMapsInPartialProductToDb(*product, ids, maps);
        }
    }
    maps.transaction_complete();
}

void FilesToRemoveForImg(const Device_t& device, const ImgFileInfo_t& image,
                         std::vector<std::wstring>& paths) {
    base::Assert(device.SupportsFileIntf());
    // The image may lie on another volume, such as a card; then its path is not added for this
    // device.
    if (image.deviceId.volumePath == MapVolumeId(device).volumePath &&
        device.GetFileXferIntf().FileExists(image.path)) {
        paths.push_back(image.path);
    }
    // Paths already in the list count as gone, so the same list has to be passed for all images of
    // one removal. If two images share a part number, the first call keeps the additional files
    // because the second image remains, and the second call adds them.
    if (!HasOtherImageWithPartNumberOf(device, image, paths)) {
        AdditionalFilesForImg(device, image, paths);
    }
}

void AdditionalFilesForImg(const Device_t& device, const ImgFileInfo_t& image,
                           std::vector<std::wstring>& paths) {
    const auto* const files = dynamic_cast<const FileDevice_t*>(&device);
    const std::wstring name = FileNameFor(image.partNumber);
    // With an empty name the path below would consist of only a directory and an extension.
    if (files == nullptr || !files->Supports(Capability_t::AdditionalMapFiles) || name.empty()) {
        return;
    }
    const std::wstring place = files->PlaceForTrails();
    if (place.empty()) {
        return;
    }
    const base::file::PathComponents_t parts(place);
    // Takes the directory and extension of the device's place for trails and puts the image's name
    // between them. No separators are added, so the parts have to bring their own.
    const std::wstring trails = parts.directory + name + parts.extension;
    if (device.GetFileXferIntf().FileExists(trails)) {
        paths.push_back(trails);
    }
}

}  // namespace dxh
