/*
 * Expands a single node outside a real search: it sets up a fresh space, gives the forward search
 * one entry that leads from `from` to `at`, and lets rte_olist_expand_root report on the links
 * there.
 */
#include "RTE/search/explain.h"

#include <algorithm>
#include <memory>

#include "RTE/assembly/set_up.h"
#include "RTE/lists/open_list.h"
#include "RTE/restrictions/node_site.h"
#include "RTE/search/expansion.h"
#include "RTE/search/first_entries.h"

namespace unt {

Status_t ExplainMoves(const RouteAttempt_t& attempt, std::uint32_t from, std::uint32_t at,
                      std::vector<MoveReport_t>& moves) {
    const auto space = std::make_unique<SearchSpace_t>(attempt);
    UNT_TRY(space->SetUp());
    RTE_wa_type& wa = space->wa;

    NodeSite_t site;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> links;
    std::uint8_t count = 0;
    UNT_TRY(ReadNodeSite(*attempt.start.map, &wa, from, {.node = at}, site, links, count));
    if (count == 0) {
        return Status_t::NotFound;
    }

    // No link of any kind lies behind it.
    constexpr std::uint16_t cFar = std::numeric_limits<std::uint16_t>::max();
    // Distances this large leave 0 of every window in setup_goal_entry_countdowns.
    wa.fwd.prev_dists = {cFar, cFar, cFar, cFar, cFar};
    const auto idOf = [&](std::uint32_t node) {
        // The backward search's target is the start, so its map index is the one for both nodes.
        return NodeId(wa.bwd.target_map_index, node, wa.cfg->node_id_bits);
    };
    RTE_olist_entry_type* entry = nullptr;
    UNT_TRY(RTE_init_clist_goal_entry(wa, wa.fwd, {idOf(at), idOf(from), links[0].link_id}, entry));
    RTE_olist_add_entry(wa, wa.fwd, entry);
    return rte_olist_expand_root(wa, wa.fwd, &moves);
}

}  // namespace unt
