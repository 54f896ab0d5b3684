#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"

namespace unt {

// A region need not hold the shapes of its roads: it can refer to links of the routing graph.
//
// Reads reference `number`, from 1, of the current region into `rr_base`, `rr_lo` and `rr_hi`. The
// region's sections must be loaded. NotFound when there is no such reference; Failure in a tile
// without node blocks.
Status_t mdb_get_road_ref(MDB_work_area_type& wa, std::uint32_t number);

}  // namespace unt
