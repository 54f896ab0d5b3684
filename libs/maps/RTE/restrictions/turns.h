#pragma once

#include <cstdint>
#include <span>

#include "RTE/records/work_area.h"
#include "RTE/restrictions/zones.h"

// What the restrictions at a node say of each move that a search can make from there.
//
// A restriction on links is a chain of nodes. It holds for a move when the chain ends with that
// move, and the path that led to the node is the rest of it.
namespace unt {

// As a node's extended information numbers them.
enum class TrafficControl_t : std::uint8_t { None = 0, Light = 1, StopSign = 2, YieldSign = 3 };

struct MoveRules_t {
    std::uint32_t cost = 0;  // of the dearest restriction; may be gcForbidden
    Zone_t zone = Zone_t::None;
    TrafficControl_t control = TrafficControl_t::None;  // only with `ext_info_on`
    bool in_group = false;                              // of links that are priced together
    bool is_marked = false;                             // by a restr_type::gcLinkMark
    bool has_vignette = false;                          // is asked for on the link
};

// The node of an open entry. Nothing here calls the map cache, so `map` stays valid.
struct TurnSite_t {
    const RTE_srch_wa_type& search;
    const RTE_olist_entry_type& entry;
    const MDB_rte_nod_wa_type& map;
    const NodeSite_t& site;
    // The neighbour on the way back, if it is known. The entry's parent may lie farther off.
    std::uint32_t previous_node = gcNone;
    std::uint8_t mode = 0;  // of RestrictionPassage_t
};

// Fills `rules`, one for each adjacency, and gives the adjacencies the speeds and the one-way marks
// that restrictions set. A move into a group of links, or into an environmental zone, is charged.
// Failure for a restriction that holds both ways and has not just two nodes.
Status_t rte_apply_turn_restrictions(RTE_wa_type& wa, const TurnSite_t& at, Adjacencies_t adjs,
                                     std::span<MoveRules_t> rules);

// Applies the restrictions to one adjacency, and charges nothing for groups of links and
// environmental zones. `cost` is only raised.
Status_t rte_is_turn_restricted(RTE_wa_type& wa, const TurnSite_t& at, MDB_adj_node_info_type& adj,
                                std::uint32_t& cost);

}  // namespace unt
