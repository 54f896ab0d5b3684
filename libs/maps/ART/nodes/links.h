#pragma once

#include <cstdint>
#include <map>
#include <utility>

#include "MPL/factory/link.h"
#include "MPL/factory/map_caching.h"

namespace art {

// The road links of a calculated leg, each read once. The map cache must keep its maps meanwhile.
//
// Throws AutoRoutingMapException_t for a map that the cache lacks. A damaged map may have links
// without lines.
class Links_t {
public:
    explicit Links_t(mpl::MapCachingIntf_t& maps) : mMaps(maps) {}

    const mpl::MapReference_t& Map(std::uint32_t mapId) const;
    const mpl::Link_t& Get(std::uint32_t mapId, std::uint32_t linkId);

private:
    mpl::MapCachingIntf_t& mMaps;
    std::map<std::pair<std::uint32_t, std::uint32_t>, mpl::Link_t> mLinks;  // by map and link
};

}  // namespace art
