#pragma once

#include <cstddef>
#include <cstdint>

#include "RTE/records/route.h"

// A route while it is put together, and once it is.
namespace unt {

// One for each node, in a block of the search's heap. With route_node_flag::gcFromBackwardSearch
// its link was found from the next node, and the graph may lack the adjacency that leads there from
// this.
struct _mdb_rte_node_link_t : MDB_rte_node_id_type {
    _mdb_rte_node_link_t* next = nullptr;
};

// From the 24 bits of a route's node; gcNoId24 becomes gcNone.
constexpr std::uint32_t MDB_convert_node_id(std::uint32_t id) {
    return id == gcNoId24 ? gcNone : id;
}
constexpr std::uint32_t MDB_convert_link_id(std::uint32_t id) {
    return MDB_convert_node_id(id);
}

constexpr bool MDB_get_route_node_link_direction(std::uint32_t flags) {
    return (flags & route_node_flag::gcAlongLink) != 0;
}

// Whether both are given, and leave the same node the same way.
constexpr bool MDB_are_route_node_paths_equivalent(const MDB_rte_node_id_type* a,
                                                   const MDB_rte_node_id_type* b) {
    return a != nullptr && b != nullptr && a->map_id == b->map_id && a->node_id == b->node_id &&
           a->link_id == b->link_id &&
           MDB_get_route_node_link_direction(a->flags) ==
               MDB_get_route_node_link_direction(b->flags);
}

// The bytes from the header to the end of the last of its arrays.
std::size_t SizeOfRoute(const MDB_rte_type& route);

// Answers the route at its new place, which is aligned for it and may overlap the old.
MDB_rte_type* mdb_move_rte(void* destination, MDB_rte_type& route);

}  // namespace unt
