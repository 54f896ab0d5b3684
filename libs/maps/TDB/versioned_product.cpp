#include "TDB/versioned_product.h"

#include "TDB/product_dir.h"

namespace tdb {

void VersionedProduct_t::AddProduct(const Product_t& product) {
    mVersions.emplace(product.Version(), product.Id());
}

const Product_t& VersionedProduct_t::LatestVersionProduct() const {
    base::Assert(!mVersions.empty());
    return ProductDir().FindProduct(mVersions.begin()->second);
}

std::optional<std::uint32_t> VersionedProduct_t::LatestVersionProductIdForUnitId(
    const std::uint32_t& /*unitId*/) const {
    return mVersions.empty() ? std::nullopt : std::optional(mVersions.begin()->second);
}

}  // namespace tdb
