#pragma once

#include <cstdint>
#include <span>

#include "RTE/records/work_area.h"
#include "UNT/road/rte_work_area.h"

// The costs that the caller ties to places: segments and areas to keep off, a track to keep to, and
// its own costs for links. Shapes are read in the work area's `shapes_wa`.
namespace unt {

struct _RTE_multimodal_adj_type;

// A step of a search from a node over one of its adjacencies.
struct LinkStep_t {
    const MDB_rte_node_info_type& node;
    const MDB_adj_node_info_type& adj;
    scposn_type far_end{};
    SearchDirection_t direction = SearchDirection_t::Forward;

    bool IsForward() const { return direction == SearchDirection_t::Forward; }
};

// May be gcForbidden. A link whose shape can't be read counts as meeting an area that it is near.
std::uint32_t rte_get_avoid_list_and_dynamic_cost(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                                  const LinkStep_t& step);

// Whether two goals of one map have no node between them.
constexpr bool AreOnOnePiece(const MDB_rte_goal_type& a, const MDB_rte_goal_type& b) {
    return a.net_ofs == b.net_ofs && a.node_a == b.node_a && a.node_b == b.node_b;
}

// What an avoided area costs, in seconds, where the route can't keep off it.
inline constexpr std::uint32_t gcPriceOfArea = 1800;

// What an avoided area costs that lies on a goal's link between the goal and another place. There
// it forbids nothing, and has the price gcPriceOfArea instead: a route has to begin and to end
// somewhere. Here and in what follows, an area with one of the two goals in it doesn't count.
std::uint32_t AreaCostAtGoal(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                             const MDB_rte_goal_type& goal, const scposn_type& place);
// Whether an avoided area lies on a goal's link between the goal and another place while areas are
// forbidden, so that a way round is worth a search.
bool IsBarredByArea(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const MDB_rte_goal_type& goal,
                    const scposn_type& place);
// Whether an avoided area bars the way from the one goal to the other along one piece of road.
bool IsAreaBetweenGoals(RTE_wa_type& wa);

// From a goal on a road that comes back to its own junction, both ways lead there. Closes the one
// with an avoided area, unless the other has one too.
Status_t KeepOffAreaOnLoop(RTE_wa_type& wa, const RTE_srch_wa_type& search);

// What the caller's hooks are told of a step that is travelled at that speed.
MDB_dyn_cost_data_type DescribeStep(const RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                    const LinkStep_t& step, std::uint16_t speed);

// Fills in how far `from_posn` is from the start, and with a date and a time of departure when the
// vehicle may be there.
void rte_set_dyn_cost_data_adjacency_distance_eta(const RTE_wa_type& wa,
                                                  MDB_dyn_cost_data_type& data);

// Metres to the configuration's track; 0 without one.
std::uint32_t rte_get_trk_cost(const RTE_wa_type& wa, const scposn_type& position);

// The cost of the first avoided segment that leads from the node over the adjacency, or 0. May be
// gcForbidden.
std::uint32_t rte_get_multimodal_avoid_cost(std::span<const MDB_rte_avoid_seg_type> avoided,
                                            std::uint32_t node,
                                            const _RTE_multimodal_adj_type& adj);

}  // namespace unt
