#pragma once

#include <cstdint>

#include "RTE/costs/places.h"

// What a link costs more because the configuration would rather keep off it.
namespace unt {

// An index of `road_class_levels`.
std::uint8_t RoadCategoryOf(const MDB_rte_nod_wa_type& map, std::uint8_t level,
                            bool controlledAccess);
inline std::uint8_t RoadCategoryOf(const MDB_rte_nod_wa_type& map,
                                   const MDB_adj_node_info_type& adj) {
    return RoadCategoryOf(map, adj.LinkLevel(), adj.Has(adj_access::gcControlledAccess));
}

// What an avoidance level adds to a cost.
std::uint32_t CostOfLevel(std::uint8_t level, std::uint32_t cost);

struct PricedLink_t {
    std::uint32_t cost = 0;  // its time, length or fuel
    std::uint8_t category = 0;
    bool has_vignette = false;  // see MoveRules_t

    // Of the link over which the search has come to the node.
    std::uint8_t previous_category = 0;
    bool after_ramp = false;
    bool after_controlled_access = false;
};

// May be gcForbidden. Without a `map`, the places of places.h are left out.
std::uint32_t rte_get_avoidance_cost(RTE_wa_type& wa, const MDB_rte_nod_wa_type* map,
                                     const LinkStep_t& step, const PricedLink_t& link);

// For a link that is open to one of the classes in `access_avoid_mask`.
std::uint32_t rte_get_vehicle_access_avoidance_cost(const MDB_rte_cfg_type& cfg,
                                                    const MDB_rte_nod_wa_type& map,
                                                    const MDB_adj_node_info_type& adj,
                                                    std::uint32_t baseCost);

}  // namespace unt
