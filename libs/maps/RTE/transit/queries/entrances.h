#pragma once

#include <cstdint>
#include <span>

#include "UNT/road/graph/adjacencies.h"

// The ways from a road node into stations, in two forms. Full when the node has more than there is
// room for, and NotFound when it has none.
namespace unt {

struct MDB_node_access_adj_type {
    std::uint32_t node = gcNone;  // the entrance
    std::uint32_t link_id = gcNone;
    std::uint32_t walk_access = 0, walk_link = 0;  // metres from the road, and along it
    std::uint8_t side = 0;
};
Status_t MDB_get_node_access_adjs(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                  std::span<MDB_node_access_adj_type> accesses,
                                  std::uint8_t& count);

// The entrances as stretches of road. `node` is the entrance, and only the link and the whole
// length are known.
Status_t MDB_get_multi_node_entrances(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                      Adjacencies_t entrances, std::uint8_t& count);

}  // namespace unt
