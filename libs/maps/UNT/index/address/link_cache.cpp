/*
 * Sorts the links of a search into distance rings, so that later rounds can go on from what the
 * first one found. During the first pass each link is measured from the search position to its
 * first node and noted under its ring and map; only links of the current ring are taken at once.
 * Once the owner has marked the cache as filled, the getters hand out the maps, links and filters
 * of the current ring. Moving to another ring drops the one left behind.
 */
#include "UNT/index/address/link_cache.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

// Turns miles into map units, rounded down: 1 mile gives 172478. A negative distance such as
// cUnbounded, or one too large, becomes the farthest limit, so that ring has room for everything
// up to it.
std::uint32_t LimitOf(double miles) {
    constexpr double cMilesPerMetre = 0.00062137;
    constexpr double cUnitsPerMetre = 107.17318796639714;
    constexpr std::uint32_t cFarthest = std::numeric_limits<std::int32_t>::max();
    const double units = miles / cMilesPerMetre * cUnitsPerMetre;
    return units >= 0 && units < cFarthest ? static_cast<std::uint32_t>(units) : cFarthest;
}

// Sets `position` only on success, so that the caller's default survives when there is no node.
Status_t FindFirstNode(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, scposn_type& position) {
    mdb_lnk_node_ws_type walk{.lnk_hdr = &link};
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node;
    UNT_TRY(FindFirstLinkNode(wa, walk, node.node_id));
    MDB_rte_nod_wa_type graph;
    UNT_TRY(MDB_open_rte_nod_work_area(wa, graph));
    UNT_TRY(MDB_get_node_info(graph, block, node));
    position = node.posn;
    return Status_t::Ok;
}

}  // namespace

namespace Mdb {

AddressLinkCache::AddressLinkCache(const scposn_type& position, bool doIterations,
                                   std::span<const double> miles)
    : mDoIterations(doIterations), mPosition(position) {
    for (const double distance : miles) {
        mRings.push_back({LimitOf(distance)});
    }
    // A ring's index serves as its iteration number, and the binary search by distance relies on
    // this order.
    std::ranges::sort(mRings, {}, &Ring_t::limit);
}

std::uint32_t AddressLinkCache::getSearchIterationForDistance(std::uint32_t distance) const {
    // A distance right on an edge belongs to the inner ring. With limits 100 and 500, 100 gives
    // ring 0, 101 gives ring 1, and 501 falls back to 0.
    const auto ring = std::ranges::lower_bound(mRings, distance, {}, &Ring_t::limit);
    return mDoIterations && ring != mRings.end() ? ring - mRings.begin() : 0;
}

bool AddressLinkCache::addLinkIdToCache(std::uint32_t mapId, std::uint32_t link,
                                        std::uint32_t distance,
                                        std::span<const MDB_csc_type> filters) {
    const std::uint32_t ring = getSearchIterationForDistance(distance);
    if (ring < mRings.size()) {
        const auto [entry, isNew] = mRings[ring].maps.try_emplace(mapId);
        if (isNew) {
            entry->second.filters.assign(filters.begin(), filters.end());
        }
        entry->second.links.push_back(link);
    }
    // Without any rings nothing is noted, but the link is still taken in iteration 0.
    return ring == mIteration;
}

bool AddressLinkCache::checkThisIterationForLink(std::uint32_t mapId, std::uint32_t link) const {
    const MapIdCacheInfo* const info = find(mapId);
    return info && std::ranges::count(info->links, link) != 0;
}

Status_t AddressLinkCache::getMapIdsForIteration(std::vector<std::uint32_t>& mapIds) const {
    mapIds.clear();
    if (mIsFilled && mIteration < mRings.size()) {
        for (const auto& [mapId, info] : mRings[mIteration].maps) {
            mapIds.push_back(mapId);
        }
    }
    return mapIds.empty() ? Status_t::NotFound : Status_t::Ok;
}

Status_t AddressLinkCache::getDesiredAddressForMap(std::uint32_t mapId,
                                                   MapIdCacheInfo& info) const {
    const MapIdCacheInfo* const found = mIsFilled ? find(mapId) : nullptr;
    // The caller gets a copy, which outlasts the clearing of the ring; when nothing is found, old
    // contents are wiped.
    info = found ? *found : MapIdCacheInfo();
    return found ? Status_t::Ok : Status_t::NotFound;
}

void AddressLinkCache::setSearchIteration(std::uint32_t iteration) {
    MDB_utl_assert_impl(iteration < mRings.size());
    if (iteration < mRings.size() && iteration != mIteration) {
        // The exchange yields the old index while setting the new one, so the ring being left is
        // cleared. Setting the same iteration again keeps its links.
        mRings[std::exchange(mIteration, iteration)].maps.clear();
    }
}

// The pointer holds only until setSearchIteration() clears the ring.
const AddressLinkCache::MapIdCacheInfo* AddressLinkCache::find(std::uint32_t mapId) const {
    const bool isKnown = mIteration < mRings.size() && mRings[mIteration].maps.contains(mapId);
    return isKnown ? &mRings[mIteration].maps.at(mapId) : nullptr;
}

}  // namespace Mdb

Status_t MDB_addLinkToCache(MDB_work_area_type& wa, Mdb::AddressLinkCache* cache, std::uint32_t key,
                            MDB_ulnk_hdr_type& link, std::span<const MDB_csc_type> filters,
                            unsigned pass, bool& take) {
    take = !cache || !cache->getDoSearchIterations();
    // Later passes only look up what the first one noted. Adding again would list each link twice.
    if (take || pass != 0) {
        take = take || cache->checkThisIterationForLink(wa.map_id, key);
        return Status_t::Ok;
    }
    // A link without nodes goes into the innermost ring.
    scposn_type position = cache->getSearchPosition();
    if (const Status_t status = FindFirstNode(wa, link, position); status != Status_t::NotFound) {
        UNT_TRY(status);
    }
    take = cache->addLinkIdToCache(wa.map_id, key,
                                   MDB_flat_dist(position, cache->getSearchPosition()), filters);
    return Status_t::Ok;
}

}  // namespace unt
