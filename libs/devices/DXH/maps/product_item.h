#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "DXH/maps/img_file_info.h"

namespace tdb {
class Product_t;
}

namespace mic {

// What is to become of a product that is on the device in part. The page that shows the items knows
// these numbers.
enum class PartialInstallState_t { Remove = 0, LeaveAsIs = 1, FullInstall = 2 };

// A map product in the list from which the user chooses the maps of a device: an installed one with
// its images on the device, or an image that belongs to none.
class MapProductItem_t {
public:
    // Throws tdb::BadProductInstallation_t when the size of the product can't be told.
    MapProductItem_t(const tdb::Product_t& product, const dxh::Device_t& device);
    explicit MapProductItem_t(const dxh::ImgFileInfo_t& image);  // which has maps

    // Adds an image that holds maps of this product only, and its additional files on the device
    // and its card, if it has one. False when it is refused: it belongs elsewhere, or it came with
    // the device and lacks some of the maps.
    bool AddInstallForImgInfo(const dxh::ImgFileInfo_t& image, const dxh::Device_t& device,
                              const dxh::Device_t* card);
    // Forgets an image that was removed from the device. The choices stay. False when it is not
    // here.
    bool RemoveImgInfo(const dxh::ImgFileInfo_t& image);

    const std::optional<std::uint32_t>& ProductId() const { return mProductId; }
    const std::wstring& Name() const { return mName; }
    const std::wstring& InstallNameToolTip() const { return mToolTip; }  // lists the images
    const dxh::ImgFileInfos_t& Images() const { return mImages; }
    bool IsInstalled() const { return mIsInstalled; }          // in part at least
    bool IsPartial() const { return mIsPartial; }              // some maps are missing
    bool IsPreprogrammed() const { return mIsPreprogrammed; }  // the user can't change it

    // What the user chose for a product that is on the device in part.
    PartialInstallState_t PartialState() const { return mPartialState; }
    void PartialState(PartialInstallState_t state) { mPartialState = state; }
    // Whether the user wants the product on the device. Counts only for one that is not there in
    // part.
    bool IsSelected() const { return mIsSelected; }
    void IsSelected(bool isSelected) { mIsSelected = isSelected; }
    bool WillInstallNewFiles() const;

    // What a choice means, with the size. Throws base::except::OutOfRange_t for an unknown state.
    std::wstring InstallDescString(bool willInstall, bool isPartial,
                                   PartialInstallState_t state) const;
    // The item on the page (product_item_html.cpp), which tells its scripts that number.
    std::wstring Html(std::uint16_t number) const;

private:
    void UpdateSingleProductDeviceInstallNameToolTip();
    void CountAdditionalFiles(const dxh::ImgFileInfo_t& image, const dxh::Device_t& device);

    std::optional<std::uint32_t> mProductId;  // none for an image that belongs to no product
    std::wstring mName;
    std::wstring mToolTip;
    bool mIsSelected = false;
    bool mIsPartial = false;
    bool mIsPreprogrammed = false;
    PartialInstallState_t mPartialState = PartialInstallState_t::LeaveAsIs;
    bool mIsInstalled = false;
    std::wstring mSizeText;           // of the whole product
    std::wstring mInstalledSizeText;  // of what is on the device
    std::uint64_t mInstalledBytes = 0;
    std::uint64_t mAdditionalBytes = 0;
    dxh::ImgFileInfos_t mImages;
};

}  // namespace mic
