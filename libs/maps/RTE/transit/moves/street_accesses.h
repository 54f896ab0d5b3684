#pragma once

#include <cstdint>

#include "RTE/transit/moves/move.h"
#include "UNT/road/graph/node_extras.h"

// The moves between roads and the accesses of stations, and on to their stops. A routing map knows
// where an access meets a road, and a transit file to which stop it leads. Both number the accesses
// of a map alike.
namespace unt {

// An access as the routing map has it.
struct _rte_entrance_record_type {
    std::uint32_t number = 0;
    std::uint32_t node = gcNone;  // of the road that it is on
    std::uint8_t link_index = 0;  // that road, among the links of the node's block
    bool reaches_next_node = false;
    bool towards_node = false;  // the direction of a link, when one walks from the access to `node`
    std::uint8_t side = gcNoAccessSide;
    std::uint32_t access_metres = 0;  // to the road
    std::uint32_t link_metres = 0;    // and along it to `node`
    scposn_type position{};
};

// Indexes count from 0.
Status_t read_nod_access_record(const MDB_nod_wa_type& nod, std::uint32_t index,
                                _rte_entrance_record_type& record);

// The walks answer NotFound behind the last move. The caller sets what stands above the blank line
// in their records.

struct EntranceWalk_t {
    const _RTE_multi_adj_wa_type& wa;  // with a road node

    bool has_begun = false;
    NodeEntrances_t rest{};
};
Status_t get_next_adjacency_entrance(EntranceWalk_t& walk, TransitMove_t& move);

struct NodeAccessWalk_t {
    const _RTE_multi_adj_wa_type& wa;
    std::uint32_t access = 0;

    unsigned delivered = 0;
    _rte_entrance_record_type record{};
};
Status_t get_next_node_access(NodeAccessWalk_t& walk, TransitMove_t& move);

// From an access to its stop, if it has one.
Status_t get_adjacency_access(const _RTE_multi_adj_wa_type& wa, std::uint32_t access,
                              TransitMove_t& move);

}  // namespace unt
