#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "RTE/maps/map_cache.h"
#include "UNT/road/goal.h"
#include "UNT/road/graph/adjacencies.h"

// Where a road goes on beyond the edge of its map.
//
// A neighbour of the same series has an edge node at just that place. In any other map the place is
// snapped to the nearest road. Maps in the cache are tried before those that the caller's provider
// opens. The adjacencies that come of it have no link, and their nodes are the new map's.
namespace unt {

struct _MDB_multi_nod_wa_type;
struct MDB_rte_cfg_type;
struct MDB_uline_type;
struct MDB_work_area_type;
struct RTE_position_factor_type;
struct RTE_srch_wa_type;

// Opens the whole tile of a routing map at full resolution, unless `wa` holds it already.
Status_t RTE_open_series_map(const MDB_rte_nod_wa_type& map, MDB_work_area_type& wa);

struct NodeSnap_t {
    scposn_type position{};
    bool forward = true;  // the road is to be driven on from there, not arrived by
    std::optional<std::uint8_t> heading{};
    std::uint32_t metres = 0;
    bool any_road = false;     // otherwise only those on which one may change maps
    bool usable_only = false;  // a node that can't be travelled to is left out
};

// Failure without `line`, which is room to work in. The line filter of `wa` stays as it was.
Status_t rte_find_nrst_node(const MDB_rte_cfg_type* cfg, MDB_uline_type* line,
                            MDB_work_area_type& wa, const NodeSnap_t& snap,
                            MDB_rte_goal_type& goal);

// A node on the edge of its map, as a search has come to it.
struct EdgeCrossing_t {
    scposn_type position{};
    std::optional<std::uint8_t> heading{};
    std::uint8_t road_level = 0;    // of the link that led here
    std::uint8_t search_level = 0;  // nodes below it are of no use
};

// Registers the new map, and last tries the search's fallback map. NotFound when the road goes on
// nowhere; Full when `adjs` or the memory are. `map` may serve another map afterwards.
Status_t rte_get_multi_map_adjacency(RTE_wa_type& search, RTE_srch_wa_type& direction,
                                     const MDB_rte_nod_wa_type& map, const EdgeCrossing_t& crossing,
                                     Adjacencies_t adjs, std::uint8_t& count,
                                     std::int16_t& newIndex);

// Calls `visit` with each other map of the same series that has an edge node at that place, and
// with that node. The cache gets no new maps, and those that can't be opened are passed over. A map
// may be closed after its visit.
void VisitEdgeNodes(RTE_wa_type& search, const MDB_rte_nod_wa_type& map,
                    const scposn_type& position,
                    const std::function<void(const MDB_rte_nod_wa_type&, std::uint32_t)>& visit);

// What the transit search finds its maps with. Every pointer may be null.
struct MultimodalMaps_t {
    RTE_map_cache_type& cache;
    const RTE_position_factor_type& factor;
    const MDB_rte_cfg_type* cfg = nullptr;
    MapProvider_t provider = nullptr;
    void* provider_data = nullptr;
    MDB_work_area_type* series_wa = nullptr;  // with `line`, to snap into maps of other series
    MDB_uline_type* line = nullptr;
    const _MDB_multi_nod_wa_type* network = nullptr;  // the maps that it covers count as one series
};

// rte_get_edge_adjacency() and rte_get_matching_map() don't register the map that they find: it
// lies in the cache or in its buffer, and is the caller's to add. NotFound when there is none.

// Goes by the crossing's position and heading alone.
Status_t rte_get_edge_adjacency(const MultimodalMaps_t& maps, const MDB_rte_nod_wa_type& map,
                                const EdgeCrossing_t& crossing, Adjacencies_t adjs,
                                std::uint8_t& count, MDB_rte_nod_wa_type*& newMap);
// The map with that id, which holds the position.
Status_t rte_get_matching_map(const MultimodalMaps_t& maps, std::uint32_t mapId,
                              const scposn_type& position, MDB_rte_nod_wa_type*& map);

}  // namespace unt
