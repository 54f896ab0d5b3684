#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <optional>

namespace tdb {
class Product_t;
}
namespace udb {
class Database_t;
}

namespace mic {

// Remembers the sizes of images, which take long to estimate, until the program ends: also when the
// product is replaced meanwhile. Sizes are in bytes; gcFitsNoImage stands for too many maps. One
// thread at a time uses it.
class ProductSizeEstimateCache_t {
public:
    // The size of all maps of a product, in as many images as they need.
    std::uint64_t FullProductSizeEstimate(const tdb::Product_t& product);
    // The size of one image for these maps.
    std::uint64_t PartialProductSizeEstimate(const udb::Database_t& maps);
    std::uint64_t CalculateEstimatedSize(const udb::Database_t& maps);  // anew
    // Remembers a size, unless there is one already. That of maps of several products is not
    // remembered.
    void Save(const udb::Database_t& maps, std::uint64_t size);

private:
    // What tells one choice of a product's maps from another.
    struct MapSizeCacheKey_t {
        std::uint32_t firstMapId = 0;
        std::uint32_t lastMapId = 0;
        std::uint32_t productId = 0;
        std::uint64_t mapIdSum = 0;
        std::uint64_t mapCount = 0;

        auto operator<=>(const MapSizeCacheKey_t&) const = default;
    };
    static std::optional<MapSizeCacheKey_t> KeyOf(const udb::Database_t& maps);

    std::map<std::uint32_t, std::uint64_t> mFullEstimates;
    std::map<MapSizeCacheKey_t, std::uint64_t> mPartialEstimates;
};

ProductSizeEstimateCache_t& ProductSizeEstimateCache();

}  // namespace mic
