#pragma once

#include <string>
#include <utility>
#include <vector>

#include "TDB/product/family.h"
#include "TDB/product/product_info.h"
#include "WIN/files/folders.h"

namespace tdb {

// The folders that bundles lie in, in the order of the search: the program's resources, the user's
// "Maps" folder, then those of the machine.
class BundleLocations_t {
public:
    using Location_t = std::pair<win::LocationType_t, std::wstring>;

    BundleLocations_t();

    auto begin() const { return mLocations.begin(); }
    auto end() const { return mLocations.end(); }

    // The base map of the product that came with the program, for cards that bring none. Throws
    // ProductDir_t::ProductNotFound_t without one.
    std::wstring DefaultApplicationProduct() const;

private:
    std::vector<Location_t> mLocations;
};

const BundleLocations_t& BundleLocations();

// The name of the maker's data folders that hold bundles.
inline constexpr wchar_t gcMapsFolder[] = L"Maps";

// What the descriptions of all bundles say. No product file is read here.
class InstalledProducts_t {
public:
    // Of two bundles with one family id, the one in the earlier folder counts, or else the one
    // whose name sorts first. A damaged bundle is skipped, but an id above 65535 throws
    // base::except::OutOfRange_t.
    explicit InstalledProducts_t(const std::vector<std::wstring>& folders);

    const Families_t& FamilyInfo() const { return mFamilies; }
    const ProductInfos_t& ProductInfo() const { return mProducts; }

private:
    Families_t mFamilies;
    ProductInfos_t mProducts;
};

// The products of the bundle locations, as they were on first use.
const InstalledProducts_t& InstalledProducts();

}  // namespace tdb
