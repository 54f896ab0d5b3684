/*
 * Decides whether a vehicle may use a link and what that costs in seconds. The price first comes
 * from the access classes the link is closed to, then a truck near its destination may be let in
 * free, and last the penalty for a group of access links can replace either result. The rules for
 * the group depend on the direction of the search, because the backward one meets the far end of
 * the group first.
 */
#include "RTE/search/access_limit.h"

#include <algorithm>

#include "RTE/costs/junctions.h"
#include "RTE/costs/units.h"
#include "UNT/nearest/road_rules.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;

// A vehicle that is shut out may pass for the cheapest class that is not.
std::uint32_t PriceOfAccess(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                            const Adjacency_t& adj) {
    const std::uint16_t closed = adj.AccessClasses();
    if (!IsVehicleAmong(cfg, closed, map.nod_wa.access_mask)) {
        return 0;
    }
    std::uint32_t least = gcForbidden;
    // The price of a class stands one place after its number in the table. If classes 0 and 1 of
    // three are closed, only the price at place 3 counts, and if all are closed the link stays
    // forbidden.
    for (unsigned accessClass = 0; accessClass + 1 < cfg.limit_table.size(); ++accessClass) {
        if (!Bit(closed, accessClass)) {
            least = std::min(least, cfg.limit_table[accessClass + 1]);
        }
    }
    return least;
}

bool IsLocalAccess(const RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                   const scposn_type& position, const Adjacency_t& adj) {
    return wa.cfg->vehicle_type == vehicle::gcTruck && map.min_safe_truck_lvl != 1 &&
           Bit(adj.AccessClasses(), vehicle::gcTruck) &&
           !Bit(adj.AccessClasses(), vehicle::gcLocalAccess) &&
           MetresBetween(wa, position, wa.goal_pos) <= wa.cfg->local_access_dist;
}

// The backward search knows that only once it is far enough out of the group.
bool EntersAccessGroup(const MDB_rte_cfg_type& cfg, const RTE_olist_entry_type& entry,
                       const Adjacency_t& adj) {
    const bool wasInside = entry.link_attrs.access_group;
    if (entry.link_attrs.forward) {
        return adj.IsInAccessGroup() && !wasInside && entry.access_group_dist == 0;
    }
    const std::uint32_t window = cfg.group_distances[1];
    // An entry inside the group has the whole window before it, one outside only what is left.
    // With a window of 500 m, leaving over a link of 600 m counts at once, but over one of 200 m
    // it does not.
    const std::uint32_t left = wasInside ? window : entry.access_group_dist;
    return !adj.IsInAccessGroup() && (wasInside || left != 0) && adj.length_m >= left;
}

}  // namespace

bool IsOpenToVehicle(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                     const Adjacency_t& adj) {
    return PriceOfAccess(cfg, map, adj) != gcForbidden;
}

AccessLimit_t AccessLimitOf(const RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                            const RTE_olist_entry_type& entry, const scposn_type& position,
                            const Adjacency_t& adj) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    AccessLimit_t limit{PriceOfAccess(cfg, map, adj)};
    if (!limit.IsOpen() && IsLocalAccess(wa, map, position, adj)) {
        limit = {.seconds = 0, .is_local_access = true};
    }
    // A group of links is paid for once.
    if (cfg.sol_penalty_on && PaysAccessPenalty(cfg, map)) {
        // Within the group even a closed link becomes free, as the group is paid for as a whole.
        if (adj.IsInAccessGroup()) {
            limit = {};
        }
        if (limit.IsOpen() && adj.HasLink() && EntersAccessGroup(cfg, entry, adj)) {
            // The penalty replaces the link's own price and is not added to it. A link that is
            // still forbidden does not get here.
            limit.seconds = cfg.sol_penalty[1];
        }
    }
    return limit;
}

}  // namespace unt
