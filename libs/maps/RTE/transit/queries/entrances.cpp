/*
 * Lists the entrances of stations that can be reached from a road node. Both queries share one
 * template, which reads the node, collects its entrances as adjacencies and turns them into the
 * caller's records. They differ only in the function that fills a record.
 */
#include "RTE/transit/queries/entrances.h"

#include <algorithm>
#include <array>

#include "RTE/transit/moves/adjacencies.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

// A lambda is no function pointer when template arguments are deduced, so callers have to name
// `Entry` themselves. The lambdas must capture nothing to convert to `describe`.
template <typename Entry>
Status_t ListEntrances(const MDB_rte_nod_wa_type& map, std::uint32_t nodeId,
                       std::span<Entry> entries, std::uint8_t& count,
                       Entry describe(const _RTE_multimodal_adj_type&)) {
    constexpr _RTE_multi_adj_filter cAllEntrances{.mode_mask = gcAllTransitModes,
                                                  .read_entrances = true};

    count = 0;
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node{.node_id = nodeId};
    UNT_TRY(MDB_get_node_info(map, block, node));
    std::array<_RTE_multimodal_adj_type, gcMaxTransitAdjacencies> adjs;
    std::uint8_t found = 0;
    // NotFound goes straight to the caller, with `count` still zero.
    UNT_TRY(RTE_get_multimodal_adjs({.map = &map, .block = &block, .node = &node}, nodeId,
                                    &cAllEntrances, nullptr, adjs, found));
    // What fits is delivered even when the answer is Full: with five found and room for three, the
    // first three are filled and `count` is 3.
    count = static_cast<std::uint8_t>(std::min<std::size_t>(found, entries.size()));
    std::ranges::transform(std::span(adjs).first(count), entries.begin(), describe);
    return count == found ? Status_t::Ok : Status_t::Full;
}

}  // namespace

Status_t MDB_get_node_access_adjs(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                  std::span<MDB_node_access_adj_type> accesses,
                                  std::uint8_t& count) {
    return ListEntrances<MDB_node_access_adj_type>(
        map, node, accesses, count, [](const _RTE_multimodal_adj_type& adj) {
            return MDB_node_access_adj_type{adj.target, adj.link, adj.walk_access, adj.walk_link,
                                            adj.AccessSide()};
        });
}

Status_t MDB_get_multi_node_entrances(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                      Adjacencies_t entrances, std::uint8_t& count) {
    return ListEntrances<MDB_adj_node_info_type>(
        map, node, entrances, count, [](const _RTE_multimodal_adj_type& adj) {
            // The length comes from `time` as one sum, while the other form tells the two walks
            // apart. The remaining fields are set to the values that mean none, so that nobody
            // follows them.
            return MDB_adj_node_info_type{.node = adj.target,
                                          .link_id = adj.link,
                                          .length_m = adj.time,
                                          .first_node = gcNone,
                                          .link_idx = gcNoLinkIndex};
        });
}

}  // namespace unt
