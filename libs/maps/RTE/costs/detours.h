#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"

// A path that leaves a fast road and soon comes back to it should have stayed on it, even if the
// side roads are a little cheaper. To find out, the fast road is followed back from where the path
// joins it to where the path has left one.
namespace unt {

// Whether a link of that type and speed is a fast road.
bool RTE_is_avoid_detour(const RTE_wa_type& wa, std::uint8_t linkType, SpeedPair_t speed);
inline bool RTE_is_adj_avoid_detour(const RTE_wa_type& wa, const MDB_adj_node_info_type& adj) {
    return RTE_is_avoid_detour(wa, adj.LinkType(), adj.SpeedPair());
}

// The child has its link and its `link_attrs` already.
void rte_set_avoid_detour_depth(const RTE_olist_entry_type& parent, RTE_olist_entry_type& child);

// The road may lead into other maps, so after rte_is_avoidable_detour() and
// rte_is_sol_avoidable_detour() any map pointer is stale, and closed entries may have moved.

// Whether the path makes a detour when it goes on from the entry over one of its node's
// adjacencies, which is a fast road.
Status_t rte_is_avoidable_detour(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                 const RTE_olist_entry_type& entry,
                                 const MDB_adj_node_info_type& adj, bool& isDetour);

// Whether the path makes a detour when it goes on along that of `closed`, the other direction's
// entry at the same node.
Status_t rte_is_sol_avoidable_detour(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                     const RTE_olist_entry_type& open,
                                     const RTE_clist_entry_type& closed, bool& isDetour);

}  // namespace unt
