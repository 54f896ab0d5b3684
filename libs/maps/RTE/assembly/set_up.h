#pragma once

#include <optional>
#include <vector>

#include "RTE/assembly/find_route.h"
#include "RTE/memory/carver.h"
#include "RTE/partitions/radius_file.h"
#include "RTE/travel/trail_cache.h"
#include "UNT/core/work_area.h"
#include "UNT/road/links/link_header.h"
#include "UNT/side/sql/preferred_links.h"
#include "UNT/tile/features/records.h"

namespace unt {

// All that one attempt searches with. Tables and caches are carved from the caller's buffer, and
// the rest of that is the heap of the lists. What owns files or containers is a member here, but
// its size counts against the buffer all the same.
class SearchSpace_t {
public:
    explicit SearchSpace_t(const RouteAttempt_t& attempt) : mAttempt(attempt) {}
    SearchSpace_t(const SearchSpace_t&) = delete;
    SearchSpace_t& operator=(const SearchSpace_t&) = delete;
    // Closes everything. The buffer must still be as the search left it.
    ~SearchSpace_t();

    // Checks the attempt, lays the buffer out, registers the maps of both ends and the base map,
    // and readies both directions. A service that can't be opened stays off, except a trail.
    Status_t SetUp();

    // Closes what only the search itself needs, and completes the statistics.
    void EndSearch();

    RTE_wa_type wa;

private:
    void TakeConfiguration();
    void CarveTables(Carver_t& carver);
    void ProvideForMaps(Carver_t& carver);
    Status_t OpenPreferredLinks(Carver_t& carver);
    void OpenPartitionCosts(Carver_t& carver);
    Status_t OpenTrail(Carver_t& carver);
    Status_t OpenRadii(Carver_t& carver);
    void LayOutVias(Carver_t& carver);
    Status_t RegisterMaps();

    HostIntf_t& Host() const { return *mAttempt.start.map->user_hndl; }
    Trip_t Trip() const;

    const RouteAttempt_t& mAttempt;
    std::size_t mCarvedSize = 0;

    std::vector<MDB_rte_nod_wa_type> mCandidateMaps;
    MDB_rte_nod_wa_type mFallbackMap;
    MDB_work_area_type mTile, mViaTile;
    MDB_uline_type mLine;
    MDB_ulnk_hdr_type mLink;
    MDB_pref_link_wa_type mPreferredLinks;
    RTE_ptrail_wa_tag mTrail;
    MDB_rlr_wa_type mRadii;
    ShapedRoute_t mShaped;
};

// Where a route lies in a buffer; null when that is too short to have such a place.
std::byte* RoutePlaceIn(std::span<std::byte> buffer);

// Readies both directions for a search between two goals, which must stay where they are.
void init_search_work_areas(RTE_wa_type& wa, MDB_rte_goal_type& start, std::int16_t startMap,
                            MDB_rte_goal_type& destination, std::int16_t destinationMap);

// What is left of the configuration's `straight_distance` at the start's first node.
std::uint32_t StraightDistanceFrom(const MDB_rte_cfg_type& cfg, const MDB_rte_goal_type& start);

}  // namespace unt
