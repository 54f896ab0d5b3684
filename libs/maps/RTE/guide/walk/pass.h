#pragma once

#include "RTE/guide/junction/work_area.h"
#include "RTE/guide/route_editor.h"
#include "RTE/search/first_entries.h"

namespace unt::guide {

// What all steps of the maneuver pass share.
struct Pass_t {
    rte_maneuver_wa_type mwa;
    MDB_rte_type& route;
    RouteEditor_t nodes;
    const MDB_rte_goal_type &start, &destination;
    std::uint32_t solution_node;
    const Node_t* keep;

    // Whether the route comes to that node over a link of its map.
    bool ArrivesByLink(std::size_t index) const {
        return index == 0 ||
               (nodes[index - 1].map_id == nodes[index].map_id && HasLink(nodes[index - 1]));
    }

    // Whether the route begins or ends at that node. The goal may then be on any of the roads that
    // meet there, so the turn isn't known.
    bool LiesOnGoal(std::size_t index) const {
        const auto liesOn = [&](const MDB_rte_goal_type& goal) {
            return goal.DistanceTo(IsEndA(goal, nodes[index].node_id)) == 0;
        };
        if (nodes.IsLast(index) && liesOn(destination)) {
            return true;
        }
        while (!ArrivesByLink(index)) {  // a junction on a border is a node of each map
            --index;
        }
        return index == 0 && liesOn(start);
    }
};

}  // namespace unt::guide
