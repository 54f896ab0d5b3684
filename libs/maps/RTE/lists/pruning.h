#pragma once

#include <cstdint>

#include "RTE/records/work_area.h"

// How a search goes on when its memory is full. First it forgets dead ends, which no open entry
// descends from. Then it forgets what lies far behind the open entries; a route over such a place
// has a gap, which a smaller search fills afterwards.
namespace unt {

// So many ancestors of each open entry are kept, which is enough to match any restriction.
inline constexpr std::uint8_t gcKeptAncestors = 31;

enum class PruningMode_t : std::uint8_t {
    KeepAnchors = 0,  // they keep the search from running back over all that it has forgotten
    DropAnchors = 1,
};

// Frees one dead end, or `all`, also those that come of it. Answers whether it has freed any entry.
bool rte_clist_prune_deadends(RTE_wa_type& wa, RTE_srch_wa_type& search, bool all);
// Answers whether it has freed any entry.
bool rte_clist_prune_frontier(RTE_wa_type& wa, RTE_srch_wa_type& search, PruningMode_t mode);

// AllocateBlockByPruning() and rte_alloc_closed_entry_aggressively() prune if the configuration
// lets them, but no frontier once there is a solution. They answer null when that is not enough.

// Dead ends go from `first` first. `last` is the hardest pruning that is tried.
void* AllocateBlockByPruning(RTE_wa_type& wa, RTE_srch_wa_type& first, PruningMode_t last);
RTE_clist_entry_type* rte_alloc_closed_entry_aggressively(RTE_wa_type& wa);

}  // namespace unt
