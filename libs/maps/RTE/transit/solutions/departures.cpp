/*
 * Goes once along a solution and has FindRide look up the vehicle behind each ride. The node from
 * which the ride leaves then gets the wait, the departure and the following departure. A node
 * without a ride loses its time and its wait, and the last node is not touched. The times that
 * come in are overwritten, so they must be those of being at the stop when this runs.
 */
#include "RTE/transit/solutions/departures.h"

#include <utility>

#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/search/records.h"
#include "RTE/transit/solutions/rides.h"
#include "UNT/core/ok_if.h"

namespace unt {
namespace {

using Node_t = _MDB_rte_multi_sol_node_type;

// A ride without a departure from a timetable has no next one, so next_date and next_time then
// stay as they were.
Status_t TakeDeparture(const _MDB_multi_nod_wa_type& tables, const FoundRide_t& found,
                       Node_t& node) {
    node.leg_wait = found.ride.wait;
    node.SetMoment(found.departure);
    if (found.ride.departure == gcNone) {
        return Status_t::Ok;
    }
    // Looking from the departure itself could give the same vehicle again; after one at 6:10 the
    // lookup starts at 6:11.
    const Moment_t next = found.departure + 1;
    node.next_date = next.date;
    node.next_time = next.time;
    return OkIfNotFound(RTE_get_multi_adj_next_time(tables, node.next_date, node.next_time,
                                                    node.transit_place, found.ride.target,
                                                    found.ride.link));
}

}  // namespace

Status_t rte_multimodal_get_departure_times(const _MDB_rte_multi_config_type& cfg,
                                            const _MDB_multi_nod_wa_type& tables,
                                            std::span<Node_t> nodes,
                                            _RTE_multimodal_adj_type* last) {
    const bool arrivesBy = IsArriveBy(cfg);
    std::uint32_t arrivedOn = gcNone;
    // Adding to i instead of subtracting from the size keeps an empty solution out of the loop.
    for (std::size_t i = 0; i + 1 < nodes.size(); ++i) {
        Node_t& node = nodes[i];
        if (!IsRide(node, nodes[i + 1])) {
            node.leg_wait = 0;
            node.SetMoment({});
            arrivedOn = gcNone;
            continue;
        }
        // Arriving by a time, the node's time is that of the departure, and changing comes before.
        const std::uint32_t previous = std::exchange(arrivedOn, node.leg_link);
        // Each ride is remembered even when it isn't found, as the next one's time to change
        // depends on it. A stretch without a ride forgets it.
        const auto costs = CostsOfChanging(cfg, arrivesBy ? node.leg_link : previous);
        FoundRide_t found;
        const Status_t status = FindRide(tables,
                                         {node.transit_place, nodes[i + 1].transit_place,
                                          node.leg_link, node.Moment(), node.leg_time},
                                         costs, found);
        if (status == Status_t::Ok) {
            UNT_TRY(TakeDeparture(tables, found, node));
            if (last != nullptr) {
                *last = found.ride;
            }
        }
        // A ride that isn't found leaves its node's time and wait alone, and the later rides are
        // still looked up.
        UNT_TRY(OkIfNotFound(status));
    }
    return Status_t::Ok;
}

}  // namespace unt
