#pragma once

#include <array>
#include <cstdint>

#include "RTE/assembly/route_chain.h"
#include "UNT/core/status.h"

// Tells each record of a traced route about the link that leaves it, and merges records that go on
// along the same road. The forward half comes first; its last record is the backward half's first.
namespace unt {

struct MDB_adj_node_info_type;
struct MDB_rte_cfg_type;
struct MDB_rte_nod_wa_type;
struct RTE_wa_type;
namespace Mdb {
class RouteNodeIterator;
}

inline constexpr std::size_t gcMostVias = 62;

// For each record with route_node_flag::gcPassesVia, how many vias it passes.
struct shape_point_match_counts_type {
    std::array<std::uint8_t, gcMostVias> increments{};
    std::uint8_t count = 0;
    std::uint8_t next_stage = 0;  // the via that the route comes to next; 0 before its first node
};

// Where a new route runs into the one that was its goal.
struct MDB_route_join_info_type {
    bool join_found = false;
    std::uint32_t leg_index = 0;  // of the old route's leg that starts at `join_entry`; 0: none yet
    MDB_rte_node_id_type start_entry{};  // from here on it follows the old route
    MDB_rte_node_id_type join_entry{};   // the first node behind that which the old one has too
};

// Merged records go back to the heap, and lower the route's `node_count`. The last two arguments
// may be null. Failure when the graph lacks a link that a record names.
Status_t compact_route(RTE_wa_type& wa, MDB_rte_type& route, _mdb_rte_node_link_t* first,
                       bool backwardHalf, shape_point_match_counts_type& matches,
                       const Mdb::RouteNodeIterator* goalRoute, MDB_route_join_info_type* join);

// Adds the tolls of a half, before it is compacted, to the search's `money_ids`, if there are any.
// When they can't hold a fee they are marked as failed, and the route stays good.
Status_t get_route_money_costs(RTE_wa_type& wa, const MDB_rte_type& route,
                               const _mdb_rte_node_link_t* first, bool forwardHalf);

// The node flags that a stretch has from its adjacency.
std::uint32_t StretchFlags(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                           const MDB_adj_node_info_type& adj, bool direction);

}  // namespace unt
