/*
 * Snaps a start to the nearest road and, if that leaves one direction of travel, goes straight on
 * from there.
 */
#include "RTE/graph/straight.h"
#include "RTE/snapping/snapping.h"

namespace unt {

Status_t MDB_project_dist_along_road(MDB_work_area_type& wa, std::uint32_t metres,
                                     const MDB_rte_start_info_type& start, MDB_uline_type& line,
                                     std::uint16_t mode, RoadAhead_t& ahead) {
    constexpr std::uint32_t cSemicirclesInAMetre = 107;

    ahead = {};
    MDB_nrst_linfo_type nearest;
    MDB_rte_goal_type goal;
    UNT_TRY(MDB_get_nrst_nodes(wa, start, line, mode, nearest, goal));
    const bool towardsA = (goal.goal_flags & goal_flag::gcTowardsA) != 0 && goal.node_a != gcNone;
    const bool towardsB = (goal.goal_flags & goal_flag::gcTowardsB) != 0 && goal.node_b != gcNone;
    // Both directions or neither: the status is still Ok, so callers must look at `ahead` to see
    // whether there is a way.
    if (towardsA == towardsB) {
        return Status_t::Ok;
    }
    ahead = towardsA ? RoadAhead_t{goal.net_ofs, goal.node_b, goal.node_a}
                     : RoadAhead_t{goal.net_ofs, goal.node_a, goal.node_b};
    // Whole metres, rounded down: 4300 semicircles become 40. A shorter walk ends before the node,
    // on the snapped stretch.
    const std::uint32_t toNode = (towardsA ? goal.dist_a : goal.dist_b) / cSemicirclesInAMetre;
    return metres > toNode ? FollowRoad(wa, metres - toNode, ahead) : Status_t::Ok;
}

}  // namespace unt
