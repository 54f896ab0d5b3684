#pragma once

#include <cstdint>
#include <span>

#include "RTE/costs/junctions.h"
#include "RTE/records/work_area.h"
#include "UNT/core/math/headings.h"
#include "UNT/road/rte_work_area.h"

// An entry keeps little of the link that it was reached by. These read the rest from the map.
namespace unt {

// Failure when the node's map can't be had. The pointer holds until the next call to the cache.
Status_t GetMapOf(RTE_wa_type& wa, std::uint32_t nodeId, MDB_rte_nod_wa_type*& map);
Status_t ReadPosition(RTE_wa_type& wa, std::uint32_t nodeId, scposn_type& position);
// gcUnknownElevation when the node has none.
Status_t ReadElevation(RTE_wa_type& wa, std::uint32_t nodeId, std::int16_t& elevation);

// The readers of links answer NotFound where there is no link, or no node at one of its ends.

// A link that skips nodes may be stored at its far end only. It is then turned round, and has no
// heading.
Status_t get_adjacency_between_list_entry_nodes(RTE_wa_type& wa, std::uint32_t from,
                                                std::uint32_t to, std::uint32_t link,
                                                MDB_adj_node_info_type& adj);
// The adjacency from the entry's parent to the entry.
Status_t ReadLinkOf(RTE_wa_type& wa, const RTE_list_entry_base_type& entry,
                    MDB_adj_node_info_type& adj);
// From the entry's node, the first step back along its link.
Status_t ReadWayBackOf(RTE_wa_type& wa, const RTE_list_entry_base_type& entry,
                       MDB_adj_node_info_type& adj);
Status_t get_list_entry_parent_to_grandparent_adjacency(RTE_wa_type& wa,
                                                        const RTE_list_entry_base_type& entry,
                                                        MDB_adj_node_info_type& adj);

// Whether two adjacencies of a node are the same way out. A road may leave it by several.
inline bool IsSameWay(const MDB_adj_node_info_type& a, const MDB_adj_node_info_type& b) {
    return a.link_id == b.link_id && a.Direction() == b.Direction() && a.first_node == b.first_node;
}

// How the vehicle turns between the way back from a node and the way on, in 1/256 of a turn.
constexpr std::int8_t TurnBetween(std::uint8_t headingBack, std::uint8_t headingOn, bool forward) {
    const int angle = headingOn - headingBack - gcHalfTurn;
    return static_cast<std::int8_t>(forward ? angle : -angle);
}

// How the vehicle turns at the entry's parent; 0 after a failure.
Status_t get_clist_entry_turn_angle(RTE_wa_type& wa, const RTE_list_entry_base_type& entry,
                                    bool forward, std::int8_t& angle);

inline bool IsFerry(const MDB_adj_node_info_type& adj) {
    return adj.LinkType() == link_type::gcFerry || adj.LinkType() == link_type::gcCableCar;
}
inline bool IsOnFootOrBicycle(const MDB_rte_cfg_type& cfg) {
    return cfg.vehicle_type == vehicle::gcPedestrian || cfg.vehicle_type == vehicle::gcBicycle;
}
inline constexpr unsigned gcThroughTrafficClass = 7;  // among the access classes
bool IsClosedToThroughTraffic(const MDB_rte_cfg_type& cfg, const MDB_adj_node_info_type& adj);
bool IsInNoThroughZone(const MDB_rte_nod_wa_type& map, const MDB_adj_node_info_type& adj);

// Whether a link begins the window of `curvy_prop` anew. A town begins no ramp, but the backward
// search settles its account there too.
inline bool RestartsCurvyWindow(const MDB_rte_cfg_type& cfg, const MDB_adj_node_info_type& adj,
                                bool isCurvy, bool forward) {
    return cfg.curvy_strict && adj.IsUrban() ? !forward : isCurvy;
}

// So short that the turns at its two ends count as one.
bool IsShort(const MDB_rte_cfg_type& cfg, const MDB_adj_node_info_type& adj);

// The attributes that the adjacency alone tells.
LinkAttrs_t AttributesOf(const RTE_wa_type& wa, const RTE_srch_wa_type& search,
                         const MDB_adj_node_info_type& adj);

// Tests of an entry's link, which `adj` is. An entry without one passes none.
using EntryTest_t = Status_t (*)(RTE_wa_type& wa, const RTE_list_entry_base_type& entry,
                                 const MDB_adj_node_info_type& adj, bool& passes);

Status_t rte_is_entry_hilly(RTE_wa_type&, const RTE_list_entry_base_type&,
                            const MDB_adj_node_info_type&, bool&);
Status_t rte_is_entry_curvy(RTE_wa_type&, const RTE_list_entry_base_type&,
                            const MDB_adj_node_info_type&, bool&);
Status_t rte_is_entry_urban(RTE_wa_type&, const RTE_list_entry_base_type&,
                            const MDB_adj_node_info_type&, bool&);
Status_t RTE_is_entry_in_restr_group(RTE_wa_type&, const RTE_list_entry_base_type&,
                                     const MDB_adj_node_info_type&, bool&);
Status_t RTE_is_entry_in_access_group(RTE_wa_type&, const RTE_list_entry_base_type&,
                                      const MDB_adj_node_info_type&, bool&);

// A walk along a path, from one entry's link on, until a link passes a test.
struct AttributeWalk_t {
    using Step_t = RTE_list_entry_base_type* RTE_list_entry_base_type::*;

    EntryTest_t first_test = nullptr, second_test = nullptr;  // the second may be missing
    std::uint32_t limit = 0;                                  // metres
    Step_t step = &RTE_list_entry_base_type::parent;

    std::uint32_t distance = 0;  // over the links that passed neither test
    bool first_hit = false, second_hit = false;
    bool reached_end = false;  // of the path, or the place where a gap search began
};

Status_t get_distance_to_youngest_ancestor_with_attr(RTE_wa_type& wa,
                                                     const RTE_list_entry_base_type& entry,
                                                     AttributeWalk_t& walk);

}  // namespace unt
