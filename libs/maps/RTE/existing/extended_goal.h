#pragma once

#include <cstdint>

#include "RTE/existing/iterators.h"
#include "RTE/records/work_area.h"

// A route that the caller has already as the goal of a search: the backward search gets all its
// nodes at no cost, so that the forward search joins it wherever that is cheapest.
namespace unt::Rte {

// Makes one node after another a state without cost, and expands it. Each must have been opened by
// the expansion of the one before.
class SearchZeroCostEntryAdder {
public:
    SearchZeroCostEntryAdder(RTE_wa_type& wa, RTE_srch_wa_type& search, std::uint32_t previousId)
        : mWa(wa), mSearch(search), prev_node_id(previousId) {}

    // NotFound when there is no such open state, and Failure when another is just as cheap.
    Status_t operator()(std::uint32_t linkId, std::uint32_t node, std::uint32_t mapId);

private:
    RTE_wa_type& mWa;
    RTE_srch_wa_type& mSearch;
    std::uint32_t prev_node_id;
};

// Gives the backward search its first entries. `route` stands at the node next to the destination,
// and is followed back from there as far as the search can, whatever the configuration avoids.
// Failure when that node can't be joined to the destination's link.
Status_t AddRouteAsExtendedGoal(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                const Mdb::RouteNodeIterator& route, MapLookup_t lookup,
                                void* user);

}  // namespace unt::Rte
