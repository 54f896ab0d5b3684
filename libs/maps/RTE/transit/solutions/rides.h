#pragma once

#include <cstdint>

#include "RTE/transit/moment.h"
#include "RTE/transit/moves/adjacency.h"

// Finds the rides of a solution in the timetables again.
namespace unt {

struct WantedRide_t {
    std::uint32_t stop = 0, target = 0;
    std::uint32_t strand = gcNone;
    Moment_t from;                        // when one is at the stop
    std::uint32_t most_seconds = gcNone;  // for the wait and the ride
};

struct FoundRide_t {
    _RTE_multimodal_adj_type ride;
    Moment_t departure;  // without a timetable, when one has waited
};

// The ride that takes the least time with its wait, or NotFound. It may stand in the timetable of
// the day before, which goes on after midnight, or in that of the next.
Status_t FindRide(const _MDB_multi_nod_wa_type& tables, const WantedRide_t& wanted,
                  const _RTE_multi_adj_cost_type& costs, FoundRide_t& found);

}  // namespace unt
