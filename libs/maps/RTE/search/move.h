#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "RTE/costs/junctions.h"
#include "RTE/costs/places.h"
#include "RTE/restrictions/turns.h"
#include "RTE/search/access_limit.h"

// What the steps of an expansion share. Only the expansion includes this.
namespace unt {

struct MoveReport_t;

// The node of the entry that is being expanded. Its adjacencies lie in the work area: first its
// own, then those that lead into the next map.
struct ExpandedNode_t {
    RTE_wa_type& wa;
    RTE_srch_wa_type& search;
    RTE_olist_entry_type& entry;

    MDB_rte_nod_wa_type* map = nullptr;  // is to be fetched again after a call to the map cache
    NodeSite_t site{};
    std::uint8_t level = 0;  // the lowest that is taken from here
    TrafficControl_t control = TrafficControl_t::None;

    std::uint8_t own_count = 0, count = 0;
    std::int16_t next_map = gcNoMapIndex;
    std::array<MoveRules_t, gcMaxAdjacencies> rules{};
    std::uint32_t dynamic_speeds = 0;  // a bit for each adjacency whose speed is the caller's

    // The first step back along the entry's link, and its place among the adjacencies.
    std::optional<MDB_adj_node_info_type> back{};
    std::optional<std::uint8_t> back_index{};

    Adjacencies_t Own() const { return Adjacencies_t(wa.adjs).first(own_count); }
    bool IsForward() const { return wa.IsForward(search); }
    bool IsInFallbackMap() const {
        return wa.fallback_map_wa != nullptr && wa.MapOf(entry.node_id) == wa.fallback_map_index;
    }
    bool IsWayBack(const MDB_adj_node_info_type& adj) const;
    Status_t FetchMap();
};

// Comes before ReadAdjacencies(). In between the caller may find that it needs no adjacencies.
Status_t ReadNode(ExpandedNode_t& node);
Status_t ReadAdjacencies(ExpandedNode_t& node);

// Going on from the node over one adjacency.
struct Move_t {
    ExpandedNode_t& from;
    const MDB_rte_cfg_type& cfg;
    const MDB_adj_node_info_type& adj;
    const MoveRules_t& rules;
    bool is_transition = false;  // into the next map
    bool has_dynamic_speed = false;
    AccessLimit_t access{};

    RTE_olist_entry_type next{};  // what comes of it; its key is known from the beginning
    scposn_type far_end{};

    // What PriceMove() works out on its way.
    std::uint16_t speed = 0;
    std::uint32_t link_cost = 0;  // the plain time, length or fuel
    std::uint32_t node_cost = 0;  // of turning or crossing
    std::uint32_t avoidance_cost = 0, popularity_cost = 0, elevation_cost = 0,
                  preference_saving = 0;
    std::int64_t cost_without_surcharges = 0;  // from the origin
    bool is_u_turn = false, is_near_reversal = false;
    bool is_hilly = false, is_curvy = false, is_off_trail = false, is_preferred = false;

    LinkStep_t Step() const {
        return {from.site.node, adj, far_end, from.wa.DirectionOf(from.search)};
    }
};

struct Refusal_t {
    std::string_view name;
    bool (*holds)(const Move_t& move);
    std::optional<TraceEvent_t> event{};
};

// The first rule that forbids the move, or null. Needs only the adjacency and the access limit.
const Refusal_t* FindRefusal(const Move_t& move);
// The first rule that forbids the move, or null. Needs the move's price and its stage.
const Refusal_t* FindRefusalOfPriced(const Move_t& move);

// Sets the cost of `next`. `report`, if given, gets each term.
Status_t PriceMove(Move_t& move, MoveReport_t* report);

}  // namespace unt
