#pragma once

#include <cstddef>
#include <functional>
#include <span>

#include "RTE/calculation/candidate_maps.h"
#include "RTE/records/vias.h"

// What comes before the first search of a calculation: its points are put on roads.
namespace unt {

struct Preparation_t {
    // The smallest base map near the points. It stays open, if there is one.
    MDB_rte_map_info_type base_map_info;
    MDB_work_area_type base_map;

    bool connected = true;          // the detailed maps reach from the start to the destination
    bool no_base_fallback = false;  // the map of an end marks no-through zones

    bool HasBaseMap() const { return base_map.IsOpen(); }
};

// Whether a map is to be tried before all others.
using MapPreference_t = std::function<bool(const MDB_rte_map_info_type&)>;

// Clears the request's results, snaps its two ends, and opens `start_nod_wa` and `goal_nod_wa` on
// their maps; the caller closes those, also after a failure. `vias` have position and radius, and
// get the rest. The configuration gets `map_cache_max` and `mixed_series`.
//
// All that it needs must fit into `room`, from which only the base map stays taken.
RouteCode_t mdb_init_route_search(MDB_rte_srch_wa_type& request, Preparation_t& preparation,
                                  std::span<std::byte>& room, std::span<Via_t> vias = {},
                                  const MapPreference_t& isPreferred = {});

struct SnappedPoint_t {
    MDB_rte_goal_type goal;
    std::uint32_t distance = 0;  // from the road, in semicircles
};

struct BaseMapEnds_t {
    SnappedPoint_t start, destination;
    MDB_rte_nod_wa_type map;
};

// Puts both ends on the roads of the base map alone. False when one has none near.
bool SnapToBaseMap(const MDB_rte_srch_wa_type& request, Preparation_t& preparation,
                   BaseMapEnds_t& ends);

}  // namespace unt
