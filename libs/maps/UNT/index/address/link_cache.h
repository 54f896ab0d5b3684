#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "UNT/core/box.h"
#include "UNT/index/places/places.h"

namespace unt {

struct MDB_ulnk_hdr_type;

namespace Mdb {

// Lets an address search widen in rings around a position. The first search notes which links of
// which map lie in each ring, and takes only those of the innermost. Each later "iteration" is
// given the links of its ring. A cache belongs to one search.
class AddressLinkCache {
public:
    static constexpr double cUnbounded = -1;

    struct MapIdCacheInfo {
        std::vector<MDB_csc_type> filters;
        std::vector<std::uint32_t> links;  // as the `lnk_list` of an address search
    };

    // The outer edges of the rings, in any order.
    AddressLinkCache(const scposn_type& position, bool doIterations, std::span<const double> miles);

    // 0 also for a distance beyond all rings.
    std::uint32_t getSearchIterationForDistance(std::uint32_t distance) const;

    // Notes the link, and tells whether it lies in the current ring. The filters are noted with a
    // ring's first link of a map.
    bool addLinkIdToCache(std::uint32_t mapId, std::uint32_t link, std::uint32_t distance,
                          std::span<const MDB_csc_type> filters);
    bool checkThisIterationForLink(std::uint32_t mapId, std::uint32_t link) const;

    // The maps of the current ring. NotFound when it has none, or the cache is not filled yet.
    Status_t getMapIdsForIteration(std::vector<std::uint32_t>& mapIds) const;
    Status_t getDesiredAddressForMap(std::uint32_t mapId, MapIdCacheInfo& info) const;

    // Forgets the links of the ring that it leaves.
    void setSearchIteration(std::uint32_t iteration);
    std::uint32_t getSearchIteration() const { return mIteration; }
    std::uint32_t getMaxNumSearchIterations() const { return mRings.size(); }

    bool getDoSearchIterations() const { return mDoIterations; }
    bool getExactMatchFound() const { return mExactMatchFound; }
    void setExactMatchFound(bool found) { mExactMatchFound = found; }
    bool getIsCacheFilled() const { return mIsFilled; }
    void setIsCacheFilled(bool isFilled) { mIsFilled = isFilled; }
    const scposn_type& getSearchPosition() const { return mPosition; }
    void setSearchPosition(const scposn_type& position) { mPosition = position; }

private:
    struct Ring_t {
        std::uint32_t limit = 0;
        std::map<std::uint32_t, MapIdCacheInfo> maps = {};
    };

    const MapIdCacheInfo* find(std::uint32_t mapId) const;

    bool mDoIterations;
    bool mExactMatchFound = false;
    bool mIsFilled = false;
    std::uint32_t mIteration = 0;
    scposn_type mPosition;
    std::vector<Ring_t> mRings;
};

}  // namespace Mdb

// Tells whether a search is to take the link now. In its first pass that notes it, by the distance
// of its first routing node. Without a cache every link is taken.
Status_t MDB_addLinkToCache(MDB_work_area_type& wa, Mdb::AddressLinkCache* cache, std::uint32_t key,
                            MDB_ulnk_hdr_type& link, std::span<const MDB_csc_type> filters,
                            unsigned pass, bool& take);

inline Status_t MDB_getMapIdsForIteration(const Mdb::AddressLinkCache* cache,
                                          std::vector<std::uint32_t>& mapIds) {
    return cache ? cache->getMapIdsForIteration(mapIds) : Status_t::NotFound;
}
inline Status_t MDB_getDesiredAddressForMap(const Mdb::AddressLinkCache* cache, std::uint32_t mapId,
                                            Mdb::AddressLinkCache::MapIdCacheInfo& info) {
    return cache ? cache->getDesiredAddressForMap(mapId, info) : Status_t::NotFound;
}

}  // namespace unt
