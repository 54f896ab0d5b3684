#pragma once

#include <cstdint>

#include "UNT/core/math/splits.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

namespace unt {

// The line of the road reference that was read last, at the current level; it keeps its
// `feature_ref`. It gets as many points as `mode` says at most, and with fewer than two wanted the
// box of the world. NotFound when the filter in force rejects it, or the link has no such stretch.
Status_t mdb_fetch_link_geo_feature_frmt2(MDB_work_area_type& wa, MDB_uline_type& line,
                                          std::uint16_t mode, MDB_uline_optional_info_type* info);

// `id` is the `lnk_ref` of a line; gcNone has no splits.
Status_t MDB_get_2d_line_splits(const MDB_work_area_type& wa, std::uint32_t id, Splits_t& splits);

}  // namespace unt
