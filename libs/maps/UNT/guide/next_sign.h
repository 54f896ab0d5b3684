#pragma once

#include "UNT/core/work_area.h"
#include "UNT/road/start_info.h"

namespace unt {

// The search for the next exit sign along a road. The caller makes it a copy of the map's work
// area, and fills in where the vehicle is.
struct MDB_rte_nxt_sign_sws_type : MDB_work_area_type {
    MDB_rte_start_info_type start;
};

}  // namespace unt
