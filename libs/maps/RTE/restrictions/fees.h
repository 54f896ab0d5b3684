#pragma once

#include <cstdint>
#include <span>

#include "RTE/records/money.h"
#include "RTE/restrictions/node_site.h"

// Adds up the tolls of a route that was found, in the search's `money_ids`, which must be there.
// The configuration's vignettes change what the search prefers, but not this sum.
//
// The forward half of a route is gone through from each node back to the one before it, and the
// backward half from each to the next.
namespace unt {

// Adds the tolls on the stretch between the node and the adjacency's.
Status_t RTE_get_money_restrs(const MDB_rte_nod_wa_type& map, RTE_wa_type& search,
                              const NodeSite_t& site, const MDB_adj_node_info_type& adj,
                              bool forwardHalf);

// Adds the tolls on the stretch between a goal and one of its nodes: of the start for the forward
// half, and otherwise of the destination. Failure when the goal's map is not in the cache.
Status_t RTE_get_goal_money_restrs(RTE_wa_type& search, std::uint32_t node, bool forwardHalf);

// Adds to the first entry that is of the same kind and currency, or empty, if there is one.
void set_detailed_fee_info(std::span<MDB_detailed_fee_info_t> fees, std::uint16_t currency,
                           FeeKind_t kind, std::uint32_t amount);

}  // namespace unt
