#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/road/goal.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

namespace unt {

struct MDB_rte_start_info_type;

// Places a start, a via or a destination on the road network: on the best road within `max_dist`
// that the vehicle may use in a fitting direction, and on a node if one is very near. When no road
// is fit, access and then also the heading are disregarded. NotFound when none is left even so.
//
// The line filter holds; level and boxes need not be set. `line` is room to work in, and `mode` a
// shape_mode that asks for all points. `nearest` gets the line that was chosen.
Status_t MDB_get_nrst_nodes(MDB_work_area_type& wa, const MDB_rte_start_info_type& start,
                            MDB_uline_type& line, std::uint16_t mode, MDB_nrst_linfo_type& nearest,
                            MDB_rte_goal_type& goal);

}  // namespace unt
