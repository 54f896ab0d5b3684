/*
 * Keeps one entry of the map list: its name, tool tip, size texts and install state. An item
 * starts either from an installed product, without images and not selected, or from a single
 * image, installed and selected. Images are then offered to product items one at a time; each that
 * is accepted adds to the byte count, and completeness is judged again over all images held so
 * far. The resulting flags decide how a choice is worded and whether new files will be installed.
 */
#include "DXH/maps/product_item.h"

#include "DXH/files/device_xfer.h"
#include "DXH/impl/map_text.h"
#include "DXH/maps/image_room.h"
#include "DXH/maps/img_files.h"
#include "MIC/size_cache.h"
#include "TDB/product_dir.h"
#include "WIN/files/file_names.h"
#include "base/files/path.h"

namespace mic {

namespace {

constexpr wchar_t cNextLine[] = L"\n    ";  // of a tool tip

std::wstring SizeText(std::uint64_t bytes) {
    return win::FileSizeString(bytes, win::FileSizeSystem);
}

std::wstring FileName(const dxh::ImgFileInfo_t& image) {
    return base::file::PathComponents_t(image.path).BaseExtension();
}

}  // namespace

MapProductItem_t::MapProductItem_t(const tdb::Product_t& product, const dxh::Device_t& device)
    : mProductId(product.Id()), mName(product.Name()), mToolTip(product.Name()) {
    const std::uint64_t size = ProductSizeEstimateCache().FullProductSizeEstimate(product);
    // Zero means that there is no estimate. The exception lets the code that builds the list leave
    // this product out.
    if (size == 0) {
        throw tdb::BadProductInstallation_t(__FILE__, __LINE__, product.Name(),
                                            L"Could not determine size estimate, map must be bad.");
    }
    mSizeText = SizeText(size + AdditionalFilesSize({product.Id()}, device));
}

// Leaves mProductId empty, so the item refuses every further image and stays with this one. The
// installed size text stays empty too, as it is used for partial items alone.
MapProductItem_t::MapProductItem_t(const dxh::ImgFileInfo_t& image)
    : mIsSelected(true),
      mIsPreprogrammed(image.preprogrammed),
      mIsInstalled(true),
      mSizeText(SizeText(image.size)),
      mInstalledBytes(image.size),
      mImages{image} {
    // The name below is taken from the first product, so there has to be one.
    base::Assert(!image.products.empty());
    if (image.products.size() == 1) {
        mName = image.products.begin()->second;
        UpdateSingleProductDeviceInstallNameToolTip();
        return;
    }
    // A mixed image has no single name, so its file name tells it from others, and the tool tip
    // lists products instead of images.
    mToolTip = Text("IDS_MIC_MIXEDMAPS");
    mName = mToolTip + FileName(image);
    for (const auto& [id, name] : image.products) {
        mToolTip += cNextLine + name;
    }
}

bool MapProductItem_t::AddInstallForImgInfo(const dxh::ImgFileInfo_t& image,
                                            const dxh::Device_t& device,
                                            const dxh::Device_t* card) {
    const auto isWhole = [&](const dxh::ImgFileInfos_t& images) {
        return dxh::ImgFilesAreFullInstallOfProduct(images,
                                                    tdb::ProductDir().FindProduct(*mProductId));
    };
    // The order of the tests matters: isWhole dereferences mProductId, so it may run only after
    // the first one. An image that came with the device has to be complete by itself; images
    // already held don't count.
    if (!mProductId || image.products.size() != 1 || !image.products.contains(*mProductId) ||
        (image.preprogrammed && !isWhole({image}))) {
        return false;
    }
    // Done for the first image only, so it has to come before mIsInstalled is set.
    if (!mIsInstalled) {
        CountAdditionalFiles(image, device);
        if (card != nullptr) {
            CountAdditionalFiles(image, *card);
        }
    }
    // One image that came with the device is enough to lock the whole item.
    mIsPreprogrammed = mIsPreprogrammed || image.preprogrammed;
    mIsInstalled = true;
    // With images of 30 and 20 bytes and 5 additional bytes, the text shows 35 after the first and
    // 55 after the second.
    mInstalledBytes += image.size;
    mInstalledSizeText = SizeText(mInstalledBytes + mAdditionalBytes);
    // Has to be in the list before isWhole looks at it.
    mImages.push_back(image);
    mIsPartial = !isWhole(mImages);
    if (!mIsPartial) {
        mSizeText = mInstalledSizeText;
        mIsSelected = true;
    }
    UpdateSingleProductDeviceInstallNameToolTip();
    return true;
}

bool MapProductItem_t::RemoveImgInfo(const dxh::ImgFileInfo_t& image) {
    // The path alone does not identify an image, as the device and its card are told apart by the
    // id.
    const auto isSame = [&](const dxh::ImgFileInfo_t& other) {
        return other.deviceId == image.deviceId && other.path == image.path;
    };
    const auto found = std::ranges::find_if(mImages, isSame);
    if (found == mImages.end()) {
        return false;
    }
    // Comes before the erasure, after which the iterator is no longer valid.
    mInstalledBytes -= found->size;
    mInstalledSizeText = SizeText(mInstalledBytes);
    mImages.erase(found);
    return true;
}

// For a partial item the selection has no say, only the chosen state. Otherwise files are new only
// if the product is selected and not there yet.
bool MapProductItem_t::WillInstallNewFiles() const {
    return mIsPartial ? mPartialState == PartialInstallState_t::FullInstall
                      : mIsSelected && !mIsInstalled;
}

std::wstring MapProductItem_t::InstallDescString(bool willInstall, bool isPartial,
                                                 PartialInstallState_t state) const {
    if (!isPartial) {
        // The wish is compared with the present state: a product that is wanted and already there,
        // or neither, gets the wording for no change.
        const char* const change = willInstall ? "IDS_MIC_WILLINSTALL" : "IDS_MIC_WILLUNINSTALL";
        const char* const noChange = willInstall ? "IDS_MIC_ALREADYINSTALL" : "IDS_MIC_NOTINSTALL";
        return Text(willInstall == mIsInstalled ? noChange : change) + mSizeText;
    }
    switch (state) {
        case PartialInstallState_t::Remove:
            return Text("IDS_MIC_WILLUNINSTALL") + mInstalledSizeText;
        case PartialInstallState_t::LeaveAsIs:
            return Text("IDS_MIC_PARTIALINSTALL") + mInstalledSizeText;
        case PartialInstallState_t::FullInstall:
            return Text("IDS_MIC_WILLINSTALL") + mSizeText;
    }
    // The switch covers all named values, so only a number cast from outside 0 to 2 gets here.
    throw base::except::OutOfRange_t(__FILE__, __LINE__,
                                     L"Invalid enum value for PartialInstallState");
}

void MapProductItem_t::UpdateSingleProductDeviceInstallNameToolTip() {
    mToolTip = mName + L":";
    for (const dxh::ImgFileInfo_t& image : mImages) {
        mToolTip += cNextLine + FileName(image);
    }
}

// Adds to the running total without resetting it, so calling it twice for one device would count
// the files twice.
void MapProductItem_t::CountAdditionalFiles(const dxh::ImgFileInfo_t& image,
                                            const dxh::Device_t& device) {
    std::vector<std::wstring> paths;
    dxh::AdditionalFilesForImg(device, image, paths);
    for (const std::wstring& path : paths) {
        mAdditionalBytes += device.GetFileXferIntf().FileSize(path);
    }
}

}  // namespace mic
