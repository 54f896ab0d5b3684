/*
 * Answers how large images of given maps would be, from two tables: full estimates by product id,
 * partial ones by a key that KeyOf() makes of a choice of maps. On a miss the size is calculated
 * and stored. Maps without a key are estimated afresh at each call.
 */
#include "MIC/size_cache.h"

#include "DSK/error.h"
#include "MIC/image_content.h"
#include "MIC/image_databases.h"
#include "TDB/product/product.h"

namespace mic {

std::uint64_t ProductSizeEstimateCache_t::FullProductSizeEstimate(const tdb::Product_t& product) {
    const auto known = mFullEstimates.find(product.Id());
    if (known != mFullEstimates.end()) {
        return known->second;
    }
    const MapImgDatabase_t maps;
    AddMapsInProductToDb(product, *maps.Database());
    std::uint64_t total = 0;
    NMapDatabaseSizeEstimate(*maps.Database(), {}, total);
    return mFullEstimates[product.Id()] = total;
}

std::uint64_t ProductSizeEstimateCache_t::PartialProductSizeEstimate(const udb::Database_t& maps) {
    if (const auto key = KeyOf(maps); key && mPartialEstimates.contains(*key)) {
        return mPartialEstimates.at(*key);
    }
    return CalculateEstimatedSize(maps);
}

std::uint64_t ProductSizeEstimateCache_t::CalculateEstimatedSize(const udb::Database_t& maps) {
    // Stays if the estimate throws because the maps exceed what a disk holds, so this outcome is
    // remembered like a size.
    std::uint64_t size = gcFitsNoImage;
    try {
        size = std::min(size, GetSizeEstimate(maps, {}));
    } catch (const dsk::DiskFull_t&) {
    } catch (const dsk::ExceededMaxDiskSize_t&) {
    }
    Save(maps, size);
    return size;
}

void ProductSizeEstimateCache_t::Save(const udb::Database_t& maps, std::uint64_t size) {
    if (const auto key = KeyOf(maps)) {
        mPartialEstimates.try_emplace(*key, size);
    }
}

std::optional<ProductSizeEstimateCache_t::MapSizeCacheKey_t> ProductSizeEstimateCache_t::KeyOf(
    const udb::Database_t& maps) {
    const udb::Database_t::Maps_t& all = maps.Maps();
    // Comparing the first and last map is enough to find several products, which relies on the
    // maps being sorted by product.
    if (all.empty() || all.begin()->ProductId() != all.rbegin()->ProductId()) {
        return {};
    }
    MapSizeCacheKey_t key{all.begin()->MapId(), all.rbegin()->MapId(), all.begin()->ProductId(), 0,
                          all.size()};
    for (const udb::Map_t& map : all) {
        key.mapIdSum += map.MapId();
    }
    return key;
}

ProductSizeEstimateCache_t& ProductSizeEstimateCache() {
    // Not destroyed at exit, so destructors of other static objects can still use it.
    static auto& cache = *new ProductSizeEstimateCache_t;
    return cache;
}

}  // namespace mic
