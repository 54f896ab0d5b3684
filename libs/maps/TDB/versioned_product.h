#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "TDB/types.h"

namespace tdb {

class Product_t;

// The installed versions of one product.
class VersionedProduct_t {
public:
    using Versions_t = std::map<Version_t, std::uint32_t, std::greater<>>;  // ids, newest first

    explicit VersionedProduct_t(const std::wstring& name) : mName(name) {}

    const std::wstring& Name() const { return mName; }  // without a version
    const Versions_t& Versions() const { return mVersions; }

    void AddProduct(const Product_t& product);  // the first of a version stays

    const Product_t& LatestVersionProduct() const;  // from the product directory; there must be one
    // The id of the newest version, which is the same for every device; none without versions.
    std::optional<std::uint32_t> LatestVersionProductIdForUnitId(const std::uint32_t& unitId) const;

private:
    std::wstring mName;
    Versions_t mVersions;
};

using VersionedProducts_t = std::map<std::wstring, VersionedProduct_t>;  // by name

}  // namespace tdb
