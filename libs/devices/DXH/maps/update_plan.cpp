/*
 * Works out which images to remove and which products to send so that a device has the latest
 * versions, and whether that fits. Images are first sorted by the name of their product's
 * editions, then each product looks up its own. Planned removals add to the free space, and
 * placing the new images takes from it afterwards, so the two must run in this order. Both work on
 * the caller's map of free spaces.
 */
#include "DXH/maps/update_plan.h"

#include <algorithm>

#include "DXH/maps/img_files.h"
#include "DXH/maps/installed_products.h"
#include "MIC/image_databases.h"
#include "TDB/utilities.h"
#include "WIN/system_info.h"

namespace dxh {

namespace {

using mic::FreeSpaces_t;

// Points into the caller's list of images, which must outlive this.
struct InstalledImage_t {
    const ImgFileInfo_t* file = nullptr;
    tdb::Version_t version{};
};
using InstalledImages_t = std::multimap<std::wstring, InstalledImage_t>;  // by the name of editions

// Later steps see only what is found here. An image with several products, or with one that is not
// installed, is left out and so can't be planned for removal.
InstalledImages_t ImagesOfOneProduct(const ImgFileInfos_t& images) {
    InstalledImages_t found;
    for (const ImgFileInfo_t& image : images) {
        const tdb::Product_t* const product =
            image.products.size() == 1 ? InstalledProduct(image.products.begin()->first) : nullptr;
        if (product != nullptr) {
            found.emplace(tdb::NameOfEditions(*product),
                          InstalledImage_t{&image, product->Version()});
        }
    }
    return found;
}

// Plans the removal of those that may go.
void Remove(const ImgFileInfos_t& images, FreeSpaces_t& freeSpaces, MapUpdate_t& update) {
    ImgFileInfos_t removed;
    // Without an entry for its volume, the room that an image gives back could not be counted.
    std::ranges::copy_if(images, std::back_inserter(removed), [&](const ImgFileInfo_t& image) {
        return !image.preprogrammed && freeSpaces.contains(image.deviceId);
    });
    // Adds the room at once, so that PlaceImages can use it for the new images.
    mic::UpdateFreeSpaceForRemovedImgs(removed, freeSpaces);
    update.toRemove.insert(update.toRemove.end(), removed.begin(), removed.end());
}

// Those of one product that are no newer than its latest version.
struct ImagesOfProduct_t {
    ImgFileInfos_t outdated;
    ImgFileInfos_t current;
};

ImagesOfProduct_t ImagesOf(const InstalledImages_t& images, const tdb::Product_t& latest) {
    ImagesOfProduct_t found;
    const auto [first, last] = images.equal_range(tdb::NameOfEditions(latest));
    for (auto entry = first; entry != last; ++entry) {
        const auto& [file, version] = entry->second;
        // An image that is newer than `latest` goes into neither list and so stays on the device.
        if (version < latest.Version()) {
            found.outdated.push_back(*file);
        } else if (version == latest.Version()) {
            found.current.push_back(*file);
        }
    }
    return found;
}

// False when there is not enough.
bool TakeRoom(std::uint64_t size, std::uint64_t& space) {
    const bool isFitting = size <= space;
    if (!isFitting) {
        win::Log(
            L"WARNING: IMG sizes are bigger than the device they're supposed to fit on.  "
            L"Makes no sense.");
    }
    // The space is unsigned and must not wrap around. Taking 10 MB from 7 MB leaves 0 and returns
    // false.
    space -= std::min(space, size);
    return isFitting;
}

// False when an image has no target, or is larger than that. Cards are filled first.
bool PlaceImages(const udb::Database_t& maps, FreeSpaces_t& freeSpaces) {
    constexpr std::size_t cMostVolumes = 2;
    if (freeSpaces.size() > cMostVolumes) {
        win::Log(
            L"WARNING: more than two device spaces passed in, ordering of volume spaces may "
            L"be arbitrary.");
    }
    // Both lists have the order of `freeSpaces`, so a target index of the split fits either. The
    // pointers let TakeRoom change the caller's entries.
    mic::MemorySizes_t sizes;
    std::vector<std::uint64_t*> volumes;
    for (auto& [id, space] : freeSpaces) {  // volumes without a unit id come first
        sizes.push_back(space);
        volumes.push_back(&space);
    }
    mic::MapImgDatabases_t images;
    // A failed split counts as not fitting and leaves the free spaces as they are.
    if (!mic::SplitNMapDatabase(maps, sizes, images)) {
        win::Log(
            L"WARNING: failure inside map database split when checking transfer DB size, "
            L"ignoring results.");
        return false;
    }
    bool isFitting = true;
    for (const mic::MapImgDatabase_t& image : images) {
        // The order of the terms matters. The target is checked before it is used, and `isFitting`
        // comes last so that the remaining images still take their room after one that did not
        // fit.
        isFitting = image.targetIdx &&
                    TakeRoom(image.MapImgSize(), *volumes.at(*image.targetIdx)) && isFitting;
    }
    return isFitting;
}

// On the first volume that has the room.
bool PlaceAdditionalFiles(std::uint64_t size, FreeSpaces_t& freeSpaces) {
    // The files are not spread over volumes: 3 MB don't fit on two volumes with 2 MB each. A size
    // of 0 fits even when there is no volume.
    const auto volume =
        std::ranges::find_if(freeSpaces, [&](const auto& entry) { return entry.second >= size; });
    if (size > 0 && volume != freeSpaces.end()) {
        volume->second -= size;
    }
    return size == 0 || volume != freeSpaces.end();
}

}  // namespace

bool BuildTransferDbForLatestDeviceProducts(std::uint32_t unitId, const Device_t& device,
                                            const ImgFileInfos_t& images,
                                            const tdb::VersionedProducts_t& products,
                                            FreeSpaces_t& freeSpaces, MapUpdate_t& update) {
    const InstalledImages_t installed = ImagesOfOneProduct(images);
    // The ids start afresh, while maps and removals are added to what is there. PlaceImages then
    // counts the earlier maps as well.
    update.productIds.clear();
    for (const auto& [name, versions] : products) {
        const auto latestId = versions.LatestVersionProductIdForUnitId(unitId);
        // Without a version for this unit, even old images of the product are left alone.
        if (!latestId) {
            continue;
        }
        const tdb::Product_t& latest = tdb::ProductDir().FindProduct(*latestId);
        const ImagesOfProduct_t onDevice = ImagesOf(installed, latest);
        Remove(onDevice.outdated, freeSpaces, update);
        // Maps are not added to a half installed version. If region 1 of two is there, its image
        // goes and both regions are sent.
        if (!ImgFilesAreFullInstallOfProduct(onDevice.current, latest)) {
            Remove(onDevice.current, freeSpaces, update);
            mic::AddMapsInProductToDb(latest, update.maps);
            update.productIds.push_back(*latestId);
        }
    }
    // The additional files get what the images leave. If the images don't fit, the files are not
    // counted at all.
    return PlaceImages(update.maps, freeSpaces) &&
           PlaceAdditionalFiles(mic::AdditionalFilesSizeEstimate(update.maps, device), freeSpaces);
}

}  // namespace dxh
