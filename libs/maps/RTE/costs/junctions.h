#pragma once

#include <cstdint>
#include <span>

#include "RTE/restrictions/turns.h"
#include "UNT/core/math/headings.h"

// What it costs to get through a node: turning, crossing other streets, lights and signs.
//
// `mode` is the unit of the answer. It need not be that of the configuration, because a route that
// was found is both timed and priced.
namespace unt {

inline bool IsRoundabout(const MDB_adj_node_info_type& adj) {
    return adj.LinkType() == link_type::gcRoundabout;
}

// A passage through a node. Both adjacencies are the node's, and lead away from it.
struct Junction_t {
    const MDB_rte_nod_wa_type& map;
    std::span<const MDB_adj_node_info_type> adjs;  // all that the node has
    const MDB_adj_node_info_type& back;            // to where the search has come from
    const MDB_adj_node_info_type& onward;
    SearchDirection_t direction = SearchDirection_t::Forward;
    bool alt_factors = false;  // the configuration's other factors count

    // The adjacency by which the vehicle comes; Out() is that by which it goes on.
    const MDB_adj_node_info_type& In() const { return IsForward() ? back : onward; }
    const MDB_adj_node_info_type& Out() const { return IsForward() ? onward : back; }
    // How the vehicle turns, in 1/256 of a turn to the right.
    std::int8_t Angle() const {
        return static_cast<std::int8_t>(Out().heading - In().heading - gcHalfTurn);
    }

private:
    bool IsForward() const { return direction == SearchDirection_t::Forward; }
};

// Whether the vehicle is of the trucks' access class, and so pays more at junctions and on small
// roads.
bool PaysAccessPenalty(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map);

// 0 for going on within 45° of straight ahead, unless that enters or leaves a roundabout.
// `isUTurn`, if given, is set for a turn that amounts to one, and otherwise cleared.
std::uint32_t RTE_get_turn_cost(const RTE_wa_type& wa, const Junction_t& junction, CostType_t mode,
                                bool* isUTurn = nullptr);

// For the streets that cross the way at about a right angle.
std::uint32_t rte_get_node_traversal_cost(const RTE_wa_type& wa, const Junction_t& junction,
                                          CostType_t mode);

// In seconds; 0 for any other kind of control or without `ext_info_on`.
std::uint32_t rte_get_traffic_light_cost(const RTE_wa_type& wa, const Junction_t& junction,
                                         TrafficControl_t control);
std::uint32_t rte_get_traffic_sign_cost(const RTE_wa_type& wa, const Junction_t& junction,
                                        TrafficControl_t control);

// `cost`, unless the walker stays on the link or goes nearly straight on.
std::uint32_t rte_get_ped_turn_cost(const MDB_adj_node_info_type& back,
                                    const MDB_adj_node_info_type& onward, std::uint32_t cost);

// A link at a node, and which way along it one leaves the node.
struct LinkEnd_t {
    std::uint32_t link_id = gcNone;
    bool direction = false;
};

// The fuel for going through a node from one link to another, at the speeds that restrictions leave
// them. NotFound when the node lacks one of the two.
Status_t rte_fuel_get_turn_traversal_costs(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                           std::uint32_t node, LinkEnd_t back, LinkEnd_t onward,
                                           std::uint32_t& cost, bool altFactors = false);

}  // namespace unt
