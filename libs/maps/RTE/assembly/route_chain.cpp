/*
 * Measures a route that lies in one block, a header with its arrays behind it, and moves it as a
 * whole. Both operations go through the same list of pointers and lengths, so a new array has to
 * be entered there to be counted and to have its pointer corrected. Pointers that are null are
 * passed over and stay null.
 */
#include "RTE/assembly/route_chain.h"

#include <algorithm>
#include <cstring>

namespace unt {
namespace {

// Calls `visit` with the header's pointer to each array that is there, and its length.
void ForEachArray(auto& route, const auto& visit) {
    const auto ifThere = [&](auto& array, std::size_t count) {
        if (array != nullptr) {
            visit(array, count);
        }
    };
    ifThere(route.jump_records, route.map_change_count);
    ifThere(route.shape_match, route.shape_match_len);
    ifThere(route.nodes, route.node_count);
    ifThere(route.zone_ids, route.zone_count);
    ifThere(route.zone_node_indexes, route.zone_count);
    ifThere(route.toll_positions, route.toll_position_count);
    ifThere(route.toll_node_indexes, route.toll_position_count);
    ifThere(route.guidance_records, route.guidance_record_count);
}

std::size_t OffsetIn(const MDB_rte_type& route, const void* place) {
    return static_cast<const std::byte*>(place) - reinterpret_cast<const std::byte*>(&route);
}

}  // namespace

std::size_t SizeOfRoute(const MDB_rte_type& route) {
    std::size_t size = sizeof route;
    ForEachArray(route, [&](const auto* array, std::size_t count) {
        // Takes the furthest end, so the arrays may lie in whatever order.
        size = std::max(size, OffsetIn(route, array + count));
    });
    return size;
}

MDB_rte_type* mdb_move_rte(void* destination, MDB_rte_type& route) {
    // The size is taken before the pointers change, as it is measured from them. They are
    // corrected in the old header, because after an overlapping move that may be overwritten.
    const std::size_t size = SizeOfRoute(route);
    ForEachArray(route, [&]<typename Item>(Item*& array, std::size_t) {
        array =
            reinterpret_cast<Item*>(static_cast<std::byte*>(destination) + OffsetIn(route, array));
    });
    return static_cast<MDB_rte_type*>(std::memmove(destination, &route, size));
}

}  // namespace unt
