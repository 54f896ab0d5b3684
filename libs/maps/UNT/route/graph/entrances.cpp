/*
 * Lists the entrances that lead to a node, in the short form that callers use. It reads the node
 * and its block, has the transit code collect the adjacencies into a local array, and copies five
 * values of each to the caller's span.
 */
#include "UNT/route/graph/entrances.h"

#include <array>

#include "UNT/road/graph/nodes.h"
#include "UNT/transit/moves/adjacencies.h"

namespace unt {

Status_t MDB_get_node_access_adjs(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                  std::span<MDB_node_access_adj_type> accesses,
                                  std::uint8_t& count) {
    constexpr _RTE_multi_adj_filter cAllEntrances{.mode_mask = 0xFFFF, .read_entrances = true};

    // Set before anything can fail, so that an early return leaves a count of 0.
    count = 0;
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type info{.node_id = node};
    UNT_TRY(MDB_get_node_info(map, block, info));
    std::array<_RTE_multimodal_adj_type, gcMaxTransitAdjacencies> adjs;
    std::uint8_t found = 0;
    UNT_TRY(RTE_get_multimodal_adjs({.map = &map, .block = &block, .node = &info}, node,
                                    &cAllEntrances, nullptr, adjs, found));
    for (const _RTE_multimodal_adj_type& adj : std::span(adjs).first(found)) {
        // Looked at only when another entrance is waiting, so a span that fits exactly is Ok. On
        // Full the span holds the first ones, and `count` is its size.
        if (count == accesses.size()) {
            return Status_t::Full;
        }
        accesses[count++] = {adj.target, adj.link, adj.walk_access, adj.walk_link,
                             adj.AccessSide()};
    }
    return Status_t::Ok;
}

}  // namespace unt
