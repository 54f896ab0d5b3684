#pragma once

#include <cstdint>
#include <utility>

#include "GLO/mru_cache.h"
#include "MPL/factory/map_factory.h"
#include "MPL/family/map_index.h"

// From a result of a family's search index (MDR) to the map that holds it.
namespace mpl {

// Throws MapException_t when the family's map index is missing or lacks the map.
ProductMap_t FindMapInFamily(std::uint16_t familyId, std::uint32_t mapId);

// Leaves the thread's factory on the map's product.
Map_t OpenMdrMap(std::uint16_t familyId, std::uint32_t mapId);

bool IsMapResultACity(std::uint16_t type);

// The maps that one thread's searches by name used last, so that going to and fro opens each once.
// Other tasks have map_caching.h, and the engine's search for a route RTE/maps/map_cache.h.
class MdrMapCache_t {
public:
    static constexpr std::size_t cCapacity = 64;

    // Null when it is not cached.
    Map_t* Find(std::uint16_t familyId, std::uint32_t mapId) {
        return mMaps.Find({familyId, mapId});
    }
    // The cached map, or else that of OpenMdrMap(). A map that leaves the cache for it stays open
    // until another does, since the engine may still be reading it.
    Map_t& Open(std::uint16_t familyId, std::uint32_t mapId);
    void clear() { mMaps.clear(); }

private:
    MapFactory_t mFactory = MapFactory();  // held, so that the product stays open between maps
    glo::PointerMRUCache_t<std::pair<std::uint16_t, std::uint32_t>, Map_t> mMaps{cCapacity};
};

// The cache of the calling thread. It lasts until the thread ends.
MdrMapCache_t& MdrMapCache();
void MdrMapCacheShutdown();  // closes its maps

}  // namespace mpl
