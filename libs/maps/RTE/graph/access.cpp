/*
 * Reads nodes and adjacencies for a search, handing its link cache and configuration to the
 * functions of the road graph. CacheOf() and ConfigOf() turn a missing search into null pointers,
 * so that several of these calls also work without one. On top of the plain calls stand those that
 * combine several reads: a node's routing level, the way back over a link, and the segments and
 * ids along an adjacency. Where a list of adjacencies is wanted, the node's block and record have
 * to be read first, since the list is looked up with both.
 */
#include "RTE/graph/access.h"

#include <algorithm>

#include "UNT/road/graph/adjacency_request.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Block_t = MDB_rte_node_block_type;
using Node_t = MDB_rte_node_info_type;

MDB_rte_adj_link_cache_type* CacheOf(RTE_wa_type* search) {
    return search != nullptr ? &search->link_cache : nullptr;
}

const MDB_rte_cfg_type* ConfigOf(const RTE_wa_type* search) {
    return search != nullptr ? search->cfg : nullptr;
}

}  // namespace

bool RTE_is_node_valid(const RTE_wa_type& search, std::uint32_t nodeId) {
    const unsigned bits = search.cfg->node_id_bits;
    // Compares only the node's part of the id, with gcNone cut to the same bits. The map's part
    // has no influence.
    return NodeIndexOf(nodeId, bits) != NodeIndexOf(gcNone, bits);
}

Status_t rte_get_node_info_ex(const MDB_rte_nod_wa_type& map, Block_t& block, Node_t& node,
                              RTE_wa_type* search) {
    return MDB_get_node_info(map, block, node, CacheOf(search));
}

Status_t rte_fetch_node_info_and_route_level(RTE_wa_type& search, RTE_srch_wa_type& direction,
                                             const MDB_rte_nod_wa_type& map, Node_t& node,
                                             Block_t& block, std::uint8_t& level,
                                             RTE_olist_entry_type& entry, bool levelsAllowed) {
    // The entry's id also holds the index of the map, while the record is looked up by the node's
    // number within its map. This must be set before the call below.
    node.node_id = NodeIndexOf(entry.node_id, search.cfg->node_id_bits);
    UNT_TRY(rte_get_node_info_ex(map, block, node, &search));
    // The direction is told by address, so `direction` must be a member of `search` itself. A copy
    // of search.fwd would count as backward.
    return rte_routing_level_controller_get_routing_level_for_node(
        direction.level_ctl, search.shaped, search.rlr_wa, node.posn,
        &direction == &search.fwd ? SearchDirection_t::Forward : SearchDirection_t::Backward, entry,
        levelsAllowed, level);
}

Status_t RTE_get_node_max_rte_lvl(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                  const Block_t& block, const Node_t& node, std::uint8_t& level) {
    // Outside format 2 the level is stored in the node's flags. In format 2 it is worked out as
    // the highest level among the node's adjacencies.
    if (!map.nod_wa.IsFormat2()) {
        level = node.flags & node_flag::gcHighestLevel;
        return Status_t::Ok;
    }
    // A long road alone may list more places than a search ever has to choose from.
    level = 0;
    std::array<Adjacency_t, gcLongestAdjacencyList> adjs;
    std::uint8_t count = 0;
    UNT_TRY(rte_get_node_adj_list_ex(map, search, node, block, adjs, count, nullptr,
                                     {.all_segments = true}));
    for (const Adjacency_t& adj : std::span(adjs).first(count)) {
        // Starting from 0, a node without adjacencies gets level 0. Levels of 2 and 4 on one
        // adjacency and 3 and 1 on the next give 4.
        level = std::max({level, adj.RecordLevel(), adj.LinkLevel()});
    }
    return Status_t::Ok;
}

Status_t rte_get_node_adj_list_ex(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                  const Node_t& node, const Block_t& block, Adjacencies_t adjs,
                                  std::uint8_t& count, FilePos_t* end,
                                  const MDB_rte_adj_filter_type& filter) {
    return MDB_rte_get_node_adj_list(map, CacheOf(search), ConfigOf(search), node, block, adjs,
                                     count, end, filter);
}

Status_t rte_get_node_adjacency_ex(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                   std::uint32_t node, std::uint32_t target, std::uint32_t link,
                                   bool byIndex, Adjacency_t& adj) {
    return RTE_get_node_adjacency(map, node, target, link, byIndex, adj, CacheOf(search),
                                  ConfigOf(search));
}

Status_t rte_get_node_adjacency_along_link_ex(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                              std::uint32_t node, std::uint32_t link,
                                              bool direction, Adjacency_t& adj) {
    return RTE_get_node_adjacency_along_link(map, node, link, direction, adj, CacheOf(search),
                                             ConfigOf(search));
}

// A road may come by the node several times. But on the way there a higher routing level may have
// passed over the place that only one of the two lists.
Status_t TurnBack(RTE_wa_type& search, const MDB_rte_nod_wa_type& map, std::uint32_t from,
                  std::uint32_t node, std::uint32_t link, bool direction, Adjacency_t& back) {
    Block_t block;
    Node_t info{.node_id = node};
    std::array<Adjacency_t, gcMaxAdjacencies> room;
    std::uint8_t count = 0;
    UNT_TRY(rte_get_node_info_ex(map, block, info, &search));
    // Lists just the ways that leave `node` by this link in this direction. There is more than one
    // when the road comes by the node repeatedly.
    UNT_TRY(rte_get_node_adj_list_ex(map, &search, info, block, room, count, nullptr,
                                     {.link_id = link, .direction = direction}));
    if (count == 0) {
        return Status_t::NotFound;
    }
    const std::span ways = std::span(room).first(count);
    // The first way is the fallback. It stays when the lookup below fails or finds a place that
    // isn't in the list.
    back = ways.front();
    Adjacency_t whole;
    if (count > 1 &&
        FirstAdjacency(
            map, &search.link_cache, search.cfg, node,
            {.all_segments = true, .node = from, .link_id = link, .direction = direction},
            whole) == Status_t::Ok) {
        // The lookup over all segments finds the place from which the road leads to `from`, and
        // the way with the same first node is the one wanted. With first nodes 7 and 9 in the list
        // and 9 in `whole`, the second is taken.
        const auto way = std::ranges::find(ways, whole.first_node, &Adjacency_t::first_node);
        back = way != ways.end() ? *way : back;
    }
    return Status_t::Ok;
}

Status_t rte_get_segs_for_adjacency(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                    const Node_t& node, const Adjacency_t& adj,
                                    MDB_adjacency_segs_type& segs) {
    segs.map_id = map.map_id;
    segs.link_id = adj.link_id;
    segs.count = 0;
    std::uint32_t from = node.node_id;
    // The first step is taken before the test, so that an adjacency that ends at its own node is
    // still walked. The walk also ends when `segs` is full, so the last segment need not reach
    // adj.node.
    do {
        Adjacency_t step;
        UNT_TRY(rte_get_node_adjacency_along_link_ex(search, map, from, adj.link_id,
                                                     adj.Direction(), step));
        // The product needs 64 bits: 50,000,000 units times 100 is more than 32 bits can hold.
        // Shares are rounded down, so three equal parts give 33 each and 99 together. An adjacency
        // without length gives 0 and avoids the division.
        const std::uint64_t percent =
            adj.length_units != 0 ? std::uint64_t{step.length_units} * 100 / adj.length_units : 0;
        segs.segs[segs.count++] = {from, step.node, static_cast<std::uint32_t>(percent)};
        from = step.node;
    } while (from != adj.node && segs.count < segs.segs.size());
    return Status_t::Ok;
}

Status_t rte_get_ssids_for_adjacency(RTE_wa_type& search, const MDB_rte_nod_wa_type& map,
                                     const Node_t& node, const Adjacency_t& adj,
                                     bool wantedDirection, MDB_adjacency_ssids_type& ssids) {
    // They are filed under the block of the node that the link comes from.
    ssids.count = 0;
    Block_t block{.blk_id = node.blk_id};
    // In the link's own direction it comes from `node`, whose block is known already. Against it,
    // it comes from adj.node, and that block has to be looked up.
    if (!adj.Direction()) {
        UNT_TRY(RTE_get_cached_node_blk_by_node(adj.node, map, block, &search.link_cache));
    }
    if (block.blk_id == gcNoBlock) {
        return Status_t::Failure;
    }
    const Status_t status = MDB_g2s_get_ssids_for_adjacency(
        search.g2s_wa, search.g2s_params, map.map_id, adj.link_id, adj.Direction(), wantedDirection,
        node.node_id, adj.node, block.blk_id, ssids);
    // A failed call may have left a count behind, and a caller that reads it must find no ids.
    if (status != Status_t::Ok) {
        ssids.count = 0;
    }
    return status;
}

void rte_remove_inaccessible_trails(std::uint8_t vehicleType, Adjacencies_t adjs,
                                    std::uint8_t& count) {
    constexpr std::uint16_t cCarsAndTrucks = 1 << vehicle::gcCar | 1 << 6;

    // These two keep their trails, and the list is left as it is.
    if (vehicleType == vehicle::gcPedestrian || vehicleType == vehicle::gcBicycle) {
        return;
    }
    // A trail goes only if both bits of the mask are set; with one of them it stays. remove_if()
    // moves the kept entries to the front in their old order and returns the rest, whose size
    // comes off the count: of 5 entries with 2 removed, 3 remain. What lies behind the new count
    // must not be read.
    count -= std::ranges::remove_if(adjs.first(count), [](const Adjacency_t& adj) {
                 return adj.LinkType() == link_type::gcTrail &&
                        (adj.AccessClasses() & cCarsAndTrucks) == cCarsAndTrucks;
             }).size();
}

}  // namespace unt
