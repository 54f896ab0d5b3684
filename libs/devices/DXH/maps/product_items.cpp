/*
 * Builds the list of maps for a device by making items from installed products and then handing
 * out the images on the device and its card. An image that no product item accepts becomes an item
 * of its own. Products therefore have to be in the list before the images, and sorting comes last
 * because it gives the list away.
 */
#include "DXH/maps/product_items.h"

#include <algorithm>
#include <optional>

#include "DXH/device.h"
#include "DXH/maps/img_file_cache.h"
#include "DXH/maps/installed_products.h"

namespace mic {

namespace {

constexpr std::uint32_t cBaseMapProduct = 0x7F90001;  // comes with every device

std::vector<const tdb::Product_t*> AllInstalled() {
    std::vector<const tdb::Product_t*> products;
    try {
        products = tdb::ProductDir().Products();
    } catch (const tdb::NoProductsInstalled_t&) {
    }
    // If nothing is installed, the list is empty and there is nothing to erase.
    std::erase(products, dxh::InstalledProduct(tdb::gcNoMapProductId));
    return products;
}

// Turns a bad installation into no item, so that one damaged product does not cost the user the
// whole list. Other exceptions pass through.
std::optional<MapProductItem_t> ItemIfSound(const tdb::Product_t& product,
                                            const dxh::Device_t& device) {
    try {
        return MapProductItem_t(product, device);
    } catch (const tdb::BadProductInstallation_t&) {
        return std::nullopt;
    }
}

class ItemList_t {
public:
    ItemList_t(const dxh::Device_t& device, const dxh::Device_t* card)
        : mDevice(device), mCard(card) {}

    void AddLatest(const tdb::VersionedProducts_t& products) {
        for (const auto& [name, versions] : products) {
            Offer(versions.LatestVersionProduct());
        }
    }

    void AddAllInstalled() {
        for (const tdb::Product_t* product : AllInstalled()) {
            Offer(*product);
        }
    }

    // A mixed image, one whose product is not installed or is damaged, and one that its product's
    // item refuses all end up as separate items.
    void AddImage(const dxh::ImgFileInfo_t& image) {
        // Points into mItems, so it must not be used after anything has been appended.
        MapProductItem_t* const item =
            image.products.size() == 1 ? ItemOf(image.products.begin()->first) : nullptr;
        if (item == nullptr || !item->AddInstallForImgInfo(image, mDevice, mCard)) {
            mItems.emplace_back(image);
        }
    }

    MapProductItems_t Sorted() && {
        // False sorts before true, so negating IsInstalled puts installed items first. Items with
        // equal names keep the order in which they were added.
        std::ranges::stable_sort(mItems, {}, [](const MapProductItem_t& item) {
            return std::pair(!item.IsInstalled(), item.Name());
        });
        return std::move(mItems);
    }

private:
    // Skips the base map for offers only. ItemOf goes straight to AddIfSound, so an image of it on
    // the device still finds an item.
    void Offer(const tdb::Product_t& product) {
        if (product.Id() != cBaseMapProduct) {
            AddIfSound(product);
        }
    }

    MapProductItem_t* AddIfSound(const tdb::Product_t& product) {
        auto item = ItemIfSound(product, mDevice);
        return item ? &mItems.emplace_back(std::move(*item)) : nullptr;
    }

    // Also of an older version, which is not offered unless the device has it. Null when it is not
    // installed.
    MapProductItem_t* ItemOf(std::uint32_t productId) {
        // Items made from images have no product id and so never match a number.
        const auto found = std::ranges::find(mItems, productId, &MapProductItem_t::ProductId);
        if (found != mItems.end()) {
            return &*found;
        }
        const tdb::Product_t* const product = dxh::InstalledProduct(productId);
        return product != nullptr ? AddIfSound(*product) : nullptr;
    }

    const dxh::Device_t& mDevice;
    const dxh::Device_t* const mCard;
    MapProductItems_t mItems;
};

}  // namespace

MapProductItems_t CreateMapProductItemList(const tdb::VersionedProducts_t& products,
                                           const dxh::Device_t& device, const dxh::Device_t* card) {
    ItemList_t list(device, card);
    if (device.Supports(dxh::Capability_t::UnitIdReporting)) {
        list.AddLatest(products);
    } else {
        list.AddAllInstalled();
    }
    for (const dxh::ImgFileInfo_t& image : dxh::CachedImgFiles(device, card)) {
        list.AddImage(image);
    }
    return std::move(list).Sorted();
}

}  // namespace mic
