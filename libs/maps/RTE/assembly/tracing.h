#pragma once

#include "RTE/assembly/compaction.h"
#include "RTE/assembly/find_route.h"

// Makes the records of a route, which lie in the search's heap.
namespace unt {

struct TracedRoute_t {
    MDB_rte_type header;                    // with its count and its totals, and no arrays yet
    _mdb_rte_node_link_t* first = nullptr;  // none for a route along one link
    shape_point_match_counts_type matches;
    std::uint32_t meeting_node = gcNone;  // none without a search
};

// For two goals on one link, or on links that share a node. NotFound when it takes a search, also
// for a way round an avoided area.
Status_t JoinWithoutSearch(RTE_wa_type& wa, TracedRoute_t& route);

// Makes the records of the best solution, whose halves have no gaps. Each closed entry is freed for
// its record.
Status_t TraceSolution(RTE_wa_type& wa, const RouteAttempt_t& attempt, TracedRoute_t& route);

}  // namespace unt
