#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"
#include "RTE/restrictions/turns.h"
#include "UNT/road/rte_work_area.h"

// What both an expansion and a meeting charge for going from one link to the next.
namespace unt {

// So many seconds on a road of that speed, in the search's unit.
std::uint64_t CostOfSecondsOn(const RTE_wa_type& wa, SpeedPair_t pair, std::uint32_t seconds);

// The node's light or sign, with `ext_info_on`. Otherwise `control` stays as it is.
Status_t ReadTrafficControl(const RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                            const NodeSite_t& site, TrafficControl_t& control);

// For going on from the entry over `onward`, if that leaves a main road.
std::uint64_t ClassChangeCost(const RTE_wa_type& wa, const RTE_olist_entry_type& entry,
                              const MDB_adj_node_info_type& onward);

// Whether two turns at the ends of a short link take the vehicle back on the other carriageway.
bool IsNearReversal(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map, std::int8_t first,
                    std::int8_t second);
// So many times the turn's cost is charged for a near reversal.
constexpr unsigned NearReversalFactor(const MDB_rte_cfg_type& cfg) {
    return cfg.allow_u_turns ? 3 : 15;
}

// A turn counts less where distance is minimised.
constexpr std::uint64_t WeightedTurnCost(const MDB_rte_cfg_type& cfg, std::uint64_t cost) {
    return cfg.cost_type == CostType_t::Distance ? cost * 5 / 8 : cost;
}

}  // namespace unt
