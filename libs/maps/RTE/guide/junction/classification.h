#pragma once

#include "RTE/guide/junction/topology.h"

namespace unt::guide {

// What counts beside the junction itself.
struct Surroundings_t {
    bool is_base_map = false, drives_on_left = false;
    Code_t previous_code = NoManeuver;
    std::uint32_t previous_distance = 0;  // semicircles
};

// The maneuver at one junction, without regard to its neighbours. Of `tile` it reads only the
// guidance attributes of the closest competitor.
Code_t rte_get_maneuver_type(const MDB_rte_cfg_type& cfg, MDB_work_area_type& tile,
                             const Passage_t& passage, const rte_topology_type& topology,
                             const Surroundings_t& around);

}  // namespace unt::guide
