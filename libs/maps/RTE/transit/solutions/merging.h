#pragma once

namespace unt {

struct MDB_rte_goal_type;
struct _MDB_rte_multi_config_type;
struct _MDB_rte_multi_sol_type;

// Takes road nodes out of a solution at which nothing happens, and those to which one would walk
// only to turn back on the same road.
void MergePlainNodes(const _MDB_rte_multi_config_type& cfg, const MDB_rte_goal_type& origin,
                     _MDB_rte_multi_sol_type& solution);

}  // namespace unt
