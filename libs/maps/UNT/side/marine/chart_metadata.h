#pragma once

#include <cstdint>

#include "UNT/core/math/dates.h"
#include "UNT/core/work_area.h"

namespace unt {

// One of the charts that a tile was made from. The first is the tile's own.
struct MDB_chart_meta_tag_type {
    std::uint32_t cm_index = 0;  // set by the caller; from 1
    std::uint8_t cm_scale = 0, cm_a = 0, cm_b42 = 0;
    std::uint32_t chart_name_lbl = 0, chart_lbl2 = 0;
    std::int32_t cm_c1 = 0, cm_c2 = 0, cm_c3 = 0, cm_c4 = 0, cm_c5 = 0, cm_c6 = 0;  // semicircles
    std::uint32_t cm_u32 = 0;
    std::uint32_t chart_lbl3 = 0, chart_lbl4 = 0;
    // The chart is as new as the later of `cm_date2` and `cm_date3`.
    date_type cm_date1{}, cm_date2{}, cm_date3{};
    std::uint32_t cm_tail = 0;
};

// NotFound when the tile has no such chart.
Status_t MDB_get_chart_metadata(const MDB_work_area_type& wa, MDB_chart_meta_tag_type& chart);

}  // namespace unt
