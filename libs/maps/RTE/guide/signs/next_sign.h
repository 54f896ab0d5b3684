#pragma once

#include <span>
#include <string_view>

#include "UNT/core/work_area.h"
#include "UNT/road/start_info.h"

namespace unt {

// The search for the next exit sign along a road. The caller makes it a copy of the map's work
// area, and fills in where the vehicle is.
struct MDB_rte_nxt_sign_sws_type : MDB_work_area_type {
    MDB_rte_start_info_type start;
};

// The three texts of the sign at the junction ahead that points off the road, in the system format.
// `joiner` stands between the entries of one text.
bool MDB_get_nxt_road_sign_along_road(MDB_rte_nxt_sign_sws_type& search, std::span<char> first,
                                      std::span<char> second, std::span<char> third,
                                      std::wstring_view joiner, bool& isRamp);

}  // namespace unt
