/*
 * Leads from a map id in a family's search index to an open map. FindMapInFamily() gives product
 * and region, OpenMdrMap() opens the map there, and the cache of each thread keeps the result
 * under the pair of family and map id.
 */
#include "MPL/factory/mdr_maps.h"

#include "MPL/exception.h"
#include "MPL/filters.h"
#include "MPL/impl/reason.h"

namespace mpl {

ProductMap_t FindMapInFamily(std::uint16_t familyId, std::uint32_t mapId) {
    try {
        // Held here because `found` points into it.
        const std::shared_ptr<const MapIndex_t> index = MapIndex(familyId);
        const auto found = index->find(mapId);
        if (found == index->end()) {
            throw MapException_t(__FILE__, __LINE__,
                                 index->IsOpen() ? L"Error finding map in index file.\n" : L"");
        }
        return found->second;
    } catch (base::except::Exception_t& error) {
        error.AppendToWhat(
            impl::Reason("FindMapInFamily\nFamily id: ", familyId, "\nMap id: ", mapId, "\n"));
        // Rethrows the same object, so its type and the added text are kept.
        throw;
    }
}

Map_t OpenMdrMap(std::uint16_t familyId, std::uint32_t mapId) {
    const ProductMap_t place = FindMapInFamily(familyId, mapId);
    MapFactory_t factory = MapFactory();
    factory.ChangeProduct(place.productId);
    return factory.OpenMap(ContentCategory_t::Maps, place.regionId, mapId, {});
}

bool IsMapResultACity(std::uint16_t type) {
    return CityPointFilter().has(type);
}

Map_t& MdrMapCache_t::Open(std::uint16_t familyId, std::uint32_t mapId) {
    if (Map_t* cached = Find(familyId, mapId)) {
        return *cached;
    }
    // If opening throws, nothing has been inserted yet.
    return mMaps.Insert({familyId, mapId}, new Map_t(OpenMdrMap(familyId, mapId)));
}

MdrMapCache_t& MdrMapCache() {
    thread_local MdrMapCache_t cache;
    return cache;
}

void MdrMapCacheShutdown() {
    MdrMapCache().clear();
}

}  // namespace mpl
