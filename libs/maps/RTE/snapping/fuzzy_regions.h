#pragma once

#include <cstdint>
#include <span>

#include "RTE/snapping/map_list.h"
#include "UNT/road/config/config.h"
#include "UNT/road/goal.h"
#include "UNT/tile/features/records.h"

// A fuzzy region is a circle that a route is to pass through anywhere. These look at the roads in
// it that the vehicle may use, in all maps of a list, which they open for themselves. `line` is
// room to work in.
namespace unt {

// The highest class among the major roads and ramps, or 0. It stops at the first above 3.
Status_t mdb_est_max_rte_lvl_in_fuzzy_region(std::span<const MDB_rte_map_info_type> maps,
                                             const MDB_rte_cfg_type& cfg, bool skipBaseMaps,
                                             MDB_uline_type& line,
                                             const MDB_rte_shape_point_type& region,
                                             std::uint8_t& highestClass);

// Failure for a radius below 1.
Status_t mdb_does_fuzzy_region_contain_roads(std::span<const MDB_rte_map_info_type> maps,
                                             const MDB_rte_cfg_type& cfg, bool skipBaseMaps,
                                             MDB_uline_type& line,
                                             const MDB_rte_shape_point_type& region, bool& found);

}  // namespace unt
