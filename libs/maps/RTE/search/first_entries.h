#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"

// The entries that a direction begins with. Each has a closed entry for its parent, the origin,
// which stands for where it comes from. The caller adds it with RTE_olist_add_entry().
namespace unt {

// For the way from the direction's origin goal to one of that goal's nodes, which is named by its
// id in the map. Failure for any other node.
Status_t RTE_init_goal_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, std::uint32_t node,
                             RTE_olist_entry_type*& entry);

// For a state that an earlier search has reached, at no cost. `prev_adjs` and `prev_dists` tell
// what lies behind it.
Status_t RTE_init_clist_goal_entry(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                   const RTE_seg_id_type& key, RTE_olist_entry_type*& entry);

// Makes and adds the entries of all the nodes that the origin goal may be left by.
Status_t setup_goal_entries(RTE_wa_type& wa, RTE_srch_wa_type& search);

// Whether the node counts as the goal's `node_a`. Where a link leads from a node back to it, the
// end counts that may be used, or the nearer.
bool IsEndA(const MDB_rte_goal_type& goal, std::uint32_t node);

}  // namespace unt
