#pragma once

#include "UNT/road/goal.h"
#include "UNT/road/rte_work_area.h"
#include "UNT/road/start_info.h"

namespace unt {

// Applies to a goal that has both its nodes the restrictions on the stretch between them: its
// `goal_flags` get the speeds towards each node, the environmental zone and the group, and with
// `start.road_only` lose the direction that is against a one-way rule.
Status_t RTE_check_goal_restrictions(const MDB_rte_nod_wa_type& map, MDB_rte_goal_type& goal,
                                     const MDB_rte_start_info_type& start);

}  // namespace unt
