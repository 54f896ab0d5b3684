#pragma once

#include <cstdint>

#include "RTE/restrictions/applies.h"
#include "UNT/core/ok_if.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/restrictions/reader.h"

// What all share that look for the restrictions at a node. Every `search` may be null.
namespace unt {

struct RTE_wa_type;

// A node that has been read, as far as its restrictions need it.
struct NodeSite_t {
    MDB_rte_node_info_type node{};
    MDB_rte_node_block_type block{};
    FilePos_t restr_pos = 0;  // the end of its adjacencies; 0 stands for no restrictions on links

    bool HasLinkRestrictions() const { return node.HasRestrictions() && restr_pos != 0; }
};

// Reads the node, and those of its adjacencies that pass the filter.
Status_t ReadNodeSite(const MDB_rte_nod_wa_type& map, RTE_wa_type* search, std::uint32_t node,
                      const MDB_rte_adj_filter_type& filter, NodeSite_t& site, Adjacencies_t adjs,
                      std::uint8_t& count);
// For the restrictions on the node's links alone: a node without any gets no adjacencies.
Status_t ReadSiteOfRestrictions(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                std::uint32_t node, const MDB_rte_adj_filter_type& filter,
                                NodeSite_t& site, Adjacencies_t adjs, std::uint8_t& count);

MDB_rte_adj_link_cache_type* LinkCacheOf(RTE_wa_type* search);
const scposn_type* DestinationOf(const RTE_wa_type* search);

// Reads the restriction's details, and asks rte_ignore_restriction().
Status_t IsRestrictionIgnored(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                              const MDB_rte_restriction_type& restriction,
                              const MDB_adj_node_info_type* adj, const scposn_type* destination,
                              RestrictionDetails_t& details, bool& ignored);

// Calls `visit` with each restriction on the node's links whose type is in the mask. It answers a
// status, of which NotFound ends the walk without a failure.
Status_t ForEachLinkRestriction(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                const NodeSite_t& site, const MDB_rte_restr_type_mask_type& mask,
                                const auto& visit) {
    if (!site.HasLinkRestrictions()) {
        return Status_t::Ok;
    }
    LinkRestrictionWalk_t walk;
    MDB_rte_restriction_type restriction;
    Status_t status = MDB_rte_get_first_link_level_restr(map, site.restr_pos, site.block, walk,
                                                         restriction, LinkCacheOf(search), mask);
    while (status == Status_t::Ok && (status = visit(restriction)) == Status_t::Ok) {
        status = MDB_rte_get_next_link_level_restr(map, walk, restriction, mask);
    }
    return OkIfNotFound(status);
}

}  // namespace unt
