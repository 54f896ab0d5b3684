/*
 * Finds maps in the cache and keeps each link that it has read, by map and link id, so a second
 * request reads nothing.
 */
#include "ART/nodes/links.h"

#include "ART/exception.h"

namespace art {

const mpl::MapReference_t& Links_t::Map(std::uint32_t mapId) const {
    const auto map = mMaps.find_map(mapId);
    if (map == mMaps.end()) {
        throw AutoRoutingMapException_t(__FILE__, __LINE__);
    }
    return *map;
}

const mpl::Link_t& Links_t::Get(std::uint32_t mapId, std::uint32_t linkId) {
    const auto key = std::pair(mapId, linkId);
    auto link = mLinks.find(key);
    if (link == mLinks.end()) {
        link =
            mLinks
                .try_emplace(key, Map(mapId), linkId, unt::gcFullResolution, mpl::Link_t::AsStored)
                .first;
    }
    // A std::map doesn't move its entries, so this reference stays valid while further links are
    // read.
    return link->second;
}

}  // namespace art
