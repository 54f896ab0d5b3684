#pragma once

#include <cstdint>

#include "UNT/road/rte_work_area.h"

namespace unt {

// The node on the map's border at just that position, among those that serve a routing level.
// NotFound, and gcNone, when there is none. Neighbours of one series have theirs at the same
// places.
Status_t RTE_find_edge_node(const MDB_rte_nod_wa_type& map, const scposn_type& position,
                            std::uint32_t& node, std::uint8_t level);

}  // namespace unt
