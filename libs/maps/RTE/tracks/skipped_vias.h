#pragma once

#include <span>

#include "RTE/tracks/paths.h"
#include "RTE/tracks/work_area.h"

namespace unt::trk {

// Adds to a path the excursions to vias at which no probe was used. `vias` are their points, in
// rising order. One whose roads the path has not passed is given up. No other head may have a path.
Status_t insert_skipped_vias(trk_wa_t& wa, Paths_t& paths, trk_path_head_t& head,
                             std::span<const Index_t> vias, std::uint8_t resolution);

}  // namespace unt::trk
