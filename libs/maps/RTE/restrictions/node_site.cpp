/*
 * Reads a node together with its block and adjacencies for the code that looks for restrictions
 * there. Both site readers fill the NodeSite_t through ReadNode() and then let the adjacency list
 * leave its end in `restr_pos`, from which ForEachLinkRestriction() starts its walk. The small
 * helpers give callers a null pointer where there is no search.
 */
#include "RTE/restrictions/node_site.h"

#include "RTE/graph/access.h"

namespace unt {
namespace {

Status_t ReadNode(const MDB_rte_nod_wa_type& map, RTE_wa_type* search, std::uint32_t node,
                  NodeSite_t& site) {
    // Assigning the whole site also sets `restr_pos` back to 0, so a site that is used again keeps
    // no position from the node before.
    site = {.node = {.node_id = node}};
    return rte_get_node_info_ex(map, site.block, site.node, search);
}

}  // namespace

Status_t ReadNodeSite(const MDB_rte_nod_wa_type& map, RTE_wa_type* search, std::uint32_t node,
                      const MDB_rte_adj_filter_type& filter, NodeSite_t& site, Adjacencies_t adjs,
                      std::uint8_t& count) {
    count = 0;
    UNT_TRY(ReadNode(map, search, node, site));
    return rte_get_node_adj_list_ex(map, search, site.node, site.block, adjs, count,
                                    &site.restr_pos, filter);
}

Status_t ReadSiteOfRestrictions(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                std::uint32_t node, const MDB_rte_adj_filter_type& filter,
                                NodeSite_t& site, Adjacencies_t adjs, std::uint8_t& count) {
    count = 0;
    UNT_TRY(ReadNode(map, search, node, site));
    // Without restrictions `restr_pos` and `count` both stay 0, and HasLinkRestrictions() then
    // ends a walk before it reads anything.
    return site.node.HasRestrictions()
               ? rte_get_node_adj_list_ex(map, search, site.node, site.block, adjs, count,
                                          &site.restr_pos, filter)
               : Status_t::Ok;
}

MDB_rte_adj_link_cache_type* LinkCacheOf(RTE_wa_type* search) {
    return search != nullptr ? &search->link_cache : nullptr;
}

const scposn_type* DestinationOf(const RTE_wa_type* search) {
    return search != nullptr ? &search->goal_pos : nullptr;
}

Status_t IsRestrictionIgnored(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                              const MDB_rte_restriction_type& restriction,
                              const MDB_adj_node_info_type* adj, const scposn_type* destination,
                              RestrictionDetails_t& details, bool& ignored) {
    // The decision needs the details, so they come first. If they can't be read, `ignored` is left
    // as it was.
    UNT_TRY(ReadRestrictionDetails(cfg, map, restriction, details));
    ignored = rte_ignore_restriction(cfg, restriction, details, adj, map, destination);
    return Status_t::Ok;
}

}  // namespace unt
