#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/work_area.h"
#include "UNT/road/goal.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/road/start_info.h"
#include "UNT/tile/features/records.h"

namespace unt {

// Whether snapping minds to whom a road is closed. A relaxed configuration does so only for starts.
bool MindsAccess(const MDB_rte_start_info_type& start);

// Makes the goal of the first candidate on which a direction of travel is left, and copies that to
// `taken`. NotFound when there is none.
Status_t nrst_lines_filter_take_one(MDB_work_area_type& wa, const MDB_rte_start_info_type& start,
                                    MDB_uline_type& line, std::uint16_t mode,
                                    std::span<const MDB_nrst_linfo_type> candidates,
                                    MDB_rte_goal_type& goal, MDB_nrst_linfo_type& taken);

}  // namespace unt
