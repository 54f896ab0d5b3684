#pragma once

#include "RTE/guide/junction/work_area.h"
#include "RTE/guide/route_editor.h"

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
};

}  // namespace unt::guide
